import type { Item } from "../doc/classes/item"
import itemTypesProvider from "../doc/classes/types/provider"
import sentinelsProvider from "../doc/classes/types/sentinels-provider"
import type { PermissionLevel } from "../doc/model/item-record"
import { isVirtualProjectId } from "../doc/model/virtual-ids"
import userStorageSyncProvider from "../doc/settings/user-storage-sync"
import { initUserstorage } from "../doc/storage/userstorage"
import { initPushAndPoll, isPushPollInProgress } from "../doc/sync/driver"
import { fetchInitializationData } from "../doc/sync/fetch-initialization-data"
import { applySnapshotRule, readSnapshot } from "../doc/sync/offline-snapshot"
import signalsProvider from "../doc/sync/signals-provider"
import { initializeProjectTrees } from "../doc/trees/build-trees"
import { askForFreshCopy } from "../doc/trees/exchange/tree-exchange"
import {
  anyProjectTreeHasUnsavedData,
  findItemByProjectIdGlobally,
  getSharedProjectTreeByShareId,
} from "../doc/trees/lookups"
import { getMainProjectTree, getProjectTrees } from "../doc/trees/registry"
import { parseItemDataIntoInitializationDataFormat, storedChildren } from "../doc/trees/tree-snapshot"
import { runInOperationBatchSynchronously } from "../doc/undo/batches"
import undoProvider from "../doc/undo/provider"
import { redo, undo } from "../doc/undo/undo"
import { App, type Provider } from "../metal/app"
import { hooks, ioc } from "../metal/registries"
import { setCrosscheckUserId } from "../org/envoy"
import { pageGlobals } from "../org/platform/page-globals"
import { view } from "../org/ports/view"
import type { SyncState } from "../org/state/app-state"
import { getAppState, initializeAppState, updateState } from "../org/state/store"
import type { KeyValueStore, StoreOperation } from "../org/storage/key-value-store"
import { localStore } from "../org/storage/local-store"
import { initPersistentStores } from "../org/storage/persistent-stores"
import { ServerUrl } from "../org/util/server-url"

/** What the test hands to this realm. */
declare const disk: {
  read(store: string): Promise<string[]>
  write(store: string, operations: string): Promise<void>
}
declare const hasFocus: () => boolean

/** A persistent store on the test's disk. */
class DiskStore implements KeyValueStore {
  constructor(private readonly name: string) {}

  private async entries(): Promise<Map<string, unknown>> {
    const flat = await disk.read(this.name)
    const entries = new Map<string, unknown>()
    for (let place = 0; place < flat.length; place += 2) entries.set(flat[place]!, JSON.parse(flat[place + 1]!))
    return entries
  }

  async getItem(key: string): Promise<any> {
    return (await this.entries()).get(key) ?? null
  }

  async setItem<T>(key: string, value: T): Promise<T> {
    await this.runInTransaction([["set", key, value]])
    return value
  }

  removeItem(key: string): Promise<void> {
    return this.runInTransaction([["remove", key]])
  }

  async clear(): Promise<void> {
    await this.runInTransaction((await this.keys()).map(key => ["remove", key]))
  }

  async keys(): Promise<string[]> {
    return [...(await this.entries()).keys()]
  }

  async iterate(visit: (value: any, key: string, count: number) => unknown): Promise<void> {
    let count = 0
    for (const [key, value] of await this.entries()) if (visit(value, key, ++count) !== undefined) return
  }

  runInTransaction(operations: StoreOperation[]): Promise<void> {
    return disk.write(this.name, JSON.stringify(operations))
  }
}

const storageProvider: Provider = {
  register: app => app.resolver("storage", () => localStore),
}

