import { ioc } from "../../../metal/registries"
import { MessageType } from "../../../org/ports/messages"
import { pageActions } from "../../../org/ports/page"
import { deleteProjects, NUM_DELETED_ITEMS_NEEDED_FOR_DROPDOWN_MESSAGE } from "../../commands/items/delete-items"
import {
  filterProjectsBy,
  getProjectReferencesFromElements,
  projectReferenceSubtreesContainAtLeastNProjects,
  type Row,
} from "../../commands/rows"
import { clearItemSelection, getSelectedProjectElements } from "../../commands/selection"

/** Copying and cutting of selected items. Text has handlers of its own. */
export function installClipboardHandlers(): void {
  document.addEventListener("copy", event => {
    pageActions.setClipboardIsCut(false)
    const rows = getSelectedProjectElements()
    if (rows.length > 0) pageActions.copyItemsToClipboard(rows, event)
  })
  document.addEventListener("cut", event => {
    pageActions.setClipboardIsCut(true)
    const selected = getSelectedProjectElements()
    if (selected.length === 0) return
    const rows = filterProjectsBy(selected, reference => reference.getItem()?.isDeletable() ?? false)
    if (rows.length === 0) event.preventDefault()
    else pageActions.copyItemsToClipboard(rows, event, () => finishCut(rows))
  })
}

function finishCut(rows: Row[]) {
  const references = getProjectReferencesFromElements(rows)
  const isLarge = projectReferenceSubtreesContainAtLeastNProjects(
    references,
    NUM_DELETED_ITEMS_NEEDED_FOR_DROPDOWN_MESSAGE,
  )
  const haveChildren = references.some(reference => reference.getChildren().length > 0)
  deleteProjects(rows, { skipSave: true, undoNoticeMark: isLarge })
  clearItemSelection()
  if (isLarge) ioc.maybe("messages")?.showMessage(cutMessage(rows.length, haveChildren), false, MessageType.Cut)
}

export function cutMessage(count: number, haveChildren: boolean): string {
  const items = count === 1 ? "1 item" : `${count} items`
  const descendants = haveChildren ? (count === 1 ? " (and its descendants)" : " (and their descendants)") : ""
  return `${items}${descendants} cut and added to clipboard. <a class="undelete" href="#">Restore.</a>`
}
