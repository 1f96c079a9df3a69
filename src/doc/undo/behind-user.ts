import { view } from "../../org/ports/view"
import { letMirrorsCatchUp } from "../classes/mirrors/watching"
import { forgetDeletionIfBack } from "./undo"

/**
 * Takes in what came from elsewhere, of the outline or of what shows of it. What the user has typed is saved first. His
 * place, caret and selection stay, and so does the row in which he writes.
 *
 * What a feature changes by itself needs more: `changeOutline` calls this for it, with `byFeature`.
 */
export function changeBehindUser<T>(change: () => T, byFeature = false): T {
  // As an operation, typed text joins a merge. The focus stays: taking it away would close lists and blink.
  view.saveEditingContent(true)
  const state = view.saveClientViewState()
  const rescueCaret = view.keepCaretThroughMerge(state, byFeature)
  const keepRow = view.keepWrittenRow()
  const result = change()
  letMirrorsCatchUp()
  keepRow()
  view.restoreClientViewState(state, { scrollToFocusBehavior: "doNotScroll" })
  rescueCaret()
  forgetDeletionIfBack()
  return result
}
