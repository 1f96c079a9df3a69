import { monotonicNow } from "../../../org/util/monotonic-now"
import type { Item } from "../../classes/item"
import { isNavigable, type Row } from "../rows"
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
  let entries = itemSelection.entries
  const ids = new Set(entries.map(entry => entry.item.id))
  for (const item of items) {
    if (isCovered(item, ids)) continue
    item.projectElement?.classList.add(SELECTED)
    const below = ids.size ? entries.filter(entry => liesBelow(entry.item, item)) : []
    for (const entry of below) {
      entry.item.projectElement?.classList.remove(SELECTED)
      ids.delete(entry.item.id)
    }
    const others = below.length ? entries.filter(entry => !below.includes(entry)) : entries
    entries = [...others, createEntry(item, { subsumedItems: below })]
    ids.add(item.id)
  }
  if (entries !== itemSelection.entries) itemSelection.selectItems(entries)
}

export function removeFromSelection(items: readonly Item[]): void {
  const gone = new Set(items.map(item => item.id))
  for (const item of items) item.projectElement?.classList.remove(SELECTED)
  itemSelection.selectItems(itemSelection.entries.filter(entry => !gone.has(entry.item.id)))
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

export function getSelectedElements(): Row[] {
  return itemSelection.entries.flatMap(entry => entry.item.projectElement ?? [])
}

/** The selected rows in document order. */
export function getSelectedProjectElements(): Row[] {
  return getSelectedElements().sort((a, b) =>
    a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1,
  )
}

export function getSelectedProjectsAndNavigableDescendants(): Row[] {
  return getSelectedProjectElements().flatMap(row => [
    row,
    ...[...row.querySelectorAll<Row>(".project")].filter(isNavigable),
  ])
}

export function isSelected(item: Item): boolean {
  return itemSelection.has(item.id)
}

/** The selected row at or above a row. */
export function getItemSelectedContainer(row: Row | null | undefined): Row | null {
  return itemSelection.entries.length ? (row?.closest<Row>(`.${SELECTED}`) ?? null) : null
}

export function isProjectElementWithinSelection(row: Row): boolean {
  return getItemSelectedContainer(row) !== null
}

export function liesBelow(item: Item, ancestor: Item): boolean {
  for (let parent = item.parent; parent; parent = parent.parent) if (parent.id === ancestor.id) return true
  return false
}

/** The selected item that covers this one: itself or an ancestor. */
export function coveringItem(item: Item): Item | undefined {
  for (let current: Item | null = item; current; current = current.parent) {
    if (itemSelection.has(current.id)) return current
  }
  return undefined
}

export function markSelectedRows(entries: readonly ItemSelectionEntry[]): void {
  const previous = new Set(getSelectedElements())
  for (const { item } of entries) {
    const row = item.projectElement
    if (!row) continue
    row.classList.add(SELECTED)
    previous.delete(row)
  }
  for (const row of previous) row.classList.remove(SELECTED)
}

function isCovered(item: Item, ids: ReadonlySet<string>) {
  if (!ids.size) return false
  for (let current: Item | null = item; current; current = current.parent) if (ids.has(current.id)) return true
  return false
}
