import { caretIsAtEnd, focusItemNameStart, getCaretInContent, setCaretInContent } from "../../../../editor/caret"
import { saveContentDebounced, setContentText } from "../../../../editor/content"
import { closeTagAutocomplete, isTagAutocompleteOpen } from "../../../../editor/signals"
import { hooks } from "../../../../metal/registries"
import { platformFlags } from "../../../../org/platform/flags"
import { touchLayout } from "../../../../org/ports/touch"
import { tellAdded } from "../../../classes/editing/create"
import type { Item, NewItem } from "../../../classes/item"
import type { Reference } from "../../../classes/reference"
import { type ContentElement, rowToEdit } from "../../../screen/rows"
import { type ContentText, contentTextFromElement } from "../../../text/content-text"
import { changeOutline } from "../../../undo/change-outline"
import { getNextTreePositionToCreate, indentOrOutdent, trackItemCreated } from "../../items"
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
  if (isTagAutocompleteOpen()) {
    // The menu of tags takes the key. The strip above a soft keyboard takes none.
    if (!platformFlags.mobileLayout) return
    closeTagAutocomplete()
  }
  key.event.preventDefault()
  if (key.isName) enterInName(key)
  else breakLine(key)
  touchLayout.scrollCursorIntoViewIfNeeded()
  touchLayout.maybeDismissKeyboard()
})

function breakLine({ content, reference }: ContentKey) {
  if (reference.isReadOnly()) return
  const text = contentTextFromElement([content])
  const caret = getCaretInContent(content)
  // A last line break alone draws no line, so the end of a note takes two.
  const atEnd = caret.start >= text.getPlainText().length
  const range = atEnd ? { start: caret.start, end: caret.start + 1 } : caret
  setContentText(content, text.insertAtCaret(atEnd ? "\n\n" : "\n", range).getText())
  saveContentDebounced(content)
  setCaretInContent(content, caret.start + 1)
}

function enterInName({ content, row, item }: ContentKey) {
  if (!item) return
  const text = contentTextFromElement([content])
  const nameIsEmpty = text.isEmpty()
  const isEmpty: boolean = hooks("item:is-empty", item, nameIsEmpty)
  // An empty last child steps out of its list instead of growing it.
  if (isEmpty && !item.getNextPotentiallyVisibleSibling() && indentOrOutdent([item], "outdent")) return

  const caret = getCaretInContent(content)
  const atStart = caret.start === 0 && caret.end === 0
  const after: boolean = hooks("item:create-after?", { content, item }, () => {
    if (row.classList.contains("selected")) return true
    if (item.isReadOnly()) return !atStart
    return caretIsAtEnd(content) && !(nameIsEmpty && !isEmpty)
  })
  const split: Split = {
    before: text.substring(0, caret.start),
    after: text.substring(caret.end),
    mayRename: !item.isReadOnly() && !item.isCurrentItem,
  }

  changeOutline(() => {
    const created = after ? createAfter(item, split) : createBefore(item, split)
    const target = created && (after || atStart) ? created : item
    if (created) {
      item.shape(created)
      const targetRow = rowToEdit(target)
      if (targetRow) focusItemNameStart(targetRow)
    }
  })
}

interface Split {
  before: ContentText
  after: ContentText
  mayRename: boolean
}

function createAfter(item: Item, { before, after, mayRename }: Split): Item | undefined {
  const [parent, priority] = getNextTreePositionToCreate(item)
  const record = mayRename && !after.isEmpty() ? { nm: after.getText() } : {}
  return create(parent, priority, record, () => rename(item, before, mayRename))
}

/** The new item takes the front part. The one that was there keeps its children, its note and its identity. */
function createBefore(item: Item, { before, after, mayRename }: Split): Item | undefined {
  const { parent } = item
  if (!parent) throw new Error("no parent found when creating an item BEFORE the focused one on enter")
  const record = mayRename && !before.isEmpty() ? { nm: before.getText(), rest: after.getText() } : {}
  return create(parent, item.priority, record, () => rename(item, after, mayRename))
}

function create(parent: Item, priority: number, record: NewItem, finish: () => void): Item | undefined {
  const reference: Reference = parent.projectReference
  if (!reference.canCreateChild()) return undefined
  const [created] = parent.createUnder([record], priority)
  // A feature may refuse the new item: the text that it was to take must then stay where it is.
  if (!created) return undefined
  finish()
  tellAdded([created])
  trackItemCreated(created.projectReference)
  return created
}

function rename(item: Item, name: ContentText, mayRename: boolean) {
  const text = name.getText()
  if (mayRename && text !== item.name) item.projectReference.applyLocalEdit(text, null)
}
