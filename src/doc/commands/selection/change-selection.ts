import { getCurrentlyFocusedContentOrInput } from "../../../editor/content/focused-content"
import { isDialogOpen } from "../../../org/kit/layers/use-dialog-focus"
import { monotonicNow } from "../../../org/util/monotonic-now"
import type { Item } from "../../classes/item"
import { findOnPage, isEntry, isItemVisible } from "../../classes/item-visibility"
import { walkSubtree } from "../../classes/walk-subtree"
import { indexRows, type Row } from "../../screen/rows"
import { type ItemSelectionEntry, itemSelection } from "./selection-store"

const SELECTED = "addedToSelection"

export function createEntry(item: Item, more: Partial<ItemSelectionEntry> = {}): ItemSelectionEntry {
  return {
    item,
    addedTime: monotonicNow(),
    lastShiftClickPivotTime: 0,
    lastShiftClickSelectedItems: [],
    subsumedItems: [],
    ...more,
  }
}

/** Adds items. One below a selected item changes nothing; a parent takes the place of its selected descendants. */
export function addToSelection(items: readonly Item[]): void {
  const ids = new Set(itemSelection.entries.map(entry => entry.item.id))
  const added = new Map<string, ItemSelectionEntry>()
  const selectedAbove = ancestorFinder(each => ids.has(each.id))
  for (const item of items) {
    // The home page's title is invisible, but can be clicked: selected, a single key would complete the whole outline.
    if (item.isMainDocumentRoot || ids.has(item.id) || selectedAbove(item)) continue
    ids.add(item.id)
    added.set(item.id, createEntry(item))
  }
  if (!added.size) return
  const addedAbove = ancestorFinder(each => added.has(each.id))
  const entries = [...itemSelection.entries, ...added.values()].filter(entry => {
    const above = addedAbove(entry.item)
    if (above) added.get(above.id)!.subsumedItems.push(entry)
    return !above
  })
  markSelectedRows(entries)
  itemSelection.selectItems(entries)
}

export function removeFromSelection(items: readonly Item[]): void {
  const gone = new Set(items.map(item => item.id))
  for (const item of items) item.projectElement?.classList.remove(SELECTED)
  itemSelection.selectItems(itemSelection.entries.filter(entry => !gone.has(entry.item.id)))
}

/**
 * Called whenever the page has been drawn: keys must not change what nobody sees, whether a search, a zoom, a closed list
 * or another device took it away.
 */
export function deselectWhatLeft(): void {
  const { entries } = itemSelection
  if (!entries.length) return
  const isOnPage = findOnPage()
  const left = entries.filter(({ item }) => !isOnPage(item))
  if (left.length) removeFromSelection(left.map(({ item }) => item))
}

/** Empties the selection and answers the rows that were selected. */
export function clearItemSelection(): Row[] {
  const rows = getSelectedElements()
  for (const row of rows) row.classList.remove(SELECTED)
  itemSelection.selectItems([])
  return rows
}

export function getSelectedItems(): Item[] {
  return itemSelection.entries.map(entry => entry.item)
}

/** The selected items as they stand on the page. Of a long page only a part has rows. */
export function getSelectedItemsInOrder(): Item[] {
  const items = getSelectedItems()
  if (items.length < 2) return items
  const above = new Set<string>()
  let top = items[0]!
  for (const item of items) {
    for (let parent = item.parent; parent && !above.has(parent.id); parent = parent.parent) {
      above.add(parent.id)
      if (!parent.parent) top = parent
    }
  }
  const ordered: Item[] = []
  walkSubtree(top, item => {
    if (itemSelection.has(item)) ordered.push(item)
    return !above.has(item.id)
  })
  return ordered
}

/**
 * Whether keys and the clipboard mean the selected items now. In a text field they mean its text, though the selection may
 * stay for what the field is about, and an open dialog covers what is selected behind it.
 */
export const keysMeanSelection = (): boolean =>
  itemSelection.entries.length > 0 && !getCurrentlyFocusedContentOrInput() && !isDialogOpen()

/** What keys and the clipboard are to act on, in page order; nothing while they don't mean the selection. */
export const itemsMeantByKeys = (): Item[] => (keysMeanSelection() ? getSelectedEntries() : [])

