import { hooks } from "../../metal/registries"
import { search } from "../../org/ports/search"
import { getAppState, isAppStateInitialized } from "../../org/state/store"
import { parentIsBoard } from "./boards"
import { isEmptyCommentContainer } from "./comment-container"
import type { Item } from "./item"

declare module "../../metal/keys" {
  interface HookValues {
    /** Answered true when the item's children scroll in a box of their own. */
    "item:is-scrollable-container:vertical": { item: Item }
  }
  interface HookAnswers {
    "item:is-scrollable-container:vertical": boolean
  }
}

/** The page shows completed items, or the running search asks for them. */
export function shouldShowCompletedProjects(): boolean {
  if (isAppStateInitialized() && getAppState().showCompleted) return true
  return search.getActiveSearchQuery()?.shouldRevealMatchingCompletedItems() ?? false
}

/** Whether the item has a row, as far as the item itself decides: its ancestors may still be collapsed. */
export function isItemVisible(item: Item, ignoreSearch = false, showCompleted = false): boolean {
  if (!item.isDisplayable() || !item.isPotentiallyVisible) return false

  const destination = item.toDestination()
  if (destination.isBacklinkRoot) return hasVisibleChildren(destination) && !isBelowBacklinkRoot(item)
  if (isEmptyCommentContainer(destination)) return false

  const completedShow = showCompleted || shouldShowCompletedProjects()
  if (!completedShow && item.isCompleted) return !!item.isAnimatingCompletion

  if (ignoreSearch || !search.isSearchActive()) return true
  if (!search.isNeverVisibleForSearch(item, completedShow)) return true
  return (
    parentIsBoard(item) &&
    hooks("item:is-scrollable-container:vertical", { item }, false) &&
    item.parentOrThrow.searchResult.hasDescendantMatches(completedShow)
  )
}

/** Whether the item has a row for its own sake. In a search, others only lead to results, and so does the page's title. */
export const isEntry = (item: Item): boolean =>
  !search.isSearchActive() || (item.searchResult.matches && !item.isCurrentItem) || item.isCreatedForSearch

/** The topmost completed item that hides this one, now or as soon as its `isAnimatingCompletion` ends. */
export function hiddenWith(item: Item): Item | undefined {
  if (shouldShowCompletedProjects()) return undefined
  let top: Item | undefined
  for (let each: Item | null = item; each && !each.isCurrentItem; each = each.parent) if (each.isCompleted) top = each
  return top
}

/** Tells which items have a place on the page, drawn or not. A parent is looked at once for all children. */
export function findOnPage(): (item: Item) => boolean {
  const showing = new Map<string, boolean>()
  const showsChildren = (parent: Item) => {
    if (parent.isCurrentItem) return true
    let shows = showing.get(parent.id)
    if (shows === undefined) showing.set(parent.id, (shows = parent.isVisuallyExpanded && isOnPage(parent)))
    return shows
  }
  const isOnPage = (item: Item): boolean => {
    if (item.isCurrentItem) return true
    const { parent } = item
    // An item that has left a mirror still knows the parent that it had there.
    const isThere = parent?.children[item.priority]?.id === item.id
    return isThere && isItemVisible(item) && showsChildren(parent)
  }
  return isOnPage
}

export function getVisibleChildItems(item: Item, ignoreSearch?: boolean, showCompleted?: boolean): Item[] {
  return item.children.filter(child => isItemVisible(child, ignoreSearch, showCompleted))
}

export function hasVisibleChildren(item: Item): boolean {
  return item.children.some(child => isItemVisible(child, true))
}

function isBelowBacklinkRoot(item: Item): boolean {
  for (let above = item.parent; above; above = above.parent) if (above.isBacklinkRoot) return true
  return false
}
