import { editsName, getCurrentlyFocusedContent } from "../../../editor/content"

/**
 * A note shrinks when it loses the focus, which a press elsewhere takes at once. The rows below would move under the
 * pointer: its click would miss, or count as a drag across them. So the note keeps its size until the button is up.
 */
export function holdNoteOpen(event: MouseEvent): void {
  const content = getCurrentlyFocusedContent()
  const note = content && !editsName(content) ? content.closest(".notes") : null
  if (!note || event.button !== 0) return
  note.classList.add("heldOpen")
  const listeners = new AbortController()
  const release = () => {
    listeners.abort()
    note.classList.remove("heldOpen")
  }
  for (const type of ["mouseup", "dragend"]) window.addEventListener(type, release, { signal: listeners.signal })
}
