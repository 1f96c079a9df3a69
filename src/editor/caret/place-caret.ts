import { flushSync } from "react-dom"
import { animationsAreInProgress } from "../../doc/screen/motion/transition"
import {
  COMMENTS_HEADER_CLASS,
  getPreviousProject,
  getProject,
  getProjectReferenceFromElement,
  nameContent,
} from "../../doc/screen/rows"
import { HEADER_HEIGHT } from "../../org/kit/style/units"
import { platformFlags } from "../../org/platform/flags"
import { pageGlobals } from "../../org/platform/page-globals"
import { getCaretCoordinates } from "./caret-geometry"
import { deferCaret, forgetDeferredCaret } from "./deferred-caret"
import { getCaretInContent, plainTextIn, rangeForOffsets } from "./text-offsets"

export type ScrollBehaviourOnFocus = "doNotScroll" | "doNotScrollIfOnScreen" | null

const NEAR_THE_EDGE = 100

/** Selects plain-text offsets in a name or note; -1 stands for the end of the text. */
export function setCaretInContent(
  wanted: HTMLElement | null | undefined,
  start: number,
  end = start,
  scroll: ScrollBehaviourOnFocus = null,
  noFocus = false,
): void {
  const content = textFor(wanted)
  // During an animation, the page would be scrolled to where the moving row is at this moment.
  const scrollsAstray = scroll !== "doNotScroll" && animationsAreInProgress()
  if (!content || scrollsAstray || pageGlobals.READ_ONLY_MAIN_TREE) return
  if (platformFlags.mobileLayout) {
    // A text that is only drawn anew may be the one that the caret is leaving.
    if (!noFocus) forgetDeferredCaret()
    content.setAttribute("contenteditable", "true")
  }
  if (!noFocus) {
    const stays =
      (content === document.activeElement && isOnScreen(content, -HEADER_HEIGHT)) ||
      scroll === "doNotScroll" ||
      (scroll === "doNotScrollIfOnScreen" && isOnScreen(content))
    const leavesNote = document.activeElement?.matches(".notes > .content")
    content.focus({ preventScroll: true })
    if (!stays) {
      // Or the note would fold afterwards, and the row would be far from where the page was scrolled.
      if (leavesNote) flushSync(() => {})
      bringIntoView(content, start)
    }
  }
  const length = lengthWithoutFinalBreak(content)
  const limit = (offset: number) => (offset === -1 ? length : Math.min(offset, length))
  selectRange(rangeForOffsets(content, limit(start), limit(end)), limit(start) === 0 && limit(end) === 0 && content)
}

/** Puts the caret where a press would. Answers whether the text reaches there. */
export function setCaretAtPoint(content: HTMLElement, x: number, y: number): boolean {
  // Found first: with the focus, a note above may fold. Older versions of Firefox can't tell.
  const range = document.caretRangeFromPoint?.(x, y)
  if (!range || !content.contains(range.startContainer)) return false
  content.focus({ preventScroll: true })
  window.getSelection()?.collapse(range.startContainer, range.startOffset)
  return true
}

/** Letters typed in the header of comments would be lost: the row above takes the caret instead. */
function textFor(content: HTMLElement | null | undefined): HTMLElement | null | undefined {
  const row = content?.classList.contains(COMMENTS_HEADER_CLASS) ? getProject(content) : null
  if (!row) return content
  const above = getPreviousProject(row)
  return above === row ? undefined : textFor(nameContent(above))
}

/** The engine would put any text beyond the window's edge into its middle: walking down a list would go in jumps. */
function bringIntoView(content: HTMLElement, offset: number): void {
  let block: ScrollLogicalPosition = isOnScreen(content, NEAR_THE_EDGE) ? "nearest" : "center"
  // Of a text that doesn't fit, the end with the caret must show.
  if (content.offsetHeight > window.innerHeight - NEAR_THE_EDGE && offset <= 0) block = offset === 0 ? "start" : "end"
  content.scrollIntoView({ block })
}

