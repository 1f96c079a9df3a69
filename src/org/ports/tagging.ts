import type { Item } from "../../doc/classes/item"
import type { Reference } from "../../doc/classes/reference"
import { definePort } from "../../metal/port"

export interface TagCountsApi {
  applyTagDelta(tag: string, delta: number): void
  add(other: TagCountsApi): void
  isEmpty(): boolean
}

/** Counts the tags of one item and of everything below it. */
export interface TagManagerApi {
  nameOrNoteChanged(skipPropagation?: boolean): void
  itemMoved(from: Reference | null, to: Reference | null): void
}

/** Item id → the tags of its name and note with their numbers, as the tagging worker counts them for the start. */
export type InitialTags = ReadonlyMap<string, Record<string, number>>

declare module "../../metal/keys" {
  interface Services {
    "tagging:initialTags": () => Promise<InitialTags>
  }
}

/** What the model asks of the tag counts. Until the tags feature binds it, nothing is counted. */
export interface TaggingPort {
  createTagManager(item: Item, isRootOfSharedSubtree?: boolean): TagManagerApi | undefined
  createTagCounts(): TagCountsApi | undefined
  setGlobalTagCounts(counts: TagCountsApi): void
  /** Recounts everything below an item after a tree was replaced. */
  initializeGlobalDescendantTagCounts(item: Item): void
}

export const tagging = definePort<TaggingPort>("tagging", {
  createTagManager: () => undefined,
  createTagCounts: () => undefined,
  setGlobalTagCounts: () => {},
  initializeGlobalDescendantTagCounts: () => {},
})
