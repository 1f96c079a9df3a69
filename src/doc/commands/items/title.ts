import type { Item } from "../../classes/item"

/** The item's name is a title: of the page, or of a column. Titles are neither indented nor moved by keys. */
export function isTitle(item: Item): boolean {
  return item.isCurrentItem || (item.projectElement?.classList.contains("selected") ?? false)
}
