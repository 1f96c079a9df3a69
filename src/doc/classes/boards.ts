/*
 * Tells from the layout mode of an item and its ancestors whether it is a board or lies below one.
 */
import { getCurrentItem } from "../lookups/current-item"
import type { Item } from "./item"

export const DISPLAY_TYPES = { bullet: "bullet", board: "board" } as const

export function isBoard(item: Item): boolean {
  return item.layoutMode === "board"
}

export function parentIsBoard(item: Item): boolean {
  const { parent } = item
  return !!parent && isBoard(parent)
}

export function grandparentIsBoard(item: Item): boolean {
  const { parent } = item
  return !!parent && parentIsBoard(parent)
}

/** Some item above this one, up to the zoomed item, is a board. */
export function isInsideBoardUnderCurrentItem(item: Item): boolean {
  const currentId = getCurrentItem()?.id
  let insideBoard = false
  for (let above = item.parent; above; above = above.parent) {
    insideBoard ||= isBoard(above)
    // Tested after the board check, so the zoomed item itself counts.
    if (above.id === currentId) return insideBoard
  }
  // The zoomed item isn't above this one, so boards met on the way don't count.
  return false
}

/**
 * With a zoomed board > column > card, this holds for the card but not the column.
 */
export function isNestedInsideBoard(item: Item): boolean {
  return !item.isCurrentItem && !isBoard(item) && !parentIsBoard(item) && isInsideBoardUnderCurrentItem(item)
}