/** The start of the page without its screen. */
async function start(): Promise<void> {
  pageGlobals.LOG_DEBUG_MESSAGES = true
  ServerUrl.builder = { build: path => `http://localhost${path}` }
  view.bind({ isWindowFocused: hasFocus })
  await App.start({
    use: () => [
      itemTypesProvider,
      sentinelsProvider,
      undoProvider,
      userStorageSyncProvider,
      storageProvider,
      signalsProvider,
    ],
    cnf: async () => ({}),
  })
  await initPersistentStores(async () => ({
    initializationData: new DiskStore("initializationData"),
    localStorage: new DiskStore("localStorage"),
    otherData: new DiskStore("otherData"),
  }))
  await localStore.init()

  const { FULL_OFFLINE_ENABLED } = pageGlobals
  const snapshot = FULL_OFFLINE_ENABLED ? await readSnapshot() : undefined
  const received = snapshot?.data ?? (await fetchInitializationData())
  const data = FULL_OFFLINE_ENABLED ? await applySnapshotRule(received, snapshot?.writtenAt) : received
  const { mainProjectTreeInfo, auxiliaryProjectTreeInfos, clientId } = data.projectTreeData
  const { user } = initializeAppState(data)
  setCrosscheckUserId(user.id)
  initUserstorage()
  const root = initializeProjectTrees(user.id, mainProjectTreeInfo, auxiliaryProjectTreeInfos, data)
  updateState({ currentItem: root })
  await initPushAndPoll(clientId)
  hooks("app:init", { data }, undefined)
}

function find(id: string): Item {
  const item = findItemByProjectIdGlobally(id)
  if (!item) throw new Error(`No item ${id}`)
  return item
}

/** An item that new ones can be put below. The page offers no other. */
function findParent(id: string): Item {
  const parent = find(id)
  if (!parent.projectReference.canCreateChild()) throw new Error(`Nothing can be put below ${id}`)
  return parent
}

/** Runs what one command of the user does. */
function act<T>(action: () => T): T {
  return runInOperationBatchSynchronously(action)
}

