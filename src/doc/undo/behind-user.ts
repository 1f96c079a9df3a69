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
  const result = view.keepPlace(
    () => {
      const result = change()
      letMirrorsCatchUp()
      return result
    },
    byFeature ? "feature" : "others",
  )
  forgetDeletionIfBack()
  return result
}
