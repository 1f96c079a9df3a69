import { reactor } from "../../metal/registries"
import { LogLine } from "../../org/errors/log-line"
import { reportLog } from "../../org/errors/report"
import type { Item } from "../classes/item"
import type { ItemRecord, UserId } from "../model/item-record"
import type { MetadataPatch } from "../model/metadata-patch"
import { applyPatches } from "../model/metadata-patches"
import type { ProjectTree } from "../trees/project-tree"

declare module "../../metal/keys" {
  interface ReactorEvents {
    /** An item's metadata changed, here or on another device. */
    "ProjectItem/metadataChanged": { item: Item; executedBy?: UserId | null; metadataPatches: MetadataPatch[] }
  }
}

export type ItemData = ItemRecord & { version: number; metadata: Record<string, unknown> }

/** A record to make an item from. Parts that aren't given get no key. */
export function makeItemData(
  id: string,
  name?: string | null,
  note?: string | null,
  completed?: number | null,
  children?: ItemRecord[] | null,
  gid?: string | null,
  metadata: Record<string, unknown> = {},
): ItemData {
  const data: ItemData = { id, version: 0, metadata }
  if (name != null) data.nm = name
  if (note != null) data.no = note
  if (completed != null) data.cp = completed
  if (children != null) data.ch = children
  if (gid != null) data.gid = gid
  return data
}

/** Takes over a change of metadata that an operation brings. */
export function applyMetadataPatches(item: Item, metadataPatches: MetadataPatch[], executedBy?: UserId | null): void {
  if (!metadataPatches.length) return
  // A mirror shows its original's metadata, but the operation means the mirror's own.
  const { identity } = item
  identity.ownMetadata = applyPatches(identity.ownMetadata, metadataPatches)
  reportLog(new LogLine("applying metadata patch ", identity.ownMetadata))
  reactor.fire("ProjectItem", "metadataChanged", { item, executedBy, metadataPatches })
  item.publish("setMetadata", item)
}

export function setLastModified(item: Item, timestamp: number | undefined, userId?: UserId | null): void {
  item.lm = timestamp
  item.lmb = userId ?? undefined
  item.markChanged()
}

export const getItemLastModified = (item: Item): number | undefined => item.lm

export const getItemLastModifiedBy = (item: Item): UserId | undefined => item.lmb

export const getItemParent = (item: Item): Item | undefined => item.pa

/** The share id of the list that the item stands for. */
export const getAddedShareId = (item: Item): string | undefined => item.as

export function setAddedSubtree(item: Item, tree?: ProjectTree | null): void {
  item.added_subtree = tree
  item.markChanged()
}

/** Marks typed text that isn't an edit yet. */
export function setItemUnsaved(item: Item, unsaved: boolean): void {
  item.unsaved = unsaved
}

export function clearItemUnsaved(item: Item): void {
  item.unsaved = false
}
