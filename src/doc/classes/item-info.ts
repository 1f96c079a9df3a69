/*
 * Takes a snapshot of an item's flags for debugging, with a `toString` that sums them up in one
 * line.
 */
import { search } from "../../org/ports/search"
import type { ProjectItem } from "./project-item"
import { isTemplate } from "./templates"

/** What a developer wants to see of an item at a glance. */
export interface ItemInfo extends Record<string, unknown> {
  itemTypeName: string
  /**
   * Holds the item's own `pt`, not true or false; the text only asks whether there is one.
   */
  isInEmbeddedSubtree: unknown
  isInDom: boolean
  template: boolean
  hasSearchResults: unknown
  readOnly: boolean
  inSearch: boolean
  toString(): string
}

export function describeItem(item: ProjectItem): ItemInfo {
  return {
    itemTypeName: "ProjectItem",
    isInEmbeddedSubtree: item.pt,
    isInDom: item.inDom,
    template: isTemplate(item),
    hasSearchResults: item.search_result,
    readOnly: item.isReadOnly() && !item.isRoot,
    inSearch: search.isSearchActive(),
    toString: toText,
  }
}

function toText(this: ItemInfo): string {
  const flags = [
    this.template && " template",
    this.readOnly && " readonly",
    this.isInEmbeddedSubtree && " embedded",
    this.inSearch && " inSearch",
    this.hasSearchResults && " hasSearchResult",
  ]
  // Each flag brings its own space, so a read-only template in the page can give
  // `ProjectItem:[inDom=true template readonly]`.
  return `${this.itemTypeName}:[inDom=${this.isInDom}${flags.filter(Boolean).join("")}]`
}
