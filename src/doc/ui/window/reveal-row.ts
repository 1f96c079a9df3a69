import { getFont } from "../../../org/kit/style/font-metrics"
import { getAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { countRows } from "./count-rows"
import { rowLineHeight } from "./use-visible-item-window"

/** Scrolls down until the item has a row: of a long page only the first part is drawn. Closed parents stay closed. */
export function revealRow(item: Item): void {
  if (item.projectElement) return
  let rows = 0
  let current = item
  while (!current.isCurrentItem) {
    const parent = current.parent
    if (!parent || !(parent.isCurrentItem || parent.isVisuallyExpanded) || !countRows(current)) return
    rows += 1
    for (const sibling of parent.children) {
      if (sibling.id === current.id) break
      rows += countRows(sibling)
    }
    current = parent
  }
  const top = rows * rowLineHeight(getFont(getAppState().settings.font))
  // A page that hasn't counted all its rows yet is too short: it grows with every step.
  let reached: number
  do {
    reached = window.scrollY
    window.scrollTo(0, top)
    // The browser tells of it with the next frame only.
    window.dispatchEvent(new Event("scroll"))
  } while (window.scrollY > reached && !item.projectElement)
}
