import { hooks, ioc, reactor } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { toJson } from "../../org/util/to-json"
import { MAX_PASTE_ITEMS } from "../classes/editing/size-limits"
import type { Item, NewItem } from "../classes/item"
import { isMirror } from "../classes/mirrors/is-mirror"
import { ProjectReference } from "../classes/project-reference"
import type { Reference } from "../classes/reference"
import { getSharedProjectTreesIds } from "../lookups/find-items"
import {
  DEFUNCT_PROJECT_TREES,
  getMainProjectTreeIfReady,
  MAIN_PROJECT_TREE_ID,
  PROJECT_TREES,
  ROOT_PROJECTID,
} from "../lookups/open-trees"
import type { ItemRecord, PermissionLevel, ProjectTreeInfo, UserId } from "../model/item-record"
import type { MetadataPatch } from "../model/metadata-patch"
import { ProjectIdMap } from "../model/project-id-map"
import { isVirtualProjectId } from "../model/virtual-ids"
import { makeItemData, setAddedSubtree } from "../operations/item-data"
import * as local from "../operations/local-builders"
import { applyLocalOperation } from "../operations/local-operations"
import { OperationQueue, OperationTransactionQueue } from "../operations/operation-queues"
import { OperationRunner } from "../operations/runner/runner"
import type { Operation, OperationData, OperationType } from "../operations/types"
import { definePersistentProperties, PersistentDict } from "../storage/persistent-value"
import { initializeTreeStateFromUserstorage } from "./offline-replay"
import { TreeExpansion } from "./tree-expansion"
import {
  type ProjectTreeSnapshot,
  parseItemDataIntoInitializationDataFormat,
  storedChildren,
  takeSnapshot,
} from "./tree-snapshot"

declare module "../../metal/keys" {
  interface HookValues {
    "project-tree:created": { treeInfo: ProjectTreeInfo; projectTree: ProjectTree }
    /** Answered true for a tree that the user may only read, whatever the service said. */
    "project-tree:is-readonly": { projectTree: ProjectTree }
  }
  interface HookAnswers {
    "project-tree:is-readonly": boolean
  }
  interface ReactorEvents {
    /** A list that others share was linked to its place in the main tree. The id is the share's. */
    "EmbeddedTree/register": { id: string }
  }
}

const POLLING_INTERVAL_IN_MS = 3_600_000

/** What the browser keeps for a tree stands under this name. */
export const storageNameOf = ({ rootProject }: ProjectTreeInfo): string =>
  `tree.${rootProject?.id ?? MAIN_PROJECT_TREE_ID}`

/**
 * One outline document in memory: the user's own, or a list that another user shares into it. It owns its items and the
 * queues of what waits to be sent.
 */
export class ProjectTree {
  readonly namespace: string
  readonly isMainProjectTree: boolean
  isInitialized = false
  isDefunct = false
  rootProject!: Item
  readOnly: boolean
  /** Something couldn't be applied to the tree: its next exchange replaces it by a fresh copy. */
  needsFreshCopy = false
  readonly ownerId: UserId
  readonly dateJoinedTimestampInSeconds: number
  readonly shareId: string | null
  readonly shareType: string | null
  readonly initialMostRecentOperationTransactionId: string
  readonly initialPollingIntervalInMs: number

  idToItemMap = new ProjectIdMap<Item>()
  deletedIdToItemMap = new ProjectIdMap<Item>()
  readonly operationRunner = new OperationRunner(this)
  readonly expansion = new TreeExpansion(this)
  private sharedSubtreePlaceholders = new Map<string, Item>()
  private sharedProjectIdToSharedProjectMap = new Map<string, Item>()

  readonly serverRunOperationTransactionQueue: OperationTransactionQueue
  readonly pendingOperationQueue: OperationQueue
  readonly inFlightOperationQueue: OperationQueue
  readonly pendingExpandedProjectsDelta: PersistentDict<boolean>
  readonly inFlightExpandedProjectsDelta: PersistentDict<boolean>

