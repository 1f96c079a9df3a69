import { focusItemNameEnd, focusItemNameStart } from "../../editor/caret"
import { focusFirstChildOfSelected, getCurrentlyFocusedContentOrInput } from "../../editor/content"
import { shell } from "../../org/ports/shell"
import { getAppState } from "../../org/state/store"
import type { Item } from "../classes/item"
import type { Reference } from "../classes/reference"
import { rowToEdit } from "../screen/rows"
import { findItemByProjectIdGlobally } from "../trees/lookups"
import { isInOperationBatch } from "../undo/batches"
import { getFocusedItem, hiddenWith, spareTextAtCaret } from "./completion/caret-refuge"
import { addChild, addItemToTopOfSelected } from "./items"
import { getSelectedItems, getSelectedItemsInOrder, nextOutside } from "./selection"
import { beforeTypingGoesOn } from "./type-into-new-row"

/**
 * Changes from elsewhere may take the row that has the caret, or the selected ones, off the page, and typing would then
 * go nowhere. Call this before they are merged, and its answer afterwards. `focus` puts the caret back into the row's text.
 * When typing goes on in a new row, `takeAlong` puts there what was begun in the one that is gone.
 */
export function keepCaretThroughMerge(
  focus: (item: Item) => void,
  { isOwnUndo = false, takeAlong }: { isOwnUndo?: boolean; takeAlong?: (row: Reference) => void } = {},
): () => void {
  const focused = getFocusedItem() ?? selectedUnlessElsewhere()
  if (!focused) return () => {}
  const sourceId = focused.toSource().id
  // By id: a fresh copy of the tree has other objects.
  const places: { parentId: string; priority: number }[] = []
  const neighbours: { id: string | undefined; isAbove: boolean }[] = []
  for (let item: Item | null = focused; item && !item.isCurrentItem; item = item.parent) {
    if (item.parent) places.push({ parentId: item.parent.id, priority: item.priority })
    neighbours.push(
      { id: item.previousVisibleItem?.id, isAbove: true },
      { id: nextOutside(item)?.id, isAbove: false },
      { id: item.parent?.id, isAbove: true },
    )
  }

  const focusNeighbour = () => {
    for (const { id, isAbove } of neighbours) {
      const neighbour = id === undefined ? null : findItemByProjectIdGlobally(id)
      const row = neighbour && !neighbour.isMainDocumentRoot && ancestorsOnPage(neighbour) && rowToEdit(neighbour)
      if (row) (isAbove ? focusItemNameEnd : focusItemNameStart)(row)
      if (hasFocus()) return
    }
    focusFirstChildOfSelected()
  }
  const createInPlace = () => {
    const created = createNearby()
    if (created) takeAlong?.(created)
  }
  const createNearby = () => {
    for (const { parentId, priority } of places) {
      const parent = findItemByProjectIdGlobally(parentId)
      // A list that was closed takes no more items.
      const created = parent && ancestorsOnPage(parent) && addChild(parent.projectReference, priority)
      if (created) return created
    }
    return addItemToTopOfSelected()
  }

  const wasReadOnly = focused.isReadOnly()
  return () => {
    // The owner of a list may have closed it, or lets others only read it now.
    if (!wasReadOnly && getFocusedItem()?.isReadOnly()) beforeTypingGoesOn(createInPlace)
    if (hasFocus() || getSelectedItems().length) return
    const page = getAppState().currentItem
    if (page?.toSource().id === sourceId) focus(page)
    if (hasFocus()) return
    for (const { parentId } of places) {
      const moved = findBelow(findItemByProjectIdGlobally(parentId), sourceId)
      if (!moved || !openUpTo(moved)) continue
      focus(moved)
      if (hasFocus()) return
    }
    focusNeighbour()
    // Whoever took the row away himself, by undo or from its menu, looks where the caret goes.
    if (isOwnUndo || isInOperationBatch()) return
    spareTextAtCaret()
    beforeTypingGoesOn(createInPlace)
  }
}

const hasFocus = () => getCurrentlyFocusedContentOrInput() !== null

/** Whoever is in a dialog or at a button stays there. */
const selectedUnlessElsewhere = () =>
  document.activeElement === document.body ? getSelectedItemsInOrder()[0] : undefined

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
export const outermostClosed = (item: Item | null | undefined): Item | undefined =>
  item ? ancestorsOnPage(item)?.findLast(above => !above.isExpanded) : undefined

function openUpTo(item: Item): boolean {
  const ancestors = ancestorsOnPage(item)
  if (!ancestors) return false
  for (const ancestor of ancestors) if (!ancestor.isExpanded) ancestor.isExpanded = true
  void shell.rerenderApp()
  return true
}
