import {
  focusItemNameEnd,
  focusItemNameStart,
  getCaretInContent,
  offsetBehind,
  plainTextIn,
  setCaretInContent,
  showCaretLine,
} from "../../../editor/caret"
import { letLinksFollowText, saveContent, setContentText } from "../../../editor/content"
import { ioc } from "../../../metal/registries"
import { shell } from "../../../org/ports/shell"
import { getAppState } from "../../../org/state/store"
import { tellAdded } from "../../classes/editing/create"
import { shapeAfter } from "../../classes/editing/shape"
import { canStoreTexts, MAX_PASTE_ITEMS } from "../../classes/editing/size-limits"
import type { Item } from "../../classes/item"
import { type ContentElement, getProject, getProjectReferenceFromElement, rowToEdit } from "../../screen/rows"
import { AttributeType } from "../../text/attribute-registry"
import { type ContentText, contentTextFromElement, parseContentText } from "../../text/content-text"
import { changeOutline } from "../../undo/change-outline"
import { MirrorUrlParser } from "../identifiers/mirror-link"
import { extractUrlAndMirrorItem, keepsName, projectIsEmpty } from "../items"
import { isOurDomainLink } from "../location"
import { addSharedSubtreeToProject } from "../page"
import { pastedItemsToRecords } from "./item-records"
import { allPastedItems, isPastedItem, type PasteEntries } from "./pasted-item"

/**
 * Puts pasted lines into an item's name and around the item: a single line at the caret, more lines as items. What were
 * items before don't join a name.
 */
export function insertPastedItems(content: ContentElement, entries: PasteEntries, wereItems = false): void {
  const items = allPastedItems(entries)
  if (items.length > MAX_PASTE_ITEMS) {
    ioc("dialogs").showAlert(`Pasting more than ${MAX_PASTE_ITEMS} items at a time is not supported.`, "Error")
    return
  }
  if (!canStoreTexts(items.flatMap(({ name, note = "" }) => [name, note]))) return
  const [first] = entries
  const isInline = !first || (entries.length === 1 && isPastedItem(first) && !first.note && !first.isComplete)
  // Opening the batch saves what was typed before, so that undoing the paste leaves it.
  changeOutline(() => {
    if (isInline && !wereItems) insertInline(content, first ? first.name : "")
    else insertAsItems(content, entries, wereItems)
  })
}

function insertInline(content: ContentElement, markup: string): void {
  const pasted = withLinks(markup)
  const joined = joinAtCaret(content, pasted)
  if (!joined) return
  const { before, combined } = joined
  // Not the whole text: others may have written such a link into it before, and letters behind an id would belong to it.
  const mirrorLink = new MirrorUrlParser(pasted)
  const isAlone = mirrorLink.isUrlToMirror() && combined.getPlainText().trim() === pasted.getPlainText().trim()
  if (mirrorLink.getUrlToMirror() && extractUrlAndMirrorItem(content, pasted, isAlone) !== false) {
    // The mirror stands for the link alone, not for words that came with it.
    if (!mirrorLink.isUrlToMirror()) show(content, combined)
    return
  }
  show(content, combined)
  embedSharedList(content, combined)
  if (content.isConnected) placeCaretBehind(content, before, pasted)
}

/** The text with what is pasted in place of the selection; nothing when it would be too long. */
export function joinAtCaret(content: ContentElement, pasted: ContentText) {
  const { before, after } = splitAtCaret(content)
  const combined = before.concatenate(pasted).concatenate(after)
  if (!canStoreTexts([combined.getText()])) return undefined
  letLinksFollowText(content, combined)
  return { before, combined }
}

/** Puts the caret behind what was pasted. `before` is the text in front of it. */
export function placeCaretBehind(content: ContentElement, before: ContentText, pasted: ContentText): void {
  // A mention is stored as a blank and shows a name, so what was pasted counts as it is drawn.
  const text = before.getPlainText() + plainTextIn(pasted.getContentFragment())
  setCaretInContent(content, offsetBehind(text, plainTextIn(content)), undefined, "doNotScrollIfOnScreen")
  showCaretLine(content)
}

