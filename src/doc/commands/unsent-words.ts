import { editsName, getCurrentlyFocusedContent, storedText } from "../../editor/content"
import { mergeTexts } from "../rules/merge-texts"
import { getProjectReferenceFromElement } from "../screen/rows"

/**
 * Answers what the user has put into the text that has the caret, as markup, since the service last heard of it: whoever
 * takes the row away meanwhile hasn't seen that. Call it when typed text has been saved, and its answer when the words are
 * needed.
 */
export function noteUnsentWords(): (() => string) | undefined {
  const content = getCurrentlyFocusedContent()
  const reference = content && getProjectReferenceFromElement(content)
  const source = reference?.getItem()?.toSource()
  const tree = source?.projectTree
  if (!tree) return undefined
  const text = storedText(reference!, content!)
  const isName = editsName(content!)
  for (const { type, data, undo_data } of tree.getUnsavedOperationList()) {
    if (type !== "edit" || data.projectid !== source.id) continue
    const before = isName ? undo_data?.previous_name : undo_data?.previous_description
    if (before != null) return () => mergeTexts(before, "", text)
  }
  return undefined
}
