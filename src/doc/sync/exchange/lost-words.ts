import { guidOfCopy } from "../../../org/util/guid"
import type { Item, NewItem } from "../../classes/item"
import { isMirror } from "../../classes/mirrors/is-mirror"
import { getMainProjectTree } from "../../lookups/open-trees"
import { ItemMetadata } from "../../model/item-metadata"
import type { ItemRecord } from "../../model/item-record"
import { applyPatches } from "../../model/metadata-patches"
import { isVirtualProjectId } from "../../model/virtual-ids"
import type { Operation } from "../../operations/types"
import { idsOfRecords } from "../../rules/refusal"
import type { ProjectTree } from "../../trees/project-tree"
import { makeItemRecord } from "../../trees/tree-snapshot"

interface Written {
  id: string
  /** Unknown for an item that stood here before. */
  parentId?: string | null
  record: NewItem & { ch: NewItem[] }
}

/**
 * An item may be deleted, or its list closed, while words that were written in it or below it are on their way. The
 * service refuses those, and its trash holds the item without them. Answers new items with what would be lost.
 */
export function lostWords(refused: readonly Operation[], isLost: (written: Written) => boolean): NewItem[] {
  const written = new Map<string, Written>()
  const create = (id: string, parentId: string, { ch: _, id: __, ...fields }: Partial<ItemRecord> = {}) => {
    written.set(id, { id, parentId, record: { ...fields, ch: [] } })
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
      const item = written.get(data.projectid) ?? { id: data.projectid, record: { ch: [] } }
      written.set(data.projectid, item)
      const { record } = item
      record.nm = data.name ?? record.nm
      record.no = data.description ?? record.no
      record.metadata = applyPatches(new ItemMetadata(record.metadata), data.metadataPatches ?? [])
    }
  }

  const items = [...written.values()]
  for (const { parentId, record } of items) {
    record.metadata = apartFromOthers(record.metadata)
    written.get(parentId ?? "")?.record.ch.push(record)
  }
  const tops = items.filter(item => !written.has(item.parentId ?? "") && isLost(item))
  return tops.flatMap(({ record }) => withoutEmptyTop(record))
}

const TITLE = "What the older copy lacks"

/**
 * Notes all words of a tree, which an older copy is about to replace. The answer tells which of them the tree no longer
 * has: new items, and items whose texts or files stand there otherwise. Every device finds the same under the same ids,
 * so that the trash has them once.
 */
export function noteWords(tree: ProjectTree, isLost: (transactionId: number | string) => boolean) {
  const lost = tree.serverRunOperationTransactionQueue.getList().filter(({ id }) => isLost(id))
  const operations = lost.flatMap(({ ops }) => ops)
  const unsaved = tree.getUnsavedOperationList()
  // What others have changed since is no loss. But the page may have begun after the copy was made.
  const isWhole = !isLost(tree.serverRunQueueStart)
  const writtenIn = (list: readonly Operation[]) => (isWhole ? new Set(list.flatMap(writtenBy)) : undefined)
  const missing = noteItems(tree, [tree.rootProject], writtenIn([...operations, ...unsaved]))
  // The service's trash has lost them, too. What was made here, unsent, and deleted is on its way there.
  const unsent = new Set(unsaved.filter(({ type }) => type !== "edit").flatMap(writtenBy))
  const deleted = deletedBy(tree, [...operations, ...unsaved]).filter(({ id }) => !unsent.has(id))
  const missingInTrash = noteItems(tree, deleted, writtenIn(operations))
  return (found: Set<string>): NewItem[] => {
    const main = getMainProjectTree()
    const items = [...new Set([tree, main])].flatMap(({ rootProject }) => tree.subtreeOf(rootProject))
    const standing = new Set(items.filter(isOwn).map(item => idOfWords(makeItemRecord(item))))
    // Another device may have put them into the trash already.
    const isNew = (id: string) => {
      if (standing.has(id) || found.has(id) || main.getDeletedItemById(id)) return false
      found.add(id)
      return true
    }
    const words = [...missing(isNew), ...missingInTrash(isNew)]
    if (words.length < 2) return words
    // It may be a whole day's work: one item brings it back.
    return [{ id: guidOfCopy(tree.rootProject.id, TITLE), nm: TITLE, ch: words }]
  }
}

function deletedBy(tree: ProjectTree, operations: readonly Operation[]): Item[] {
  const deletions = operations.filter(({ type }) => type === "delete")
  return [...new Set(deletions.flatMap(({ data }) => tree.getDeletedItemById(data.projectid!) ?? []))]
}

/** The ids of the items that got their words by the operation. */
function writtenBy({ type, data }: Operation): string[] {
  if (type === "bulk_create") return idsOfRecords(JSON.parse(data.project_trees))
  return type === "edit" || type === "create" ? [data.projectid] : []
}

/** Mirrors show the words of their originals. */
const isOwn = (item: Item) => !item.isMainDocumentRoot && !item.as && !isVirtualProjectId(item.id) && !isMirror(item)

function noteItems(
  tree: ProjectTree,
  tops: Item[],
  written: ReadonlySet<string> | undefined,
): (isNew: (id: string) => boolean) => NewItem[] {
  const former = tops
    .flatMap(top => tree.subtreeOf(top))
    .filter(item => isOwn(item) && item.nm !== TITLE && written?.has(item.id) !== false)
    .map(item => ({ parentId: item.parent?.id ?? "", record: makeItemRecord(item) }))
  return isNew => {
    const lost = new Map<string, NewItem & { ch: NewItem[] }>()
    const missing: NewItem[] = []
    for (const { parentId, record } of former) {
      const id = idOfWords(record)
      if (!isNew(id)) continue
      const { nm = "", no = "", cp, metadata } = record
      const rest = tree.getItemById(record.id)
        ? fileIn(record) && { metadata: { s3File: metadata!.s3File } }
        : { cp, metadata: apartFromOthers(metadata) }
      const words = { id, nm, no, ...rest, ch: [] }
      lost.set(record.id, words)
      const siblings = lost.get(parentId)?.ch ?? missing
      siblings.push(words)
    }
    return missing.flatMap(withoutEmptyTop)
  }
}

const idOfWords = (record: ItemRecord) =>
  guidOfCopy(record.id, JSON.stringify([record.nm ?? "", record.no ?? "", fileIn(record)]))

/** What tells an item's file from others; nothing without a file. */
function fileIn({ metadata }: NewItem): string {
  const { objectFolder, fileName, isDeleted } = Object(metadata?.s3File)
  return isDeleted ? "" : String(objectFolder ?? fileName ?? "")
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
  const { nm, no, ch = [] } = item
  return nm || no || fileIn(item) ? [item] : ch.flatMap(withoutEmptyTop)
}