  // These outlive the page, too
  declare mostRecentOperationTransactionId: string
  /** The queue of transactions that the service has run leads on from this one: an older outline can't be continued. */
  declare serverRunQueueStart: string
  declare pollingIntervalInMs: number
  declare pushPollInProgress: boolean
  declare mostRecentOperationTransactionIdWhenPushPollInitiated: string | null
  /** Milliseconds since 1970. */
  declare lastPushPollCompleteTimestamp: number

  constructor(
    readonly userId: UserId,
    info: ProjectTreeInfo,
    readonly treeId: string,
    rootMetadata: Record<string, unknown> = {},
  ) {
    const isShared = info.rootProject !== null
    const root = info.rootProject ?? makeItemData(ROOT_PROJECTID, "Home", null, null, null, null, rootMetadata)
    this.isMainProjectTree = treeId === MAIN_PROJECT_TREE_ID
    this.namespace = storageNameOf(info)
    this.readOnly = info.isReadOnly && !(this.isMainProjectTree && pageGlobals.DEMO_MODE)
    this.ownerId = info.ownerId
    this.dateJoinedTimestampInSeconds = info.dateJoinedTimestampInSeconds
    this.shareId = isShared ? (info.shareId ?? root.id) : null
    this.shareType = isShared ? info.shareType : null
    this.initialMostRecentOperationTransactionId = info.initialMostRecentOperationTransactionId
    this.initialPollingIntervalInMs = info.initialPollingIntervalInMs
    reportLog(
      this.isMainProjectTree
        ? "Initializing main project tree."
        : `Initializing auxiliary project tree (id: ${treeId}) rooted at projectid: ${root.id}`,
    )
    reportLog(`Initial polling interval: ${info.initialPollingIntervalInMs} ms`)

    const { namespace } = this
    this.serverRunOperationTransactionQueue = new OperationTransactionQueue(namespace, "server-run")
    this.pendingOperationQueue = new OperationQueue(namespace, "pending")
    this.inFlightOperationQueue = new OperationQueue(namespace, "in-flight")
    this.pendingExpandedProjectsDelta = new PersistentDict(namespace, "pendingExpandedProjectsDelta")
    this.inFlightExpandedProjectsDelta = new PersistentDict(namespace, "inFlightExpandedProjectsDelta")
    definePersistentProperties<ProjectTree>(this, namespace, {
      mostRecentOperationTransactionId: info.initialMostRecentOperationTransactionId,
      serverRunQueueStart: info.initialMostRecentOperationTransactionId,
      pollingIntervalInMs: info.initialPollingIntervalInMs,
      pushPollInProgress: false,
      mostRecentOperationTransactionIdWhenPushPollInitiated: null,
      lastPushPollCompleteTimestamp: Date.now(),
    })

    PROJECT_TREES.set(treeId, this)
    this.initializeProjectTree(root, info.rootProjectChildren, isShared)
    this.isInitialized = true
    for (const key of info.serverExpandedProjectsList) this.expansion.expandedProjects.set(key, true)
    if (this.isAuxiliary()) getMainProjectTreeIfReady()?.showInPlaceholder(this)
    hooks("project-tree:created", { treeInfo: info, projectTree: this }, undefined)
  }

  /** Makes the items from their records. The records' own lists become the lists of items. */
  private initializeProjectTree(root: ItemRecord, children: ItemRecord[], isShared: boolean): void {
    const record: any = root
    record.isRoot = true
    record.isSharedRoot = isShared
    record.ch = children
    if (this.isAuxiliary()) record.pt = this
    this.idToItemMap = new ProjectIdMap()
    this.sharedSubtreePlaceholders = new Map()
    this.sharedProjectIdToSharedProjectMap = new Map()

    this.rootProject = ioc("item:assign-type")(record)
    this.setItemById(this.rootProject.id, this.rootProject)
    // A shared list opened as the page's own document is named "None" like any root, and by its item's id.
    const { rootProjectId } = this.rootProject
    if (this.isMainProjectTree && isShared && rootProjectId) this.setItemById(rootProjectId, this.rootProject)
    this.initializeChildren(this.rootProject)
  }

