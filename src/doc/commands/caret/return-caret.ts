import { focusItemNameEnd, focusItemNameStart } from "../../../editor/caret"
import {
  focusFirstChildOfSelected,
  getCurrentlyFocusedContent,
  getCurrentlyFocusedContentOrInput,
} from "../../../editor/content"
import { closeDateAutocomplete, closeTagAutocomplete } from "../../../editor/signals"
import { search } from "../../../org/ports/search"
import { shell } from "../../../org/ports/shell"
import { type CaptureOptions, view, type WrittenPlace } from "../../../org/ports/view"
import { getAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { findOnPage, hiddenWith, isItemVisible } from "../../classes/item-visibility"
import { isMirror } from "../../classes/mirrors/is-mirror"
import { wouldGainReaders } from "../../classes/readers"
import type { Reference } from "../../classes/reference"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getProjectReferenceFromElement, rowToEdit } from "../../screen/rows"
import { isInOperationBatch } from "../../undo/batches"
import { getSelectedItems, getSelectedItemsInOrder, nextOutside } from "../selection"
import { beforeTypingGoesOn, spareTextAtCaret } from "./late-keys"
import type { noteUnsentWords } from "./unsent-words"
import { putCaret, readWrittenPlace } from "./written-place"

/** The place with all that leads on from there when its row is moved or deleted. While rows are selected, it is the first. */
export function notePlace(options?: CaptureOptions): WrittenPlace | undefined {
  return withSurroundings(readWrittenPlace(options) ?? endOfSelected())
}

export function withSurroundings(place: WrittenPlace | undefined): WrittenPlace | undefined {
  const item = place?.projectReference.getItem()
  return item && { ...place!, surroundings: place!.surroundings ?? surroundingsOf(item) }
}

/**
 * Only while nothing has the focus: selected rows give no caret to whoever is in a dialog or at a button. Nor do those of
 * the page that he has just left, which stay selected until the next one is drawn.
 */
function endOfSelected(): WrittenPlace | undefined {
  const first = document.activeElement === document.body ? getSelectedItemsInOrder().find(findOnPage()) : undefined
  const caret = { start: -1, end: -1, reversed: false }
  return first && { projectReference: first.projectReference, contentType: "name", caret, plainText: "" }
}

type Surroundings = NonNullable<WrittenPlace["surroundings"]>

/** So many siblings above a row are noted, so that its place is found even if some of them go with it. */
const mostAbove = 100

function surroundingsOf(written: Item): Surroundings {
  const parents: Surroundings["parents"] = []
  const neighbours: { id: string; isAbove: boolean }[] = []
  const original = isMirror(written) ? written.toDestination() : undefined
  const add = (item: Item | null | undefined, isAbove: boolean) => item && neighbours.push({ id: item.id, isAbove })
  for (let item: Item | null = written; item && !item.isCurrentItem; item = item.parent) {
    const { parent, priority } = item
    if (parent) {
      const above = parent.children.slice(Math.max(0, priority - mostAbove), priority).map(({ id }) => id)
      parents.push({ id: parent.id, priority, above })
    }
    add(item.previousVisibleItem, true)
    add(nextOutside(item), false)
    add(item.parent, true)
  }
  // By id: a fresh copy of the tree has other objects.
  const { nextSibling: next, name } = written
  const below = next && { id: next.id, name: next.name }
  const home: string[] = []
  const hasOtherReaders = original && written.parent && wouldGainReaders(original, written.parent)
  for (let item = hasOtherReaders && original.toViewable().parent; item; item = item.parent) home.push(item.id)
  const ids = { sourceId: written.toSource().id, originalId: original?.id, home }
  return { ...ids, name, below, isReadOnly: written.isReadOnly(), parents, neighbours }
}

interface ReturnOptions {
  scroll?: "doNotScroll"
  /** The user has removed the row himself, by undo or from its menu, so he sees where the caret goes. */
  isOwnChange?: boolean
  /** What was begun in the row and would be lost with it. */
  unsentWords?: ReturnType<typeof noteUnsentWords>
  /** The user has put the row out of sight himself, if it is: then no other text gets the caret, and keys do nothing. */
  onlyInSight?: boolean
}

