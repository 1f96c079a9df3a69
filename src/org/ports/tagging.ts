import type { Item } from "../../doc/classes/item"
import type { Reference } from "../../doc/classes/reference"
import { definePort } from "../../metal/port"

/** Counts the tags of one item and of everything below it. */
export interface TagManagerApi {
  nameOrNoteChanged(quiet?: boolean): void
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
  createTagManager(item: Item): TagManagerApi | undefined
  /** Takes the counts of a subtree along. Without `from` it has come into the outline, without `to` it has left. */
  itemMoved(item: Item, from: Item | null, to: Item | null): void
  /** Recounts everything below an item after a tree was replaced. */
  initializeGlobalDescendantTagCounts(item: Item): void
}

export const tagging = definePort<TaggingPort>("tagging", {
  createTagManager: () => undefined,
  itemMoved: () => {},
  initializeGlobalDescendantTagCounts: () => {},
})
