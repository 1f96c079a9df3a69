import { clearItemUnsaved } from "../../classes/item-data"
import type { Reference } from "../../classes/reference"
import { contentTextFromElement, parseContentText } from "../../text/content-text"
import { finishOperationBatch, isInOperationBatch, startOperationBatch } from "../../undo/batches"
import { getProjectReferenceFromElement } from "../rows"
import { getCurrentlyFocusedContent } from "./focused-content"

const PAUSE = 500

let waiting: { element: Element; timer: ReturnType<typeof setTimeout> } | undefined

/** Whether a content element edits its item's name; otherwise it edits the note. */
export function editsName(content: Element): boolean {
  return content.parentElement?.classList.contains("name") ?? false
}

export function storedText(reference: Reference, content: Element): string {
  return (editsName(content) ? reference.getName() : reference.getNote()) ?? ""
}

/** Turns the text of a name or note into an edit of its item. */
export function saveContent(content: Element): void {
  // Saving one row must not drop what was typed into another a moment ago.
  const other = stopWaiting()
  if (other && other !== content && other.isConnected) saveNow(other)
  saveNow(content)
}

/** Saves after a pause in typing. A keystroke costs one timer. */
export function saveContentDebounced(content: Element): void {
  const other = stopWaiting()
  if (other && other !== content && other.isConnected) saveNow(other)
  waiting = {
    element: content,
    timer: setTimeout(() => {
      waiting = undefined
      saveNow(content)
    }, PAUSE),
  }
}

export function saveEditingContent(): void {
  const content = getCurrentlyFocusedContent() ?? waiting?.element
  if (content?.isConnected) saveContent(content)
}

function stopWaiting(): Element | undefined {
  const element = waiting?.element
  clearTimeout(waiting?.timer)
  waiting = undefined
  return element
}

function saveNow(content: Element): void {
  if (content.classList.contains("readOnly")) return
  const reference = getProjectReferenceFromElement(content)
  const item = reference.getItem()
  if (!item || reference.isReadOnly()) return

  const text = contentTextFromElement([content]).getText()
  const stored = storedText(reference, content)
  // Markup from elsewhere may read back in another form. What the user didn't touch stays as it is stored.
  if (!item.unsaved && (text === stored || text === parseContentText(stored).getText())) return
  const own = !isInOperationBatch()
  // Opening a batch saves the text being edited, which is what runs here.
  if (own) startOperationBatch(true)
  try {
    if (editsName(content)) reference.applyLocalEdit(text, null)
    else reference.applyLocalEdit(null, text)
    clearItemUnsaved(item)
  } finally {
    if (own) finishOperationBatch()
  }
}