/**
 * Puts the caret back into the text, wherever its item is on the page by now, or else nearby. Typing then goes on in a new
 * row. What has the focus meanwhile keeps it.
 */
export function returnTo(place: WrittenPlace, options: ReturnOptions = {}): void {
  const { sourceId, originalId, isReadOnly, parents } = place.surroundings!
  const { scroll, isOwnChange = isInOperationBatch(), unsentWords, onlyInSight = false } = options
  const putInto = (item: Item) => {
    // Another list may show the row now, without what was on its way.
    const text = unsentWords?.(place.contentType === "name" ? item.name : item.note)
    putCaret(text === undefined ? place : { ...place, changedContentText: text }, item, scroll)
    return hasFocus()
  }
  const createInPlace = () => {
    // The text of a mirror may be the user's own, while others can read the rows beside it.
    const original = originalId ? findItemByProjectIdGlobally(originalId)?.toViewable() : undefined
    if (original?.isReadOnly() === false) {
      bringIntoSight(original)
      if (!findOnPage()(original)) view.navigate(original.projectReference, null, false)
      if (putInto(original)) return
    }
    const created = createNearby(place.surroundings!)?.getItem()
    const words = unsentWords?.()
    if (created && words) putCaret(asBeginning(words, place), created)
  }

  // A row whose item is gone stays in the page, with the focus, until the next drawing.
  shell.drawNow()
  const content = getCurrentlyFocusedContent()
  // The owner of a list may have closed it, or lets others only read it now.
  const isClosed = content && !isReadOnly && getProjectReferenceFromElement(content).getItem()?.isReadOnly()
  if (isClosed && !isOwnChange) beforeTypingGoesOn(createInPlace)
  const written = place.projectReference.getItem()
  // A mirror stays when its original moves to another list.
  if (content && !isClosed && written && unsentWords?.() !== undefined) putInto(written)
  if (hasFocus() || getSelectedItems().length) return
  // A completed row may have stayed for as long as the user writes in it.
  if (written && findOnPage()(written) && putInto(written)) return
  const page = getAppState().currentItem
  if (page?.toSource().id === sourceId && putInto(page)) return
  for (const { id } of parents) {
    const moved = findBelow(findItemByProjectIdGlobally(id), sourceId)
    // The user may be allowed to write in one of two lists that show the row, but not in the other.
    if (!moved || (moved.isReadOnly() && !isReadOnly)) continue
    if ((onlyInSight ? findOnPage()(moved) : openUpTo(moved)) && putInto(moved)) return
  }
  if (onlyInSight) return
  if (!isOwnChange && goOnInJoined(place)) return
  // They stand beside a text that is gone.
  closeTagAutocomplete()
  closeDateAutocomplete()
  goOnBeside(place)
  if (isOwnChange) return
  spareTextAtCaret()
  beforeTypingGoesOn(createInPlace)
}

/** Others have joined the row with the one below it: the user goes on there, with all that he has written. */
function goOnInJoined(place: WrittenPlace): boolean {
  const { sourceId, name, below } = place.surroundings!
  const joined = below?.name && place.contentType === "name" && findItemByProjectIdGlobally(below.id)
  if (!joined || joined.name === below.name || !joined.name.endsWith(below.name)) return false
  // A fresh copy of the tree has no deleted items.
  const heard =
    joined.toSource().projectTree?.getDeletedItemById(sourceId)?.name ?? joined.name.slice(0, -below.name.length)
  const isOwn = heard.trim() && heard.split(/\s+/).every(word => name.includes(word))
  if (!isOwn || !joined.name.startsWith(heard) || below.name.startsWith(heard)) return false
  const isAllThere = name === heard
  const changedContentText = name + joined.name.slice(heard.length)
  // All that has changed stands behind the caret.
  putCaret({ ...place, plainText: "", ...(!isAllThere && { changedContentText }) }, joined)
  return hasFocus()
}

const hasFocus = () => getCurrentlyFocusedContentOrInput() !== null

