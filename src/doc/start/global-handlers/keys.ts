/*
 * Sends key presses to the page-wide shortcuts, shows tag deletion while certain keys are held,
 * and lets a plain arrow key replace a selection with a caret. The steps run in that order for
 * each press, and an open dialog stops them all.
 */
import { focusItemNameEnd, focusItemNameStart } from "../../../editor/caret"
import { isDialogOpen } from "../../../org/kit/layers/use-dialog-focus"
import type { Item } from "../../classes/item"
import {
  clearItemSelection,
  getSelectedItemsInOrder,
  isDragMode,
  keysMeanSelection,
  nextOutside,
} from "../../commands/selection"
import { dispatchKeyBindings, globalKeyBindings } from "../../commands/shortcuts"
import { getPreviousProject, rowToEdit } from "../../screen/rows"
import { showTagDeletion } from "./tags"

const tagDeleteKeys = ["Meta", "Alt"]

/** The page-wide shortcuts, and the arrows that turn a selection of items back into a caret. */
export function installKeyHandlers(): void {
  window.addEventListener("keydown", event => {
    // What is selected behind a dialog must not go by a key that is meant for the dialog.
    if (isDialogOpen()) return
    dispatchKeyBindings(event, globalKeyBindings)
    if (tagDeleteKeys.includes(event.key)) showTagDeletion(true)
    // Checked only after the shortcuts, which may need these modifiers themselves.
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey || isDragMode()) return
    const placeCaret = caretPlaces[event.key]
    if (!placeCaret) return
    if (!keysMeanSelection()) return
    // Read before the selection is cleared, since the caret's place depends on its first and last
    // item.
    const items = getSelectedItemsInOrder()
    event.preventDefault()
    clearItemSelection()
    placeCaret(items[0]!, items.at(-1)!)
  })
  window.addEventListener("keyup", event => {
    // Doesn't ask for a dialog: one that opened while the key was down must not leave the deletion
    // showing.
    if (tagDeleteKeys.includes(event.key)) showTagDeletion(false)
  })
}

const caretPlaces: Record<string, (first: Item, last: Item) => void> = {
  ArrowLeft: first => focusItemNameStart(rowToEdit(first)),
  ArrowRight: (_, last) => focusItemNameEnd(rowToEdit(last.lastVisibleLeaf)),
  ArrowUp(first) {
    const row = rowToEdit(first)
    focusItemNameStart(row && getPreviousProject(row))
  },
  // When nothing follows the selection, the caret goes to the end of its last visible row instead.
  ArrowDown(_, last) {
    const next = nextOutside(last)
    if (next) focusItemNameStart(rowToEdit(next))
    else focusItemNameEnd(rowToEdit(last.lastVisibleLeaf))
  },
}
