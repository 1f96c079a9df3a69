import type { TagManagerApi } from "../../org/ports/tagging"
import type { ItemRecord, PermissionLevel, SharedRecord, UserId } from "../model/item-record"
import type { ItemSharedInfo } from "../model/item-shared-info"
import type { MetadataPatch } from "../model/metadata-patch"
import type { ContentText } from "../text/content-text"
import type { ProjectTree } from "../trees/project-tree"
import type { ExpansionState } from "./expansion/expansion-state"
import type { ProjectItem } from "./project-item"
import type { Reference } from "./reference"

/** An item's metadata. A feature declares its keys here by `declare module`; other people write the values, too. */
export interface Metadata {
  mirror?: MirrorMetadata
  /** The same as `mirror.mirrorRootIds`, where older records keep it. */
  virtualRootIds?: Record<string, boolean>
  backlink?: { sourceID: string; targetID: string }
  isReferencesRoot?: boolean
  layoutMode?: string
  fmt?: string
}

export interface MirrorMetadata {
  originalId?: string
  isMirrorRoot?: boolean
  isMirrorSubRoot?: boolean
  mirrorRootIds?: Record<string, boolean>
  backlinkMirrorRootIds?: Record<string, boolean>
}

/** What an item's metadata object offers beside its values. */
export interface MetadataObject extends Metadata {
  mirrorMetadata: MirrorMetadata | undefined
  produceMetaData(
    recipe: (draft: Metadata) => unknown,
    onPatches: (patches: MetadataPatch[], inversePatches: MetadataPatch[]) => void,
  ): void
  toJSON(): Record<string, unknown>
}

/** An item's mark in the running search. */
export interface SearchResultMark {
  matches: boolean
  isHalfOpenSearchMatchAncestorWhenCompletedHidden: boolean
  isHalfOpenSearchMatchAncestorWhenCompletedVisible: boolean
  hasDescendantMatches(showCompleted: boolean): boolean
  withExpansionCounted(completedChain: boolean, hasNonMatchingChild: () => boolean): SearchResultMark
}

export interface ItemExpansionState {
  readonly isExpanded: boolean
  readonly isHalfExpanded: boolean
  readonly isVisuallyExpanded: boolean
  /** Puts a feature's state in front of the item's own, until `purify`. */
  decorate(state: ExpansionState): void
  purify(): void
}

/**
 * An item of an outline, as every part of the system holds it: a wrapper that sends the operations which change the
 * outline through the features' decorators, and all others straight to the typed item (`identity`).
 */
export interface Item {
  /** The typed item inside. Only code that needs a member of one item type reads it. */
  readonly identity: ProjectItem

  // Stored fields and marks
  id: string
  nm?: string
  no?: string
  cp?: number
  ct?: number
  cb?: UserId
  lm?: number
  lmb?: UserId
  gid?: string
  as?: string
  ch: Item[]
  pa?: Item
  pt?: ProjectTree
  metadata: MetadataObject
  shared?: SharedRecord
  shared_info?: ItemSharedInfo | null
  archived_count?: number
  /** Markup: a typed "<" is "&lt;" here. `nameInPlainText` has what the user reads. */
  name: string
  /** Markup, like the name. */
  note: string
  added_subtree?: ProjectTree | null
  cachedShowCompleted?: unknown
  cachedVisibleState?: unknown
  expanded?: boolean
  in_dom?: true
  isAnimatingCompletion?: boolean
  isOriginalNotFound?: boolean
  isRoot?: boolean
  isSharedRoot?: boolean
  scrollData?: unknown
  searchCreation?: boolean
  search_result?: SearchResultMark
  snoozeTimestamp?: unknown
  tag_mgr?: TagManagerApi
  unsaved?: boolean
  /** Rises by one with every change of the item or of anything below it. Rows redraw when it differs. */
  version: number
  /** Rises with the changes of the item itself, not with those below it: its texts are drawn anew when it differs. */
  readonly ownVersion: number
  children: Item[]
  completed: number | false
  inDom: boolean
  inLeftBarLocation: boolean
  isCreatedForSearch: boolean
  isExpanded: boolean
  get parent(): Item | null
  set parent(parent: Item | null | undefined)
  searchResult: SearchResultMark
  /** The share settings; null when the item isn't shared. */
  sharedInfo: ItemSharedInfo | null

  // Views
  readonly expansionState: ItemExpansionState
  readonly focused: boolean | undefined
  readonly fullUrl: string
  readonly isBacklink: boolean
  readonly isBacklinkRoot: boolean
  readonly isCompleted: boolean
  readonly isCurrentItem: boolean
  readonly isHalfExpanded: boolean
  readonly isPotentiallyVisible: boolean
  readonly isVisuallyExpanded: boolean
  readonly lastModified: number
  readonly lastModifiedBy: UserId | null
  readonly lastModifiedDate: Date | null
  readonly mutable: boolean
  readonly nameContentText: ContentText
  readonly nameFragment: Node
  readonly nameInPlainText: string
  readonly nextSibling: Item | undefined
  readonly noteContentText: ContentText
  readonly noteFragment: Node
  readonly noteInPlainText: string
  readonly ownerId: UserId | undefined
  readonly parentOrThrow: Item
  readonly potentiallyVisibleChildren: Item[]
  readonly priority: number
  readonly projectElement: HTMLElement | null
  readonly projectReference: Reference
  readonly projectReferenceOrThrow: Reference
  readonly projectTree: ProjectTree | undefined
  readonly projectTreeOrThrow: ProjectTree
  readonly readonly: boolean
  readonly sharedSubtreeInfo: ItemSharedInfo | null
  readonly spaceInfo: readonly [tree: ProjectTree | undefined, sharedInfo: ItemSharedInfo | null]
  readonly treeForChildren: ProjectTree | null
  readonly url: string
  readonly urlToCopy: string
  readonly valid: boolean
  readonly visualDepth: number
  readonly areChildrenVisible: boolean
  readonly childrenAreInReadOnlyTree: boolean
  readonly displayType: "board" | "bullet"
  readonly hasAdminAccessPermission: boolean
  readonly hasName: boolean
  readonly hasNote: boolean
  readonly isMainDocumentRoot: boolean
  readonly lastModifiedByUserId: UserId | undefined
  readonly lastVisibleLeaf: Item
  readonly layoutMode: string | null
  readonly level: number
  readonly mirrorCode: string
  readonly nextVisibleItem: Item | null | undefined
  readonly previousVisibleItem: Item | null | undefined
  readonly siblings: Item[]
  readonly tagManager: TagManagerApi | undefined
  readonly visibleParent: Item | null | undefined
  readonly rootProjectId?: string

