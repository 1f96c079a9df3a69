import type { Item } from "../../doc/classes/item"
import type { Reference } from "../../doc/classes/reference"
import type { OperationBatch } from "../../doc/operations/current-batch"
import { clearItemUnsaved, setItemUnsaved } from "../../doc/operations/item-data"
import { LONGEST_TEXT } from "../../doc/rules/longest-text"
import { mergeTexts } from "../../doc/rules/merge-texts"
import {
  type ContentElement,
  getProjectReferenceFromElement,
  nameContent,
  noteToEdit,
  rowToEdit,
} from "../../doc/screen/rows"
import { type ContentText, contentTextFromElement, parseContentText } from "../../doc/text/content-text"
import { locateLinks } from "../../doc/text/kinds/link"
import { finishOperationBatch, isInOperationBatch, startOperationBatch } from "../../doc/undo/batches"
import { getNewestUndoStep, joinNewestStep } from "../../doc/undo/undo"
import { platformFlags } from "../../org/platform/flags"
import { shell } from "../../org/ports/shell"
import { type ClientViewState, view, withoutHalfTyped } from "../../org/ports/view"
import { monotonicNow } from "../../org/util/monotonic-now"
import { debounce } from "../../org/util/rate-limit"
import { type CaretOffsets, getCaretInContent, plainTextIn, setCaretInContent } from "../caret"
import { isComposing } from "./composition"
import { getCurrentlyFocusedContent } from "./focused-content"

const PAUSE = 500

let waiting: Element | undefined
/** Where the caret stood before the user typed what waits to be saved. */
let typedFrom: { element: Element; caret: CaretOffsets; plainText: string } | undefined
let lastTyped = 0
/** The step of a text that was saved in the midst of typing. What is typed before the next pause belongs to it. */
let unfinished: OperationBatch | undefined
/** Text is often saved because it loses the focus. Until that is done it is still what the user was editing. */
let beingSaved: Element | undefined

export const getContentBeingSaved = () => beingSaved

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

/** The text is about to change: undoing the change will bring the caret back to where it is now. */
export function noteCaretBeforeEdit(content: Element, caret?: CaretOffsets): void {
  if (waiting === content) return
  typedFrom = { element: content, caret: caret ?? getCaretInContent(content), plainText: plainTextIn(content) }
  if (monotonicNow() > lastTyped + PAUSE && !isComposing(content)) unfinished = undefined
}

/** The user is typing, and the newest step has only made room for it: one undo takes back both. */
export function letTypingJoinNewestStep(): void {
  unfinished = getNewestUndoStep()
  lastTyped = monotonicNow()
}

/** Saves after a pause in typing. */
export function saveContentDebounced(content: Element): void {
  if (waiting !== content) {
    const other = stopWaiting()
    if (other?.isConnected) saveNow(other)
  }
  // Marked as unsaved, the typed text isn't replaced when a change from elsewhere draws the row.
  const item = getProjectReferenceFromElement(content).getItem()
  if (item) setItemUnsaved(item, true)
  waiting = content
  lastTyped = monotonicNow()
  saveAfterPause()
}

const saveAfterPause = debounce(saveWaiting, PAUSE)

/** As after a pause: undo takes back what comes next alone. Redo brings the caret to where the user has it. */
export function endTyping(caret?: CaretOffsets): void {
  const former = placeBehindNewestStep()
  saveAfterPause.flush()
  unfinished = undefined
  const place = placeBehindNewestStep()
  // Without anything to save, it may be that of another text.
  if (place && place !== former && caret) Object.assign(place.caret, caret)
}

// Steps are kept inverted.
const placeBehindNewestStep = () => getNewestUndoStep()?.preBatchClientViewState.editingContentInfo

function saveWaiting(end?: Event): void {
  if (!waiting) return
  // Many keyboards hold the last word until the next key. Undo would bring back half of it, so the step goes on to its end.
  // On Android, that end may be a correction, and undo refuses it.
  const isHeld = isComposing(waiting) && !platformFlags.android
  if (isHeld) waiting.addEventListener("compositionend", saveWaiting, { once: true })
  // The word was deleted: undo brings it back.
  else if (end instanceof CompositionEvent && !end.data) unfinished = undefined
  saveEditingContent(isHeld)
  if (!isHeld) unfinished = undefined
}

/** `isTypingOn`: saved in the midst of typing, as for a change from elsewhere. What is typed next still joins this step. */
export function saveEditingContent(isTypingOn = false): void {
  const content = getCurrentlyFocusedContent() ?? waiting
  const newest = getNewestUndoStep()
  if (content?.isConnected) saveContent(content)
  if (isTypingOn && getNewestUndoStep() !== newest) unfinished = getNewestUndoStep()
}

