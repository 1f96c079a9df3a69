import { setCaretInContent } from "../../../editor/caret"
import {
  focusFirstChildOfSelected,
  getCurrentlyFocusedContent,
  ownFirstRowOf,
  writeOnIn,
} from "../../../editor/content/focused-content"
import { appConfig, hooks, reactor } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { ignoreSecondClick } from "../../../org/platform/ignore-second-click"
import { guides } from "../../../org/ports/guides"
import { search } from "../../../org/ports/search"
import { view } from "../../../org/ports/view"
import { getAppState, isAppStateInitialized, updateState, updateStateAsync } from "../../../org/state/store"
import { parseHash } from "../../../org/util/parse-hash"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { shownName } from "../../classes/shown-text"
import { getMainProjectTree, ROOT_PROJECTID } from "../../lookups/open-trees"
import { isNavigable, nameContent, rowOf, rowToEdit } from "../../screen/rows"
import {
  readUserstorageJson,
  userstorageIsEnabled,
  writeUserstorage,
  writeUserstorageJson,
} from "../../storage/userstorage"
import { isFocusFree } from "../selection"
import { Location } from "./location"
import { locationEvents } from "./location-events"
import { findNamedId, leadsIntoOutline } from "./own-address"
import {
  forgetViewState,
  rememberViewState,
  restoreLastSavedClientViewStateForCurrentLocation,
  savedViewState,
  startSavingViewStates,
} from "./saved-view-states"

const LONGEST_TITLE = 100

declare module "../../../metal/keys" {
  interface Configuration {
    location: { autotitle: { on: boolean; noname: string } }
  }
}

const LONGEST = 100
const SAVED_LOCATION = "savedLocation"
const LAST_VIEWED = "savedViewLastViewedTimestamps"

let backStack: Location[] = []
let forwardStack: Location[] = []

export function getCurrentLocation(): Location | null {
  return Location.current
}

export const canNavigateBackward = () => backStack.length > 0
const canNavigateForward = () => forwardStack.length > 0
export const getBackLocation = () => backStack.at(-1)

export function removeLastLocationFromBackwardStack(): void {
  backStack.pop()
  updateState({ canNavigateBackward: canNavigateBackward() })
}

/** Packaged builds keep their place themselves; in a browser the address does. */
export function shouldUseCustomLocationHistoryForNavigation(): boolean {
  return platformFlags.packagedApp
}

interface ApplyOptions {
  focusAndScroll?: boolean
  searchQueryId?: string | number | undefined
  persist?: boolean
  replace?: boolean
  /** By Back or Forward. */
  isReturn?: boolean
}

/** Goes to an item, with a search or without. Going where the page already is only searches again. */
export function navigate(
  to: Reference,
  query: string | null = null,
  focusAndScroll = true,
  searchQueryId?: string | number,
  persist = true,
  replace = false,
): void {
  goTo(Location.of(to, query), { focusAndScroll, searchQueryId, persist, replace })
}

function goTo(next: Location, options: ApplyOptions) {
  if (next.equals(Location.current)) {
    // Undo and sync only make sure of the page.
    const isAskedFor = options.focusAndScroll || options.searchQueryId !== undefined
    const searchAgain = () => search.rerunSearch(next.toProjectReference() ?? mainRoot(), true)
    if (isAskedFor && next.hasSearch()) view.keepPlace(searchAgain, "feature")
    return
  }
  // Whoever has pressed a link or a page in the left bar still has the caret in his row.
  if (!options.isReturn && getCurrentlyFocusedContent()) rememberViewState()
  if (Location.current && !options.replace) backStack = [...backStack, Location.current].slice(-LONGEST)
  forwardStack = []
  applyLocation(next, options)
}

export const navigateBackward = (): void => goBetween(backStack, forwardStack)
export const navigateForward = (): void => goBetween(forwardStack, backStack)

function goBetween(from: Location[], to: Location[]) {
  const next = from.pop()
  if (!next) return
  rememberViewState()
  if (Location.current) to.push(Location.current)
  applyLocation(next, { isReturn: true })
}

