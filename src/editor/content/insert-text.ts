import { contentTextFromElement } from "../../doc/text/content-text"
import { isInOperationBatch, runInOperationBatch } from "../../doc/undo/batches"
import { getCaretInContent, setCaretInContent } from "../caret"
import { getCurrentlyFocusedContent } from "./focused-content"
import { saveContent } from "./save-content"
import { setContentText } from "./set-content-text"

/** Puts text at the caret of the name or note being edited. */
export async function insertText(text: string): Promise<void> {
  if (!isInOperationBatch()) return runInOperationBatch(() => insertText(text))
  const content = getCurrentlyFocusedContent()
  if (!content) return
  const caret = getCaretInContent(content)
  setContentText(content, contentTextFromElement([content]).insertAtCaret(text, caret).getText())
  setCaretInContent(content, caret.start + text.length)
  saveContent(content)
}