  /**
   * Turns records in an item's list of children, and everything below them, into items. Each takes its record's place,
   * parents first. A loop, since outlines are thousands of levels deep.
   */
  initializeChildren(parent: Item, from = 0, to = parent.ch.length): Item[] {
    const path = [{ parent, list: parent.ch, place: from, end: to }]
    for (let step = path.at(-1); step; step = path.at(-1)) {
      if (step.place >= step.end) {
        path.pop()
        continue
      }
      const item = this.initializeItem(step.list[step.place] as any, step.parent)
      step.list[step.place] = item
      step.place += 1
      // What is below a placeholder belongs to the tree that it shows.
      if (!item.as && item.ch.length) path.push({ parent: item, list: item.ch, place: 0, end: item.ch.length })
    }
    return parent.ch.slice(from, to)
  }

  private initializeItem(record: any, parent: Item): Item {
    if (this.isAuxiliary()) record.pt = this
    const item = ioc("item:assign-type")(record, false, parent)
    this.idToItemMap.set(record.id, item)
    if (item.shared_info) this.registerAddedSharedProject(item)
    return item
  }

  /** Takes in an item that was deleted before this page came, with all below it, so that it can be brought back. */
  addDeleted(record: ItemRecord): void {
    const siblings = this.rootProject.ch
    const records = [record]
    for (const each of records) {
      each.ch = each.ch?.filter(child => !this.knowAboutProjectId(child.id)) ?? []
      for (const child of each.ch) records.push(child)
      // Only the service may tell how a list is shared.
      if (each.shared) this.needsFreshCopy = true
      delete each.shared
    }
    siblings.push(record as unknown as Item)
    const [item] = this.initializeChildren(this.rootProject, siblings.length - 1)
    siblings.pop()
    for (const each of this.subtreeOf(item!)) {
      this.idToItemMap.remove(each.id)
      this.deletedIdToItemMap.set(each.id, each)
      if (each.as) this.registerRemovedSharedSubtreePlaceholder(each)
    }
  }

  /** Takes over a fresh copy from the service. Deleted items go: bringing one back would show what it was long ago. */
  replaceContents(root: ItemRecord, children: ItemRecord[]): void {
    const former = this.rootProject
    const isOwn = !this.isShared()
    // The service sends the bare root of the user's own document; its metadata are the document's settings.
    const metadata = root.metadata ?? (isOwn ? former.metadata.toJSON() : undefined)
    this.isInitialized = false
    this.deletedIdToItemMap = new ProjectIdMap()
    this.initializeProjectTree({ ...root, metadata }, children, !isOwn)
    this.isInitialized = true
  }

  /** Brings the tree up to date with what the page stored since its base was written. */
  postInit(afterServerRun: (() => void) | null = null): void {
    if (pageGlobals.FULL_OFFLINE_ENABLED) initializeTreeStateFromUserstorage(this, afterServerRun)
    this.expansion.initialize()
  }

  makeDefunct(): void {
    this.isDefunct = true
    getMainProjectTreeIfReady()?.registerRemovedAuxiliaryProjectTree(this)
    PROJECT_TREES.delete(this.treeId)
    DEFUNCT_PROJECT_TREES.set(this.treeId, this)
  }

  getRootProject(): Item {
    return this.rootProject
  }

  getShareId(): string | null {
    return this.shareId
  }

  /** The key under which the tree keeps a value in the browser's storage. */
  localStorageKey(key: string): string {
    return this.shareId ? `${key}-${this.shareId}` : key
  }

  // Kind and rights

  isAuxiliary(): boolean {
    return !this.isMainProjectTree
  }

  isShared(): boolean {
    return this.shareId !== null
  }

