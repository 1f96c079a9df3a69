import { view } from "../../org/ports/view"
import { letMirrorsCatchUp } from "../classes/mirrors/watching"

/**
 * Makes a change of the outline, or of what shows of it, that the user didn't ask for just now: it came from elsewhere, or
 * a feature makes it by itself. What he has typed is saved first. His place, caret and selection stay, and so does the
 * row in which he writes.
 */
export function changeBehindUser<T>(change: () => T): T {
  // As an operation, typed text joins a merge. The focus stays: taking it away would close lists and blink.
  view.saveEditingContent()
  const state = view.saveClientViewState()
  const rescueCaret = view.keepCaretThroughMerge(state)
  const keepRow = view.keepWrittenRow()
  const result = change()
  letMirrorsCatchUp()
  keepRow()
  view.restoreClientViewState(state, { scrollToFocusBehavior: "doNotScroll" })
  rescueCaret()
  return result
}
