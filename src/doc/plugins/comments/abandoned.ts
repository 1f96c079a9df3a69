import { hooks } from "../../../metal/registries"
import type { Item } from "../../classes/item"
import { holdsCaret } from "../../commands/caret"
import { getSelectedItems } from "../../commands/selection"
import { changeOutline } from "../../undo/change-outline"
import { isChangedElsewhereNow } from "../../undo/from-elsewhere"
import { findUndoStep, forgetStepsIfNewest, getNewestUndoStep } from "../../undo/undo"

let watching: AbortController | undefined

/** Whoever begins a comment and leaves it, or the page, without a word hasn't commented. */
export function removeIfAbandoned({ projectReference, name }: Item): void {
  const removeUnlessWritten = () => {
    // What a mirror shows can't be deleted itself.
    const comment = projectReference.toSource().getItem()
    if (!comment) return
    // A reply begins with mentions.
    const isEmpty = comment.name === name && !comment.note && !comment.ch.length && !comment.isCompleted
    // Another window of the user may go on with it.
    if (isChangedElsewhereNow(comment) || !hooks("item:is-empty", comment, isEmpty)) return
    const beginning = findUndoStep(({ type, data }) => type === "delete" && data.projectid === comment.id)
    const undoStep = getNewestUndoStep() ?? "none"
    changeOutline(() => comment.applyLocalDelete(), { undoStep, behindUser: true })
    if (beginning) forgetStepsIfNewest([beginning])
  }
  // On a touch screen the caret comes later.
  let hasHadCaret = false
  const check = () => {
    const comment = projectReference.getItem()
    if (comment && holdsCaret(comment)) hasHadCaret = true
    else if (hasHadCaret && !getSelectedItems().length) removeUnlessWritten()
  }

  watching?.abort()
  watching = new AbortController()
  const { signal } = watching
  // The element that takes the focus has it only after these events.
  for (const type of ["focusin", "focusout"]) document.addEventListener(type, () => setTimeout(check), { signal })
  setTimeout(check)
  // Before the browser's storage takes the page's last changes.
  window.addEventListener("pagehide", removeUnlessWritten, { signal, capture: true })
}