  isInGlobalTree(): boolean {
    if (this.isMainProjectTree) return true
    return getMainProjectTreeIfReady()?.getSharedSubtreePlaceholder(this.shareId!) !== undefined
  }

  isReadOnly(): boolean {
    return (
      pageGlobals.READ_ONLY_MAIN_TREE ||
      this.readOnly ||
      !this.rootProject.isDisplayable() ||
      hooks("project-tree:is-readonly", { projectTree: this }, false)
    )
  }

  isAdminAccess(): boolean {
    return this.userId === this.ownerId || this.rootProject.hasAdminAccessPermission
  }

  // Items

  getItemById(id: string): Item | undefined {
    return id === ROOT_PROJECTID ? this.rootProject : this.idToItemMap.get(id)
  }

  getDeletedItemById(id: string): Item | undefined {
    return this.deletedIdToItemMap.get(id)
  }

  setItemById(id: string, item: Item): void {
    this.idToItemMap.set(id, item)
  }

  isInTree(item: Item): boolean {
    return this.idToItemMap.contains(item.id)
  }

  knowAboutProjectId(id: string): boolean {
    return this.getItemById(id) !== undefined || this.deletedIdToItemMap.contains(id)
  }

  getNormalOrDeletedProjectTreeObjectByTruncatedProjectId(truncatedId: string): Item | undefined {
    return this.idToItemMap.getTruncated(truncatedId) ?? this.deletedIdToItemMap.getTruncated(truncatedId)
  }

  /** Another tree's id names an item of a tree that may be gone: rows can outlive it. */
  getProjectReferenceById(id: string, treeId = this.treeId): Reference {
    return new ProjectReference(id, treeId)
  }

  getProjectReferenceByTruncatedProjectId(truncatedId: string): Reference | null {
    return this.getNormalOrDeletedProjectTreeObjectByTruncatedProjectId(truncatedId)?.projectReference ?? null
  }

  /** An item and everything below it, parents first. What a placeholder shows isn't part of this tree. */
  subtreeOf(top: Item): Item[] {
    const items: Item[] = []
    const waiting = [top]
    for (let item = waiting.pop(); item; item = waiting.pop()) {
      items.push(item)
      if (item.as) continue
      const { ch } = item
      for (let place = ch.length - 1; place >= 0; place--) waiting.push(ch[place]!)
    }
    return items
  }

  getStats(): { items: number; leaves: number; completed: number } {
    const stats = { items: 0, leaves: 0, completed: 0 }
    for (const item of this.subtreeOf(this.rootProject)) {
      if (item === this.rootProject || isVirtualProjectId(item.id)) continue
      stats.items += 1
      if (!item.as && !storedChildren(item).length) stats.leaves += 1
      if (item.isCompleted) stats.completed += 1
    }
    return stats
  }

  itemHasSharedAncestor(item: Item, includeItself = false): boolean {
    for (let above = includeItself ? item : item.parent; above; above = above.parent) if (above.sharedInfo) return true
    return false
  }

  projectSubtreeContainsAddedSubtreePlaceholder(item: Item): boolean {
    if (item.as) return true
    for (const placeholder of this.sharedSubtreePlaceholders.values()) {
      for (let above = placeholder.pa; above; above = above.pa) if (above.id === item.id) return true
    }
    return false
  }

  deletedProjectSubtreeContainsAddedSubtreePlaceholder(item: Item): boolean {
    return this.subtreeOf(item).some(each => each.as)
  }

  // Shares

  registerAddedSharedSubtreePlaceholder(item: Item): void {
    const former = this.getSharedSubtreePlaceholder(item.as!)
    this.sharedSubtreePlaceholders.set(item.as!, item)
    if (!former?.added_subtree || former.id === item.id) return
    // A list that was added anew while the deletion of its former place was undone. It can only be shown in one of them.
    setAddedSubtree(item, former.added_subtree)
    setAddedSubtree(former, null)
  }

