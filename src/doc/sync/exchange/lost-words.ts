import { toJson } from "../../../org/util/to-json"
import type { Item, NewItem } from "../../classes/item"
import { isMirror } from "../../classes/mirrors/is-mirror"
import { ItemMetadata } from "../../model/item-metadata"
import type { ItemRecord } from "../../model/item-record"
import { applyPatches } from "../../model/metadata-patches"
import { isVirtualProjectId } from "../../model/virtual-ids"
import type { Operation } from "../../operations/types"
import type { ProjectTree } from "../../trees/project-tree"
import { makeItemRecord } from "../../trees/tree-snapshot"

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
    record.metadata = apartFromOthers(record.metadata)
    const parent = parentId && written.get(parentId)
    if (parent) parent.record.ch.push(record)
    else if (parentId ? isGone(parentId) : isClosed(id)) tops.push(record)
  }
  return tops.flatMap(withoutEmptyTop)
}

/**
 * Notes all words of a tree, which an older copy is about to replace. The answer tells which of them the tree no longer
 * has: new items, and items whose texts stand there otherwise.
 */
export function noteWords(tree: ProjectTree, isLost: (transactionId: number | string) => boolean): () => NewItem[] {
  const missing = noteItems(tree, [tree.rootProject])
  // The service's trash has lost them, too. What an earlier copy lacked may be among them, once from each device.
  const missingInTrash = noteItems(tree, deletedBy(tree, isLost))
  return () => {
    const deleted = new Map(missingInTrash().map(item => [toJson(item), item]))
    const words = [...missing(), ...deleted.values()]
    // It may be a whole day's work: one item brings it back.
    return words.length > 1 ? [{ nm: "What the older copy lacks", ch: words }] : words
  }
}

function deletedBy(tree: ProjectTree, isLost: (transactionId: number | string) => boolean): Item[] {
  const lost = tree.serverRunOperationTransactionQueue.getList().filter(({ id }) => isLost(id))
  const deletions = lost.flatMap(({ ops }) => ops).filter(({ type }) => type === "delete")
  return [...new Set(deletions.flatMap(({ data }) => tree.getDeletedItemById(data.projectid!) ?? []))]
}

function noteItems(tree: ProjectTree, tops: Item[]): () => NewItem[] {
  // Mirrors show the words of their originals.
  const former = tops
    .flatMap(top => tree.subtreeOf(top))
    .filter(item => !item.isMainDocumentRoot && !item.as && !isVirtualProjectId(item.id) && !isMirror(item))
    .map(item => ({ parentId: item.parent?.id ?? "", record: makeItemRecord(item) }))
  return () => {
    const lost = new Map<string, NewItem & { ch: NewItem[] }>()
    const missing: NewItem[] = []
    for (const { parentId, record } of former) {
      const { id, nm = "", no = "", cp, metadata } = record
      const item = tree.getItemById(id)
      if (item && nm === (item.nm ?? "") && no === (item.no ?? "")) continue
      const words = { nm, no, ...(!item && { cp, metadata: apartFromOthers(metadata) }), ch: [] }
      lost.set(id, words)
      const siblings = lost.get(parentId)?.ch ?? missing
      siblings.push(words)
    }
    return missing.flatMap(withoutEmptyTop)
  }
}

function apartFromOthers(data: ItemRecord["metadata"]): Record<string, unknown> {
  const metadata = new ItemMetadata(data)
  metadata.mirrorMetadata = {}
  delete metadata.backlink
  // Without the item that it was made on, a comment is a text like any other.
  if (/^cmnt/.test(metadata.layoutMode)) delete metadata.layoutMode
  return metadata.toJSON()
}

function withoutEmptyTop(item: NewItem): NewItem[] {
  const { nm, no, metadata, ch = [] } = item
  return nm || no || metadata?.s3File ? [item] : ch.flatMap(withoutEmptyTop)
}
