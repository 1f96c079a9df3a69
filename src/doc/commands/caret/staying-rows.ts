import { focusItemNameStart } from "../../../editor/caret"
import { search } from "../../../org/ports/search"
import { shell } from "../../../org/ports/shell"
import { view } from "../../../org/ports/view"
import { parentIsBoard } from "../../classes/boards"
import { isCommentContainer } from "../../classes/comment-container"
import type { Item } from "../../classes/item"
import { hiddenWith, isItemVisible, shouldShowCompletedProjects } from "../../classes/item-visibility"
import type { Reference } from "../../classes/reference"
import { keepAmongResults } from "../../classes/search-marks"
import { isCommentsHeader, rowToEdit } from "../../screen/rows"
import { changeOutline } from "../../undo/change-outline"
import { getNewestUndoStep } from "../../undo/undo"
import { nextOutside } from "../selection"
import { getWrittenItem, holdsCaret } from "./lent-caret"
import { beforeEnter } from "./type-on"

/**
 * Call it when the outline has changed without the user, with the item in which he was writing. It stays on the page until
 * the caret leaves it, though it may now be hidden as completed, or no longer match the search.
 *
 * `comeBack` puts the caret there if the user was elsewhere when the outline changed, as in the search box.
 */
export function keepOnPage(written: Reference | undefined, comeBack?: () => void): void {
  const item = written?.getItem()
  const path = item ? [item, ...item.getAncestors()] : []
  const end = path.findIndex(each => each.isCurrentItem)
  const below = path.slice(0, Math.max(end, 0))
  const completed = shouldShowCompletedProjects() ? [] : below.filter(each => each.isCompleted)
  if (comeBack) {
    for (const each of completed) {
      each.isAnimatingCompletion = true
      each.markChanged()
    }
    comeBack()
  }
  if (!item || !below.length) return
  // Whoever writes a list below the completed item needs that, too, until he leaves it.
  for (const each of completed) settleAfterCaret(each)
  if (search.isSearchActive() && !below.every(each => isItemVisible(each))) keepAmongResults(item)
}

/** A completed item stays on the page until the caret has left it and all below it. */
export function settleAfterCaret(item: Item): void {
  item.isAnimatingCompletion = true
  afterCaret(item, now => void settle([now]))
}

function afterCaret(item: Item, act: (now: Item) => void): void {
  const { projectReference } = item
  const listening = new AbortController()
  const { signal } = listening
  const actOnceLeft = () => {
    const now = projectReference.getItem() ?? item
    if (signal.aborted || holdsCaret(now)) return
    listening.abort()
    act(now)
  }
  // The element that takes the focus has it only after these events.
  const check = () => setTimeout(actOnceLeft)
  for (const type of ["focusin", "focusout"]) document.addEventListener(type, check, { signal })
  actOnceLeft()
}

/** Part of the port `view`, which says what it is for. */
export function onceLeft(item: Item, change: () => void): boolean {
  if (!holdsCaret(item)) return false
  afterCaret(item, now => {
    if (now.valid) changeOutline(change, { undoStep: getNewestUndoStep() ?? "none", behindUser: true })
  })
  return true
}

/** Ends the pause in which completed items stay visible: if the page hides them, they leave it now. */
export function settle(items: Item[]): Promise<void> {
  for (const item of items) {
    item.isAnimatingCompletion = false
    item.markChanged()
  }
  return shell.rerenderApp()
}

/** Puts the caret into the next sibling that stays on the page, or else into another row nearby. */
export function focusAfter(first: Item, last = first): void {
  // It may lie below another one that goes.
  const end = hiddenWith(last) ?? last
  const next = firstStaying(end, item => item.getNextPotentiallyVisibleSibling())
  if (next) {
    focusItemNameStart(rowToEdit(next))
    return
  }
  focusBefore(first)
  const above = getWrittenItem()
  // Enter makes the first child of a title, and elsewhere a row above the caret: the list goes on at its end.
  if (!above || above.isCurrentItem || (parentIsBoard(above) && above.id === end.parent?.id)) return
  beforeEnter(createAfter(end))
}

function createAfter({ projectReference, parent }: Item): () => boolean {
  return () => {
    const item = projectReference.getItem()
    // Others may have moved it to another list meanwhile.
    if (!parent || item?.parent?.id !== parent.id) return false
    return changeOutline(() => {
      const created = view.addChild(parent.projectReference, item.priority + 1)?.getItem()
      if (created) item.shape(created)
      return Boolean(created)
    })
  }
}

/** Puts the caret into the nearest row above that stays on the page, or else below. */
export function focusBefore(from: Item, scroll?: "doNotScroll"): void {
  const item = firstStaying(from, each => each.previousVisibleItem) ?? firstStaying(from, nextOutside)
  if (item) focusItemNameStart(rowToEdit(item), scroll)
}

function firstStaying(from: Item, step: (item: Item) => Item | null | undefined): Item | undefined {
  const own = commentsAround(from)
  // Nobody who leaves a row means to change the comments on another one.
  const isElsewhere = (item: Item) => ![undefined, own].includes(commentsAround(item))
  let item = step(from)
  while (item && (hiddenWith(item) || isCommentsHeader(rowToEdit(item)) || isElsewhere(item))) item = step(item)
  // The home page has no title that takes a caret.
  return item && !item.isMainDocumentRoot ? item : undefined
}

const commentsAround = (item: Item) => [item, ...item.getAncestors()].find(isCommentContainer)?.id
