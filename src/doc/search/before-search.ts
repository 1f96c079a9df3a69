import { blurFocusedContentOrInput, focusFirstChildOfSelected, getCurrentlyFocusedContent } from "../../editor/content"
import { ioc } from "../../metal/registries"
import { platformFlags } from "../../org/platform/flags"
import { type ClientViewState, view, type WrittenPlace, withoutHalfTyped } from "../../org/ports/view"
import { keepOnPage, lendPlace, notePlace, returnTo } from "../commands/caret"
import { Location, rememberViewState } from "../commands/location"
import { clearItemSelection } from "../commands/selection"
import { isSearchActive } from "./tree/active-search"

export const SEARCH_INPUT_ID = "srch-input"

/** Where the user last wrote, before the search box, the search or its end took his row away. */
let beforeSearch: { state?: ClientViewState; location: Location; place: WrittenPlace | undefined } | undefined
/** The same while a search ends. */
let left: typeof beforeSearch

/** Called when the user is about to enter the search box, while the caret is still in the outline. */
export function noteStateBeforeBox(): void {
  if (isSearchActive()) noteWrittenState()
  else noteState()
  // Changes by others would keep the row among the results.
  lendPlace(undefined)
  // Keys and clipboard commands would act on the selected items, and not on the box.
  clearItemSelection()
}

export function noteWrittenState(): void {
  if (getCurrentlyFocusedContent()) noteState()
}

/** Call it before the page's location changes. */
export function noteStateBeforeChange(next: Location): void {
  if (isSearchActive() || next.hasSearch()) noteWrittenState()
  // On a touch screen, nobody who has put the keyboard away wants it back.
  const goesOn = isSearchActive() && (!platformFlags.mobileLayout || getCurrentlyFocusedContent())
  left = goesOn && beforeSearch?.location.equals(next) ? beforeSearch : undefined
}

/** Call it afterwards. Whoever has ended a search, in whatever way, goes on where he last wrote. */
export function goOnAfterSearch(): void {
  const isInBox = document.activeElement?.id === SEARCH_INPUT_ID
  if (!left || isInBox) return
  blurFocusedContentOrInput()
  beforeSearch = left
  returnFromSearch(true)
}

/** Goes back to where the user was before, unless the page shows other items or results by now. */
export function returnFromSearch(takesCaret = !platformFlags.mobileLayout): boolean {
  if (!beforeSearch?.location.equals(Location.current)) return false
  const { state, place } = beforeSearch
  beforeSearch = undefined
  comeBackTo(state, place, takesCaret)
  return true
}

/** The row in which the user was writing may have been deleted or completed by others since. */
export function comeBackTo(
  state: ClientViewState | null | undefined,
  place = state?.editingContentInfo,
  takesCaret = !platformFlags.mobileLayout,
): void {
  const written = place?.surroundings && takesCaret ? place : undefined
  if (!written && takesCaret) focusFirstChildOfSelected()
  if (state) view.restoreClientViewState(state)
  if (written) keepOnPage(written.projectReference, () => returnTo(written, state ? { scroll: "doNotScroll" } : {}))
}

export function forgetPlaceBeforeSearch(): void {
  beforeSearch = undefined
}

/** False when Tab has led there from another button. */
export const wasBoxEnteredFromOutline = (): boolean => beforeSearch !== undefined

/** Call it when Shift+Tab leads from the empty box to the header: from there, too, the user goes on in his row. */
export function lendCaretFromBox(): void {
  if (beforeSearch?.location.equals(Location.current)) lendPlace(beforeSearch.place)
}

function noteState() {
  const page = Location.current?.toProjectReference()
  if (!page) return
  if (isSearchActive()) {
    const here = { location: Location.of(page), place: notePlace() }
    // Without the search, the page is scrolled to the row, unless the user has only looked at the results.
    if (isInSightAfterSearch(here.place) && !isUnchanged(here)) beforeSearch = here
    return
  }
  // For Back from the pages that he will open from the results.
  rememberViewState()
  const state = view.saveClientViewState({
    scrollPosition: true,
    ...withoutHalfTyped,
    selectedProject: false,
    surroundings: true,
  })
  // Selected rows may be gone later, too.
  beforeSearch = { state, location: Location.of(page), place: state.editingContentInfo ?? notePlace() }
}

/** Lists that the search has opened close again, but for those in which something was made meanwhile. */
function isInSightAfterSearch(place: WrittenPlace | undefined): boolean {
  const item = place?.projectReference.getItem()
  if (!item || item.isCurrentItem || ioc("search:counter").isNew(item)) return true
  const ancestors = item.getAncestors()
  const end = ancestors.findIndex(above => above.isCurrentItem)
  return ancestors.slice(0, end).every(above => above.identity.isExpandedOutsideSearch)
}

function isUnchanged({ location, place }: NonNullable<typeof beforeSearch>) {
  const before = beforeSearch?.place
  if (!place || !before || !beforeSearch?.location.equals(location)) return false
  const isSameText = place.projectReference.equals(before.projectReference) && place.plainText === before.plainText
  return isSameText && place.caret.start === before.caret.start
}
