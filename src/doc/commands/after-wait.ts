import { countUserActs } from "../../org/platform/user-acts"
import { search } from "../../org/ports/search"
import { isItemVisible, shouldShowCompletedProjects } from "../classes/item-visibility"
import type { Reference } from "../classes/reference"
import { keepAmongResults } from "../classes/search-marks"
import { getFocusedItem, holdsCaret, settle } from "./completion/caret-refuge"
import { isFocusFree } from "./selection"

/** Part of the port `view`, which says what it is for. */
export function beforeWait(): (move: () => void, orIfLost?: boolean) => boolean {
  const acts = countUserActs()
  return (move, orIfLost = false) => {
    if (acts !== countUserActs() && !(orIfLost && isFocusFree())) return false
    move()
    return true
  }
}

/** Part of the port `view`, which says what it is for. */
export function untilCaretLeaves(reference: Reference): Promise<void> {
  const isInside = () => {
    const item = reference.getItem()
    return item !== null && item !== undefined && holdsCaret(item)
  }
  if (!isInside()) return Promise.resolve()
  return new Promise(resolve => {
    const listening = new AbortController()
    const { signal } = listening
    // The element that takes the focus has it only after these events.
    const check = () =>
      setTimeout(() => {
        if (signal.aborted || isInside()) return
        listening.abort()
        resolve()
      })
    for (const type of ["focusin", "focusout"]) document.addEventListener(type, check, { signal })
  })
}

/** Part of the port `view`, which says what it is for. */
export function keepWrittenRow(): () => void {
  const focused = getFocusedItem()
  if (!focused || focused.isCurrentItem) return () => {}
  const { projectReference } = focused
  return () => {
    const item = projectReference.getItem()
    const path = item ? [item, ...item.getAncestors()] : []
    const end = path.findIndex(each => each.isCurrentItem)
    if (!item || end < 0) return
    const below = path.slice(0, end)

    const hiding = shouldShowCompletedProjects() ? [] : below.filter(each => each.isCompleted)
    for (const each of hiding) each.isAnimatingCompletion = true
    if (hiding.length) void untilCaretLeaves(projectReference).then(() => settle(hiding))
    if (search.isSearchActive() && !below.every(each => isItemVisible(each))) keepAmongResults(item)
  }
}
