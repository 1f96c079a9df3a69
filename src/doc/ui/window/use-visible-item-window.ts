import { type RefObject, useRef } from "react"
import { useFont } from "../../../org/kit/style/font-context"
import type { FontMetrics } from "../../../org/kit/style/font-metrics"
import { platformFlags } from "../../../org/platform/flags"
import type { Item } from "../../classes/item"
import type { RenderBudgets } from "../item/layout-props"
import { sameBudgets, shareOutRows } from "./render-budgets"
import { useQuantisedScroll } from "./use-quantised-scroll"
import { useRowCount } from "./use-row-count"

/** The page grows by so many rows at a time while it is scrolled. */
const GROWTH = 24

export function rowLineHeight(font: FontMetrics): number {
  return font.defaultLineHeight + (platformFlags.mobileLayout ? 0 : font.descendantPaddingTop) - 1
}

/**
 * Which rows of a long list are drawn: a first part in document order that grows with scrolling. Answers how many
 * children of each item to draw, the height of what is left out, and the number of rows.
 */
export function useVisibleItemWindow(
  item: Item,
  scrollSource: RefObject<HTMLElement | null> | undefined,
  initialBudget = 96,
  freeze = false,
): [budgets: RenderBudgets, leftOutHeight: number, budget: number] {
  const lineHeight = rowLineHeight(useFont())
  const scrolled = useQuantisedScroll(scrollSource, "y")
  const fitting = initialBudget + GROWTH * Math.ceil(scrolled / (GROWTH * lineHeight))
  const rows = useRowCount(item, fitting * 2)
  const wanted = fitting + useAddedRows(item, rows, fitting)

  // While items are selected no row goes away: it could be one of them.
  const held = useRef({ freeze, budget: wanted })
  if (held.current.freeze !== freeze) held.current = { freeze, budget: wanted }
  held.current.budget = Math.max(held.current.budget, wanted)
  const budget = freeze ? held.current.budget : wanted

  const latest = useRef<RenderBudgets>({})
  const next = shareOutRows(item, budget)
  if (!sameBudgets(latest.current, next)) latest.current = next

  return [latest.current, Math.max(0, rows - budget) * lineHeight, budget]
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
