import { reportKeyToCaret } from "../../../editor/caret"
import { getCurrentlyFocusedContent, getCurrentlyFocusedContentOrInput } from "../../../editor/content"
import { isDialogOpen } from "../../../org/kit/layers/use-dialog-focus"
import { platformFlags } from "../../../org/platform/flags"
import { type CaptureOptions, type WrittenPlace, withoutHalfTyped } from "../../../org/ports/view"
import { getAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { findOnPage } from "../../classes/item-visibility"
import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromElement } from "../../screen/rows"
import { Location } from "../location"
import { coveringItem, getSelectedItems } from "../selection"
import { entersText } from "../shortcuts"
import { notePlace, returnTo } from "./return-caret"
import { readWrittenPlace } from "./written-place"

/** The place from which something over the page has taken the focus, until a text has it again. */
let lent: (WrittenPlace & { page: Reference; isTakenByOthers?: boolean }) | undefined

function endAtFocus({ target }: FocusEvent) {
  if ((target as Element).classList.contains("content")) lent = undefined
}

/** Whoever has walked by keys to a button, such as the header's star, stays there. What he types next is for his text. */
function typeOn(event: KeyboardEvent) {
  if (!lent || event.defaultPrevented || event.key === " " || !entersText(event) || isDialogOpen()) return
  const isAtButton = document.activeElement?.matches(":is(button, [role=button]):not([role=dialog] *)")
  const written = isAtButton && getWrittenItem()
  // Whoever has searched for something else since then has left his text.
  if (written && findOnPage()(written) && returnCaret()) reportKeyToCaret(event)
}

/** Part of the port `view`, which says what it is for. */
export function lendCaret(): void {
  // What follows from a menu, such as a dialog, returns the caret to the same place.
  if (!getCurrentlyFocusedContent() && getLentPlace()) return
  lendPlace(notePlace(withoutHalfTyped))
}

/** The same for somebody who has left that place before, and now goes from there to the header or a bar. */
export function lendPlace(place: WrittenPlace | undefined): void {
  lent = place && { ...place, page: getAppState().currentItem!.projectReference }
  document.addEventListener("focusin", endAtFocus)
  document.addEventListener("keydown", typeOn)
}

/** Part of the port `view`, which says what it is for. */
export function returnCaret(): boolean {
  const place = getLentPlace()
  lent = undefined
  if (!place || getSelectedItems().length || getCurrentlyFocusedContentOrInput()) return false
  // The menu may have been opened by mouse, far from the caret. The page stays where it is.
  returnTo(place, { scroll: "doNotScroll", onlyInSight: !place.isTakenByOthers })
  if (getCurrentlyFocusedContent()) return true
  // Whoever brings the row into sight again goes on there.
  lent = place
  return false
}

/**
 * Call it before something other than the user changes the outline, and its answer afterwards. Whoever loses his row by
 * that while the caret is lent goes on nearby.
 */
export function watchLentRow(): () => void {
  const watched = lent
  const isInSight = () => {
    const item = watched?.projectReference.getItem()
    return item !== undefined && findOnPage()(item)
  }
  if (!watched || !isInSight()) return () => {}
  // A drag of the row ends with it, before the change is over.
  watched.isTakenByOthers = true
  return () => {
    watched.isTakenByOthers = !isInSight()
  }
}

/** Nobody goes on there once he has opened another page, unless the page itself is gone. */
function getLentPlace(): typeof lent {
  const isElsewhere = lent && isPageThere(lent.page) && lent.page.projectid !== getAppState().currentItem?.id
  return isElsewhere ? undefined : lent
}

/** The place of a shared list outlives the list, but there is nothing left to see on its page. */
export function isPageThere(page: Reference): boolean {
  const item = page.getItem()
  return Location.of(page).isValid() && !(item?.as && !item.added_subtree)
}

const placeToGoOn = () => (getSelectedItems().length ? undefined : getLentPlace())

/** Where the user writes, or will write on when he has closed what lies over the page. */
export function getWrittenPlace(options?: CaptureOptions): WrittenPlace | undefined {
  // On a touch screen nobody who has put the keyboard away wants it back with the place.
  return readWrittenPlace(options) ?? (platformFlags.mobileLayout ? undefined : placeToGoOn())
}

export function getWrittenItem(): Item | undefined {
  const content = getCurrentlyFocusedContent()
  return (content ? getProjectReferenceFromElement(content) : placeToGoOn()?.projectReference)?.getItem()
}

/** Whether the user writes in the item or below it. */
export function holdsCaret(item: Item): boolean {
  const written = getWrittenItem()
  return written !== undefined && item.isAncestor(written)
}

/** Whether the caret is in another row that stays on the page: then a command on these items leaves it there. */
export function writesElsewhere(items: Item[]): boolean {
  const written = getWrittenItem()
  if (!written || getSelectedItems().length) return false
  return findOnPage()(written) && !items.some(holdsCaret)
}

/** Whether the user writes, or has selected some of the items: else a command that removes them gives nothing the caret. */
export function hasPlaceToGoOn(items: Item[]): boolean {
  if (getCurrentlyFocusedContent() || items.some(coveringItem)) return true
  const written = getWrittenItem()
  return written !== undefined && findOnPage()(written)
}
