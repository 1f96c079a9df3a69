import { setCaretAtPoint, setCaretInContent } from "../../../editor/caret"
import { type ContentElement, getProject, nameContent, noteContent } from "../../screen/rows"

const within = (value: number, from: number, to: number) => Math.min(Math.max(value, from), to)

/** There is some air around each text. A press there puts the caret into the text beside it. Answers a pressed name. */
export function pressBesideText(event: MouseEvent): ContentElement | null {
  const { target, button, clientX, clientY, altKey, ctrlKey, metaKey, shiftKey } = event
  const container = (target as Element).closest?.(".page .name, .page .notes")
  if (!container || target !== container || button !== 0 || altKey || ctrlKey || metaKey || shiftKey) return null
  const row = getProject(container)!
  const isName = container.classList.contains("name")
  const content = isName ? nameContent(row) : noteContent(row)
  // A name's box reaches far to the left of its row.
  if (!content?.isContentEditable || clientX < row.getBoundingClientRect().left) return null

  event.preventDefault()
  const { left, right, top, bottom } = content.getBoundingClientRect()
  if (!setCaretAtPoint(content, within(clientX, left, right - 1), within(clientY, top + 1, bottom - 2))) {
    setCaretInContent(content, -1, -1, "doNotScroll")
  }
  return isName ? content : null
}
