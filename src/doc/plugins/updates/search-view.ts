import { focusItemNameEnd } from "../../../editor/caret"
import { getCurrentlyFocusedContent } from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import { hooks, reactor } from "../../../metal/registries"
import { trackAppEvent } from "../../../org/bookkeeper"
import { search } from "../../../org/ports/search"
import { watchAppState } from "../../../org/state/store"
import { getUserIdText, isLoggedIn } from "../../../org/user/user-readers"
import type { Item } from "../../classes/item"
import { isItemVisible } from "../../classes/item-visibility"
import { keepAmongResults } from "../../classes/search-marks"
import {
  asksForMyMentions,
  availableChanges,
  CHANGE_GROUPS,
  executedByMe,
  hasOperator,
  isMentionsView,
  isUpdatesView,
  MentionChange,
  storedParent,
  updatesServices,
} from "../../collaboration"
import { getBackLocation, navigateBackward, removeLastLocationFromBackwardStack } from "../../commands/location"
import { clearItemSelection, itemsMeantByKeys, nextOutside } from "../../commands/selection"
import { addGlobalKeyboardShortcut } from "../../commands/shortcuts"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getMainProjectTree } from "../../lookups/open-trees"
import { makeOperationWithUndo } from "../../operations/make-operation"
import { registerOperationType } from "../../operations/operation-types"
import { rowToEdit } from "../../screen/rows"
import { type MatchResult, MetaMatchNode } from "../../search/query/nodes"
import { addSearchQueryNode } from "../../search/query/registry"
import { changeOutline } from "../../undo/change-outline"
import { activeCounter, type Cause, counterByChanges, counterOfAll, hasUnreadInSubtree } from "./counters"
import { markRead } from "./read-marks"

declare module "../../../metal/keys" {
  interface Services {
    "item:hide-created-for-search": typeof hideCreatedForSearch
  }
}

declare module "../../operations/types" {
  interface OperationData {
    /** Item id → whether to hide it. */
    "local:hide_item_created_for_search": Record<string, boolean> & { [Field in ItemField]?: undefined }
  }
}

type ItemField = "projectid" | "projectids_json" | "parentid" | "priority"

/** The updates view is a search: its two operators, and what keeps its results right while the user reads. */
const searchViewProvider: Provider = {
  name: "doc/plugins/updates/search-view",

  register(app) {
    addSearchQueryNode("is:unread", () => IsUnreadNode)
    addSearchQueryNode("@:", () => MentionedNode)
    hooks.middleware("searchQuery:availableChanges", (_, next) => {
      if (asksForMyMentions()) return CHANGE_GROUPS.mentionsOfMe
      if (hasOperator("@:")) return CHANGE_GROUPS.mentions
      return hasOperator("is:unread") ? CHANGE_GROUPS.all : next()
    })
    updatesServices.resolver("metricsKey", () => metricsKey)
    app.resolver("item:hide-created-for-search", () => hideCreatedForSearch)
    registerHiding()
    registerResults()
    addGlobalKeyboardShortcut(markReadByKey, ["ctrl+shift+return"])
  },

  boot() {
    watchAppState(
      state => state.searchQuery,
      () => trackInView(`${metricsKey()} view shown`),
    )
  },
}

export default searchViewProvider

/** Goes back to where the user was before he opened the view. */
export function leaveUpdatesView(): void {
  while (getBackLocation()?.getSearchString().includes("is:unread")) removeLastLocationFromBackwardStack()
  if (getBackLocation()) navigateBackward()
  else search.exitSearch()
}

export function trackInView(event: string): void {
  const key = metricsKey()
  if (key) trackAppEvent(`${key}: ${event}`)
}

/** Hides an item that is among the results only because the user made or edited it there. */
export function hideCreatedForSearch(item: Item): void {
  changeOutline(() =>
    getMainProjectTree().applyLocalOperationAndAddToPendingQueue("local:hide_item_created_for_search", {
      [item.id]: true,
    }),
  )
}

function metricsKey() {
  if (!isUpdatesView()) return undefined
  return isMentionsView() ? "Mentions" : "Updates"
}

class IsUnreadNode extends MetaMatchNode {
  static override readonly pattern = "is:unread"

  override matches(item: Item): MatchResult {
    if (!counterOfAll(item).isItemUnread()) return this._generateMetaMatchResult(false)
    const group = availableChanges()
    const counter = counterByChanges(item, group.length ? group : CHANGE_GROUPS.all)
    return this._generateMetaMatchResult(counter.isItemUnread())
  }

  override shouldRevealMatchingCompletedItems(): boolean {
    return true
  }

  override includesAnnotations(): boolean {
    return true
  }
}

class MentionedNode extends MetaMatchNode {
  static override readonly pattern = "@:"
  readonly mentionedUserId: string

  constructor(value: string) {
    super()
    this.mentionedUserId = value !== "me" ? value : isLoggedIn() ? getUserIdText() : ""
  }

  override matches(item: Item): MatchResult {
    const destination = item.toDestination()
    const mentions = destination.metadata.changes ? MentionChange.changesFromItem(destination) : []
    return this._generateMetaMatchResult(
      mentions.some(({ additionalData }) => additionalData.id === this.mentionedUserId),
    )
  }

  override includesAnnotations(): boolean {
    return true
  }
}

// Keeping the results

/** The item below which the view searches. */
let searchRoot: Item | undefined
/** The mirrors among the results and on the way to them, by the id of the item that they show. */
const mirrorsShowing = new Map<string, Set<Item>>()