/**
 * What the selected rows stand for: every command on the selection acts on these items. In a search, a row that only leads
 * to results stands for those in sight. Moved or copied whole, it would take along what the search doesn't show, perhaps
 * to where others read it.
 */
export const getSelectedEntries = (): Item[] => meantItems(false)

/** The same items with everything that is open below them. */
export const getSelectedProjectsAndNavigableDescendants = (): Item[] => meantItems(true)

function meantItems(withOpenBelow: boolean): Item[] {
  const items: Item[] = []
  for (const selected of getSelectedItemsInOrder()) {
    walkSubtree(selected, item => {
      if (item !== selected && !isItemVisible(item)) return true
      const isMeant = isEntry(item) || (item === selected && isWhole(item))
      if (isMeant) items.push(item)
      return (isMeant && !withOpenBelow) || !(item.isVisuallyExpanded || item.isCurrentItem)
    })
  }
  return items
}

/** Whoever selects a list of results that he has folded, or opened to its last row, means the whole list. */
function isWhole(list: Item): boolean {
  if (list.isCurrentItem || !list.searchResult.hasDescendantMatches(true)) return false
  // An empty column only looks closed.
  if (!list.isVisuallyExpanded) return list.children.length > 0
  let isOpened = false
  let hasHidden = false
  walkSubtree(list, item => {
    isOpened ||= item !== list && item.isCreatedForSearch
    hasHidden ||= item !== list && !isItemVisible(item, false, true)
    return hasHidden || !item.isVisuallyExpanded
  })
  return isOpened && !hasHidden
}

/** Selects what the selected rows stand for: when it is moved, the selection follows. */
export function selectEntries(): Item[] {
  const entries = getSelectedEntries()
  if (!entries.every(isSelected)) {
    clearItemSelection()
    addToSelection(entries)
  }
  return entries
}

export const getSelectedElements = (): Row[] =>
  itemSelection.entries.length ? rowsOfEntries(itemSelection.entries, indexRows()) : []

const rowsOfEntries = (entries: readonly ItemSelectionEntry[], rowOf: ReturnType<typeof indexRows>): Row[] =>
  entries.flatMap(({ item }) => rowOf(item) ?? [])

/** The rows of the selected items in document order, as far as they are drawn. */
export function getSelectedProjectElements(): Row[] {
  return getSelectedElements().sort((a, b) =>
    a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1,
  )
}

export function isSelected(item: Item): boolean {
  return itemSelection.has(item)
}

/** The selected row at or above a row. */
export function getItemSelectedContainer(row: Row | null | undefined): Row | null {
  return itemSelection.entries.length ? (row?.closest<Row>(`.${SELECTED}`) ?? null) : null
}

export function isProjectElementWithinSelection(row: Row): boolean {
  return getItemSelectedContainer(row) !== null
}

/** The selected item that covers this one: itself or an ancestor. */
export function coveringItem(item: Item): Item | undefined {
  return findUpwards(item, each => itemSelection.has(each))
}

/** Takes out what lies below another entry. */
export function topmostEntries(entries: readonly ItemSelectionEntry[]): ItemSelectionEntry[] {
  const ids = new Set(entries.map(entry => entry.item.id))
  const entryAbove = ancestorFinder(item => ids.has(item.id))
  return entries.filter(({ item }) => !entryAbove(item))
}

export function markSelectedRows(entries: readonly ItemSelectionEntry[]): void {
  if (!entries.length && !itemSelection.entries.length) return
  const rowOf = indexRows()
  const previous = new Set(rowsOfEntries(itemSelection.entries, rowOf))
  for (const row of rowsOfEntries(entries, rowOf)) {
    row.classList.add(SELECTED)
    previous.delete(row)
  }
  for (const row of previous) row.classList.remove(SELECTED)
}

/** The nearest of an item and its ancestors that passes. */
function findUpwards(item: Item, test: (item: Item) => boolean): Item | undefined {
  for (let current: Item | null = item; current; current = current.parent) if (test(current)) return current
  return undefined
}

/** Finds the nearest ancestor that passes. Siblings share the answer: outlines are deep, and selections long. */
function ancestorFinder(test: (item: Item) => boolean): (item: Item) => Item | undefined {
  const known = new Map<string, Item | undefined>()
  return ({ parent }) => {
    if (!parent) return undefined
    if (!known.has(parent.id)) known.set(parent.id, findUpwards(parent, test))
    return known.get(parent.id)
  }
}