  registerRemovedSharedSubtreePlaceholder({ id, as: shareId, added_subtree: list }: Item): void {
    if (this.getSharedSubtreePlaceholder(shareId!)?.id !== id) return
    this.sharedSubtreePlaceholders.delete(shareId!)
    // Another place that the list has takes over. Without one it would no longer be synced.
    this.idToItemMap.applyToAll(other => {
      if (other.as !== shareId || other.id === id) return
      this.registerAddedSharedSubtreePlaceholder(other)
      if (list) setAddedSubtree(other, list)
    })
  }

  getSharedSubtreePlaceholder(shareId: string): Item | undefined {
    return this.sharedSubtreePlaceholders.get(shareId)
  }

  getSharedSubtreePlaceholders(): Item[] {
    return [...this.sharedSubtreePlaceholders.values()]
  }

  /** A mirror shows its original's settings: only the original is shared. */
  registerAddedSharedProject(item: Item): void {
    if (!isMirror(item)) this.sharedProjectIdToSharedProjectMap.set(item.id, item)
  }

  registerRemovedSharedProject(item: Item): void {
    this.sharedProjectIdToSharedProjectMap.delete(item.id)
  }

  getSharedProjects(): Item[] {
    return [...this.sharedProjectIdToSharedProjectMap.values()]
  }

  getSharedProjectByShareId(shareId: string): Item | undefined {
    return this.getSharedProjects().find(item => item.sharedInfo?.getShareId() === shareId)
  }

  private showInPlaceholder(tree: ProjectTree): void {
    const placeholder = this.getSharedSubtreePlaceholder(tree.getShareId()!)
    if (placeholder) setAddedSubtree(placeholder, tree)
  }

  /** Shows another tree in its place in this one, the main tree. */
  registerAddedAuxiliaryProjectTree(tree: ProjectTree): void {
    this.showInPlaceholder(tree)
    const shareId = tree.getShareId()!
    if (getSharedProjectTreesIds().includes(shareId)) reactor.fire("EmbeddedTree", "register", { id: shareId })
  }

  registerRemovedAuxiliaryProjectTree(tree: ProjectTree): void {
    const placeholder = this.getSharedSubtreePlaceholder(tree.getShareId()!)
    if (placeholder) setAddedSubtree(placeholder, null)
  }

  // Time: operations and items count whole seconds since the owner joined

  getCurrentClientTimestamp(): number {
    return this.getClientTimestampForTimestamp(Date.now())
  }

  getClientTimestampForTimestamp(milliseconds: number): number {
    return Math.floor(milliseconds / 1000 - this.dateJoinedTimestampInSeconds)
  }

  clientTimestampToDate(timestamp: number): Date {
    return new Date(1000 * (this.dateJoinedTimestampInSeconds + timestamp))
  }

  // Expansion

  projectIdIsExpanded(id: string, context?: string[]): boolean {
    return this.expansion.isExpanded(id, context)
  }

  setExpandedForProjectIds(ids: readonly string[], expanded: boolean, context?: string[]): void {
    this.expansion.set(ids, expanded, context)
  }

  setExpandedForProjectIdInQueue(id: string, expanded: boolean, context?: string[]): void {
    this.expansion.setInQueue(id, expanded, context)
  }

  // Queues and the exchange with the service

  getLastPushPollCompleteTimestamp(): number {
    return this.lastPushPollCompleteTimestamp
  }

  getPollingIntervalInMs(): number {
    return POLLING_INTERVAL_IN_MS
  }

  hasUnsavedData(): boolean {
    return this.hasPendingOperations() || this.hasInFlightOperations()
  }

  hasPendingOperations(): boolean {
    return this.pendingOperationQueue.getLength() > 0
  }

  hasInFlightOperations(): boolean {
    return this.inFlightOperationQueue.getLength() > 0
  }

  getPendingOperationList(): Operation[] {
    return this.pendingOperationQueue.getList()
  }