export function navigateToSearch(query: string | null, searchQueryId?: string | number): void {
  navigate(Location.current?.toProjectReference() ?? mainRoot(), query || null, false, searchQueryId)
}

/** Follows an address that leads into the outline. False when it doesn't, or when it names no item. */
export function navigateToInternalLink(address: string): boolean {
  if (!leadsIntoOutline(address)) return false
  const hash = address.includes("#") ? address.slice(address.indexOf("#")) : ""
  const location = hashToLocation(hash, true)
  if (location.empty) return false
  ignoreSecondClick()
  location.navigate()
  window.dispatchEvent(new HashChangeEvent("hashchange"))
  return true
}

/** The place that a hash names. When its item is unknown the page goes to the main root, unless `silent`. */
export function hashToLocation(hash: string, silent = false): Location {
  const { location, known } = readHash(hash)
  if (!known && !silent) applyLocation(location)
  return location
}

/**
 * The page may have started from a stored outline that is older than the address, as it is right after following a
 * shared list. The item then comes with the first exchange, and is shown unless the user has gone elsewhere meanwhile.
 */
function followAddressAfterSync(start: Location) {
  const { hash } = window.location
  const unlessActed = view.beforeWait()
  let isWaiting = true
  const succeeded = () => {
    if (!isWaiting) return
    isWaiting = false
    const { location, known } = readHash(hash)
    if (known && Location.current === start) unlessActed(() => location.navigate())
  }
  reactor.plug({ reactor: { PushPoll: { succeeded } } })
}

/** Finds the place to start at. The answer goes into the first application state. */
export function initLocation(): {
  currentItem: Item
  searchQuery: string
  lastViewedTimestamps: Record<string, number>
} {
  const initial = shouldUseCustomLocationHistoryForNavigation()
    ? storedLocation()
    : readHash(window.location.hash).location
  const target = initial.toProjectReference() ?? mainRoot()
  Location.current = initial
  if (initial.hasSearch()) search.startTreeSearch(initial.searchQuery!, target)
  setWindowTitle(target)
  storeLocation(initial)
  startSavingViewStates()
  if (!shouldUseCustomLocationHistoryForNavigation()) {
    // The browser would restore a position in pixels, where another row may be drawn by now.
    window.history.scrollRestoration = "manual"
    if (!readHash(window.location.hash).known) followAddressAfterSync(initial)
    window.addEventListener("popstate", () => {
      rememberViewState()
      const location = hashToLocation(window.location.hash)
      goTo(Location.of(location.toProjectReference() ?? mainRoot(), location.getSearchQuery()), { isReturn: true })
    })
  }
  return {
    currentItem: target.getItem()!,
    searchQuery: initial.getSearchString(),
    lastViewedTimestamps: (userstorageIsEnabled() && readUserstorageJson(LAST_VIEWED)) || {},
  }
}

