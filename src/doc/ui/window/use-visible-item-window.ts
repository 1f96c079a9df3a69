import { type RefObject, useRef } from "react"
import { useFont } from "../../../org/kit/style/font-context"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import { platformFlags } from "../../../org/platform/flags"
import type { Item } from "../../classes/item"
import type { RenderBudgets } from "../item/layout-props"
import { shareOutRows } from "./render-budgets"
import { useQuantisedScroll } from "./use-quantised-scroll"
import { useRowCount } from "./use-row-count"

/** The page grows by so many rows at a time while it is scrolled. */
export const GROWTH = 24

export function rowLineHeight(font: FontMetrics): number {
  return font.defaultLineHeight + (platformFlags.mobileLayout ? 0 : font.descendantPaddingTop) - 1
}

/** No row is lower than a line, so no more than these are scrolled past. */
export const rowsScrolledPast = (scrolled: number, lineHeight: number) =>
  GROWTH * Math.ceil(Math.max(0, scrolled) / (GROWTH * lineHeight))

/**
 * Which rows of a scrolling box are drawn: a first part in document order that grows with scrolling. Answers how many
 * children of each item to draw, the height of what is left out, and the number of rows.
 */
export function useVisibleItemWindow(
  item: Item,
  scrollSource: RefObject<HTMLElement | null> | undefined,
  initialBudget = 96,
  freeze = false,
): [budgets: RenderBudgets, leftOutHeight: number, budget: number] {
  const lineHeight = rowLineHeight(useFont())
  const passed = rowsScrolledPast(useQuantisedScroll(scrollSource, "y"), lineHeight)
  const [budget, rows] = useRowBudget(item, initialBudget + passed, freeze)
  return [shareOutRows(item, { from: 0, to: budget }), Math.max(0, rows - budget) * lineHeight, budget]
}

/**
 * Up to which row a list is drawn when `fitting` rows are needed, and how many it has. While items are selected no row
 * goes away, since it could be one of them: the budget doesn't shrink as long as `freeze` is set and stays the same.
 */
export function useRowBudget(item: Item, fitting: number, freeze: boolean | number): [budget: number, rows: number] {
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
