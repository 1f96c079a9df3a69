import type { Item, SearchResultMark } from "../../doc/classes/item"
import type { Reference } from "../../doc/classes/reference"
import type { ItemRecord } from "../../doc/model/item-record"
import type { MatchResult } from "../../doc/search/query/nodes"
import type { AttrString } from "../../doc/text/attr-string"
import type { OffsetRange } from "../../doc/text/span-set"
import { definePort } from "../../metal/port"

export interface ActiveSearchQuery {
  getDisplayString(): string
  /** Completed items that match are shown, whatever the page does with completed items. */
  shouldRevealMatchingCompletedItems(): boolean
  matches(item: Item): MatchResult
  /** What to highlight in a text that is being drawn. */
  getMatchingRanges(string: AttrString): OffsetRange[]
}

/** The service "search:counter": how many items match. An item and its mirrors count once. */
export interface SearchCounterApi {
  add(item: Item): void
  delete(item: Item): void
  clear(): void
  total(): number
  completed(): number
  isNew(item: Item): boolean
}

declare module "../../metal/keys" {
  interface Services {
    "search:counter": SearchCounterApi
  }
}

const noMatch: SearchResultMark = {
  matches: false,
  isHalfOpenSearchMatchAncestorWhenCompletedHidden: false,
  isHalfOpenSearchMatchAncestorWhenCompletedVisible: false,
  withExpansionCounted: () => noMatch,
  hasDescendantMatches: () => false,
}

/** What the model asks of the running search. Without one nothing matches and nothing is hidden. */
export interface SearchPort {
  isSearchActive(): boolean
  /** A search still has items to visit or matches to report. */
  isTreeSearchInProgress(): boolean
  getActiveSearchQuery(): ActiveSearchQuery | undefined
  /** How many searches were started so far. */
  getSearchGeneration(): number
  isSearchableInCurrentSearch(item: Item): boolean
  markSearchCreation(record: ItemRecord | Item): void
  /** The classes that mark a row, its name and its note as matches. */
  getAdditionalClasses(item: Item): { project: string; name: string; note: string }
  rerunSearch(under: Reference, isAskedFor?: boolean): void
  /** How many matches fill the page down to where it is scrolled. */
  getBatchSizeForScroll(): number | null
  startTreeSearch(query: string, under: Reference, batchSize?: number | null): void
  resetTreeSearch(): void
  /** Leaves the search by going to the same item without it. */
  exitSearch(): void
  /** Where the user goes on once the last match is gone. */
  focusSearchBox(): void
  emptySearchResult(): SearchResultMark
  createSearchResult(item: Item, query?: ActiveSearchQuery): SearchResultMark
  isNeverVisibleForSearch(item: Item, showCompleted: boolean): boolean
}

export const search = definePort<SearchPort>("search", {
  isSearchActive: () => false,
  isTreeSearchInProgress: () => false,
  getActiveSearchQuery: () => undefined,
  getSearchGeneration: () => 0,
  isSearchableInCurrentSearch: item => item.isSearchable(),
  markSearchCreation: () => {},
  getAdditionalClasses: () => ({ project: "", name: "", note: "" }),
  rerunSearch: () => {},
  getBatchSizeForScroll: () => null,
  startTreeSearch: () => {},
  resetTreeSearch: () => {},
  exitSearch: () => {},
  focusSearchBox: () => {},
  emptySearchResult: () => noMatch,
  createSearchResult: () => noMatch,
  isNeverVisibleForSearch: () => false,
})
