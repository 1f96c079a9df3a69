import { placeDeferredCaret, setCaretInContent, textNodesIn } from "../../../../editor/caret"
import {
  endTyping,
  getCurrentlyFocusedContent,
  isComposing,
  noteCaretBeforeEdit,
  saveEditingContent,
  toggleContentAttribute,
} from "../../../../editor/content"
import { closeTagAutocomplete } from "../../../../editor/signals"
import { hooks } from "../../../../metal/registries"
import { platformFlags } from "../../../../org/platform/flags"
import { pressEnter } from "../../../commands/keys"
import type { ContentElement } from "../../../screen/rows"
import { AttributeType } from "../../../text/attribute-registry"
import { changeOutline } from "../../../undo/change-outline"
import { redo, undo } from "../../../undo/undo"
import type { TextElement } from "./edited-text"

// One listener for all texts, since long pages have thousands.
globalThis.document?.addEventListener("beforeinput", event => {
  const active = document.activeElement
  // The engine takes back what was last typed anywhere: for a dialog or a field, that may lie in a text behind it.
  if (event.inputType.startsWith("history") && event.target !== active && !active?.matches(".content")) {
    event.preventDefault()
    return
  }
  // What is cut or dragged away is told to the element around the selection.
  const content = (event.target as Element).closest<TextElement>(".content")
  const editor = content?.editor
  if (!editor) return
  const hasLineFeed = event.cancelable && event.data?.includes("\n")
  const action = hasLineFeed ? insertLines : actions[event.inputType]
  // Of the keys only those that type are held back: Ctrl+Backspace, menus and drops come through here.
  if (editor.item?.isReadOnly()) event.preventDefault()
  else if (action) {
    event.preventDefault()
    action(content, event)
  } else {
    if (!isComposing()) {
      // Undo refuses what a Mac has corrected. On phones, each guess of a dictation takes the place of the last in this way.
      const isCorrection = platformFlags.macOS && replacesWord(event)
      // Android's keyboards, too, select what they replace or delete.
      const caret = isCorrection || platformFlags.android ? content.editedText?.caret.caret : undefined
      if (isCorrection) endTyping(caret)
      noteCaretBeforeEdit(content, caret)
      holdLastLine(content, event.getTargetRanges()[0])
    }
    hooks("editor:beforeinput", { editor, event }, undefined)
  }
})

/** Quotation marks are replaced, too, but hardly ever refused. */
const replacesWord = ({ data, dataTransfer }: InputEvent) =>
  !window.getSelection()?.isCollapsed && (data ?? dataTransfer?.getData("text/plain") ?? "").length > 1

/**
 * Firefox doesn't hold a last line open that an edit empties: what is typed next, or in place of the line, would join the
 * one above. With a line feed behind it the line stays, and a feed that is left over isn't stored.
 */
export function holdLastLine(content: ContentElement, target: AbstractRange | undefined): void {
  if (!target || target.collapsed) return
  const last = textNodesIn(content).at(-1)
  if (target.endContainer !== last || target.endOffset < last.length || last.data.endsWith("\n")) return
  const before = document.createRange()
  before.setStart(content, 0)
  before.setEnd(target.startContainer, target.startOffset)
  if (String(before).endsWith("\n")) last.appendData("\n")
}

const format = (attribute: string) => (content: ContentElement) =>
  toggleContentAttribute(content, AttributeType[attribute]!)

/**
 * Taken over from the engine: its menu's undo knows nothing of the outline, and its formats and paragraphs are other
 * elements than ours.
 */
const actions: Record<string, (content: ContentElement) => void> = {
  formatBold: format("Bold"),
  formatItalic: format("Italic"),
  formatUnderline: format("Underline"),
  historyUndo: () => undo(),
  historyRedo: () => redo(),
  // Some keyboards send no key for Enter.
  insertParagraph: content => pressEnter({ currentTarget: content, preventDefault() {} }),
}

/** Text expanders, dictation and keyboards' own clipboards type several lines at once, and the engine would join them. */
function insertLines(content: ContentElement, { data }: InputEvent) {
  // While it is open, it keeps Enter for itself.
  closeTagAutocomplete()
  changeOutline(() => {
    // A paste drops the line feeds at its ends, and what is written there would join.
    for (const part of data!.replaceAll("\r\n", "\n").split(/(?<=^\n)|(?=\n$)/)) {
      placeDeferredCaret()
      const current = getCurrentlyFocusedContent() ?? content
      if (part === "\n") actions.insertParagraph!(current)
      else pasteText(current, part)
    }
    saveEditingContent()
  })
}

function pasteText(content: ContentElement, text: string) {
  const clipboardData = new DataTransfer()
  clipboardData.setData("text/plain", text)
  content.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }))
}

let dragStartedHere = false
globalThis.document?.addEventListener("dragstart", () => {
  dragStartedHere = true
})
globalThis.document?.addEventListener("dragend", () => {
  dragStartedHere = false
})

/** Text from elsewhere comes in as plain text: its markup could bring pictures that load from their servers. */
export function dropForeignText(content: ContentElement, event: DragEvent): boolean {
  const text = event.dataTransfer?.getData("text/plain")
  if (dragStartedHere || !text || event.dataTransfer?.files.length) return false
  event.preventDefault()
  const range = document.caretRangeFromPoint?.(event.clientX, event.clientY)
  setCaretInContent(content, -1)
  if (range && content.contains(range.startContainer)) {
    const selection = window.getSelection()
    selection?.removeAllRanges()
    selection?.addRange(range)
  }
  document.execCommand("insertText", false, text.replace(/\s+/g, " "))
  return true
}
