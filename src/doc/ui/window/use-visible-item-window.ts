import { type RefObject, useLayoutEffect, useRef, useState } from "react"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { useFont } from "../../../org/kit/style/font-context"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import { platformFlags } from "../../../org/platform/flags"
import type { Item } from "../../classes/item"
import type { RenderBudgets } from "../item/layout-props"
import { shareOutRows } from "./render-budgets"
import { GROWTH, RowWindow } from "./row-window"
import { useRowCount } from "./use-row-count"

export function rowLineHeight(font: FontMetrics): number {
  return font.defaultLineHeight + (platformFlags.mobileLayout ? 0 : font.descendantPaddingTop) - 1
}

/**
 * The rows to draw below an item, the height of those after them, and the ref for the page's root row or for the box.
 * A box ends with a gap of that height by itself. `freeze` is set while items are selected.
 */
export function useVisibleItemWindow(
  item: Item,
  scrolls: "page" | "box",
  freeze: boolean,
  searchQuery: string,
): [budgets: RenderBudgets, leftOutHeight: number, element: RefObject<HTMLDivElement | null>] {
  const redraw = useRedraw()
  const [view] = useState(() => new RowWindow(item, redraw, scrolls === "page"))
  useLayoutEffect(() => view.follow(), [view])
  useLayoutEffect(() => view.returnToAnchor())

  const lineHeight = rowLineHeight(useFont())
  const screenful = window.innerHeight / lineHeight
  view.moveToAnchor(item, lineHeight, searchQuery)
  const [budget, rows] = useRowBudget(item, screenful + view.passed, freeze && view.jumps + 1)
  const budgets = shareOutRows(item, ...view.rangesToDraw(rows, budget, screenful, freeze))
  const { rowsBelow } = view
  if (scrolls === "box" && rowsBelow) budgets[item.id]?.drawn?.push({ firstRow: rows - rowsBelow, rows: rowsBelow })
  return [budgets, rowsBelow * lineHeight, view.element]
}

/**
 * Up to which row a list is drawn when `fitting` rows are needed, and how many it has. While items are selected no row
 * goes away, since it could be one of them: the budget doesn't shrink as long as `freeze` is set and stays the same.
 */
function useRowBudget(item: Item, fitting: number, freeze: boolean | number): [budget: number, rows: number] {
  const rows = useRowCount(item, fitting)
  const wanted = fitting + useAddedRows(item, rows, fitting)
  const held = useRef({ freeze, budget: wanted })
  if (!freeze || held.current.freeze !== freeze || held.current.budget < wanted)
    held.current = { freeze, budget: wanted }
  return [held.current.budget, rows]
}

/**
 * How many rows came since the window last moved. They are drawn besides the others: otherwise each new item would push
 * the last row off the page, and its lists would be drawn again.
 */
function useAddedRows(item: Item, rows: number, fitting: number): number {
  const since = useRef({ item, rows, fitting })
  const { current } = since
  const added = rows - current.rows
  if (current.item === item && current.fitting === fitting && added >= 0 && added <= GROWTH) return added
  since.current = { item, rows, fitting }
  return 0
}
