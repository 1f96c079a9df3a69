import { focusItemNameStart } from "../../../editor/caret"
import { getCurrentlyFocusedContent } from "../../../editor/content/focused-content"
import { shell } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import { shouldShowCompletedProjects } from "../../classes/item-visibility"
import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromElement, rowToEdit } from "../../screen/rows"
import { getSelectedItems, nextOutside } from "../selection"

export function getFocusedItem(): Item | undefined {
  const content = getCurrentlyFocusedContent()
  return content ? getProjectReferenceFromElement(content).getItem() : undefined
}

/** The item whose text a menu or dialog has taken the focus from, and to which it will return. */
let lender: Reference | undefined

export function lendCaret(item: Reference | undefined): void {
  lender = item
}

const writtenItem = () => getFocusedItem() ?? lender?.getItem()

/** Whether the user writes in the item or below it. */
export function holdsCaret(item: Item): boolean {
  const focused = writtenItem()
  return focused ? item === focused || item.isAncestor(focused) : false
}

/** Whether the user writes in another row that stays on the page. What a menu does to these items leaves him there. */
export function writesElsewhere(items: Item[]): boolean {
  const written = writtenItem()
  if (!written || getSelectedItems().length) return false
  return written.isDisplayable() && !hiddenWith(written) && !items.some(holdsCaret)
}

/** From now on the page's settings tell whether completed items show. */
export function settle(items: Item[]): Promise<void> {
  for (const item of items) {
    item.isAnimatingCompletion = false
    item.markChanged()
  }
  return shell.rerenderApp()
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

/** Whoever holds the key down, or presses it again at once, hasn't looked yet. */
const SAME_BREATH = 1_000
let sparing: AbortController | undefined

/**
 * Call it when the caret has come into another text because what the user was deleting, or had selected, has left the page
 * by itself. Delete and Backspace mean that, so they take nothing from this text until he has looked.
 */
export function spareTextAtCaret(): void {
  sparing?.abort()
  const watch = (sparing = new AbortController())
  const options = { capture: true, signal: watch.signal }
  let spareUntil = Number.POSITIVE_INFINITY
  const decide = (event: KeyboardEvent) => {
    if (/^(Shift|Control|Alt|Meta)$/.test(event.key)) return
    if (!/^(Delete|Backspace)$/.test(event.key) || event.timeStamp > spareUntil) {
      watch.abort()
      return
    }
    spareUntil = event.timeStamp + SAME_BREATH
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener("keydown", decide, options)
  window.addEventListener("pointerdown", () => watch.abort(), options)
}

function firstStaying(from: Item, step: (item: Item) => Item | null | undefined): Item | undefined {
  let item = step(from)
  while (item && hiddenWith(item)) item = step(item)
  // The home page has no title that takes a caret.
  return item && !item.isMainDocumentRoot ? item : undefined
}