  getInFlightOperationList(): Operation[] {
    return this.inFlightOperationQueue.getList()
  }

  /** What the service hasn't confirmed, the oldest first. */
  getUnsavedOperationList(): Operation[] {
    return [...this.getInFlightOperationList(), ...this.getPendingOperationList()]
  }

  parseTreeForInitializationData(): ProjectTreeSnapshot {
    return takeSnapshot(this)
  }

  // What the user does

  applyLocalOperationAndAddToPendingQueue<T extends OperationType>(
    type: T,
    data: OperationData[T],
    undoData: unknown = null,
  ): boolean {
    return applyLocalOperation(this, type, data, undoData)
  }

  applyLocalEdit(
    item: Item,
    name: string | null,
    note: string | null,
    metadataPatches: MetadataPatch[],
    metadataInversePatches: MetadataPatch[],
  ): void {
    local.edit(this, item, name, note, metadataPatches, metadataInversePatches)
  }

  applyLocalCreateChild(item: Item, priority: number): Reference | undefined {
    return local.createChild(item, priority)
  }

  applyLocalBulkCreateChildren(parent: Item, priority: number, newItems: (ItemRecord | NewItem | Item)[]): Reference[] {
    return local.createChildren(this, parent, priority, newItems)
  }

  applyLocalMakeSharedSubtreePlaceholder(itemId: string, shareId: string): void {
    const data = { projectid: itemId, added_shared_project_share_id: shareId }
    applyLocalOperation(this, "make_shared_subtree_placeholder", data)
  }

  applyLocalComplete(item: Item): void {
    applyLocalOperation(this, "complete", { projectid: item.id })
  }

  applyLocalUncomplete(item: Item): void {
    applyLocalOperation(this, "uncomplete", { projectid: item.id })
  }

  applyLocalDelete(item: Item): void {
    if (item.isDeletable()) local.remove(this, item)
  }

  /** What was cut is sent along when it is pasted: the trash may have been emptied since. */
  applyLocalUndelete(itemId: string, parent: Item, priority: number, isPaste = false): void {
    const after = local.siblingAbove(parent, priority)
    const cut = isPaste ? this.getDeletedItemById(itemId) : undefined
    const isSent = cut && this.subtreeOf(cut).length <= MAX_PASTE_ITEMS
    applyLocalOperation(this, "undelete", {
      projectid: itemId,
      parentid: parent.id,
      priority,
      after,
      ...(isSent && { project_trees: toJson([parseItemDataIntoInitializationDataFormat(cut)]) }),
    })
  }

  applyLocalMove(item: Item, parent: Item, priority: number): number {
    return local.move(this, item, parent, priority)
  }

  applyLocalBulkMove(items: Item[], parent: Item, priority: number): number {
    return local.moveTogether(this, items, parent, priority)
  }

  applyLocalShare(item: Item): void {
    this.expansion.addSubtreeToDelta(item)
    applyLocalOperation(this, "share", { projectid: item.id })
  }

  applyLocalUnshare(item: Item): void {
    const unused = !item.sharedInfo?.isSharedViaUrl() && !item.sharedInfo?.getEmailInfos().length
    applyLocalOperation(this, "unshare", { projectid: item.id, ...(unused && { unused }) })
  }

  applyLocalAddSharedUrl(item: Item, permissionLevel: PermissionLevel): void {
    local.addSharedUrl(this, item, permissionLevel)
  }

  applyLocalRemoveSharedUrl(item: Item): void {
    applyLocalOperation(this, "remove_shared_url", { projectid: item.id })
  }

  applyLocalAddSharedEmail(item: Item, email: string, permissionLevel: PermissionLevel): void {
    local.addSharedEmail(this, item, email, permissionLevel)
  }

  applyLocalRemoveSharedEmail(item: Item, email: string): void {
    applyLocalOperation(this, "remove_shared_email", { projectid: item.id, shared_email: email })
  }
}
