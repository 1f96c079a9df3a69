import type { Item } from "../../classes/item"
import { findRows } from "../../screen/rows"

/** The item's name is a title: of the page, or of a column. Titles are neither indented nor moved by keys. */
export const isTitle = (item: Item): boolean => findTitles()(item)

/** The same for many items, which may be moved meanwhile: nothing is drawn between the moves. */
export function findTitles(): (item: Item) => boolean {
  const rowOf = findRows()
  return item => item.isCurrentItem || (rowOf(item)?.classList.contains("selected") ?? false)
}
