import { reportLog } from "../../../org/errors/report"
import { SearchIndexInitializationState } from "../../../org/state/app-state"
import { updateStateAsync } from "../../../org/state/store"
import { QueryWords } from "../../../org/text/query-words"
import type { SearchIndexConfig, SearchIndexItem, TreeKey } from "../../../workers/messages"
import type { Item } from "../../classes/item"
import type { ProjectTreeInfo } from "../../model/item-record"
import { isVirtualProjectId } from "../../model/virtual-ids"
import { getStarredLocations } from "../../starred/starred-locations"
import { findItemByProjectIdGlobally, getProjectTrees, MAIN_PROJECT_TREE_ID } from "../../trees/lookups"
import { type SearchOptions, SearchResultIterator } from "./search-result-iterator"
import { type IdIterator, SearchWorkerMessenger } from "./search-worker-messenger"

/** How long changes are collected before they are indexed, in milliseconds. */
const STALE_FOR = 300
/** Items in one message. Copying a whole outline to the worker at once would hold up typing. */
const SLICE = 4000
const MAIN_TREE_KEY = -1

let manager: SearchIndexManager | undefined

/** Indexes the items of the start, once `whenDrawn` says that the first rows no longer wait for the page's thread. */
export function initSearchIndex(items: SearchIndexItem[], whenDrawn: Promise<void>): void {
  manager ??= new SearchIndexManager(items, whenDrawn)
}

/** Nothing before the start has made the index. */
export function iterableSearch(query: string, options?: SearchOptions): SearchResultIterator | undefined {
  return manager?.iterableSearch(query, options)
}

/** Has the item indexed again in a moment, with all below it unless `ignoreChildren`. */
export function markSearchIndexItemStale(item: Item, { ignoreChildren = true } = {}): void {
  manager?.markItemStale(item, ignoreChildren)
}

/** The items of the start's data, for the index and for the tagging worker. */
export function buildSearchIndexItems(main: ProjectTreeInfo, shared: ProjectTreeInfo[]): SearchIndexItem[] {
  const items: SearchIndexItem[] = []
  addDescendants(items, main.rootProjectChildren, MAIN_TREE_KEY, 1)
  for (const [treeKey, { rootProject, rootProjectChildren }] of shared.entries()) {
    // The title of a shared list is its root's name: the placeholder that shows it has none.
    if (rootProject) items.push(toIndexItem({ ...rootProject, ch: rootProjectChildren }, treeKey, 1))
    addDescendants(items, rootProjectChildren, treeKey, 1)
  }
  return items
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

  constructor(items: SearchIndexItem[], whenDrawn: Promise<void>) {
    this.build(items, whenDrawn)
  }

  markItemStale({ id }: Item, ignoreChildren: boolean): void {
    // What stands inside a mirror is found where its original stands.
    if (isVirtualProjectId(id)) return
    this.staleTimer ??= setTimeout(() => this.flush(), STALE_FOR)
    this.staleItems.set(id, ignoreChildren && (this.staleItems.get(id) ?? true))
  }

  iterableSearch(query: string, options?: SearchOptions): SearchResultIterator {
    const words = new QueryWords(query).splitIntoWords()
    // A list is made once for its query: what was written a moment ago would be missing from it.
    if (this.staleItems.size) this.flush()
    let ids: IdIterator | undefined
    let isCancelled = false
    const next = async () => {
      if (!ids) {
        await this.sending
        // For another worker, if the first has failed meanwhile.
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

  private build(items: SearchIndexItem[], after: Promise<void>) {
    void updateStateAsync({ searchIndexInitializationState: SearchIndexInitializationState.InProgress })
    const isSecond = this.hasRestarted
    this.sending = this.startWorker(items, after).catch(reportLog)
    void this.sending.then(() => {
      // The first worker has failed, and the second is still at it.
      if (this.hasRestarted && !isSecond) return
      void updateStateAsync({ searchIndexInitializationState: SearchIndexInitializationState.Complete })
    })
  }

  private async startWorker(items: SearchIndexItem[], after: Promise<void>) {
    await after
    const messenger = new SearchWorkerMessenger(() => this.restart())
    this.workerMessenger = messenger
    await messenger.initialize({ items: items.slice(0, SLICE), config: currentConfig() })
    await send(messenger, items.slice(SLICE))
  }

  /** A worker that has failed is replaced once. After that jump-to finds the starred pages only. */
  private restart() {
    if (this.hasRestarted) return
    this.hasRestarted = true
    const items: SearchIndexItem[] = []
    for (const tree of getProjectTrees()) addItem(items, tree.rootProject, false)
    this.build(items, Promise.resolve())
  }

  private flush() {
    clearTimeout(this.staleTimer)
    this.staleTimer = undefined
    const stale = [...this.staleItems]
    this.staleItems.clear()
    const items: SearchIndexItem[] = []
    for (const [id, ignoreChildren] of stale) {
      const item = findItemByProjectIdGlobally(id)
      if (item) addItem(items, item, ignoreChildren)
    }
    this.sending = this.sending.then(() => this.workerMessenger && send(this.workerMessenger, items)).catch(reportLog)
  }
}

async function send(messenger: SearchWorkerMessenger, items: SearchIndexItem[]): Promise<void> {
  const config = currentConfig()
  for (let from = 0; from < items.length; from += SLICE) {
    await messenger.addItems({ items: items.slice(from, from + SLICE), config })
  }
}

function currentConfig(): SearchIndexConfig {
  const joined = getProjectTrees().map(tree => [keyOfTree(tree.treeId), tree.dateJoinedTimestampInSeconds])
  return {
    dataWordRegExp: QueryWords.wordRegExp,
    dateJoinedByTreeId: Object.fromEntries(joined),
    starredIds: getStarredLocations().map(location => location.zoomedProjectId),
  }
}

const keyOfTree = (treeId = MAIN_PROJECT_TREE_ID): TreeKey => (treeId === MAIN_PROJECT_TREE_ID ? MAIN_TREE_KEY : treeId)

/** What the index reads of an item, or of its record. */
interface Indexable {
  id: string
  nm?: string
  no?: string
  cp?: number
  lm?: number
  ch?: Indexable[]
  metadata?: { layoutMode?: unknown }
}

function addItem(items: SearchIndexItem[], item: Item, ignoreChildren: boolean) {
  const treeKey = keyOfTree(item.projectTree?.treeId)
  // Within its own tree, as at the start.
  let level = 0
  for (let above = item.pa; above; above = above.pa) level += 1
  if (!item.isMainDocumentRoot) items.push(toIndexItem(item, treeKey, Math.max(level, 1)))
  if (!ignoreChildren) addDescendants(items, item.ch, treeKey, level + 1)
}

/** Parents first. A loop, since outlines are thousands of levels deep. */
function addDescendants(items: SearchIndexItem[], children: Indexable[], treeKey: TreeKey, level: number) {
  const path = [{ list: children, place: 0 }]
  for (let step = path.at(-1); step; step = path.at(-1)) {
    const item = step.list[step.place++]
    if (!item) path.pop()
    else if (!isVirtualProjectId(item.id)) {
      items.push(toIndexItem(item, treeKey, level + path.length - 1))
      if (item.ch?.length) path.push({ list: item.ch, place: 0 })
    }
  }
}

function toIndexItem(
  { id, nm, no, cp, lm, ch, metadata }: Indexable,
  treeKey: TreeKey,
  level: number,
): SearchIndexItem {
  const layoutMode = typeof metadata?.layoutMode === "string" ? metadata.layoutMode : undefined
  return [id, nm, no, cp, lm, treeKey, level, ch?.length ?? 0, layoutMode]
}
