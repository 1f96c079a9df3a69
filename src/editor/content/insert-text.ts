import { contentTextFromElement } from "../../doc/text/content-text"
import { changeOutline } from "../../doc/undo/change-outline"
import { getCaretInContent, setCaretInContent } from "../caret"
import { setComposing } from "./composition"
import { getCurrentlyFocusedContent } from "./focused-content"
import { noteCaretBeforeEdit, saveContent } from "./save-content"
import { setContentText } from "./set-content-text"

/** Types a sign for the user, with a blank before it where a word ends. Suggestions open as they do for a key. */
export function insertAccessoryText(text: string): void {
  const content = getCurrentlyFocusedContent()
  if (!content) return
  const before = contentTextFromElement([content]).getPlainText()[getCaretInContent(content).start - 1] ?? " "
  noteCaretBeforeEdit(content)
  setComposing(null)
  for (const sign of /\s/.test(before) ? text : ` ${text}`) document.execCommand("insertText", false, sign)
}

/** Puts text at the caret of the name or note being edited. */
export async function insertText(text: string): Promise<void> {
  changeOutline(() => {
    const content = getCurrentlyFocusedContent()
    if (!content) return
    const caret = getCaretInContent(content)
    setContentText(content, contentTextFromElement([content]).insertAtCaret(text, caret).getText())
    setCaretInContent(content, caret.start + text.length)
    saveContent(content)
  })
}