/** As much as the engine leaves, in px. */
const ROOM_AROUND_CARET = 40

/** The engine would bring this line of a long text into view only when the next letter is typed. */
export function showCaretLine(content: HTMLElement): void {
  // A note that has just got the focus unfolds only now.
  flushSync(() => {})
  const { top, height } = getCaretCoordinates(content)
  const above = top - window.scrollY - HEADER_HEIGHT
  const below = top + height - window.scrollY - window.innerHeight
  if (below > 0) window.scrollBy(0, below + ROOM_AROUND_CARET)
  else if (above < 0) window.scrollBy(0, above - ROOM_AROUND_CARET)
}

function selectRange(range: Range, atStartOf: HTMLElement | false): void {
  if (range.collapsed) leaveObject(range)
  if (atStartOf) {
    range.setStart(atStartOf, 0)
    range.collapse(true)
  }
  window.getSelection()?.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset)
}

/** What is typed inside an inline object would be lost, and the page hears too late of a caret that got there. */
function leaveObject(range: Range): void {
  const { startContainer: text } = range
  const object = text.parentElement?.closest("[data-monolith]")
  if (!object) return
  if (text === object.firstChild) range.setStartBefore(object)
  else range.setStartAfter(object)
  range.collapse(true)
}

const lengthWithoutFinalBreak = (element: Node) => plainTextIn(element).replace(/\n$/, "").length

/** The selection is a bare caret at the offset; -1 stands for the end of the text. */
export function caretIsAt(content: Node, offset = 0): boolean {
  const { start, end } = getCaretInContent(content)
  return start === end && start === (offset === -1 ? lengthWithoutFinalBreak(content) : offset)
}

/** White space at the end of the text doesn't count. */
export function caretIsAtEnd(element: Node): boolean {
  const { start, end } = getCaretInContent(element)
  return start === end && start >= plainTextIn(element).trimEnd().length
}

type MaybeRow = HTMLElement | null | undefined

export const focusItemNameStart = (row: MaybeRow, scroll?: ScrollBehaviourOnFocus): void =>
  selectInName(row, 0, 0, scroll)

export const focusItemNameEnd = (row: MaybeRow): void => selectInName(row, -1)

export const selectItemName = (row: MaybeRow): void => selectInName(row, 0, -1)

function selectInName(row: MaybeRow, start: number, end = start, scroll?: ScrollBehaviourOnFocus): void {
  const select = () => setCaretInContent(nameContent(row), start, end, scroll)
  // Safari's keyboard may still be correcting the word that a key ends, and would write it into the next text.
  const content = platformFlags.iOS && isLeavingText() && nameContent(row)
  if (content) deferCaret({ content, caret: { start, end, reversed: false } }, select)
  else select()
}

/** Whether a text that stays has the focus. Without one the caret can't wait, or the soft keyboard would close. */
function isLeavingText(): boolean {
  const text = document.activeElement
  return text?.classList.contains("content") === true && Boolean(getProjectReferenceFromElement(text).getItem())
}

/** Makes the selection backward over the same text. */
export function reverseSelection(): void {
  const selection = window.getSelection()
  if (!selection?.rangeCount) return
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0)
  selection.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset)
}

export function selectNodeContents(element: Node): void {
  const range = document.createRange()
  range.selectNodeContents(element)
  selectRange(range, false)
}

/** Replaces what is selected in a text field; the caret goes behind the text. */
export function insertIntoTextInput(input: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  const { selectionStart, selectionEnd } = input
  if (selectionStart !== null) input.setRangeText(text, selectionStart, selectionEnd ?? selectionStart, "end")
}

export function isOnScreen(element: Element, margin = 0): boolean {
  const { top, bottom } = element.getBoundingClientRect()
  return bottom > -margin && top < window.innerHeight + margin
}
