/*
 * Builds the key handlers that act on whole selected items instead of text. Indenting, outdenting
 * and moving share one wrapper, which leaves out items in read-only trees and runs nothing when no
 * item remains. Copying as mirrors chooses its items by a separate lookup and needs no such
 * filter.
 */
import type { Item } from "../../../classes/item"
import { keepRowsInView } from "../../../screen/pointer"
import { copyMirrorLinks } from "../../clipboard"
import { indentOrOutdent, moveProjectsUpOrDown, tellOfMirrors } from "../../items"
import { getSelectedItemsInOrder, itemsMeantByKeys, keysMeanSelection, selectEntries } from "../../selection"

/** Runs an action on the selected items that may be changed. */
function onSelection(action: (items: Item[]) => void) {
  return (event: KeyboardEvent): void => {
    // Comes before the test, so the browser's own action is cancelled even when no item is
    // changed.
    event.preventDefault()
    if (!keysMeanSelection()) return
    const items = selectEntries().filter(item => !item.projectReference.isInReadOnlyTree())
    if (items.length) action(items)
  }
}

export const indentSelection = onSelection(items => indentOrOutdent(items, "indent", true))
export const outdentSelection = onSelection(items => indentOrOutdent(items, "outdent", true))

export const moveSelection = (direction: "up" | "down") =>
  onSelection(items => {
    moveProjectsUpOrDown(items, direction, true)
    // The selection is read again after the move, so the rows are taken in their new order.
    keepRowsInView(getSelectedItemsInOrder().map(item => item.projectReference))
  })

/** The next paste makes mirrors of the selected items. */
export function copyMirrorsOfSelectedItems(event?: Event): void {
  event?.preventDefault()
  const items = itemsMeantByKeys()
  if (!items.length) return
  tellOfMirrors(copyMirrorLinks(items))
}