const shareAddress = /^(?:https?:\/\/)?([^\s/]+)\/s\/[^\s/]+\/([^\s/?#]+)$/i

/** An item that is a share address and nothing else becomes the shared list. */
function embedSharedList(content: ContentElement, text: ContentText): void {
  const reference = getProjectReferenceFromElement(content)
  const item = reference.getItem()
  const [, host, token] = shareAddress.exec(text.getPlainText().trim()) ?? []
  if (
    !token ||
    // Links to files elsewhere may look the same, and the service counts those that lead to no list.
    !isOurDomainLink(`http://${host}`) ||
    !item ||
    item.projectTree?.isShared() ||
    item.hasNote ||
    item.children.length ||
    !getAppState().settings.features.embedding_shared_nodes
  )
    return
  void addSharedSubtreeToProject(token, reference)
}

function insertAsItems(content: ContentElement, pasted: PasteEntries, wereItems: boolean): void {
  const row = getProject(content)
  const item = row && getProjectReferenceFromElement(row).getItem()
  if (!item) return
  const isZoomed = row.classList.contains("selected")
  const entries = [...pasted]
  const joins = !wereItems || !item.nameInPlainText
  // A day's list has dated the new row already.
  const takesLine = !item.noteInPlainText || projectIsEmpty(row)
  const isSplit = joins && !isZoomed && !keepsName(item) && row.classList.contains("task") && takesLine
  const split = isSplit ? splitBefore(content, entries) : undefined

  const firstItem = entries.findIndex(isPastedItem)
  const parent = isZoomed || !item.parent?.projectReference.canCreateChild() ? undefined : item.parent
  const below = entries.splice(0, firstItem < 0 ? entries.length : firstItem).flat()
  if (!parent) below.push(...entries.splice(0))
  const beside = parent ? create(parent, item.priority + 1, entries, shapeAfter(item)) : []
  const created = [...create(item, 0, below), ...beside]
  // With a parent, what is below the item came with the first line.
  tellAdded(parent ? beside : created)
  if (below.length && !item.isExpanded) item.isExpanded = true
  split?.addFirstLine(item)
  void shell.rerenderApp()

  const last = created.at(-1)
  const lastRow = last && rowToEdit(last.lastVisibleLeaf)
  if (!lastRow) setCaretInContent(content, -1)
  else if (split?.endsInRest) focusItemNameStart(lastRow)
  else focusItemNameEnd(lastRow)
}

/**
 * Splits the item's name at the caret: the second part becomes the last item, and the first pasted line goes behind the
 * first part. That is a change of its own, after the new items: else the line would replace what has only moved, and
 * where two people paste, one of them would lose his.
 */
function splitBefore(content: ContentElement, entries: PasteEntries) {
  const { before, after } = splitAtCaret(content)
  // What was copied out of a list may begin further in than it ends. An empty item would stay empty above it.
  while (before.isEmpty() && entries[0] && !isPastedItem(entries[0])) entries.splice(0, 1, ...entries[0])
  const [first] = entries
  const line = first && isPastedItem(first) ? first : undefined
  if (line) entries.shift()
  const endsInRest = after.getPlainText().trim() !== ""
  if (endsInRest) entries.push({ name: after.getText() })
  show(content, before)
  return {
    endsInRest,
    addFirstLine(item: Item) {
      if (!line) return
      show(content, before.concatenate(withLinks(line.name.trimEnd())))
      // The note that is there holds only the day.
      if (line.note) item.applyLocalEdit(null, item.note ? `${item.note} ${line.note}` : line.note)
      if (line.isComplete) item.applyLocalComplete()
    },
  }
}

/** The page nests its elements as deep as the outline is open. Thousands of levels would hang it. */
const MAX_OPEN_LEVELS = 100

function create(parent: Item, priority: number, entries: PasteEntries, metadata?: Record<string, unknown>): Item[] {
  if (!entries.length) return []
  const records = pastedItemsToRecords(entries)
  if (metadata) for (const record of records) record.metadata = metadata
  const created = parent.createUnder(records, priority)
  let parents = created
  for (let level = 0; level < MAX_OPEN_LEVELS && parents.length; level++) {
    parents = parents.filter(({ children }) => children.length)
    for (const item of parents) item.isExpanded = true
    parents = parents.flatMap(({ children }) => children)
  }
  return created
}

function splitAtCaret(content: ContentElement): { before: ContentText; after: ContentText } {
  const { start, end } = getCaretInContent(content)
  const text = contentTextFromElement([content])
  return { before: text.substring(0, start), after: text.substring(end) }
}

export function show(content: ContentElement, text: ContentText): void {
  setContentText(content, text.getText())
  saveContent(content)
}

const withLinks = (markup: string) => parseContentText(markup).locateAttribute(AttributeType.Link)
