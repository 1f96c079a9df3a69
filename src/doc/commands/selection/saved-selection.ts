import { scrollRowsIntoView } from "../../../editor/caret"
import { getCurrentlyFocusedContentOrInput } from "../../../editor/content/focused-content"
import { findOnPage } from "../../classes/item-visibility"
import { clearItemSelection, getSelectedProjectElements, markSelectedRows, topmostEntries } from "./change-selection"
import { resumeDragSelection } from "./select-by-drag"
import { type ItemSelectionEntry, itemSelection } from "./selection-store"

export function saveSelectionState(): readonly ItemSelectionEntry[] {
  return itemSelection.entries
}

/** Selects again what was selected and is still on the page. Nothing is while text has the focus. */
export function restoreSelectionState(saved: unknown): void {
  if (resumeDragSelection()) return
  const isOnPage = findOnPage()
  const entries = ((saved ?? []) as readonly ItemSelectionEntry[]).flatMap(entry => {
    // A merge or a fresh copy may have put another object in the item's place.
    const item = entry.item.identity.fromTree
    return !item || !isOnPage(item) ? [] : item === entry.item ? entry : { ...entry, item }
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
