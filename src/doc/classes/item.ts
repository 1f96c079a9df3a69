import type { ItemMetadata } from "../model/item-metadata"
import type { ItemRecord } from "../model/item-record"
import type { ProjectItem } from "./project-item"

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
export interface MetadataObject extends Metadata, Pick<ItemMetadata, "mirrorMetadata" | "produceMetaData" | "toJSON"> {}

/** An item's mark in the running search. */
export interface SearchResultMark {
  matches: boolean
  isHalfOpenSearchMatchAncestorWhenCompletedHidden: boolean
  isHalfOpenSearchMatchAncestorWhenCompletedVisible: boolean
  hasDescendantMatches(showCompleted: boolean): boolean
  withExpansionCounted(completedChain: boolean, hasNonMatchingChild: () => boolean): SearchResultMark
}

/** What only the typed item has: code outside reads it by `identity`. */
type InnerMember =
  | "fromTree"
  | "asHeld"
  | "mirroringMetadata"
  | "isCircular"
  | "ownMetadata"
  | "hasTagManager"
  | "isExpandedOutsideSearch"
  | "setExpandedAlone"
  | "raiseVersion"
  | "events"
  | "lastPriority"

/**
 * An item of an outline, as every part of the system holds it: a wrapper that sends the operations which change the
 * outline through the features' decorators, and all others straight to the typed item (`identity`).
 */
export interface Item extends Omit<ProjectItem, InnerMember> {
  // Said again as methods, since the wrapper overrides them.
  /** The item whose content this one shows: a mirror's original, a placeholder's shared root. */
  toDestination(): Item
  /** The item that stands in this one's own place. */
  toSource(): Item
  /** The item through which this one is shown. */
  toViewable(): Item
  featured(featureId: string): any
  featuredOrThrow(featureId: string): any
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
