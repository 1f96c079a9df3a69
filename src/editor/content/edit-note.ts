import { getProject, noteToEdit } from "../../doc/screen/rows"
import { platformFlags } from "../../org/platform/flags"
import { scrollRowsIntoView, setCaretInContent } from "../caret"

/** Opens the note of the row that holds the element, and puts the caret at its end. */
export function editNote(element: Element): void {
  const row = getProject(element)
  const note = row && noteToEdit(row)
  if (!note) return
  setCaretInContent(note, -1)
  // The note has its full height once it is drawn with the focus.
  if (!platformFlags.mobileLayout) queueMicrotask(() => scrollRowsIntoView([note], "down"))
}
