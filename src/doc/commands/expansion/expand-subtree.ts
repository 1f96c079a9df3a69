import { shell } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import type { Row } from "../../screen/rows"

export function expandAllDescendantsOfProject(row: Row): void {
  getProjectReferenceFromDomProject(row).expandOrCollapseAllDescendants(true)
  void shell.rerenderApp()
}

export function collapseAllDescendantsOfProject(row: Row): void {
  getProjectReferenceFromDomProject(row).expandOrCollapseAllDescendants(false)
  void shell.rerenderApp()
}

export function expandAllForItem(item: Item): void {
  item.projectReference.expandOrCollapseAllDescendants(true)
  void shell.rerenderApp()
}

/** Closes everything below the item, and the item too unless it is the zoomed one. */
export function collapseAllForItem(item: Item): void {
  const staysOpen = item.isCurrentItem && item.isExpanded
  item.projectReference.expandOrCollapseAllDescendants(false)
  if (staysOpen) item.isExpanded = true
  void shell.rerenderApp()
}
