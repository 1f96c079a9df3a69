import {
  type CaretOffsets,
  caretInChangedText,
  getCaretInContent,
  getDeferredCaret,
  getFormatFlags,
  plainTextIn,
  reverseSelection,
  type ScrollBehaviourOnFocus,
  setCaretInContent,
  setFormatFlags,
} from "../../../editor/caret"
import {
  editsName,
  getContentBeingSaved,
  getCurrentlyFocusedContent,
  isComposing,
  saveContentDebounced,
  setContentText,
  storedText,
} from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import { type CaptureOptions, type WrittenPlace, withoutHalfTyped } from "../../../org/ports/view"
import type { Item } from "../../classes/item"
import {
  type ContentElement,
  getProjectReferenceFromElement,
  nameContent,
  noteToEdit,
  rowToEdit,
} from "../../screen/rows"
import { contentTextFromElement } from "../../text/content-text"

/** Reads where the user writes from the text that has the focus, or is being saved because it has just lost it. */
export function readWrittenPlace(options: CaptureOptions = {}): WrittenPlace | undefined {
  const { editingContentText = true, tagAutocompleterState = true } = options
  const deferred = getDeferredCaret()
  const content = deferred?.content ?? getCurrentlyFocusedContent() ?? getContentBeingSaved()
  if (!content) return undefined
  const projectReference = getProjectReferenceFromElement(content)
  const place: WrittenPlace = {
    formatFlags: getFormatFlags(),
    projectReference,
    contentType: editsName(content) ? "name" : "note",
    caret: deferred?.caret ?? getCaretInContent(content),
    plainText: plainTextIn(content),
  }
  if (editingContentText && !content.classList.contains("readOnly") && projectReference.getItem()?.unsaved) {
    const text = contentTextFromElement([content]).getText()
    if (text !== storedText(projectReference, content)) place.changedContentText = text
  }
  const tags = tagAutocompleterState ? ioc.maybe("tagging:tags") : undefined
  if (tags?.isAttached()) place.tagAutocompleterState = tags.saveState()
  return place
}

/** The place in this item's own text, for a command that moves the item or draws it anew. */
export function placeIn(item: Item | undefined): WrittenPlace | undefined {
  const place = item && readWrittenPlace(withoutHalfTyped)
  return place?.projectReference.equals(item?.projectReference) ? place : undefined
}

/** Puts the caret into the text again, which may have changed, or into that of the item that has taken its place. */
export function putCaret(
  place: WrittenPlace | undefined,
  item = place?.projectReference.getItem(),
  scroll: ScrollBehaviourOnFocus = "doNotScrollIfOnScreen",
): void {
  const content = place && item && findText(place, item)
  if (!content || isComposing()) return
  if (place.changedContentText !== undefined) {
    setContentText(content, place.changedContentText)
    saveContentDebounced(content)
  }
  // Another device may have written in front of the caret, which stays at the letters where it was.
  const { plainText: before } = place
  const caret = before ? caretInChangedText(place.caret, before, plainTextIn(content)) : place.caret
  if (!hasCaret(content, caret)) {
    setCaretInContent(content, caret.start, caret.end, scroll)
    if (caret.reversed) reverseSelection()
  }
  if (place.tagAutocompleterState) ioc.maybe("tagging:tags")?.restoreState(content, place.tagAutocompleterState)
  if (place.formatFlags) setFormatFlags(place.formatFlags as ReturnType<typeof getFormatFlags>)
}

function findText({ contentType }: WrittenPlace, item: Item): ContentElement | null {
  const row = rowToEdit(item)
  return row && (contentType === "note" ? noteToEdit(row) : nameContent(row))
}

/** Where a line wraps, one offset has two places: a caret that never left keeps its own. */
function hasCaret(content: ContentElement, { start, end, reversed }: CaretOffsets): boolean {
  if (getCurrentlyFocusedContent() !== content) return false
  const caret = getCaretInContent(content)
  return caret.start === start && caret.end === end && caret.reversed === reversed
}
