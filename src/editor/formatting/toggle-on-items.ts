/*
 * Gathers the names, and the notes of rows marked as noted, from the selection and its
 * descendants, without read-only rows and empty texts. The toggled texts are then written back and
 * saved in one batch.
 */
import { saveContent, setContentText } from "../../doc/commands/content"
import { filterReadOnlyProjects, nameContent, noteContent } from "../../doc/commands/rows"
import { getSelectedProjectsAndNavigableDescendants } from "../../doc/commands/selection"
import type { AttributeValue } from "../../doc/text/attribute-registry"
import { contentTextFromElement } from "../../doc/text/content-text"
import { runInOperationBatchSynchronously } from "../../doc/undo/batches"

/** Formats the whole names and notes of the selected items. When all have the format, all lose it. */
export function toggleAttributeOnSelectedItems(attribute: number, value?: AttributeValue): void {
  const rows = filterReadOnlyProjects(getSelectedProjectsAndNavigableDescendants())
  const contents = rows
    .flatMap(row => [nameContent(row), row.classList.contains("noted") ? noteContent(row) : null])
    .flatMap(content => (content ? { content, text: contentTextFromElement([content]) } : []))
    .filter(({ text }) => !text.isEmpty())
  if (!contents.length) return
  const lacking = contents.filter(({ text }) => !text.hasAttribute(attribute, value))
  runInOperationBatchSynchronously(() => {
    // When one of three texts lacks the format, only that one is toggled, since toggling the other
    // two would take it from them. When none lacks it, all three are toggled and lose it.
    for (const { content, text } of lacking.length ? lacking : contents) {
      text.toggleAttribute(0, text.getPlainText().length, attribute, value)
      setContentText(content, text.getText())
      saveContent(content)
    }
  })
}
