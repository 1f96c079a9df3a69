import { getCurrentlyFocusedContent } from "../../../editor/content/focused-content"
import type { Item } from "../../classes/item"
import { canSetItemType, type LayoutMode, readItemType, setItemType } from "../../layouts"
import { changeOutline } from "../../undo/change-outline"
import { placeIn, putCaret } from "../caret"
import { getSelectedItems, itemsMeantByKeys } from "../selection"

const takesType = (item: Item) => !item.isReadOnly() && canSetItemType(item)

/** For the menu of the selection. */
export const canToggleTypeOfSelection = (): boolean => getSelectedItems().some(takesType)

/** Changes the type, and keeps a caret in the item: a board that gets another type is drawn anew. */
export function setTypeAtCaret(item: Item, type: LayoutMode | null): void {
  const place = placeIn(item)
  setItemType(item, type)
  putCaret(place)
}

/**
 * Gives the type to the selected items, or else to the one with the caret; when all have it, they become bullets. The
 * selection stays, so the same keys switch back. True when the items got the type.
 */
export function toggleTypeForSelection(type: LayoutMode): boolean {
  const selected = itemsMeantByKeys()
  const focused = selected.length ? undefined : getCurrentlyFocusedContent()?.editor?.item
  const items = (focused ? [focused] : selected).filter(takesType)
  if (!items.length) return false
  const isNew = items.some(item => readItemType(item) !== type)
  // A board that gets another type is drawn anew.
  const place = placeIn(focused)
  changeOutline(() => {
    for (const item of items) setItemType(item, isNew ? type : "bullets")
  })
  putCaret(place)
  return isNew
}
