import { type RefObject, useLayoutEffect, useState } from "react"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { useFont } from "../../../org/kit/style/font-context"
import type { Item } from "../../classes/item"
import type { RenderBudgets } from "../item/layout-props"
import { PageWindow } from "./page-window"
import { shareOutRows } from "./render-budgets"
import { rowLineHeight, useRowBudget } from "./use-visible-item-window"

/** The rows that the page draws of the zoomed item, the height of those after them, and the place for its own row. */
export function usePageWindow(
  item: Item,
  freeze: boolean,
): [budgets: RenderBudgets, leftOutHeight: number, rootRow: RefObject<HTMLDivElement | null>] {
  const redraw = useRedraw()
  const [page] = useState(() => new PageWindow(item, redraw))
  useLayoutEffect(() => page.follow(), [page])

  const lineHeight = rowLineHeight(useFont())
  const screenful = window.innerHeight / lineHeight
  const [budget, rows] = useRowBudget(item, screenful + page.passed, freeze && page.jumps + 1)
  const ranges = page.rangesToDraw({ root: item, lineHeight, rows, budget, screenful, freeze })
  return [shareOutRows(item, ...ranges), page.rowsBelow * lineHeight, page.rootRow]
}
