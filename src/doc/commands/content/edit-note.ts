import { focusItemNameStart, scrollRowsIntoView, setCaretInContent } from "../../../editor/caret"
import { platformFlags } from "../../../org/platform/flags"
import { getProject, noteContent } from "../rows"

const TRIES = 10

/** Opens the note of the row that holds the element, and puts the caret at its end. */
export function editNote(element: Element, tries = TRIES): void {
  const row = getProject(element)
  if (!row) return
  row.classList.add("noted")
  const note = noteContent(row)
  if (note) {
    setCaretInContent(note, -1)
    // The note has its full height once it is drawn with the focus.
    if (!platformFlags.mobileLayout) queueMicrotask(() => scrollRowsIntoView([note], "down"))
  } else if (tries > 0) {
    // A row draws its note once its name has had the focus.
    focusItemNameStart(row)
    setTimeout(() => editNote(row, tries - 1))
  }
}
