import type { NewItem } from "../../classes/item"
import { ItemMetadata } from "../../model/item-metadata"
import type { ItemRecord } from "../../model/item-record"
import { applyPatches } from "../../model/metadata-patches"
import type { Operation } from "../../operations/types"
import type { ProjectTree } from "../project-tree"

interface Written {
  /** Unknown for an item that stood here before. */
  parentId?: string | null
  record: NewItem & { ch: NewItem[] }
}

/**
 * Another device may delete an item while words that were written in it or below it are on their way. The service refuses
 * those, and its trash holds the item without them. Answers new items with what would be lost.
 */
export function lostWords(tree: ProjectTree, refused: readonly Operation[]): NewItem[] {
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
    record.metadata = metadata.toJSON()
    const parent = parentId && written.get(parentId)
    if (parent) parent.record.ch.push(record)
    // What was refused for another reason, such as a right that was taken away, must not come back in this way.
    else if (!tree.getItemById(parentId ?? id)) tops.push(record)
  }
  return tops.filter(({ nm, no, ch }) => nm || no || ch!.length)
}
