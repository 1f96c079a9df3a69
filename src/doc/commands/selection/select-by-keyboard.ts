/*
 * Starts, grows and shrinks the selection of items by keyboard. The entry with the greatest
 * `addedTime` is the moving end: each step looks for its neighbour, then adds or removes entries
 * and scrolls to the result. Times must therefore stay distinct and follow the direction of
 * growth.
 */
import { scrollRowsIntoView } from "../../../editor/caret"
import { getAppState } from "../../../org/state/store"
import { monotonicNow } from "../../../org/util/monotonic-now"
import type { Item } from "../../classes/item"
import { rowToEdit } from "../../screen/rows"
import { addToSelection, coveringItem, isSelected, removeFromSelection } from "./change-selection"
import { itemSelection } from "./selection-store"
import { blurAndClearTextSelection } from "./text-focus"

export type Direction = "up" | "down"

/** Turns the caret's item into a selection of items that grows from there. */
export function startItemSelectionWithProject(item: Item, direction: Direction | "none"): void {
  if (item.isMainDocumentRoot) return
  blurAndClearTextSelection()
  addToSelection([item])
  show(item, direction)
}

/** Grows the selection at its most recent end, or shrinks it towards where it began. */
export function expandItemSelectionUpOrDown(direction: Direction): void {
  const recent = mostRecentEntry()
  if (!recent) return
  // Growing upwards may have replaced selected children by their parent. Going down first takes
  // the parent away and selects those children again.
  if (direction === "down" && recent.subsumedItems.length) {
    removeFromSelection([recent.item])
    addToSelection(recent.subsumedItems.map(entry => entry.item))
    return
  }
  const neighbour = neighbourOf(recent.item, direction)
  if (!neighbour || neighbour.id === recent.item.id) return
  // The selection shrinks: if A, B and C were added in this order, "up" from C meets B and drops
  // C, which leaves B as the most recent.
  if (isSelected(neighbour)) {
    removeFromSelection([recent.item])
  } else {
    addToSelection([neighbour])
    // The new item may touch a block selected earlier. With A and C, D selected, "down" from A
    // adds B, then renews the times of C and D, so the next step starts from D.
    for (let next = neighbourOf(neighbour, direction); next && isSelected(next); next = neighbourOf(next, direction)) {
      const entry = itemSelection.entries.find(each => each.item.id === next.id)
      if (entry) entry.addedTime = monotonicNow()
    }
  }
  show(neighbour, direction)
}

export function itemSelectAll(): void {
  const zoomed = getAppState().currentItem
  if (!zoomed) return
  addToSelection(zoomed.isMainDocumentRoot ? zoomed.potentiallyVisibleChildren : [zoomed])
  blurAndClearTextSelection()
}

export function mostRecentEntry() {
  let recent = itemSelection.entries[0]
  for (const entry of itemSelection.entries) if (entry.addedTime > recent!.addedTime) recent = entry
  return recent
}

/** The item below that isn't inside this one. */
export function nextOutside(item: Item): Item | null {
  // A last child has no next sibling, so the search climbs to its parent's, but not beyond the
  // item the page is zoomed to.
  for (let current: Item | null | undefined = item; current; current = current.visibleParent) {
    if (current.isCurrentItem) return null
    const sibling = current.getNextPotentiallyVisibleSibling()
    if (sibling) return sibling
  }
  return null
}

function neighbourOf(item: Item, direction: Direction): Item | null | undefined {
  if (direction === "down") return nextOutside(item)
  if (item.isCurrentItem) return null
  const above = item.previousVisibleItem
  const covering = above && coveringItem(above)
  // A selected item that covers the row above comes first, then the previous sibling as a whole
  // rather than its last descendant, then the parent.
  const neighbour = covering ?? item.getPreviousPotentiallyVisibleSibling() ?? item.visibleParent
  return neighbour?.isMainDocumentRoot ? null : neighbour
}

function show(item: Item, direction: Direction | "none") {
  const row = rowToEdit(item)
  if (row) scrollRowsIntoView([row], direction)
}
