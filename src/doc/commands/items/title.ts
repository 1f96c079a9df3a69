import type { Item } from "../../classes/item"
import { indexRows } from "../../screen/rows"

const isTitleRow = (row: Element | null | undefined) => row?.classList.contains("selected") ?? false

/** The item's name is a title: of the page, or of a column. Titles are neither indented nor moved by keys. */
export const isTitle = (item: Item): boolean => item.isCurrentItem || isTitleRow(item.projectElement)

/** The same for many items, by one look through the page. */
export function findTitles(): (item: Item) => boolean {
  const rowOf = indexRows()
  return item => item.isCurrentItem || isTitleRow(rowOf(item))
}
