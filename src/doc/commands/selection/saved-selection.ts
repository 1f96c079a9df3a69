import { scrollRowsIntoView } from "../../../editor/caret"
import { getCurrentlyFocusedContentOrInput } from "../../../editor/content/focused-content"
import type { Item } from "../../classes/item"
import { findOnPage } from "../../classes/item-visibility"
import { clearItemSelection, getSelectedProjectElements, markSelectedRows, topmostEntries } from "./change-selection"
import { resumeDragSelection } from "./select-by-drag"
import { type ItemSelectionEntry, itemSelection } from "./selection-store"

export function saveSelectionState(): readonly ItemSelectionEntry[] {
  return itemSelection.entries
}

/** Item → the parent that a command took it from, and what it became: within a mirror it is another object. */
const moves = new WeakMap<Item, { parentId: string | undefined; moved: Item }>()

/** Lets the selection follow the items into mirrors, inside them and out of them. */
export function noteMove(item: Item, parentId: string | undefined, moved: Item): void {
  moves.set(item, { parentId, moved })
}

/** Selects again what was selected and is still on the page. Nothing is while text has the focus. */
export function restoreSelectionState(saved: unknown): void {
  if (resumeDragSelection()) return
  const isOnPage = findOnPage()
  // A merge or a fresh copy may have put another object in the item's place.
  const shown = (item: Item) => {
    const { fromTree } = item.identity
    return fromTree && isOnPage(fromTree) ? fromTree : undefined
  }
  const entries = ((saved ?? []) as readonly ItemSelectionEntry[]).flatMap(entry => {
    const move = moves.get(entry.item)
    let item = shown(entry.item)
    // After an undo the item itself is back below its former parent.
    if (move && item?.parent?.id !== move.parentId) item = shown(move.moved)
    return !item ? [] : item === entry.item ? entry : { ...entry, item }
  })
  if (!entries.length && !itemSelection.entries.length) return
  clearItemSelection()
  if (!entries.length || getCurrentlyFocusedContentOrInput()) return
  const topmost = topmostEntries(entries)
  markSelectedRows(topmost)
  itemSelection.selectItems(topmost)
  const rows = getSelectedProjectElements()
  if (rows.length) scrollRowsIntoView(rows, "none")
}
