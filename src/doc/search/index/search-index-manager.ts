import { reportLog } from "../../../org/errors/report"
import { SearchIndexInitializationState } from "../../../org/state/app-state"
import { updateStateAsync } from "../../../org/state/store"
import { QueryWords } from "../../../org/text/query-words"
import type { SearchIndexConfig, SearchIndexItem, TreeKey } from "../../../workers/messages"
import type { Item } from "../../classes/item"
import { findItemByProjectIdGlobally } from "../../lookups/find-items"
import { getProjectTrees, MAIN_PROJECT_TREE_ID } from "../../lookups/open-trees"
import { isVirtualProjectId } from "../../model/virtual-ids"
import { getStarredLocations } from "../../starred/starred-locations"
import { type SearchOptions, SearchResultIterator } from "./search-result-iterator"
import { type IdIterator, SearchWorkerMessenger } from "./search-worker-messenger"

/** How long changes are collected before they are indexed, in milliseconds. */
const STALE_FOR = 300
/** Items in one message. Copying a whole outline to the worker at once would hold up typing. */
const SLICE = 4000
const MAIN_TREE_KEY = -1

let manager: SearchIndexManager | undefined

/** Indexes all items, once `whenDrawn` says that the first rows no longer wait for the page's thread. */
export function initSearchIndex(whenDrawn: Promise<void>): void {
  manager ??= new SearchIndexManager(whenDrawn)
}

/** Nothing before the start has made the index. */
export function iterableSearch(query: string, options?: SearchOptions): SearchResultIterator | undefined {
  return manager?.iterableSearch(query, options)
}

/** Has the item indexed again in a moment, with all below it unless `ignoreChildren`. */
export function markSearchIndexItemStale(item: Item, { ignoreChildren = true } = {}): void {
  manager?.markItemStale(item, ignoreChildren)
}

/** The page's side of the word index: it keeps the worker's items current and asks it. */
class SearchIndexManager {
  private workerMessenger: SearchWorkerMessenger | undefined
  /** Lists go to the worker one after the other, so the later state of an item wins. */
  private sending!: Promise<void>
  private hasRestarted = false
  /** Item id → whether its descendants are left out. */
  private readonly staleItems = new Map<string, boolean>()
  private staleTimer: ReturnType<typeof setTimeout> | undefined

  constructor(whenDrawn: Promise<void>) {
    this.build(whenDrawn)
  }

  markItemStale({ id }: Item, ignoreChildren: boolean): void {
    // What stands inside a mirror is found where its original stands.
    if (isVirtualProjectId(id)) return
    this.staleTimer ??= setTimeout(() => this.flush(), STALE_FOR)
    this.staleItems.set(id, ignoreChildren && (this.staleItems.get(id) ?? true))
  }

  iterableSearch(query: string, options?: SearchOptions): SearchResultIterator {
    const words = new QueryWords(query).splitIntoWords()
    // The worker finds all results of a query at once, so it needs the latest changes first.
    if (this.staleItems.size) this.flush()
    let ids: IdIterator | undefined
    let isCancelled = false
    const next = async () => {
      if (!ids) {
        await this.sending
        // Once more, in case the worker has failed meanwhile: the new one has to be filled first.
        await this.sending
        if (!isCancelled) ids = this.workerMessenger?.searchIterator({ words })
      }
      return ids?.next() ?? ({ done: true, value: undefined } as const)
    }
    const cancel = () => {
      isCancelled = true
      ids?.cancel()
    }
    return new SearchResultIterator(query, { next, cancel }, options)
  }

  private build(after: Promise<void>) {
    void updateStateAsync({ searchIndexInitializationState: SearchIndexInitializationState.InProgress })
    const isSecond = this.hasRestarted
    this.sending = this.startWorker(after).catch(reportLog)
    void this.sending.then(() => {
      // The first worker has failed, and the second is still at it.
      if (this.hasRestarted && !isSecond) return
      void updateStateAsync({ searchIndexInitializationState: SearchIndexInitializationState.Complete })
    })
  }

  private async startWorker(after: Promise<void>) {
    await after
    const messenger = new SearchWorkerMessenger(() => this.restart())
    this.workerMessenger = messenger
    await messenger.initialize({ items: [], config: currentConfig() })
    await send(messenger, allItems())
  }

  /** A worker that has failed is replaced once. After that jump-to finds the starred pages only. */
  private restart() {
    if (this.hasRestarted) return
    this.hasRestarted = true
    this.build(Promise.resolve())
  }

  private flush() {
    clearTimeout(this.staleTimer)
    this.staleTimer = undefined
    const stale = [...this.staleItems]
    this.staleItems.clear()
    const items: SearchIndexItem[] = []
    for (const [id, ignoreChildren] of stale) {
      const item = findItemByProjectIdGlobally(id)
      if (item) addSubtree(items, item, ignoreChildren)
    }
    this.sending = this.sending.then(() => this.workerMessenger && send(this.workerMessenger, items)).catch(reportLog)
  }
}

/** Takes the items slice by slice: each as it is when its turn comes. */
async function send(messenger: SearchWorkerMessenger, all: Iterable<SearchIndexItem>): Promise<void> {
  const config = currentConfig()
  let slice: SearchIndexItem[] = []
  for (const item of all) {
    if (slice.push(item) < SLICE) continue
    await messenger.addItems({ items: slice, config })
    slice = []
  }
  if (slice.length) await messenger.addItems({ items: slice, config })
}

/** Every item of every tree. Items may come and go between two of them. */
function* allItems(): Iterable<SearchIndexItem> {
  for (const tree of getProjectTrees()) {
    for (const item of tree.idToItemMap.values()) {
      if (!item.isMainDocumentRoot && !isVirtualProjectId(item.id)) yield toIndexItem(item, levelOf(item))
    }
  }
}

function currentConfig(): SearchIndexConfig {
  const joined = getProjectTrees().map(tree => [keyOfTree(tree.treeId), tree.dateJoinedTimestampInSeconds])
  return {
    dataWordRegExp: QueryWords.indexedRegExp,
    dateJoinedByTreeId: Object.fromEntries(joined),
    starredIds: getStarredLocations().map(location => location.zoomedProjectId),
  }
}

const keyOfTree = (treeId = MAIN_PROJECT_TREE_ID): TreeKey => (treeId === MAIN_PROJECT_TREE_ID ? MAIN_TREE_KEY : treeId)

/** Parents first. A loop, since outlines are thousands of levels deep. */
function addSubtree(items: SearchIndexItem[], top: Item, ignoreChildren: boolean) {
  const waiting = [{ item: top, level: levelOf(top) }]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { item, level } = next
    if (!item.isMainDocumentRoot) items.push(toIndexItem(item, level))
    if (ignoreChildren) return
    const children = item.ch.filter(child => !isVirtualProjectId(child.id))
    for (const child of children.reverse()) waiting.push({ item: child, level: level + 1 })
  }
}

/** Within its own tree. */
function levelOf(item: Item): number {
  let level = 0
  for (let above = item.pa; above; above = above.pa) level += 1
  return level
}

function toIndexItem(item: Item, level: number): SearchIndexItem {
  const { id, nm, no, cp, lm, ch, metadata, projectTree } = item
  const layoutMode = typeof metadata.layoutMode === "string" ? metadata.layoutMode : undefined
  return [id, nm, no, cp, lm, keyOfTree(projectTree?.treeId), Math.max(level, 1), ch.length, layoutMode]
}
