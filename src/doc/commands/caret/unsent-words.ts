import { editsName, getCurrentlyFocusedContent, storedText } from "../../../editor/content"
import { mergeTexts } from "../../rules/merge-texts"
import { getProjectReferenceFromElement } from "../../screen/rows"

/**
 * Answers a function for the time after a change by others. Where the item whose text has the caret has left its list, or
 * can only be read now, it gives `current` as markup, with what the user has added since the service last heard of the
 * text: nobody has seen those words. Call this once the typed text has been saved.
 */
export function noteUnsentWords(): ((current?: string) => string | undefined) | undefined {
  const content = getCurrentlyFocusedContent()
  const reference = content && getProjectReferenceFromElement(content)
  // What is typed in a mirror is an edit of its original.
  const original = reference?.getItem()?.toDestination()
  const tree = original?.projectTree
  if (!tree) return undefined
  const text = storedText(reference!, content!)
  const isName = editsName(content!)
  for (const { type, data, undo_data } of tree.getUnsavedOperationList()) {
    if (type !== "edit" || data.projectid !== original.id) continue
    const before = isName ? undo_data?.previous_name : undo_data?.previous_description
    if (before == null) continue
    const isThere = () => !tree.isDefunct && !tree.isReadOnly() && tree.getItemById(original.id)
    return (current = "") => (isThere() ? undefined : mergeTexts(before, current, text))
  }
  return undefined
}
