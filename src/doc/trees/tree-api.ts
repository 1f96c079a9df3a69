/*
 * Declares, as types with no run-time code, how other modules read and change one outline tree.
 * Lookups lead from ids to items and references. User changes go through the applyLocal methods,
 * the general one tying each operation type to the data it needs. Operations are visible in two
 * stages, pending and in flight, both as queues and as lists. Expansion has its own methods, keyed
 * by id and an optional context.
 */
import type { Item, NewItem } from "../classes/item"
import type { Reference } from "../classes/reference"
import type { ItemRecord, PermissionLevel, UserId } from "../model/item-record"
import type { MetadataPatch } from "../model/metadata-patch"
import type { ProjectIdMap } from "../model/project-id-map"
import type { OperationQueue } from "../operations/operation-queues"
import type { Operation, OperationData, OperationType } from "../operations/types"

/** What items, references, commands and sync see of a tree: one outline document held in memory. */
export interface TreeApi {
  readonly treeId: string
  readonly userId: UserId
  readonly ownerId: UserId
  readonly isMainProjectTree: boolean
  readonly isInitialized: boolean
  readonly isDefunct: boolean
  readonly readOnly: boolean
  readonly dateJoinedTimestampInSeconds: number
  readonly shareId: string | null
  /**
   * Any string fits here, but a snapshot casts it to "url", "email" or null. The cast checks
   * nothing at run time, so a further kind must be added to the snapshot's type too.
   */
  readonly shareType: string | null
  readonly rootProject: Item
  readonly idToItemMap: ProjectIdMap<Item>
  readonly deletedIdToItemMap: ProjectIdMap<Item>
  readonly pendingOperationQueue: OperationQueue
  readonly inFlightOperationQueue: OperationQueue
  /**
   * Assignable, unlike the other properties. A snapshot stores it beside the items, and once that
   * base is written, past transactions are collected up to it. It must therefore not run ahead of
   * the items, or a restart would lack those changes.
   */
  mostRecentOperationTransactionId: string

  getTreeId(): string
  getName(): string
  getNameInPlainText(): string
  getNote(): string
  getNoteInPlainText(): string
  getRootProject(): Item
  getRootProjectId(): string
  getOwnerId(): UserId
  getShareId(): string | null
  getShareType(): string | null
  getStats(): { items: number; leaves: number; completed: number }
  isAuxiliary(): boolean
  isShared(): boolean
  isInGlobalTree(): boolean
  isReadOnly(): boolean
  isAdminAccess(): boolean

  getItemById(id: string): Item | undefined
  getDeletedItemById(id: string): Item | undefined
  setItemById(id: string, item: Item): void
  isInTree(item: Item): boolean
  knowAboutProjectId(id: string): boolean
  /**
   * The return type leaves no room for a miss, while the lookup by truncated id can answer null
   * and has to be checked.
   */
  getProjectReferenceById(id: string): Reference
  getProjectReferenceByTruncatedProjectId(truncatedId: string): Reference | null
  applyToProjectSubtree(item: Item, action: (item: Item) => void): void
  itemHasSharedAncestor(item: Item, includeItself?: boolean): boolean
  projectSubtreeContainsAddedSubtreePlaceholder(item: Item): boolean
  deletedProjectSubtreeContainsAddedSubtreePlaceholder(item: Item): boolean
  containsSharedProjectWithShareId(shareId: string): boolean

  registerAddedSharedSubtreePlaceholder(item: Item): void
  registerRemovedSharedSubtreePlaceholder(item: Item): void
  getSharedSubtreePlaceholder(shareId: string): Item | undefined
  getSharedSubtreePlaceholders(): Item[]
  registerAddedSharedProject(item: Item): void
  registerRemovedSharedProject(item: Item): void

  getCurrentClientTimestamp(): number
  getClientTimestampForTimestamp(milliseconds: number): number
  clientTimestampToDate(timestamp: number): Date
  clientTimestampToString(timestamp: number): string

  projectIdIsExpanded(id: string, context?: string[]): boolean
  /**
   * TreeExpansion.set gathers the ids in one map, so duplicates count once. Without a context, an
   * active search drops ids whose items weren't created for it. 1001 remaining changes schedule an
   * exchange, 1000 don't.
   */
  setExpandedForProjectIds(ids: readonly string[], expanded: boolean, context?: string[]): void
  /**
   * TreeExpansion defers this by a zero timeout, so a read straight afterwards still gives the old
   * state. Collapsing and then expanding one id within a tick leaves it collapsed, because
   * collapses are applied last.
   */
  setExpandedForProjectIdInQueue(id: string, expanded: boolean, context?: string[]): void
  addSubtreeExpansionsToPendingDelta(item: Item): void

  hasUnsavedData(): boolean
  hasPendingOperations(): boolean
  hasInFlightOperations(): boolean
  getPendingOperationList(): Operation[]
  getInFlightOperationList(): Operation[]
  getUnsavedOperationList(): Operation[]

  /** The one entry of every change that the user makes. False when an undo or redo step failed. */
  applyLocalOperationAndAddToPendingQueue<T extends OperationType>(
    type: T,
    data: OperationData[T],
    undoData?: unknown,
  ): boolean
  applyLocalEdit(
    item: Item,
    name: string | null,
    note: string | null,
    metadataPatches: MetadataPatch[],
    metadataInversePatches: MetadataPatch[],
  ): void
  applyLocalCreateChild(item: Item, priority: number): Reference | undefined
  applyLocalBulkCreateChildren(parent: Item, priority: number, newItems: (ItemRecord | NewItem | Item)[]): Reference[]
  applyLocalMakeSharedSubtreePlaceholder(itemId: string, shareId: string): void
  applyLocalComplete(item: Item): void
  applyLocalUncomplete(item: Item): void
  applyLocalDelete(item: Item): void
  /**
   * Takes an id instead of an item; deleted items have their own lookup, getDeletedItemById.
   */
  applyLocalUndelete(itemId: string, parent: Item, priority: number): void
  applyLocalMove(item: Item, parent: Item, priority: number): number
  applyLocalBulkMove(items: Item[], parent: Item, priority: number): number
  applyLocalShare(item: Item): void
  applyLocalUnshare(item: Item): void
  applyLocalAddSharedUrl(item: Item, permissionLevel: PermissionLevel): void
  applyLocalRemoveSharedUrl(item: Item): void
  applyLocalAddSharedEmail(item: Item, email: string, permissionLevel: PermissionLevel): void
  applyLocalRemoveSharedEmail(item: Item, email: string): void
}
