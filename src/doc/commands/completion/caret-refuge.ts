import { focusItemNameStart } from "../../../editor/caret"
import { getCurrentlyFocusedContent } from "../../../editor/content/focused-content"
import type { Item } from "../../classes/item"
import { shouldShowCompletedProjects } from "../../classes/item-visibility"
import { getProjectReferenceFromElement, rowToEdit } from "../../screen/rows"
import { nextOutside } from "../selection"

export function getFocusedItem(): Item | undefined {
  const content = getCurrentlyFocusedContent()
  return content ? getProjectReferenceFromElement(content).getItem() : undefined
}

/** The topmost completed item that takes this one off the page, at once or after its pause. */
export function hiddenWith(item: Item): Item | undefined {
  if (shouldShowCompletedProjects()) return undefined
  let top: Item | undefined
  for (let each: Item | null = item; each && !each.isCurrentItem; each = each.parent) if (each.isCompleted) top = each
  return top
}

/** Puts the caret into the next sibling that stays on the page, or else into another row nearby. */
export function focusAfter(first: Item, last = first): void {
  const next = firstStaying(last, item => item.getNextPotentiallyVisibleSibling())
  if (next) focusItemNameStart(rowToEdit(next))
  else focusBefore(first)
}

/** Puts the caret into the nearest row above that stays on the page, or else below. */
export function focusBefore(from: Item): void {
  const item = firstStaying(from, each => each.previousVisibleItem) ?? firstStaying(from, nextOutside)
  if (item) focusItemNameStart(rowToEdit(item))
}

function firstStaying(from: Item, step: (item: Item) => Item | null | undefined): Item | undefined {
  let item = step(from)
  while (item && hiddenWith(item)) item = step(item)
  // The home page has no title that takes a caret.
  return item && !item.isMainDocumentRoot ? item : undefined
}
