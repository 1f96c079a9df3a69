import { type ClientViewState, view } from "../../org/ports/view"

/** What a step brings back: the place and the caret, not the half-typed text or its list of tags. */
export function saveClientViewStateForUndoRedo(): ClientViewState {
  return view.saveClientViewState({ editingContentText: false, tagAutocompleterState: false })
}
