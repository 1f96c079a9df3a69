import type { Item } from "../doc/classes/item"
import { isMirror } from "../doc/classes/mirrors/is-mirror"
import type { Reference } from "../doc/classes/reference"
import itemTypesProvider from "../doc/classes/types/provider"
import sentinelsProvider from "../doc/classes/types/sentinels-provider"
import { mentionMarkup, readStates, updatesOf } from "../doc/collaboration"
import {
  anyProjectTreeHasUnsavedData,
  findItemByProjectIdGlobally,
  getSharedProjectTreeByShareId,
} from "../doc/lookups/find-items"
import { getMainProjectTree, getProjectTrees } from "../doc/lookups/open-trees"
import type { PermissionLevel } from "../doc/model/item-record"
import { isVirtualProjectId } from "../doc/model/virtual-ids"
import { addComment, commentRulesProvider, isInComment } from "../doc/plugins/comments/rules"
import { idOf, isMember, isTeamSpace, teamSpaceRegistryProvider } from "../doc/plugins/team-spaces/registry"
import updatesModelProvider from "../doc/plugins/updates/model"
import { joinAddedLists } from "../doc/plugins/updates/participants"
import { storageLimits } from "../doc/storage/persistent-queue"
import { initUserstorage } from "../doc/storage/userstorage"
import { initPushAndPoll, isPushPollInProgress, pollAtOnce } from "../doc/sync/driver"
import { fetchInitializationData } from "../doc/sync/fetch-initialization-data"
import { applySnapshotRule, readSnapshot } from "../doc/sync/offline-snapshot"
import signalsProvider from "../doc/sync/signals-provider"
import userStorageSyncProvider from "../doc/sync/user-storage-sync"
import { initializeProjectTrees } from "../doc/trees/build-trees"
import type { ProjectTree } from "../doc/trees/project-tree"
import { parseItemDataIntoInitializationDataFormat, storedChildren } from "../doc/trees/tree-snapshot"
import { changeOutline } from "../doc/undo/change-outline"
import undoProvider from "../doc/undo/provider"
import { redo, undo } from "../doc/undo/undo"
import { App, type Provider } from "../metal/app"
import { hooks, ioc, reactor } from "../metal/registries"
import { setCrosscheckUserId } from "../org/envoy"
import { pageGlobals } from "../org/platform/page-globals"
import { clipboard } from "../org/ports/clipboard"
import { view } from "../org/ports/view"
import type { SyncState } from "../org/state/app-state"
import { getAppState, initializeAppState, updateState } from "../org/state/store"
import type { KeyValueStore, StoreOperation } from "../org/storage/key-value-store"
import { localStore } from "../org/storage/local-store"
import { initPersistentStores } from "../org/storage/persistent-stores"
import { ServerUrl } from "../org/util/server-url"
import { drawScreen, findStaleRows } from "./device-screen"
import { findWrongCounts } from "./device-updates"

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

let isInitialized = false

const storageProvider: Provider = {
  register(app) {
    app.resolver("storage", () => localStore)
    app.resolver("app:is-initialized", () => () => isInitialized)
  },
}

