import { ioc } from "../../../metal/registries"
import { getFont } from "../../../org/kit/style/font-metrics"
import { shell } from "../../../org/ports/shell"
import { getAppState } from "../../../org/state/store"
import { parseHash } from "../../../org/util/parse-hash"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { clearAllSearchMarks } from "../../classes/search-marks"
import type { ItemRecord } from "../../model/item-record"
import { SearchQuery } from "../query/search-query"
import { TreeSearchRun } from "./tree-search-run"

// The page has one search at a time, which its location starts and ends. To search, change the location.

/** With their ancestors so many matches about fill the window. */
const FIRST_MATCHES = 8

let activeQuery: SearchQuery | undefined
let run: TreeSearchRun | undefined
let generation = 0
let isInitialized = false

export const getActiveSearchQuery = (): SearchQuery | undefined => activeQuery
export const isSearchActive = (): boolean => activeQuery !== undefined
export const getSearchGeneration = (): number => generation
export const isTreeSearchInProgress = (): boolean => run?.isInProgress() ?? false
/** Only what lies in the zoomed item is searched, and no mirror of something that the search finds elsewhere. */
export const isSearchableInCurrentSearch = (item: Item): boolean =>
  Boolean(run?.walk.covers(item) && run.search.isSearchable(item))
/** The item that carries the search's marks for this one: on a mirror's page, the one that shows it in the mirror. */
export const searchedPlaceOf = (item: Item): Item => run?.walk.placeOf(item) ?? item

/** Before the trees are there, this is the query in the page's address. */
export function getSearchDisplayString(): string {
  return (isInitialized ? activeQuery?.getDisplayString() : parseHash(location.hash).parameters.q) ?? ""
}

export function initSearchState(): void {
  isInitialized = true
}

export function startTreeSearch(text: string, under: Reference, firstFlushSize?: number | null): void {
  const query = new SearchQuery(text)
  if (query.isEmpty()) resetTreeSearch()
  else runTreeSearch(query, under, firstFlushSize)
}

export function runTreeSearch(query: SearchQuery, under: Reference, firstFlushSize?: number | null): void {
  resetTreeSearch()
  const root = under.getItem()
  if (!root) return
  activeQuery = query
  generation += 1
  // Draws the page for the first screenful of matches and at the end. In between it would only get longer.
  let showsMatches = false
  run = new TreeSearchRun(query, root, firstFlushSize, (count, done) => {
    const draws = done || (count >= FIRST_MATCHES && !showsMatches)
    if (draws) void shell.rerenderApp()
    showsMatches = count >= FIRST_MATCHES
    return draws
  })
  run.markNextMatchingProject()
}

/**
 * Searches again for the active query, since the outline has changed. The page stays where it is scrolled to. Its "today"
 * becomes another day only when the user has asked for it: he may be writing in the results.
 */
export function rerunSearch(under: Reference, isAskedFor = false): void {
  if (!activeQuery) return
  const query = isAskedFor ? new SearchQuery(activeQuery.displayString) : activeQuery
  runTreeSearch(query, under, window.scrollY ? getBatchSizeForScroll() : null)
}

export function resetTreeSearch(): void {
  const ended = run
  activeQuery = undefined
  run = undefined
  ended?.cancelSearch()
  ioc.maybe("search:counter")?.clear()
  clearAllSearchMarks()
}

/** What is made or moved during a search stays on the page, whether it matches or not. */
export function markSearchCreation(item: Item | ItemRecord): void {
  if (!activeQuery) return
  if ("identity" in item) item.isCreatedForSearch = true
  else Object.assign(item, { searchCreation: true })
}

/** Matches beyond the window's lower edge that going back to a search finds at once. */
const SPARE_MATCHES = 500

/** Going by the rows that fit, since the page's height may still be that of a longer list. */
export function getBatchSizeForScroll(): number {
  const { defaultLineHeight } = getFont(getAppState().settings.font)
  const mostRows = (window.scrollY + window.innerHeight) / defaultLineHeight
  return Math.ceil(Math.min(ioc("search:counter").total(), mostRows)) + SPARE_MATCHES
}
