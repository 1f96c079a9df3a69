import { isDialogOpen } from "../../../org/kit/layers/use-dialog-focus"
import { platformFlags } from "../../../org/platform/flags"
import { search } from "../../../org/ports/search"
import { type ClientViewState, view, withoutHalfTyped } from "../../../org/ports/view"
import { getAppState } from "../../../org/state/store"
import { LruCache } from "../../../org/util/lru-cache"
import { animationsAreInProgress } from "../../screen/motion/transition"
import { Location } from "./location"

const EVERY = 500

const states = new LruCache<ClientViewState | null>(100)
let timer: ReturnType<typeof setTimeout> | undefined

/** Remembers, while the window has focus, where the user stands in each place he visits. */
export function startSavingViewStates(): void {
  if (timer !== undefined) return
  timer = setTimeout(() => {
    timer = undefined
    rememberViewState()
    if (view.isWindowFocused()) startSavingViewStates()
  }, EVERY)
}

export function savedViewState(location: Location | null): ClientViewState | null {
  return location ? states.get(location.getCanonicalLocation().uniqueId) : null
}

/** For a query that is typed again: the user begins anew, and not where he stood among its results before. */
export function forgetViewState(location: Location): void {
  states.set(location.getCanonicalLocation().uniqueId, null)
}

export function getSearchBatchSizeFromLastSavedClientViewStateForCurrentLocation(
  location: Location | null = Location.current,
): number | null {
  return savedViewState(location)?.searchBatchSize ?? null
}

/** False when the place has none. */
export function restoreLastSavedClientViewStateForCurrentLocation(): boolean {
  const state = savedViewState(Location.current)
  if (!state) return false
  view.blurFocusedContentOrInput()
  view.restoreClientViewState(state)
  return true
}

/** Notes where the user stands now. Also called right before he goes elsewhere, while the caret is still there. */
export function rememberViewState(): void {
  const location = Location.current
  // During a zoom, or when a search has just ended, the page doesn't show yet what `Location.current` names.
  if (!location || animationsAreInProgress() || (search.isSearchActive() && !location.hasSearch())) return
  const state = view.saveClientViewState({
    editingContentInfo: !platformFlags.mobileLayout,
    ...withoutHalfTyped,
    selectedProject: false,
    scrollPosition: true,
    // Among the results of a search, the neighbours may be far away.
    surroundings: !location.hasSearch(),
  })
  // Whoever leaves the page from the search box, or from there by the switcher, comes back to where he wrote before.
  if (getAppState().searchFocused || isDialogOpen())
    state.editingContentInfo ??= savedViewState(location)?.editingContentInfo ?? null
  states.set(location.getCanonicalLocation().uniqueId, state)
}
