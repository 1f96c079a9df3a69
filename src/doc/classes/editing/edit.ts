import { isRecord } from "../../../org/util/is-record"
import { ItemMetadata } from "../../model/item-metadata"
import type { Item, Metadata } from "../item"
import type { ProjectItem } from "../project-item"

/** Changes the metadata of the item's own record by an edit. A copy that no tree holds keeps its own. */
export function setItemMetadata(item: ProjectItem, recipe: (draft: Metadata) => unknown): void {
  item.ownMetadata.produceMetaData(recipe, (patches, inversePatches) => {
    const held = item.fromTree
    if (held && patches.length) item.projectTreeOrThrow.applyLocalEdit(held, null, null, patches, inversePatches)
  })
  item.markChanged()
}

/** Lays the item's metadata over the target's, record by record. Mirrors and backlinks stay those of the item. */
export function mergeMetadata(item: Item, target: Item): void {
  const metadata = new ItemMetadata(item.metadata)
  metadata.mirrorMetadata = {}
  delete metadata.backlink
  target.setMetadata(draft => mergeInto(draft, metadata.toJSON()))
}

function mergeInto(target: Record<string, any>, values: Record<string, unknown>): void {
  for (const [key, value] of Object.entries(values)) {
    if (key === "__proto__" || value === undefined) continue
    if (isRecord(value) && isRecord(target[key])) mergeInto(target[key], value)
    else target[key] = value
  }
}
