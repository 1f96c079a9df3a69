import { ioc } from "../../metal/registries"
import { type ActiveSearchQuery, search } from "../../org/ports/search"
import { isVirtualProjectId } from "../model/virtual-ids"
import type { Item, SearchResultMark } from "./item"
import { shouldShowCompletedProjects } from "./item-visibility"
import type { ProjectItem } from "./project-item"

/** The items that carry a mark: ending a search visits only these. */
let marked: ProjectItem[] = []
/** Lists of children that all match, with their length then. Saves testing them again at each further match below. */
const matchingLists = new Map<readonly Item[], number>()
let marksVersion = 0

/** Rises whenever a mark changes. That changes which rows show, but not the versions of the items above. */
export const getSearchMarksVersion = (): number => marksVersion

/** Marks the item if the query matches it, and opens the way to it. */
export function markSearchMatch(item: ProjectItem, query: ActiveSearchQuery): void {
  const held = item.asHeld
  // The root of the user's outline has no visible name, but a query such as "-word" would match it.
  const isNameless = item.isMainDocumentRoot && !item.projectTree?.isShared()
  const found = !isNameless && item.isSearchable() ? search.createSearchResult(held, query) : undefined
  if (!found?.matches) {
    ioc.maybe("search:counter")?.delete(held)
    return
  }
  item.searchResult = found
  ioc.maybe("search:counter")?.add(held)

  let completedChain = item.isCompleted
  for (let above = item.parent; above; above = above.parent) {
    const { children, searchResult } = above
    completedChain ||= above.isCompleted
    const counted = searchResult.withExpansionCounted(completedChain, () => !allMatch(children, query))
    if (counted !== searchResult) above.searchResult = counted
  }
}

function allMatch(items: readonly Item[], query: ActiveSearchQuery): boolean {
  if (matchingLists.get(items) === items.length) return true
  const doAll = items.every(item => query.matches(item).matches)
  if (doAll) matchingLists.set(items, items.length)
  return doAll
}

export function setSearchResult(item: ProjectItem, result: SearchResultMark): void {
  const former = item.search_result
  if (!former) noteMarked(item)
  item.search_result = result
  // A match without children needs no expansion state. A mirror may hear of the first match below it before it has
  // children, so the result is asked as well.
  if (item.children.length || result.hasDescendantMatches(true)) {
    // What the user has opened or collapsed stays so until there is more to see below.
    const leadsToMore =
      !former || [true, false].some(all => result.hasDescendantMatches(all) && !former.hasDescendantMatches(all))
    if (leadsToMore && !item.isVisuallyExpanded) item.expansionState.reset()
    const isHalfOpen = showsOnlyMatches(result)
    if (!former || isHalfOpen !== showsOnlyMatches(former)) item.expansionState.halfExpanded = isHalfOpen
  }
  item.version += 1
  marksVersion += 1
}

const showsOnlyMatches = (result: SearchResultMark) =>
  result.isHalfOpenSearchMatchAncestorWhenCompletedHidden || result.isHalfOpenSearchMatchAncestorWhenCompletedVisible

export const onlyLeadsToMatches = ({ search_result: result }: ProjectItem): boolean =>
  !!result && !result.matches && result.hasDescendantMatches(shouldShowCompletedProjects())

/** To be told of every item that gets a result or is created for the search. */
export function noteMarked(item: ProjectItem): void {
  marked.push(item)
}

export function clearSearchResult(item: ProjectItem): void {
  if (item.search_result?.matches) ioc.maybe("search:counter")?.delete(item.asHeld)
  removeMarks(item)
}

export function clearAllSearchMarks(): void {
  for (const item of marked) removeMarks(item)
  marked = []
  matchingLists.clear()
  marksVersion += 1
}

function removeMarks(item: ProjectItem) {
  // Written only where they are set: a further field makes an item larger.
  if (item.searchCreation) item.searchCreation = false
  if (item.search_result) item.search_result = undefined
  item.raiseVersion()
  marksVersion += 1
}

/** Shows an item among the results that doesn't match. */
export function keepAmongResults(item: Item): void {
  item.isCreatedForSearch = true
  openWayTo(item)
}

/** Marks the items above as leading to a match, so that the search shows the item in its new place, too. */
export function openWayTo(item: Item): void {
  for (const above of item.getAncestors()) {
    above.searchResult = above.searchResult.withExpansionCounted(false, () => true)
  }
}

/** Opens a copy as its original is open, all the way down. */
export function syncSubtree(item: Item, other: Item): void {
  const pairs: [Item, Item][] = [[item, other]]
  for (let pair = pairs.pop(); pair; pair = pairs.pop()) {
    const [mine, theirs] = pair
    if (mine.id === theirs.id || mine.identity.isCircular) continue
    mine.refresh()
    theirs.refresh()
    mine.syncWith(theirs)
    // Mirrors that lie in each other show ever more of themselves: below what nobody has opened there may be millions.
    if (isVirtualProjectId(mine.id) && !theirs.isExpanded) continue
    const others = theirs.children
    for (const [place, child] of mine.children.entries()) {
      const otherChild = others[place]
      if (otherChild) pairs.push([child, otherChild])
    }
  }
}