/** Every change of the page's place comes through here. */
function applyLocation(
  next: Location,
  { focusAndScroll = true, searchQueryId, persist = true, replace = false, isReturn = false }: ApplyOptions = {},
): void {
  // The row that is being edited may leave the page, and then its text could no longer be read.
  view.saveEditingContent()
  const former = Location.current?.toItem()
  locationEvents.publish("locationChange:before", next)
  hooks("location:change:before", { currentLocation: Location.current, nextLocation: next }, undefined)

  const target = next.toProjectReference() ?? mainRoot()
  if (next.hasSearch()) {
    if (!focusAndScroll) forgetViewState(next)
    search.startTreeSearch(next.searchQuery!, target, savedViewState(next)?.searchBatchSize)
    window.scrollTo(0, 0)
  } else if (search.isSearchActive()) {
    search.resetTreeSearch()
    window.scrollTo(0, 0)
  }
  Location.current = next

  const state = {
    currentItem: target.getItem()!,
    searchQuery: next.getSearchString(),
    lastViewedTimestamps: lastViewed(next),
    canNavigateForward: canNavigateForward(),
    canNavigateBackward: canNavigateBackward(),
    ...(searchQueryId !== undefined && { searchQueryId: Number(searchQueryId) }),
  }
  if (searchQueryId === undefined) updateState(state)
  else void updateStateAsync(state)

  if (persist) storeLocation(next)
  guides.fireTrackerEvent("locationChanged")
  if (!shouldUseCustomLocationHistoryForNavigation() && next.getFullUrl() !== window.location.href) {
    if (replace) window.history.replaceState(null, "", next.getUrl())
    else window.history.pushState(null, "", next.getUrl())
  }
  // After `pushState`: an earlier title would name the browser's history entry of the page that is left.
  setWindowTitle(target)
  if (focusAndScroll) {
    const mayFocus = !next.hasSearch() && !platformFlags.mobileLayout
    if (restoreLastSavedClientViewStateForCurrentLocation()) {
      if (mayFocus) focusWithoutPlace(state.currentItem, former)
      const first = mayFocus && ownFirstRowOf(state.currentItem, isReturn)
      if (first) writeOnIn(first)
    } else {
      if (mayFocus) {
        // With the caret still in the former page, a row that is made for this one would seem to have taken its place.
        view.blurFocusedContentOrInput()
        focusFirstChildOfSelected()
      }
      window.scrollTo(0, 0)
    }
  }
  if (userstorageIsEnabled()) writeUserstorageJson(LAST_VIEWED, state.lastViewedTimestamps)
  locationEvents.publish("locationChange:after", next)
}

/**
 * For a page that was left without a caret: puts it into the row of `former`, the page that the user comes from, or
 * else into the first row, so that he can go on by keyboard.
 */
function focusWithoutPlace(page: Item, former: Item | null | undefined) {
  if (!isFocusFree()) return
  const formerRow = former ? rowOf(former) : null
  const first = page.projectReference.getVisibleChildren()[0]?.getItem()
  const row = isNavigable(formerRow) ? formerRow : first && rowToEdit(first)
  setCaretInContent(nameContent(row), 0, 0, "doNotScroll")
}

function lastViewed(location: Location): Record<string, number> {
  const timestamps = isAppStateInitialized() ? getAppState().lastViewedTimestamps : {}
  return location.isStarred() ? { ...timestamps, [location.uniqueId]: Date.now() } : timestamps
}

function storeLocation(location: Location) {
  if (platformFlags.packagedApp && userstorageIsEnabled()) writeUserstorage(SAVED_LOCATION, location.getJson())
}

function storedLocation(): Location {
  const saved = userstorageIsEnabled() ? readUserstorageJson(SAVED_LOCATION) : null
  return typeof saved?.zoomedProjectId === "string"
    ? new Location(saved.zoomedProjectId, saved.searchQuery || null, saved.projectTreeRootProjectId)
    : new Location(ROOT_PROJECTID)
}

function mainRoot(): Reference {
  return getMainProjectTree().getRootProject().projectReference
}

/** The place that the part of an address after "#" names. `known` is false when its item is nowhere to be found. */
function readHash(hash: string): { location: Location; known: boolean } {
  const { pathNames, parameters } = parseHash(hash)
  const [name = ROOT_PROJECTID] = pathNames
  const id = findNamedId(name)
  if (id === null) return { location: new Location(ROOT_PROJECTID), known: false }
  return { location: new Location(id ?? name, parameters.q || null), known: true }
}

/** Names the window after the zoomed item. */
function setWindowTitle(target: Reference): void {
  const { on, noname } = appConfig("location")?.autotitle ?? { on: false, noname: "" }
  if (!on) return
  const item = target.getItem()
  const tree = target.getProjectTree()
  const name = item?.isMainDocumentRoot ? (tree?.isShared() ? item.nameInPlainText : "") : item && shownName(item)
  const short = name && name.length > LONGEST_TITLE ? `${name.slice(0, LONGEST_TITLE)}...` : name
  document.title = short ? `${short} - Plorin` : noname || "Plorin"
}
