import { compareTexts, wordAt, wordBefore } from "../../doc/rules/compare-texts"

/** A selection inside an element, as plain-text offsets. */
export interface CaretOffsets {
  start: number
  end: number
  /** The selection was made backwards: its moving end is the start. */
  reversed: boolean
}

/** The texts that count for offsets. Line-break elements and style sheets don't. */
export function textNodesIn(element: Node): Text[] {
  // Without a filter, which the browser would call for each node: this runs several times a letter.
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const nodes: Text[] = []
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (!isStyle(node.parentNode!)) nodes.push(node as Text)
  }
  return nodes
}

const isStyle = ({ nodeName }: Node) => nodeName === "STYLE" || nodeName === "style"

export const plainTextIn = (element: Node): string =>
  textNodesIn(element)
    .map(node => node.data)
    .join("")

export function rangeForOffsets(element: Node, start: number, end: number): Range
export function rangeForOffsets(element: Node | null | undefined, start: number, end: number): Range | null
export function rangeForOffsets(element: Node | null | undefined, start: number, end: number): Range | null {
  if (!element) return null
  const range = document.createRange()
  range.selectNodeContents(element)
  let before = 0
  let started = false
  for (const node of textNodesIn(element)) {
    const after = before + node.length
    // A bare caret stays behind the character it follows; a selection begins at the one it takes in.
    if (!started && (start < after || (start === end && start === after))) {
      range.setStart(node, start - before)
      started = true
    }
    if (started && end <= after) {
      range.setEnd(node, end - before)
      return range
    }
    before = after
  }
  if (!started) range.collapse(false)
  return range
}

/** The text of a node up to a boundary, and whether the boundary lies in the node. */
export function textBeforeContainer(
  node: Node,
  container: Node,
  offset: number,
): { text: string; containsBeforeContainer: boolean } {
  const isContainer = node === container
  if (node.nodeType === Node.TEXT_NODE) {
    const { data } = node as Text
    return { text: isContainer ? data.slice(0, offset) : data, containsBeforeContainer: isContainer }
  }
  let text = ""
  const end = isContainer ? node.childNodes[offset] : undefined
  for (let child = node.firstChild; child && child !== end; child = child.nextSibling) {
    if (isStyle(child)) continue
    const before = textBeforeContainer(child, container, offset)
    text += before.text
    if (before.containsBeforeContainer) return { text, containsBeforeContainer: true }
  }
  return { text, containsBeforeContainer: isContainer }
}

/** The page's selection inside an element. One that lies elsewhere counts as at the text's end. */
export function getCaretInContent(element: Node): CaretOffsets {
  const selection = window.getSelection()
  if (!selection?.rangeCount) return { start: 0, end: 0, reversed: false }
  const range = selection.getRangeAt(0)
  const offsetOf = (container: Node, offset: number) => textBeforeContainer(element, container, offset).text.length
  const start = offsetOf(range.startContainer, range.startOffset)
  const end = range.collapsed ? start : offsetOf(range.endContainer, range.endOffset)
  // Asking the selection for its direction lays the page out, asking its range doesn't.
  return { start, end, reversed: !range.collapsed && isReversed(selection) }
}

/** Where the caret or the selection is after others have changed the text. */
export function caretInChangedText({ start, end, reversed }: CaretOffsets, before: string, now: string): CaretOffsets {
  const startNow = offsetInChangedText(start, before, now, start < end)
  return { start: startNow, end: start < end ? offsetInChangedText(end, before, now) : startNow, reversed }
}

/**
 * Where a place in a text is after others have changed the text. What they have added at the place comes behind it, but
 * for the end of a half word. A selection begins behind all of it: the next letter would erase what others have written.
 */
export function offsetInChangedText(offset: number, before: string, after: string, startsSelection = false): number {
  if (before === after) return offset
  const former = compareTexts(before, after).findLast(({ start }) => start <= offset)
  if (!former) return offset
  const { start, end, textStart, textEnd } = former
  if (start === offset && !startsSelection)
    return textStart + (wordBefore(before, offset) ? wordAt(after.slice(textStart, textEnd)).length : 0)
  if (offset >= end) return offset - end + textEnd
  // Inside a changed word it stays as far from the word's start.
  return Math.min(textStart + offset - start, textEnd)
}

/** The selection was made backwards. */
export function isReversed({ anchorNode, anchorOffset, focusNode, focusOffset, isCollapsed }: Selection): boolean {
  if (isCollapsed || !anchorNode || !focusNode) return false
  const range = document.createRange()
  range.setStart(anchorNode, anchorOffset)
  // An end before the start takes the start along, which leaves the range empty.
  range.setEnd(focusNode, focusOffset)
  return range.collapsed
}

/** Where a node begins in its parent's text, as an empty range. */
export function offsetWithinParentText(node: Node): { start: number; end: number } {
  let offset = 0
  for (let sibling = node.previousSibling; sibling; sibling = sibling.previousSibling)
    offset += sibling.textContent?.length ?? 0
  return { start: offset, end: offset }
}

export function nodeListsEqual(a: ArrayLike<Node>, b: ArrayLike<Node>): boolean {
  return a.length === b.length && Array.from(a).every((node, index) => node.isEqualNode(b[index] ?? null))
}

/** The caret's place beside an inline object. It takes no room and is never stored. */
export const GUARD = "\ufeff"

/** Where a text goes on behind its first characters. Guards come and go with the objects, so they aren't counted. */
export function offsetBehind(characters: string, text: string): number {
  let rest = characters.replaceAll(GUARD, "").length
  let offset = 0
  while (rest > 0 && offset < text.length) if (text[offset++] !== GUARD) rest--
  return offset
}

/** Where the last characters of a text begin, counted in the same way. */
export function offsetBefore(characters: string, text: string): number {
  let rest = characters.replaceAll(GUARD, "").length
  let offset = text.length
  while (rest > 0 && offset > 0) if (text[--offset] !== GUARD) rest--
  return offset
}