  // Plain operations
  featured(featureId: string): any
  featuredOrThrow(featureId: string): any
  subscribe(event: string, listener: (payload?: any) => void): void
  subscribeOnce(event: string, listener: (payload?: any) => void): () => void
  unsubscribe(event: string, listener: (payload?: any) => void): void
  publish(event: string, payload?: unknown): void
  addChild(priority?: number): Item | undefined
  areInSameSpace(other: Item): boolean
  blur(): void
  clearSearchResult(): void
  focus(offset?: number): void
  forEachItemInSubtree(callback: (item: Item) => unknown, skipSelf?: boolean): void
  getAncestors(): Item[]
  getMatchingDomProject(): HTMLElement[]
  info(): Record<string, unknown>
  initChildrenIfNeeded(force?: boolean): Item[]
  isAddedSubtreePlaceholder(): boolean
  isEmbedded(): boolean
  isEmbeddedRoot(): boolean
  markChanged(): void
  markSearchMatch(query: any): void
  refresh(): void
  /** Changes the metadata of the item itself; `setMetadata` changes those of the item it shows. */
  setItemMetadata(recipe: (draft: Metadata) => unknown): void
  setMetadata(recipe: (draft: Metadata) => unknown): void
  swap(other: Item): void
  syncSubtree(other: Item): Item
  syncWith(other: Item): void
  /** The item whose content this one shows: a mirror's original, a placeholder's shared root. */
  toDestination(): Item
  /** The item that stands in this one's own place. */
  toSource(): Item
  /** The item through which this one is shown. */
  toViewable(): Item
  toJSON(): Record<string, any>
  applyLocalAddSharedEmail(email: string, permissionLevel: PermissionLevel): void
  applyLocalRemoveSharedEmail(email: string): void
  applyLocalRemoveSharedUrl(): void
  countItemsInSubtree(): number
  getNextPotentiallyVisibleSibling(ignoreSearch?: boolean): Item | null
  getPreviousPotentiallyVisibleSibling(ignoreSearch?: boolean): Item | null
  isAncestor(other: Item): boolean
  mergeMetadataWith(target: Item): void

  // Behaviour operations: these pass through the decorators
  afterCreate(): boolean
  afterUndelete(isPaste?: boolean): boolean
  undelete(): void
  isDeletable(): boolean
  applyLocalDelete(): void
  applyLocalEdit(
    name?: string | null,
    note?: string | null,
    metadataPatches?: MetadataPatch[],
    metadataInversePatches?: MetadataPatch[],
  ): unknown
  applyLocalShare(): Item
  beforeDelete(): boolean
  copyProjectTree(): Item
  createUnder(newItems: (ItemRecord | NewItem | Item)[], priority: number): Item[]
  duplicateProjectTree(deep?: boolean): Item
  duplicateUnder(items: Item[], priority?: number, addCopySuffix?: boolean): Item[]
  isDisplayable(): boolean
  isDuplicable(): boolean
  isSearchable(): boolean
  mirrorProjectTree(): Item
  mirrorUnder(items: Item[], priority?: number): Item[]
  canMoveTo(target?: Item): boolean
  canMoveUnder(item: Item, isUndelete?: boolean): boolean
  moveUnder(items: Item[], priority?: number): Item[]
  toPastable(): Item
  isMirror(): boolean
  pasteUnder(references: Reference[], priority: number): boolean
  undeleteUnder(deletedItem: Item, priority: number, isPaste?: boolean): void
  applyLocalComplete(): void
  applyLocalUncomplete(): void
  applyLocalUnshare(): void
  isReadOnly(): boolean
  /** Gives the item just created after this one the form that follows from this one's. */
  shape(newItem: Item): void
}

/** A record of an item to be made: it gets its id when it is created. */
export type NewItem = Omit<ItemRecord, "id" | "ch"> & {
  id?: string
  ch?: NewItem[]
  /** When an item's name is split, its first part becomes this new item above it. This is the text that stays there. */
  rest?: string
}

/** Adds a feature's behaviour to items. It may have any of the behaviour operations, and calls `item` to go inward. */
export interface ItemDecorator extends Partial<Omit<Item, "item" | "identity">> {
  featureId: string
  item: Item
}

export interface ItemDecoratorClass {
  new (item: Item): ItemDecorator
  matches?(item: Item): boolean
  /** The instance may be made at its first use; without this it is made with its item. */
  lazy?: boolean
  /** A new instance would only pass the operation on, so it needn't be made. Some questions go to every item. */
  isIdle?(item: Item, operation: string): boolean
}
