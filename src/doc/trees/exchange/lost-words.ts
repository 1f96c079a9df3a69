import type { NewItem } from "../../classes/item"
import { ItemMetadata } from "../../model/item-metadata"
import type { ItemRecord } from "../../model/item-record"
import { applyPatches } from "../../model/metadata-patches"
import type { Operation } from "../../operations/types"

interface Written {
  /** Unknown for an item that stood here before. */
  parentId?: string | null
  record: NewItem & { ch: NewItem[] }
}

/**
 * An item may be deleted, or its list closed, while words that were written in it or below it are on their way. The
 * service refuses those, and its trash holds the item without them. Answers new items with what would be lost.
 */
export function lostWords(
  refused: readonly Operation[],
  isGone: (id: string) => boolean,
  /** Whether the text of an item that still stands takes no edit. */
  isClosed = isGone,
): NewItem[] {
  const written = new Map<string, Written>()
  const create = (id: string, parentId: string, { ch: _, id: __, ...fields }: Partial<ItemRecord> = {}) => {
    written.set(id, { parentId, record: { ...fields, ch: [] } })
  }
  for (const { type, data } of refused) {
    if (type === "create") create(data.projectid, data.parentid)
    if (type === "bulk_create") {
      const waiting = [{ parentId: data.parentid, records: JSON.parse(data.project_trees) as ItemRecord[] }]
      for (const { parentId, records } of waiting) {
        for (const record of records) {
          create(record.id, parentId, record)
          waiting.push({ parentId: record.id, records: record.ch ?? [] })
        }
      }
    }
    if (type === "edit") {
      const item = written.get(data.projectid) ?? { record: { ch: [] } }
      written.set(data.projectid, item)
      const { record } = item
      record.nm = data.name ?? record.nm
      record.no = data.description ?? record.no
      record.metadata = applyPatches(new ItemMetadata(record.metadata), data.metadataPatches ?? [])
    }
  }

  const tops: NewItem[] = []
  for (const [id, { parentId, record }] of written) {
    const metadata = new ItemMetadata(record.metadata)
    metadata.mirrorMetadata = {}
    delete metadata.backlink
    // Without the item that it was made on, a comment is a text like any other.
    if (/^cmnt/.test(metadata.layoutMode)) delete metadata.layoutMode
    record.metadata = metadata.toJSON()
    const parent = parentId && written.get(parentId)
    if (parent) parent.record.ch.push(record)
    else if (parentId ? isGone(parentId) : isClosed(id)) tops.push(record)
  }
  return tops.flatMap(withoutEmptyTop)
}

function withoutEmptyTop(item: NewItem): NewItem[] {
  const { nm, no, metadata, ch = [] } = item
  return nm || no || metadata?.s3File ? [item] : ch.flatMap(withoutEmptyTop)
}