/** The start of the page without its screen. */
async function start(): Promise<void> {
  pageGlobals.LOG_DEBUG_MESSAGES = true
  // A test's history is short.
  Object.assign(storageLimits, { entriesOfChunk: 3, replayedTransactions: 8 })
  ServerUrl.builder = { build: path => `http://localhost${path}` }
  view.bind({ isWindowFocused: hasFocus })
  clipboard.bind({
    isCut: () => copied.isCut,
    setIsCut: isCut => {
      copied.isCut = isCut
    },
  })
  await App.start({
    use: () => [
      itemTypesProvider,
      sentinelsProvider,
      undoProvider,
      userStorageSyncProvider,
      storageProvider,
      updatesModelProvider,
      commentRulesProvider,
      teamSpaceRegistryProvider,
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
  reactor.fire("State", "init", { state: getAppState() })
  setCrosscheckUserId(user.id, user.dateJoined)
  initUserstorage(snapshot?.data.user?.id)
  const root = initializeProjectTrees(user.id, mainProjectTreeInfo, auxiliaryProjectTreeInfos, data)
  updateState({ currentItem: root })
  await initPushAndPoll(clientId)
  isInitialized = true
  hooks("app:init", { data }, undefined)
  reactor.fire("App", "init", { data })
}

/** What the screen wouldn't offer, or an item that is gone. Any other error of a command is a fault. */
class Refusal extends Error {
  override readonly name = "Refusal"
}

export type ListedItem = [id: string, parent: string, tree: string, name: string]

let copied = { references: [] as Reference[], isCut: false }

/** What is inside a mirror is kept up to date only while it is on the page. */
const isReachable = (item: Item) => !isVirtualProjectId(item.id) || item.inDom

function find(id: string): Item {
  const item = findItemByProjectIdGlobally(id)
  if (!item || !isReachable(item)) throw new Refusal(`No item ${id}`)
  return item
}

/** An item that new ones can be put below. The page offers no other. */
function findParent(id: string): Item {
  const parent = find(id)
  if (!parent.projectReference.canCreateChild() || !parent.isDisplayable() || parent.identity.isCircular)
    throw new Refusal(`Nothing can be put below ${id}`)
  return parent
}

function findWritable(id: string): Item {
  const item = find(id)
  if (item.isReadOnly() || !item.isDisplayable()) throw new Refusal(`${id} can't be changed`)
  return item
}

function findCopyable(id: string): Item {
  const item = find(id)
  if (item.isBacklinkRoot || !item.isDisplayable()) throw new Refusal(`${id} can't be copied`)
  return item
}

function findShared(id: string): Item {
  const item = find(id)
  if (!item.sharedInfo) throw new Refusal(`${id} isn't shared`)
  return item
}

function askForFreshCopies(trees: ProjectTree[]): void {
  for (const tree of trees) tree.needsFreshCopy = true
  pollAtOnce()
}

/** Runs what one command of the user does. */
const act = changeOutline

/** How a test uses the page. Only texts, numbers and truth values pass between the realms. */
const page = {
  start,

  /** The live items as JSON: `ListedItem[]`. */
  items(): string {
    const items: string[][] = []
    for (const tree of getProjectTrees()) {
      for (const item of tree.subtreeOf(tree.rootProject)) {
        if (item !== tree.rootProject && isReachable(item))
          items.push([item.id, item.pa?.id ?? "", tree.treeId, item.nm ?? ""])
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

  /** What is wrong with the rows, or with the trees in memory: every live item must stand once below its parent and once in the map. */
  faults(): string {
    drawScreen()
    const faults = [...findStaleRows(), ...findWrongCounts()]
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
  /** As Enter does within a name, behind so many of its words. */
  split(id: string, count: number): void {
    act(() => {
      const item = findWritable(id)
      const words = item.name.split(" ")
      const nm = `${words.splice(0, count).join(" ")} `
      const rest = words.join(" ")
      if (rest && item.parent?.createUnder([{ nm, rest }], item.priority).length) item.applyLocalEdit(rest)
    })
  },
  /** As Backspace does at the start of a name: the one above goes in front of it. */
  join(id: string): void {
    act(() => {
      const item = findWritable(id)
      const above = item.parent?.ch[item.priority - 1]
      if (!above || above.ch.length || above.isReadOnly()) throw new Refusal(`Nothing stands above ${id}`)
      item.applyLocalEdit(above.name + item.name)
      above.toSource().applyLocalDelete()
    })
  },
  /** As several lines do that are pasted behind so many words of a name: what stood there goes behind the last one. */
  pasteLines(id: string, count: number, lines: string): void {
    act(() => {
      const item = findWritable(id)
      const words = item.name.split(" ")
      const before = words.splice(0, count)
      const [first, ...rest] = lines.split(" ")
      const last = [rest.pop(), ...words].join(" ")
      item.applyLocalEdit(before.join(" "))
      item.parent?.createUnder(
        [...rest, last].map(nm => ({ nm })),
        item.priority + 1,
      )
      item.applyLocalEdit([...before, first].join(" "))
    })
  },
  rename(id: string, name: string): void {
    act(() => findWritable(id).applyLocalEdit(name))
  },
  /** Renames an item in each of the lists that show it. */
  renameCopies(name: string, names: string[]): void {
    const copies = getProjectTrees().flatMap(tree => tree.subtreeOf(tree.rootProject).filter(item => item.nm === name))
    for (const [place, copy] of copies.entries()) act(() => copy.applyLocalEdit(names[place]!))
  },
  note(id: string, note: string): void {
    act(() => findWritable(id).applyLocalEdit(null, note))
  },
  mark(id: string, key: string, value: string): void {
    act(() =>
      findWritable(id).setMetadata(metadata => {
        Reflect.set(metadata, key, JSON.parse(value))
      }),
    )
  },
  complete(id: string): void {
    act(() => findWritable(id).applyLocalComplete())
  },
  uncomplete(id: string): void {
    act(() => findWritable(id).applyLocalUncomplete())
  },
  remove(id: string): void {
    act(() => find(id).toSource().applyLocalDelete())
  },
  /** Moves items, given as a list with commas. False when they can't go there. */
  move(ids: string, parentId: string, priority: number): boolean {
    return act(() => {
      const parent = find(parentId)
      const items = ids.split(",").map(find)
      if (items.some(item => item.isRoot)) throw new Refusal("A shared list is moved by its placeholder")
      if (!items.every(item => parent.canMoveUnder(item) && item.canMoveTo(parent))) return false
      parent.moveUnder(items, priority)
      return true
    })
  },
  /** Shows an item in a second place. */
  mirror(id: string, parentId: string, priority: number): void {
    act(() => findParent(parentId).mirrorUnder([findCopyable(id)], priority))
  },
  duplicate(id: string, parentId: string, priority: number): void {
    act(() => findParent(parentId).duplicateUnder([findCopyable(id)], priority))
  },
  /** Puts a copy in a mirror's place that goes its own way. */
  detach(id: string): void {
    const item = findCopyable(id)
    const mayGo = item.isMirror() && !item.isReadOnly() && item.toSource().isDeletable()
    if (!mayGo) throw new Refusal(`${id} can't be detached`)
    act(() => ioc("detach-mirror")(item))
  },
  copy(id: string): void {
    copied = { references: [findCopyable(id).projectReference], isCut: false }
  },
  cut(id: string): void {
    if (!find(id).isDeletable()) throw new Refusal(`${id} can't be cut`)
    copied = { references: [find(id).projectReference], isCut: true }
    act(() => find(id).toSource().applyLocalDelete())
  },
  pasteCopied(parentId: string, priority: number): void {
    act(() => findParent(parentId).pasteUnder(copied.references, priority))
  },
  expand(id: string, expanded: boolean): void {
    find(id).projectReference.setExpanded(expanded)
  },
  markRead(id: string, withSubtree: boolean): void {
    const updates = updatesOf(findCopyable(id))
    act(() => (withSubtree ? updates?.markSubtreeRead() : updates?.markRead()))
  },
  /** The markup of a mention by this user. */
  mention: (userId: number) => mentionMarkup({ id: String(userId), by: getAppState().user.id, ts: 1 }),
  /** Comments on an item, or replies to a comment. Answers the id of the stored comment. */
  comment(id: string, text: string): string {
    const comment = addComment(findParent(findCopyable(id).id), text)
    if (!comment) throw new Error(`No comment was made on ${id}`)
    return comment.toDestination().id
  },
  catchUp: joinAddedLists,
  readStates: () => JSON.stringify([...readStates].sort()),
  undo: () => undo(),
  redo: () => redo(),

  share(id: string): void {
    act(() => find(id).applyLocalShare())
  },
  unshare(id: string): void {
    act(() => findShared(id).applyLocalUnshare())
  },
  shareByLink(id: string, level: number): string {
    return act(() => {
      const item = find(id)
      if (!item.sharedInfo) item.applyLocalShare()
      getMainProjectTree().applyLocalAddSharedUrl(item, level as PermissionLevel)
      return item.sharedInfo!.getUrlAccessToken()!
    })
  },
  stopLink(id: string): void {
    if (!findShared(id).sharedInfo!.isSharedViaUrl()) throw new Refusal(`${id} has no link`)
    act(() => find(id).applyLocalRemoveSharedUrl())
  },
  shareWith(id: string, email: string, level: number): void {
    act(() => {
      const item = find(id)
      if (!item.sharedInfo) item.applyLocalShare()
      item.applyLocalAddSharedEmail(email, level as PermissionLevel)
    })
  },
  stopSharingWith(id: string, email: string): void {
    if (!findShared(id).sharedInfo!.getInfoForEmail(email)) throw new Refusal(`${email} isn't invited`)
    act(() => find(id).applyLocalRemoveSharedEmail(email))
  },

  /** The team spaces in the outline as JSON: by the item's id, whether the user is a member. */
  teamSpaces(): string {
    const items = getProjectTrees().flatMap(tree => (tree.isInGlobalTree() ? tree.subtreeOf(tree.rootProject) : []))
    // A mirror may still show a list that the user has removed.
    const spaces = items.filter(item => !isMirror(item) && isTeamSpace(item))
    return JSON.stringify(Object.fromEntries(spaces.map(item => [idOf(item), isMember(item)])))
  },
  invitationToken: (id: string, email: string) => findShared(id).sharedInfo!.getInfoForEmail(email)!.access_token,

  /** Values of the user that travel with the outline. */
  async store(key: string, value: string): Promise<void> {
    // Metadata holds no lists. The other value doesn't go with this one.
    await ioc("user.storage-sync").set({ list: [value], [key]: value })
  },
  async stored(key: string): Promise<string> {
    return (await ioc("user.storage-sync").get([key]))[key]
  },
  text: (id: string, field: "name" | "note") => findItemByProjectIdGlobally(id)?.[field],
  /** The id of the item whose text this one shows. */
  shownId: (id: string) => findItemByProjectIdGlobally(id)?.toDestination().id ?? "missing",
  /** An item of the user's own, with nothing in or above it that has rules of its own for moves. */
  isPlain(id: string): boolean {
    const item = findItemByProjectIdGlobally(id)
    const tree = getMainProjectTree()
    if (!item || item.projectTree !== tree || tree.getSharedSubtreePlaceholders().length) return false
    if (isInComment(item)) return false
    return [item, ...item.getAncestors()].every(
      each => !each.identity.mirroringMetadata && !each.isBacklinkRoot && each.layoutMode !== "cmnt",
    )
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
  askForFreshCopy: () => askForFreshCopies([getMainProjectTree()]),
  askForFreshLists: () => askForFreshCopies(getProjectTrees().filter(tree => tree.isAuxiliary())),

  /** Until `logIn`, a session that has ended holds up the exchange, as its dialog does. */
  logIn: () => answerLogIn(),

  hasUnsavedData: () => anyProjectTreeHasUnsavedData(),
  isExchanging: () => isPushPollInProgress(),
  isOffline: () => getAppState().isOffline,
  syncState: (): SyncState => getAppState().syncState,
  transactionId: () => getMainProjectTree().mostRecentOperationTransactionId,
  userId: () => getAppState().user.id,
  setting: (name: string) => JSON.stringify(Reflect.get(getAppState().settings, name)),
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
