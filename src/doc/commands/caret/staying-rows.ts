import { focusItemNameEnd, focusItemNameStart } from "../../../editor/caret"
import { search } from "../../../org/ports/search"
import { shell } from "../../../org/ports/shell"
import { view } from "../../../org/ports/view"
import { parentIsBoard } from "../../classes/boards"
import { isCommentContainer } from "../../classes/comment-container"
import type { Item } from "../../classes/item"
import { hiddenWith, isEntry, isItemVisible, shouldShowCompletedProjects } from "../../classes/item-visibility"
import type { Reference } from "../../classes/reference"
import { keepAmongResults } from "../../classes/search-marks"
import { getCurrentItem } from "../../lookups/current-item"
import { type Row, rowToEdit } from "../../screen/rows"
import { changeOutline } from "../../undo/change-outline"
import { getNewestUndoStep } from "../../undo/undo"
import { nextOutside } from "../selection"
import { beforeEnter, spareTextAtCaret } from "./late-keys"
import { getWrittenItem, holdsCaret } from "./lent-caret"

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

/** The same as `placeBeside` for items that are completed: the list goes on below them, also by Enter. */
export function placeAfter(completed: Item[]): () => void {
  const placeCaret = placeBeside(completed, "below", row => focusItemNameStart(row))
  return () => {
    if (placeCaret()) return
    const last = completed.at(-1)!
    // It may lie below another one that goes.
    const end = hiddenWith(last) ?? last
    const above = getWrittenItem()
    // Enter makes the first child of a title, and elsewhere a row above the caret: the list goes on at its end.
    if (!above || above.isCurrentItem || (parentIsBoard(above) && above.id === end.parent?.id)) return
    beforeEnter(createAfter(end))
  }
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

/**
 * Call it when rows are about to leave the page, or just have. Its answer puts the caret into the nearest row that is left in
 * the same list, and only when there is none into the one that holds it: whoever presses the key again means the next entry,
 * not the whole list, which is spared until he pauses. In a search the results are the list, and when none is left, its box
 * takes the caret.
 *
 * Whoever goes "up" erases an empty row as in any text, and comes to the end of the one above, be it a title.
 */
export function placeBeside(
  leaving: Item[],
  first: "above" | "below" | "up" = "above",
  focus = (row: Row, isBelow: boolean) => (isBelow ? focusItemNameStart : focusItemNameEnd)(row),
): () => boolean {
  const neighbours = findNeighbours(leaving, first)
  const holders = leaving[0]!.getAncestors()
  return () => {
    // What showed the same as a row that has gone is gone, too.
    const nearest = neighbours.find(({ item }) => rowToEdit(item))
    if (nearest) focus(rowToEdit(nearest.item)!, nearest.isBelow)
    else if (search.isSearchActive()) search.focusSearchBox()
    if (!nearest || (first !== "up" && holders.includes(nearest.item))) spareTextAtCaret(true, first === "below")
    return nearest?.isBelow ?? false
  }
}

/** The nearest one first, then those that take its place should it go as well. */
function findNeighbours(leaving: Item[], first: "above" | "below" | "up") {
  const [start] = leaving as [Item]
  // All that show the same item are completed with it.
  const idOf = (item: Item) => (first === "below" ? item.toDestination() : item).id
  const ids = new Set(leaving.map(idOf))
  const own = partAround(start)
  const stays = (item: Item) => {
    if ([item, ...item.getAncestors()].some(each => ids.has(idOf(each))) || hiddenWith(item)) return false
    // The home page has no title that takes a caret, and nobody who leaves a row means to change comments on another one.
    return !item.isMainDocumentRoot && !isPart(item) && [undefined, own].includes(partAround(item))
  }
  const isResult = (item: Item) => isEntry(item) && !(first === "below" && item.isCompleted)
  const isNext = (item: Item) => (!search.isSearchActive() || isResult(item)) && stays(item)

  const neighbours: { item: Item; isBelow: boolean }[] = []
  // A mirror gives its place to its original when that is deleted.
  const add = (item: Item | null | undefined, isBelow = false) =>
    item && neighbours.push({ item, isBelow }, { item: item.toDestination(), isBelow })
  if (first === "up") {
    let above = start.previousVisibleItem
    while (above && !stays(above)) above = above.previousVisibleItem
    add(above)
  }
  for (let from = start; from.parent && !from.isCurrentItem; ) {
    const list: Item = from.searchResult.matches ? getCurrentItem()! : from.parent
    const find = (nearest: Item | null | undefined, step: (item: Item) => Item | null | undefined) => {
      for (let item = nearest; item && item.id !== list.id && list.isAncestor(item); item = step(item)) {
        if (isNext(item) && !item.isAncestor(from)) return item
      }
      return undefined
    }
    const above = find(from.previousVisibleItem, item => item.previousVisibleItem)
    const below = find(nextOutside(from), item => item.nextVisibleItem)
    if (below && (first === "below" || !above)) add(below, true)
    else add(above)
    if (isNext(list)) add(list)
    from = list
  }
  return neighbours
}

/** Comments and backlinks show below an item, but belong to something else than its list. */
const isPart = (item: Item) => isCommentContainer(item) || item.isBacklinkRoot
const partAround = (item: Item) => [item, ...item.getAncestors()].find(isPart)?.id
