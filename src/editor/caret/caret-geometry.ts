import { getCaretInContent, plainTextIn, rangeForOffsets } from "./text-offsets"

/** Left in the window, top on the page, in px. */
export interface CaretCoordinates {
  height: number
  left: number
  top: number
}

type TextField = HTMLInputElement | HTMLTextAreaElement
const isTextField = (element: Element): element is TextField =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement

/** Where the caret at an offset is drawn. Without an offset: the caret as it is. */
export function getCaretCoordinates(element: HTMLElement, offset?: number): CaretCoordinates {
  if (isTextField(element)) return coordinatesInField(element, offset ?? element.selectionStart ?? 0)
  const caret = getCaretInContent(element).start
  const { height, left, top } = caretRect(element, offset ?? caret)
  const isOwnCaret = (offset ?? caret) === caret && element.contains(document.activeElement)
  // Lists open a little to the left of the caret, so that their text stands below the typed one.
  return { height, left: isOwnCaret ? left - 5 : left, top: top + window.scrollY }
}

/** On how many lines an element's text is shown, and on which one (from 0) an offset lies. The caret doesn't move. */
export function getCaretLineInfo(
  element: HTMLElement,
  offset = getCaretInContent(element).start,
): { numLines: number; caretPosLine: number } {
  const line = lineHeightOf(element)
  const { top, height } = contentBox(element)
  const numLines = Math.round(height / line)
  if (numLines <= 1 || offset === 0) return { numLines, caretPosLine: 0 }
  const rect = caretRect(element, offset)
  const caretPosLine = Math.floor((rect.top + rect.height / 2 - top) / line)
  return { numLines, caretPosLine: Math.min(Math.max(caretPosLine, 0), numLines - 1) }
}

function caretRect(element: HTMLElement, offset: number): { top: number; left: number; height: number } {
  const rects = rangeForOffsets(element, offset, offset).getClientRects()
  const first = rects[0]
  if (first) return rects.length > 1 && !isBehindLine(element, offset) ? rects[rects.length - 1]! : first
  const { top, left } = contentBox(element)
  const height = lineHeightOf(element)
  // Behind a line feed no character says where the caret is: it stands at the start of the next line.
  if (offset > 0 && plainTextIn(element)[offset - 1] === "\n") {
    return { top: caretRect(element, offset - 1).top + height, left, height }
  }
  return { top, left, height }
}

/**
 * Where a line wraps, one offset has two places: behind the upper line and before the lower one. Only the engine knows
 * where it draws the caret, and tells by how far a selection to the line's end would reach.
 */
function isBehindLine(element: HTMLElement, offset: number): boolean {
  const selection = window.getSelection()
  if (!selection?.isCollapsed || !selection.focusNode || !element.contains(selection.focusNode)) return false
  if (getCaretInContent(element).start !== offset) return false
  const { focusNode, focusOffset } = selection
  selection.modify("extend", "forward", "lineboundary")
  if (selection.isCollapsed) {
    // `modify` has moved the caret to the lower line, so it goes back.
    selection.modify("move", "backward", "character")
    selection.modify("move", "forward", "lineboundary")
    return true
  }
  selection.collapse(focusNode, focusOffset)
  return false
}

function lineHeightOf(element: Element): number {
  const { lineHeight, fontSize } = getComputedStyle(element)
  // "normal" has no number; engines take about this.
  return Number.parseFloat(lineHeight) || Number.parseFloat(fontSize) * 1.2
}

function contentBox(element: Element): { top: number; left: number; height: number } {
  const { top, left, height } = element.getBoundingClientRect()
  const style = getComputedStyle(element)
  const px = (name: string) => Number.parseFloat(style.getPropertyValue(name)) || 0
  const above = px("padding-top") + px("border-top-width")
  return {
    top: top + above,
    left: left + px("padding-left") + px("border-left-width"),
    height: height - above - px("padding-bottom") - px("border-bottom-width"),
  }
}

/** The page cannot select inside a text field, so a copy of the field's text is measured in its place. */
function coordinatesInField(field: TextField, offset: number): CaretCoordinates {
  const style = getComputedStyle(field)
  const box = field.getBoundingClientRect()
  const copy = document.createElement("div")
  for (const name of ["padding", "border", "font", "line-height", "letter-spacing", "text-align"])
    copy.style.setProperty(name, style.getPropertyValue(name))
  Object.assign(copy.style, {
    position: "fixed",
    top: "0",
    left: "0",
    width: `${box.width}px`,
    boxSizing: "border-box",
    visibility: "hidden",
    overflowWrap: "break-word",
    whiteSpace: field instanceof HTMLInputElement ? "pre" : "pre-wrap",
  })
  const caret = document.createElement("span")
  caret.textContent = "|"
  copy.append(field.value.slice(0, offset), caret)
  document.body.append(copy)
  const { left, top, height } = caret.getBoundingClientRect()
  const origin = copy.getBoundingClientRect()
  copy.remove()
  const limit = box.width - (Number.parseFloat(style.paddingRight) || 0)
  return {
    height,
    left: box.left + Math.min(left - origin.left - field.scrollLeft, limit),
    top: box.top + top - origin.top - field.scrollTop + window.scrollY,
  }
}
