/*
 * Carries the caret from one name or note to the next when an arrow key is pressed at the edge of
 * the text. While the caret can still move within its own text, a handler returns without
 * cancelling the event, so the browser moves it. At the edge the handler looks for a neighbouring
 * row, or the note of the title row, and hands it to moveTo, which alone cancels the event. Left
 * and right share two handlers that swap places with the text direction.
 */
import { caretIsAt, getCaretInContent, getCaretLineInfo, setCaretInContent } from "../../../../editor/caret"
import { isForTagMenu } from "../../../../editor/signals"
import {
  type ContentElement,
  getNextProject,
  getPreviousProject,
  getProjectReferenceFromElement,
  isCommentsHeader,
  nameContent,
  noteContent,
  type Row,
  rowToEdit,
} from "../../../screen/rows"
import { type ContentKey, inContent } from "./content-key"

const START = 0
/**
 * Stands for the end of a text of whatever length, both when the caret is tested and when it is
 * set.
 */
const END = -1

const isTitle = (row: Row) => row.classList.contains("selected")
const shownNote = (row: Row) => (row.classList.contains("noted") ? noteContent(row) : null)

/** The row above, or the row itself if there is none. Draws it if needed, such as the last row of a board's column. */
function rowAbove({ row, item }: Pick<ContentKey, "row" | "item">): Row {
  const drawn = getPreviousProject(row)
  // The item is asked only when no drawn row comes before this one, which getPreviousProject shows
  // by giving back the row it was given.
  const hidden = drawn === row && item?.previousVisibleItem
  const above = (hidden && !hidden.isMainDocumentRoot && rowToEdit(hidden)) || drawn
  if (above === row || !isCommentsHeader(above)) return above
  return rowAbove({ row: above, item: getProjectReferenceFromElement(above).getItem() })
}

/** The row below, or the row itself if there is none. */
function rowBelow(row: Row): Row {
  let below = getNextProject(row)
  while (isCommentsHeader(below)) {
    // A header with nothing below it gives itself back. Returning the starting row then lets
    // callers test for "none" with one comparison.
    const next = getNextProject(below)
    if (next === below) return row
    below = next
  }
  return below
}

function moveTo({ event }: ContentKey, content: ContentElement | null, offset: number) {
  if (!content) return
  event.preventDefault()
  setCaretInContent(content, offset)
}

export const pressUp = inContent(key => {
  if (isForTagMenu("ArrowUp")) return
  const { content, row, isName } = key
  if (!isName) {
    if (caretIsAt(content, START)) moveTo(key, nameContent(row), START)
    return
  }
  const { start } = getCaretInContent(content)
  if (getCaretLineInfo(content, start).caretPosLine !== 0) return
  const above = rowAbove(key)
  // Going up mirrors going down: the title's note comes between the title and the row below it, so
  // it is entered first.
  const titleNote = isTitle(above) && !isTitle(row) ? shownNote(above) : null
  if (titleNote) moveTo(key, titleNote, END)
  else moveTo(key, nameContent(above), START)
})

export const pressDown = inContent(key => {
  if (isForTagMenu("ArrowDown")) return
  const { content, row, isName } = key
  const below = rowBelow(row)
  if (!isName) {
    if (below !== row && caretIsAt(content, END)) moveTo(key, nameContent(below), START)
    return
  }
  const { end } = getCaretInContent(content)
  const { numLines, caretPosLine } = getCaretLineInfo(content, end)
  if (caretPosLine < numLines - 1) return
  const titleNote = isTitle(row) ? shownNote(row) : null
  if (titleNote) moveTo(key, titleNote, START)
  else moveTo(key, nameContent(below), below === row ? END : START)
})

// In Hebrew or Arabic text the left arrow leads towards the end.
const readsLeftwards = ({ content }: ContentKey) => getComputedStyle(content).direction === "rtl"
export const pressLeft = inContent(key => (readsLeftwards(key) ? goForward : goBack)(key))
export const pressRight = inContent(key => (readsLeftwards(key) ? goBack : goForward)(key))

function goBack(key: ContentKey) {
  const { content, row, isName } = key
  if (!caretIsAt(content, START)) return
  if (!isName) {
    moveTo(key, nameContent(row), END)
    return
  }
  const above = rowAbove(key)
  if (above === row) return
  const titleNote = isTitle(above) && !isTitle(row) ? shownNote(above) : null
  moveTo(key, titleNote ?? nameContent(above), END)
}

function goForward(key: ContentKey) {
  const { content, row, isName } = key
  if (!caretIsAt(content, END)) return
  const titleNote = isName && isTitle(row) ? shownNote(row) : null
  const below = rowBelow(row)
  if (titleNote) moveTo(key, titleNote, START)
  else if (below !== row) moveTo(key, nameContent(below), START)
}