/** The next word stays apart from the last one. */
function asBeginning(words: string, { plainText, caret, ...place }: WrittenPlace): WrittenPlace {
  const isBehindBlank = /\s$/.test(plainText.slice(0, caret.start)) && !/\s$/.test(words)
  return { ...place, plainText, caret, contentType: "name", changedContentText: isBehindBlank ? `${words} ` : words }
}

function createNearby({ parents, home }: Surroundings): Reference | undefined {
  const privateParent = home.map(findItemByProjectIdGlobally).find(item => item !== null)
  if (privateParent) {
    privateParent.isExpanded = true
    if (!openUpTo(privateParent)) view.navigate(privateParent.projectReference, null, false)
    return view.addChild(privateParent.projectReference)
  }
  for (const { id, priority, above } of parents) {
    const parent = findItemByProjectIdGlobally(id)
    const ids = parent?.children.map(child => child.id) ?? []
    const nearest = above.findLast(sibling => ids.includes(sibling))
    const place = nearest ? ids.indexOf(nearest) + 1 : priority - above.length
    // Nothing can be made in a list that was closed meanwhile. Then the next place is tried.
    const created = parent && ancestorsOnPage(parent) && view.addChild(parent.projectReference, place)
    if (created) return created
  }
  const page = getAppState().currentItem
  return page ? view.addChild(page.projectReference) : undefined
}

/** Puts the caret into the nearest row that is left. */
function goOnBeside({ surroundings }: WrittenPlace): void {
  if (hasFocus()) return
  for (const { id, isAbove } of surroundings!.neighbours) {
    const neighbour = findItemByProjectIdGlobally(id)
    const takesText = neighbour && !neighbour.isMainDocumentRoot && !neighbour.isBacklinkRoot
    const row = takesText && ancestorsOnPage(neighbour) && rowToEdit(neighbour)
    if (row) (isAbove ? focusItemNameEnd : focusItemNameStart)(row)
    if (hasFocus()) return
  }
  focusFirstChildOfSelected()
}

/** What shows the stored item below `top`. Inside a mirror that is another object in every place. */
function findBelow(top: Item | null, sourceId: string): Item | undefined {
  if (!top) return undefined
  const topId = top.toDestination().id
  const way: string[] = []
  for (let item = findItemByProjectIdGlobally(sourceId); item?.toDestination().id !== topId; item = item.parent) {
    if (!item) return undefined
    way.push(item.id)
  }
  let found: Item | undefined = top
  for (const id of way.reverse()) {
    found?.initChildrenIfNeeded()
    found = found?.children.find(child => child.toSource().id === id)
  }
  return found
}

/** The items between this one and the page's title. Nothing when it isn't on this page, or is hidden as completed. */
function ancestorsOnPage(item: Item): Item[] | undefined {
  if (hiddenWith(item)) return undefined
  const ancestors: Item[] = []
  for (let child = item; !child.isCurrentItem; ) {
    const { id, parent } = child
    // An item that has left a mirror still knows the parent that it had there.
    if (!parent?.children.some(each => each.id === id)) return undefined
    if (!parent.isCurrentItem) ancestors.push(parent)
    child = parent
  }
  return ancestors
}

/** The row that hides the item, when one between it and the page's title is closed. */
const outermostClosed = (item: Item | null | undefined): Item | undefined =>
  item ? ancestorsOnPage(item)?.findLast(above => !above.isExpanded) : undefined

/** Shows the row again when others have moved it into closed lists, while something over the page has the focus. */
export function openAround({ projectReference, surroundings }: WrittenPlace): void {
  const item = projectReference.getItem()
  const closed = outermostClosed(item)
  if (closed && !surroundings!.parents.some(({ id }) => id === closed.id)) openUpTo(item!)
}

/** Shows an item of this page that stands in a closed list, or isn't among the results of a search. */
export function bringIntoSight(item: Item): void {
  if (findOnPage()(item) || !ancestorsOnPage(item)) return
  if (!isItemVisible(item)) search.exitSearch()
  openUpTo(item)
}

function openUpTo(item: Item): boolean {
  const ancestors = ancestorsOnPage(item)
  if (!ancestors) return false
  for (const ancestor of ancestors) if (!ancestor.isExpanded) ancestor.isExpanded = true
  void shell.rerenderApp()
  return true
}
