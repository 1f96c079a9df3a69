/*
 * Answers the page's copy and cut events for selected items and records which of the two came
 * last. A cut hands its deletion over as a callback to the copying, and a large one also shows a
 * message with a link to restore the items.
 */
import { ioc } from "../../../metal/registries"
import { MessageType } from "../../../org/ports/messages"
import type { Item } from "../../classes/item"
import { copyItemsToClipboard, setClipboardIsCut } from "../../commands/clipboard"
import { deleteProjects, NUM_DELETED_ITEMS_NEEDED_FOR_DROPDOWN_MESSAGE } from "../../commands/items/delete-items"
import { clearItemSelection, getSelectedEntries, itemsMeantByKeys, keysMeanSelection } from "../../commands/selection"
import { projectReferenceSubtreesContainAtLeastNProjects } from "../../screen/rows"

/** Copying and cutting of selected items. Text has handlers of its own. */
export function installClipboardHandlers(): void {
  document.addEventListener("copy", event => {
    setClipboardIsCut(false)
    const items = itemsMeantByKeys()
    if (items.length > 0) copyItemsToClipboard(items, event)
  })
  document.addEventListener("cut", event => {
    setClipboardIsCut(true)
    // The browser goes on with its own cut when the keys mean text. The mark above is set in that
    // case, too.
    if (!keysMeanSelection()) return
    const items = getSelectedEntries().filter(item => item.isDeletable())
    // With nothing deletable selected, the browser's cut is stopped as well.
    if (items.length === 0) event.preventDefault()
    else copyItemsToClipboard(items, event, () => finishCut(items))
  })
}

function finishCut(items: Item[]) {
  const isLarge = projectReferenceSubtreesContainAtLeastNProjects(
    items.map(item => item.projectReference),
    NUM_DELETED_ITEMS_NEEDED_FOR_DROPDOWN_MESSAGE,
  )
  // Asked before the deletion, while the items still have their place in the tree.
  const haveChildren = items.some(item => item.children.length > 0)
  deleteProjects(items, { skipSave: true, undoNoticeMark: isLarge })
  clearItemSelection()
  if (isLarge) ioc.maybe("messages")?.showMessage(cutMessage(items.length, haveChildren), false, MessageType.Cut)
}

function cutMessage(count: number, haveChildren: boolean): string {
  const items = count === 1 ? "1 item" : `${count} items`
  const descendants = haveChildren ? (count === 1 ? " (and its descendants)" : " (and their descendants)") : ""
  // Two items with children give "2 items (and their descendants) cut and added to clipboard." The
  // class `undelete` is what the page's click handler looks for.
  return `${items}${descendants} cut and added to clipboard. <a class="undelete" href="#">Restore.</a>`
}