/** How a test uses the page. Only texts, numbers and truth values pass between the realms. */
const page = {
  start,

  /** The live items as JSON: [id, parent's id, tree id, name][]. */
  items(): string {
    const items: string[][] = []
    for (const tree of getProjectTrees()) {
      for (const item of tree.subtreeOf(tree.rootProject)) {
        if (item !== tree.rootProject) items.push([item.id, item.pa?.id ?? "", tree.treeId, item.nm ?? ""])
      }
    }
    return JSON.stringify(items)
  },

  /** The outline by its names: "a(b c) d". A list of another user stands in braces, a completed item has a "✓". */
  show(): string {
    const write = (items: readonly Item[]): string =>
      items
        .map(item => {
          const list = item.as && (getSharedProjectTreeByShareId(item.as)?.rootProject ?? null)
          if (item.as) return list ? `{${write([list])}}` : "{closed}"
          const children = storedChildren(item)
          const note = item.no ? `:${item.no}` : ""
          return `${item.nm}${note}${item.cp ? "✓" : ""}${children.length ? `(${write(children)})` : ""}`
        })
        .join(" ")
    return write(getMainProjectTree().rootProject.ch)
  },

  /** The id of the item with this name, live in any tree. */
  id(name: string): string {
    for (const tree of getProjectTrees()) {
      const found = tree.subtreeOf(tree.rootProject).find(item => item.nm === name && !isVirtualProjectId(item.id))
      if (found) return found.id
    }
    throw new Error(`No item called ${name}`)
  },

  countItems: () => getProjectTrees().reduce((sum, tree) => sum + tree.idToItemMap.size, 0),

  /** What is wrong with the trees in memory: every live item must stand once below its parent and once in the map. */
  faults(): string {
    const faults: string[] = []
    for (const tree of getProjectTrees()) {
      const seen = new Set<Item>()
      for (const item of tree.subtreeOf(tree.rootProject)) {
        if (isVirtualProjectId(item.id)) continue
        if (seen.has(item)) faults.push(`${item.nm} stands twice`)
        seen.add(item)
        if (tree.getItemById(item.id) !== item) faults.push(`${item.nm} isn't the item of its id`)
        for (const child of item.ch)
          if (child.pa !== item) faults.push(`${child.nm} doesn't know its parent ${item.nm}`)
      }
      tree.idToItemMap.applyToAll(item => {
        if (!seen.has(item) && !isVirtualProjectId(item.id)) faults.push(`${item.nm} is live but nowhere`)
      })
    }
    return faults.join(", ")
  },

  /** The trees as records: the main tree's root, then those of the shared lists by share id. */
  outline(): string {
    return JSON.stringify(
      Object.fromEntries(
        getProjectTrees()
          .filter(tree => tree.isInGlobalTree())
          .map(tree => [tree.getShareId() ?? "main", parseItemDataIntoInitializationDataFormat(tree.rootProject)]),
      ),
    )
  },

  create(parentId: string, priority: number, name: string): string {
    return act(() => findParent(parentId).createUnder([{ nm: name }], priority)[0]?.id ?? "")
  },
  /** Adds an outline written as JSON records without ids. */
  paste(parentId: string, priority: number, records: string): void {
    act(() => findParent(parentId).createUnder(JSON.parse(records), priority))
  },
  rename(id: string, name: string): void {
    act(() => find(id).applyLocalEdit(name))
  },
  note(id: string, note: string): void {
    act(() => find(id).applyLocalEdit(null, note))
  },
  mark(id: string, key: string, value: string): void {
    act(() =>
      find(id).setMetadata(metadata => {
        metadata[key] = JSON.parse(value)
      }),
    )
  },
  complete(id: string): void {
    act(() => find(id).applyLocalComplete())
  },
  uncomplete(id: string): void {
    act(() => find(id).applyLocalUncomplete())
  },
  remove(id: string): void {
    act(() => find(id).toSource().applyLocalDelete())
  },
  /** Moves items, given as a list with commas. False when they can't go there. */
  move(ids: string, parentId: string, priority: number): boolean {
    return act(() => {
      const parent = find(parentId)
      const items = ids.split(",").map(find)
      if (!items.every(item => parent.canMoveUnder(item) && item.canMoveTo(parent))) return false
      parent.moveUnder(items, priority)
      return true
    })
  },
  /** Shows an item in a second place. */
  mirror(id: string, parentId: string, priority: number): void {
    act(() => findParent(parentId).mirrorUnder([find(id)], priority))
  },
  duplicate(id: string, parentId: string, priority: number): void {
    act(() => findParent(parentId).duplicateUnder([find(id)], priority))
  },
  expand(id: string, expanded: boolean): void {
    find(id).projectReference.setExpanded(expanded)
  },
  undo: () => undo(),
  redo: () => redo(),

  share(id: string): void {
    act(() => find(id).applyLocalShare())
  },
  unshare(id: string): void {
    act(() => find(id).applyLocalUnshare())
  },
  shareByLink(id: string, level: number): string {
    return act(() => {
      const item = find(id)
      if (!item.sharedInfo) item.applyLocalShare()
      getMainProjectTree().applyLocalAddSharedUrl(item, level as PermissionLevel)
      return item.sharedInfo.getUrlAccessToken()
    })
  },
  stopLink(id: string): void {
    act(() => find(id).applyLocalRemoveSharedUrl())
  },
  shareWith(id: string, email: string, level: number): void {
    act(() => {
      const item = find(id)
      if (!item.sharedInfo) item.applyLocalShare()
      item.applyLocalAddSharedEmail(email, level as PermissionLevel)
    })
  },

  /** Values of the user that travel with the outline. */
  async store(key: string, value: string): Promise<void> {
    await ioc("user.storage-sync").set({ [key]: value })
  },
  async stored(key: string): Promise<string> {
    return (await ioc("user.storage-sync").get([key]))[key]
  },
  isExpanded: (id: string) => find(id).isExpanded,
  isReadOnly: (id: string) => find(id).isReadOnly(),
  isShared: (id: string) => find(id).sharedInfo !== null,
  author: (id: string) => find(id).cb,
  completedAt: (id: string) => find(id).projectTreeOrThrow.clientTimestampToDate(find(id).cp!).getTime(),

  /** Queues an operation that no command makes. */
  inject(operation: string): void {
    const tree = getMainProjectTree()
    const client_timestamp = tree.getCurrentClientTimestamp()
    tree.pendingOperationQueue.append({ client_timestamp, undo_data: {}, ...JSON.parse(operation) })
  },
  askForFreshCopy: () => askForFreshCopy(getMainProjectTree()),

  /** Until `logIn`, a session that has ended holds up the exchange, as its dialog does. */
  logIn: () => answerLogIn(),

  hasUnsavedData: () => anyProjectTreeHasUnsavedData(),
  isExchanging: () => isPushPollInProgress(),
  isOffline: () => getAppState().isOffline,
  syncState: (): SyncState => getAppState().syncState,
  transactionId: () => getMainProjectTree().mostRecentOperationTransactionId,
  userId: () => getAppState().user.id,
  setting: (name: string) => JSON.stringify(getAppState().settings[name]),
  clientVersion: () => pageGlobals.CLIENT_VERSION,
}

let answerLogIn = () => {}
hooks.middleware("sync:logged-out", () => {
  return new Promise<void>(resolve => {
    answerLogIn = resolve
  })
})

export type DevicePage = typeof page

Object.assign(globalThis, { page })
