import { shell } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import type { Row } from "../../screen/rows"

export const expandAllDescendantsOfProject = (row: Row): void => setAll(getProjectReferenceFromDomProject(row), true)
export const collapseAllDescendantsOfProject = (row: Row): void => setAll(getProjectReferenceFromDomProject(row), false)
export const expandAllForItem = (item: Item): void => setAll(item.projectReference, true)

/** Closes everything below the item, and the item too unless it is the zoomed one. */
export function collapseAllForItem(item: Item): void {
  const staysOpen = item.isCurrentItem && item.isExpanded
  setAll(item.projectReference, false)
  if (staysOpen) item.isExpanded = true
}

function setAll(reference: Reference, isOpen: boolean) {
  reference.expandOrCollapseAllDescendants(isOpen)
  void shell.rerenderApp()
}
