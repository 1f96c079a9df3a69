import { type RefObject, useLayoutEffect, useState } from "react"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { useFont } from "../../../org/kit/style/font-context"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import { platformFlags } from "../../../org/platform/flags"
import type { Item } from "../../classes/item"
import { itemSelection } from "../../commands/selection"
import { rowKey } from "../../lookups/item-rows"
import type { RenderBudgets } from "../item/layout-props"
import { shareOutRows } from "./render-budgets"
import { RowWindow } from "./row-window"
import { useRowCount } from "./use-row-count"

export function rowLineHeight(font: FontMetrics): number {
  return font.defaultLineHeight + (platformFlags.mobileLayout ? 0 : font.descendantPaddingTop) - 1
}

/**
 * The rows to draw below an item, the height of those after them, and the ref for the page's root row or for the box.
 * A box ends with a gap of that height by itself.
 */
export function useVisibleItemWindow(
  item: Item,
  scrolls: "page" | "box",
  searchQuery: string,
): [budgets: RenderBudgets, leftOutHeight: number, element: RefObject<HTMLDivElement | null>] {
  const redraw = useRedraw()
  const [view] = useState(() => new RowWindow(item, redraw, scrolls === "page"))
  useLayoutEffect(() => view.follow(), [view])
  useLayoutEffect(() => view.returnToAnchor())

  const lineHeight = rowLineHeight(useFont())
  const screenful = window.innerHeight / lineHeight
  view.moveToAnchor(item, lineHeight, searchQuery)
  const rows = useRowCount(item, screenful + view.passed)
  const budgets = shareOutRows(item, ...view.rangesToDraw(rows, screenful, itemSelection.entries.length > 0))
  const { rowsBelow } = view
  if (scrolls === "box" && rowsBelow)
    budgets[rowKey(item)]?.drawn?.push({ firstRow: rows - rowsBelow, rows: rowsBelow })
  return [budgets, rowsBelow * lineHeight, view.element]
}