function registerResults() {
  hooks.group(isUpdatesView, group =>
    group.plug({
      "tree-search:start"({ rootItem }, next) {
        searchRoot = rootItem
        mirrorsShowing.clear()
        noteMirrors(rootItem)
        next()
      },
      "tree-search:is-searchable": ({ item }, next) => hasUnreadInSubtree(item) && next(),
      "tree-search:results-batch"({ matches }, next) {
        for (const [item] of matches) noteMirrors(item)
        next()
      },
    }),
  )
  reactor.plug({
    active: isUpdatesView,
    reactor: {
      Updates: { changed: ({ items, ...cause }) => updateInSearchView(items, cause) },
      ItemOperation: {
        subtreeMoved: ({ from }) => clearEmptiedAncestors([from.toViewable()]),
        subtreeDeleted({ item }) {
          item.forEachItemInSubtree(each => {
            if (!each.search_result) return true
            clearKeepingFlag(each)
          })
          clearEmptiedAncestors([item.parent])
        },
      },
    },
  })
}

function updateInSearchView(items: Item[], { isReadMark, executedBy }: Cause) {
  const query = search.getActiveSearchQuery()!
  const parents: (Item | null)[] = []
  for (const changed of items) {
    for (const item of placesOf(changed)) {
      if (!searchRoot?.isAncestor(item)) continue
      if (query.matches(item).matches) {
        item.markSearchMatch(query)
      } else if (isReadMark || !(item.isCreatedForSearch || executedByMe(changed, executedBy))) {
        removeMatch(item)
        parents.push(item.parent)
      }
      item.markChanged()
    }
  }
  clearEmptiedAncestors(parents)
}

/** Where the search found a mirror in place of the original, the mirror goes on standing for it. */
function placesOf(changed: Item): Item[] {
  const original = changed.toViewable()
  const mirrors = mirrorsOf(changed).filter(isInOutline)
  return mirrors.length && !original.searchResult.matches ? mirrors : [original, ...mirrors]
}

/** All below a mirror is mirrored too. */
function noteMirrors(item: Item) {
  for (let each: Item | null = item; each?.identity.mirroringMetadata; each = each.parent) {
    const { id } = each.toDestination()
    const known = mirrorsShowing.get(id)
    if (known?.has(each)) return
    mirrorsShowing.set(id, (known ?? new Set()).add(each))
  }
}

function mirrorsOf(changed: Item): Item[] {
  // An item that has come since the search stands where the nearest one above it was found.
  const path: Item[] = []
  let above: Item | undefined = mirrorsShowing.size ? changed : undefined
  for (; above && !mirrorsShowing.has(above.id); above = storedParent(above)) path.push(above)
  let mirrors = above ? [...mirrorsShowing.get(above.id)!] : []
  for (const { id } of path.reverse()) {
    mirrors = mirrors.flatMap(mirror => mirror.initChildrenIfNeeded().filter(child => child.toDestination().id === id))
  }
  return mirrors
}

/** A deleted item still knows its parent. */
function isInOutline(item: Item): boolean {
  for (let each = item; each.parent; each = each.parent) {
    if (!each.parent.children.some(({ id }) => id === each.id)) return false
  }
  return true
}

/** With something unread below it, the item stays as the way there. */
function removeMatch(item: Item) {
  const result = activeCounter(item).unreadSize() ? search.createSearchResult(item) : undefined
  item.clearSearchResult()
  if (result) item.searchResult = result
}

/** Takes these items, and those above them, out of the results unless they still lead to something. */
function clearEmptiedAncestors(items: (Item | null)[]) {
  const waiting = new Set(items)
  for (const item of waiting) {
    // A child that is cleared later sends its parent here again.
    waiting.delete(item)
    if (!item?.search_result || item.searchResult.matches || activeCounter(item).unreadSize()) continue
    if (item.children.some(({ searchResult }) => searchResult.matches || searchResult.hasDescendantMatches(true)))
      continue
    clearKeepingFlag(item)
    waiting.add(item.parent)
  }
}

function clearKeepingFlag(item: Item) {
  const { isCreatedForSearch } = item
  item.clearSearchResult()
  if (isCreatedForSearch) item.isCreatedForSearch = true
  else item.markChanged()
}

function registerHiding() {
  const negated = (data: Record<string, boolean>) =>
    Object.fromEntries(Object.entries(data).map(([id, hides]) => [id, !hides]))

  registerOperationType({
    type: "local:hide_item_created_for_search",
    do(data) {
      for (const [id, hides] of Object.entries(data)) {
        const item = findItemByProjectIdGlobally(id)
        if (item && search.isSearchActive()) (hides ? hide : keepAmongResults)(item)
      }
      return negated(data)
    },
    undo: (data, undoData, clientTimestamp, executedBy) => [
      makeOperationWithUndo("local:hide_item_created_for_search", undoData, data, clientTimestamp, executedBy),
    ],
  })
}

function hide(item: Item) {
  item.clearSearchResult()
  item.markChanged()
  clearEmptiedAncestors([item.parent])
}

function markReadByKey(event: KeyboardEvent) {
  if (!isUpdatesView()) return
  event.preventDefault()
  trackInView("Mark as read button click")
  const selected = itemsMeantByKeys()
  const edited = getCurrentlyFocusedContent()?.editor?.item
  const items = selected.length || !edited ? selected : [edited]
  if (!items.length) return
  changeOutline(() => markRead(items))
  clearItemSelection()
  const next = nextResultAfter(items.at(-1)!)
  if (next) focusItemNameEnd(rowToEdit(next))
}

function nextResultAfter(item: Item): Item | null {
  const child = isItemVisible(item) && item.isVisuallyExpanded && item.children.find(each => isItemVisible(each))
  return child || nextOutside(item)
}
