import { ioc } from "../../metal/registries"
import { type ActiveSearchQuery, search } from "../../org/ports/search"
import { isVirtualProjectId } from "../model/virtual-ids"
import type { Item, SearchResultMark } from "./item"
import type { ProjectItem } from "./project-item"

/** Marks the item if the query matches it, and opens the way to it. */
export function markSearchMatch(item: ProjectItem, query: ActiveSearchQuery): void {
  const held = item.asHeld
  if (!item.isSearchable() || !query.matches(held).matches) {
    ioc.maybe("search:counter")?.delete(held)
    return
  }
  item.searchResult = search.createSearchResult(held, query)
  ioc.maybe("search:counter")?.add(held)

  let completedChain = item.isCompleted
  for (let above = item.parent; above; above = above.parent) {
    const { children } = above
    completedChain ||= above.isCompleted
    const result = above.searchResult
    const counted = result.withExpansionCounted(completedChain, () =>
      children.some(child => !query.matches(child).matches),
    )
    if (counted !== result) above.searchResult = counted
  }
}

export function setSearchResult(item: ProjectItem, result: SearchResultMark): void {
  item.search_result = result
  if (item.children.length && !item.isVisuallyExpanded) item.expansionState.reset()
  item.expansionState.halfExpanded =
    result.isHalfOpenSearchMatchAncestorWhenCompletedHidden || result.isHalfOpenSearchMatchAncestorWhenCompletedVisible
  item.version += 1
}

export function clearSearchResult(item: ProjectItem): void {
  if (item.search_result?.matches) ioc.maybe("search:counter")?.delete(item.asHeld)
  // Written only where they are set: a search clears the whole outline.
  if (item.searchCreation) item.searchCreation = false
  if (item.search_result) item.search_result = undefined
  item.raiseVersion()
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
