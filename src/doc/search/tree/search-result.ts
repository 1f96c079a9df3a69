import { search } from "../../../org/ports/search"
import type { Item, SearchResultMark } from "../../classes/item"
import type { MatchResult } from "../query/nodes"

export interface SearchFlags extends MatchResult {
  /** Something below matches, and nothing on the way there is completed. */
  readonly uncompletedDescendantMatches: boolean
  readonly completedDescendantMatches: boolean
  /** Something below matches, but not every child. */
  readonly isHalfOpenSearchMatchAncestorWhenCompletedHidden: boolean
  readonly isHalfOpenSearchMatchAncestorWhenCompletedVisible: boolean
}

/** What the running search found in an item and below it. A result is replaced, never changed. */
export class SearchResult implements SearchFlags, SearchResultMark {
  readonly matches: boolean
  readonly nameMatches: boolean
  readonly noteMatches: boolean
  readonly metaMatches: boolean
  readonly uncompletedDescendantMatches: boolean
  readonly completedDescendantMatches: boolean
  readonly isHalfOpenSearchMatchAncestorWhenCompletedHidden: boolean
  readonly isHalfOpenSearchMatchAncestorWhenCompletedVisible: boolean
  private scratch: Record<string, unknown> | undefined

  private constructor(own: Partial<MatchResult>, below: Partial<SearchFlags>) {
    this.matches = own.matches ?? false
    this.nameMatches = own.nameMatches ?? false
    this.noteMatches = own.noteMatches ?? false
    this.metaMatches = own.metaMatches ?? false
    this.uncompletedDescendantMatches = below.uncompletedDescendantMatches ?? false
    this.completedDescendantMatches = below.completedDescendantMatches ?? false
    this.isHalfOpenSearchMatchAncestorWhenCompletedHidden =
      below.isHalfOpenSearchMatchAncestorWhenCompletedHidden ?? false
    this.isHalfOpenSearchMatchAncestorWhenCompletedVisible =
      below.isHalfOpenSearchMatchAncestorWhenCompletedVisible ?? false
  }

  static of(item: Item): SearchResult {
    return item.searchResult as SearchResult
  }

  /** Tests the item anew, and keeps what was found below it. */
  static createByItem(item: Item, query = search.getActiveSearchQuery()): SearchResult {
    return query ? new SearchResult(query.matches(item), SearchResult.of(item)) : emptySearchResult
  }

  static createByParams(flags: Partial<SearchFlags>): SearchResult {
    return new SearchResult(flags, flags)
  }

  /** For features that show something beside a match, as long as this result lives. */
  get tempData(): Record<string, unknown> {
    this.scratch ??= {}
    return this.scratch
  }

  /** The result of an ancestor with one more match below it: this very one, if that changes nothing. */
  withExpansionCounted(withinCompleted: boolean, hasNonMatchingChild: () => boolean): SearchResult {
    const isCounted = withinCompleted ? this.completedDescendantMatches : this.uncompletedDescendantMatches
    const wasHalfOpen =
      this.isHalfOpenSearchMatchAncestorWhenCompletedHidden && this.isHalfOpenSearchMatchAncestorWhenCompletedVisible
    const isHalfOpen = wasHalfOpen || hasNonMatchingChild()
    if (isCounted && isHalfOpen === wasHalfOpen) return this
    return new SearchResult(this, {
      uncompletedDescendantMatches: this.uncompletedDescendantMatches || !withinCompleted,
      completedDescendantMatches: this.completedDescendantMatches || withinCompleted,
      isHalfOpenSearchMatchAncestorWhenCompletedHidden: isHalfOpen,
      isHalfOpenSearchMatchAncestorWhenCompletedVisible: isHalfOpen,
    })
  }

  hasDescendantMatches(showCompleted: boolean): boolean {
    return this.uncompletedDescendantMatches || (showCompleted && this.completedDescendantMatches)
  }

  isNeverVisibleForSearch(item: Item, showCompleted: boolean): boolean {
    return !this.matches && !this.hasDescendantMatches(showCompleted) && !item.isCreatedForSearch
  }

  getAdditionalClassesForSearch(item: Item): { project: string; name: string; note: string } {
    const when = (condition: boolean, name: string) => (condition ? `${name} ` : "")
    const { isCreatedForSearch } = item
    const isHalfOpen = (flag: boolean) => flag && item.isHalfExpanded
    return {
      project:
        when(this.matches || isCreatedForSearch, "matches") +
        when(isCreatedForSearch || (this.matches && !this.hasDescendantMatches(true)), "terminalMatch") +
        when(this.uncompletedDescendantMatches, "uncompletedDescendantMatches") +
        when(this.completedDescendantMatches, "completedDescendantMatches") +
        when(
          isHalfOpen(this.isHalfOpenSearchMatchAncestorWhenCompletedHidden),
          "halfOpenSearchMatchAncestorWhenCompletedHidden",
        ) +
        when(
          isHalfOpen(this.isHalfOpenSearchMatchAncestorWhenCompletedVisible),
          "halfOpenSearchMatchAncestorWhenCompletedVisible",
        ) +
        when(this.metaMatches, "metaMatches"),
      name: when(this.matches, "fullMatch") + when(this.nameMatches, "matches"),
      note: this.noteMatches || this.isOperatorInNote(item) ? "matches fullMatch" : "",
    }
  }

  /** What an operator found there, such as a date, may stand below the one line that a note shows otherwise. */
  private isOperatorInNote(item: Item): boolean {
    if (!this.metaMatches || !item.note.includes("<")) return false
    return Boolean(search.getActiveSearchQuery()?.getMatchingRanges(item.noteContentText.string).length)
  }
}

/** What every item answers that has no result. */
export const emptySearchResult = SearchResult.createByParams({})
