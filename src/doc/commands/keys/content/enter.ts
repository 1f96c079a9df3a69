import {
  type CaretOffsets,
  caretIsAtEnd,
  focusItemNameStart,
  GUARD,
  getCaretInContent,
  getTextAhead,
  isHalfTyped,
  setCaretInContent,
} from "../../../../editor/caret"
import { readToMove, saveContentDebounced, setContentText } from "../../../../editor/content"
import { closeTagAutocomplete, isForTagMenu } from "../../../../editor/signals"
import { hooks } from "../../../../metal/registries"
import { touchLayout } from "../../../../org/ports/touch"
import { parentIsBoard } from "../../../classes/boards"
import { tellAdded } from "../../../classes/editing/create"
import type { Item, NewItem } from "../../../classes/item"
import { type ContentElement, rowToEdit } from "../../../screen/rows"
import { type ContentText, contentTextFromElement } from "../../../text/content-text"
import { changeOutline } from "../../../undo/change-outline"
import { getNextTreePositionToCreate, indentOrOutdent, keepsName, trackItemCreated } from "../../items"
import { type ContentKey, inContent } from "./content-key"

declare module "../../../../metal/keys" {
  interface HookValues {
    /** Whether Enter makes the new item after the one being edited. */
    "item:create-after?": { content: ContentElement; item: Item }
  }
  interface HookAnswers {
    "item:create-after?": boolean
  }
}

/** Splits an item at the caret, or makes a new one beside it. In a note it breaks the line. */
export const pressEnter = inContent(key => {
  if (isForTagMenu("Enter")) return
  // Folded, or shown as a strip above a soft keyboard.
  closeTagAutocomplete()
  key.event.preventDefault()
  // Of the two kinds, "((" and "[[", one may stand in the other.
  leaveBrackets(key.content)
  leaveBrackets(key.content)
  if (key.isName) enterInName(key)
  else breakLine(key)
  touchLayout.scrollCursorIntoViewIfNeeded()
  touchLayout.maybeDismissKeyboard()
})

/** Brackets that the page has closed by itself belong to what was written in them. */
function leaveBrackets(content: ContentElement) {
  const { start, end } = getCaretInContent(content)
  const closing = start === end && getTextAhead(content)
  if (!closing) return
  const isHalf = isHalfTyped(closing)
  if (isHalf) content.editor?.updateDebounced(text => text.insertAtCaret("", { start, end: end + 1 }))
  setCaretInContent(content, isHalf ? end : end + closing.length)
}

function breakLine({ content, reference }: ContentKey) {
  if (reference.isReadOnly()) return
  const text = contentTextFromElement([content])
  const caret = getCaretInContent(content)
  // A last line break alone draws no line, so the end of a note takes two.
  const atEnd = !text.getPlainText().slice(caret.end).replaceAll(GUARD, "")
  const range = atEnd ? { start: caret.start, end: caret.end + 1 } : caret
  setContentText(content, text.insertAtCaret(atEnd ? "\n\n" : "\n", range).getText())
  saveContentDebounced(content)
  setCaretInContent(content, caret.start + 1)
}

function enterInName({ content, row, item }: ContentKey) {
  if (!item) return
  const text = readToMove(content)
  const nameIsEmpty = text.isEmpty()
  const isEmpty: boolean = hooks("item:is-empty", item, nameIsEmpty)
  // An empty last child steps out of its list instead of growing it.
  if (isEmpty && !item.getNextPotentiallyVisibleSibling() && indentOrOutdent([item], "outdent")) return

  const caret = getCaretInContent(content)
  const atStart = caret.start === 0 && caret.end === 0
  const after: boolean = hooks("item:create-after?", { content, item }, () => {
    if (row.classList.contains("selected")) return true
    if (keepsName(item)) return !atStart || isEmpty
    return caretIsAtEnd(content) && !(nameIsEmpty && !isEmpty)
  })
  changeOutline(() => {
    const created = splitItem(item, text, caret, after)
    if (!created) return
    item.shape(created)
    focusItemNameStart(rowToEdit(after || atStart ? created : item))
  })
}

/**
 * Makes an item after this one, with the text behind the caret, or before it, with the text in front. The one that was
 * there keeps its children, its note and its identity.
 */
function splitItem(item: Item, text: ContentText, caret: CaretOffsets, after: boolean): Item | undefined {
  if (!after && !item.parent) {
    throw new Error("no parent found when creating an item BEFORE the focused one on enter")
  }
  const [parent, priority] = after ? getNextTreePositionToCreate(item) : [item.parentOrThrow, item.priority]
  if (!parent.projectReference.canCreateChild()) return undefined
  const before = text.substring(0, caret.start)
  const behind = text.substring(caret.end)
  const [taken, kept] = after ? [behind, before] : [before, behind]
  // The title of a column isn't the first word of its next card.
  const keepsTitle = after && caret.end === 0 && parentIsBoard(item)
  const mayRename = !keepsName(item) && !item.isCurrentItem && !keepsTitle
  const record: NewItem = mayRename && !taken.isEmpty() ? { nm: taken.getText() } : {}
  if (!after && record.nm) record.rest = kept.getText()
  const [created] = parent.createUnder([record], priority)
  // A feature may refuse the new item: the text that it was to take must then stay where it is.
  if (!created) return undefined
  if (item.isBacklink) item.isExpanded = true
  const name = kept.getText()
  if (mayRename && name !== item.name) item.projectReference.applyLocalEdit(name, null)
  tellAdded([created])
  trackItemCreated(created.projectReference)
  return created
}
