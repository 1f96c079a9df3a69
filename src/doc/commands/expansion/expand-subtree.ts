import { isOnScreen } from "../../../editor/caret"
import { shell } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import { findOnPage } from "../../classes/item-visibility"
import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import type { Row } from "../../screen/rows"
import { getWrittenItem } from "../caret"

export const expandAllDescendantsOfProject = (row: Row): void => setAll(getProjectReferenceFromDomProject(row), true)
export const collapseAllDescendantsOfProject = (row: Row): void => setAll(getProjectReferenceFromDomProject(row), false)
export const expandAllForItem = (item: Item): void => keepWrittenRow(() => setAll(item.projectReference, true))

/** Closes everything below the item, and the item too unless it is the zoomed one. */
export function collapseAllForItem(item: Item): void {
  keepWrittenRow(() => {
    const staysOpen = item.isCurrentItem && item.isExpanded
    setAll(item.projectReference, false)
    if (staysOpen) item.isExpanded = true
  })
}

/** The row in which the user writes stays where it is in the window. If a closed list hides it, that is there instead. */
function keepWrittenRow(change: () => void) {
  const written = getWrittenItem()
  const row = written?.projectElement
  const top = row && isOnScreen(row) ? row.getBoundingClientRect().top : undefined
  change()
  const shown = top !== undefined && [written!, ...written!.getAncestors()].find(findOnPage())
  if (shown) shell.showPlace({ reference: shown.projectReference, top })
}

function setAll(reference: Reference, isOpen: boolean) {
  reference.expandOrCollapseAllDescendants(isOpen)
  void shell.rerenderApp()
}