function stopWaiting(): Element | undefined {
  const element = waiting
  waiting = undefined
  saveAfterPause.cancel()
  return element
}

function saveNow(content: Element): void {
  saveIfChanged(content)
  if (typedFrom?.element === content) typedFrom = undefined
  // A word that was saved while it is being composed goes on without another beginning.
  if (isComposing(content)) noteCaretBeforeEdit(content)
}

function saveIfChanged(content: Element): void {
  if (content.classList.contains("readOnly")) return
  const reference = getProjectReferenceFromElement(content)
  const item = reference.getItem()
  if (!item || reference.isReadOnly()) return

  const stored = storedText(reference, content)
  const read = () => contentTextFromElement([content]).getText()
  // What the user didn't touch stays as it is stored, though it may read back in another form and with links found in it.
  const isUntouched = (text: string) => !item.unsaved && (text === stored || text === textAsShown(stored))
  let text = read()
  if (isUntouched(text)) return
  if (!item.unsaved && typedFrom?.element !== content) {
    // A command may have changed the item a moment ago, and its row still shows the text from before.
    shell.drawNow()
    text = read()
    if (isUntouched(text)) return
  }
  const element = content as ContentElement
  const storedContent = () => (editsName(content) ? item.nameContentText : item.noteContentText)
  const seen = element.shownText ?? storedContent()
  // Others may have written here since the text was drawn.
  const theirs = seen === storedContent() ? stored : textAsShown(stored, seen)
  const merged = seen === storedContent() ? text : mergeTexts(seen.getText(), theirs, text)
  if (!item.unsaved && merged !== text && merged === theirs) return
  const newest = getNewestUndoStep()
  runAsEdit(content, () => {
    if (editsName(content)) reference.applyLocalEdit(merged, null)
    else reference.applyLocalEdit(null, merged)
    clearItemUnsaved(item)
  })
  element.shownText = merged === text ? storedContent() : parseContentText(text)
  // A letter deleted again at once makes no step, and the newest one may be a split or a format.
  if (unfinished && getNewestUndoStep() !== newest) joinNewestStep(unfinished)
  if (merged.length > LONGEST_TEXT) followEnd(element, item)
}

/**
 * Reads a text from which a command moves words to another item. Others may have written in it while it couldn't be drawn,
 * as during a composition: that is shown first, or the command would delete it.
 */
export function readToMove(content: ContentElement): ContentText {
  const item = getProjectReferenceFromElement(content).getItem()
  const stored = editsName(content) ? item?.nameContentText : item?.noteContentText
  if (content.shownText !== stored && !isComposing(content)) {
    saveContent(content)
    shell.drawNow()
  }
  return contentTextFromElement([content])
}

/** The end of a text that was too long is in a new item below by now. If the caret was in it, it follows. */
function followEnd(content: ContentElement, item: Item): void {
  if (content !== getCurrentlyFocusedContent()) return
  const { end } = getCaretInContent(content)
  // Opening the original doesn't open its mirrors.
  item.isExpanded = true
  shell.drawNow()
  const { length } = plainTextIn(content)
  const row = end > length && item.children[0] ? rowToEdit(item.children[0]) : null
  if (row) setCaretInContent(editsName(content) ? nameContent(row) : noteToEdit(row), end - length)
}

/** With links, but only those that stand in the text which the user has seen, if that is given. */
function textAsShown(markup: string, seen?: ContentText): string {
  const text = parseContentText(markup)
  locateLinks(text.string, seen && (address => seen.getPlainText().includes(address)))
  return text.getText()
}

/** Runs an action as the step that holds what was typed last. Undoing it brings the caret to where the typing began. */
export function runAsEdit(content: Element, action: () => void): void {
  const own = !isInOperationBatch()
  beingSaved = content
  try {
    // `true` leaves out saving the text first: that is what the action does.
    if (own) startOperationBatch(true, viewBeforeTyping(content))
    action()
  } finally {
    if (own) finishOperationBatch()
    beingSaved = undefined
  }
}

function viewBeforeTyping(content: Element): ClientViewState {
  const state = view.saveClientViewState(withoutHalfTyped)
  if (state.editingContentInfo && typedFrom?.element === content) {
    const { caret, plainText } = typedFrom
    Object.assign(state.editingContentInfo, { caret, plainText })
  }
  return state
}
