import type { ItemRecord } from "../model/item-record"
import type { ProjectTree } from "../trees/project-tree"
import type { Item, Metadata, NewItem } from "./item"

/**
 * Names one item of one tree and is looked up again on every call, so it outlives the objects it points to. A
 * reference whose item is gone answers neutral values and never throws.
 */
export interface Reference {
  readonly projectid: string
  readonly treeId: string

  isValid(): boolean
  getId(): string
  getProjectTree(): ProjectTree | null
  getItem(): Item | undefined
  getDeletedItem(): Item | undefined
  getExistingOrDeletedItem(): Item | undefined
  forItem<R>(callback: (item: Item) => R): R | undefined
  translateToGlobalProjectTreeObject(): Item | undefined
  equals(other: Reference | null | undefined): boolean
  getUniqueIdentifierWithTruncatedProjectIds(): string
  toSource(): Reference
  toDestination(): Reference
  isVirtual(): boolean

  getName(): string | null
  getNameInPlainText(): string | null
  getNote(): string | null
  isShared(): boolean | null
  getSharedUrl(): string | null
  getParent(): Reference | null
  getAncestors(): Reference[]
  getChildren(): Reference[]
  getPotentiallyVisibleChildren(ignoreSearch?: boolean): Reference[]
  getVisibleChildren(): Reference[]
  getPreviousInDocument(): Reference | null
  getNextInDocument(): Reference | null
  getPreviousPotentiallyVisibleSibling(ignoreSearch?: boolean): Reference | null
  getNextPotentiallyVisibleSibling(ignoreSearch?: boolean): Reference | null
  isReadOnly(): boolean
  isInReadOnlyTree(): boolean
  isAddedSubtreePlaceholder(): boolean
  childrenAreInReadOnlyTree(): boolean
  getShareTypeForTreeForChildren(): string | null
  canCreateChild(): boolean
  isExpanded(): boolean
  getPriority(): number | null
  hasSharedAncestor(skipPlaceholder?: boolean): boolean
  containsAddedSubtreePlaceholder(): boolean
  childrenAreInSameTree(other: Reference): boolean
  isWithinCompleted(): boolean
  isDescendantOf(other: Reference): boolean
  getNumDescendants(limit?: number | null): number
  isValidMove(target: Reference, isUndelete?: boolean): boolean
  isValidMoveIntoProjectElement(row: HTMLElement | null | undefined, isUndelete?: boolean): boolean
  /** The rows that show the item. */
  getMatchingDomProject(): HTMLElement[]
  getElement(): HTMLElement | null

  applyLocalEdit(name?: string | null, note?: string | null): void
  setMetadata(recipe: (draft: Metadata) => unknown): void
  applyLocalBulkCreateChildren(priority: number, newItems: (ItemRecord | NewItem | Item)[]): Reference[]
  applyLocalUndelete(parent: Reference, priority: number): void
  setExpanded(expanded: boolean): void
  expandOrCollapseAllDescendants(expanded: boolean): void
  navigateTo(): void
  _getNewParentProjectTreeObjectFromReference(reference: Reference): Item | undefined
}
