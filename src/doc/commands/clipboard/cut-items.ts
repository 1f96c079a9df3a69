import { toJson } from "../../../org/util/to-json"
import { MAX_PASTE_ITEMS } from "../../classes/editing/size-limits"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { getProjectTrees } from "../../lookups/open-trees"
import type { ItemRecord } from "../../model/item-record"
import type { ProjectTree } from "../../trees/project-tree"
import { parseItemDataIntoInitializationDataFormat } from "../../trees/tree-snapshot"
import { allChildren } from "../export/exporters"
import { type ChildrenOf, copiedChildren } from "./item-html"

const TYPE = "application/x-plorin-cut"

interface Cut {
  items: { tree: string; record: ItemRecord }[]
}

/**
 * What notes, other programs and other users get of items that are cut: also what wasn't in sight, since it is gone where
 * it was. Of more than can be pasted, they get what was in sight.
 */
export function cutChildren(items: Item[]): ChildrenOf {
  const count = items.reduce((sum, each) => sum + 1 + each.projectReference.getNumDescendants(MAX_PASTE_ITEMS), 0)
  return count > MAX_PASTE_ITEMS ? copiedChildren : allChildren(items)
}

/**
 * Deletes items and adds their records to the clipboard. Pages that open from now on never get these items from the
 * service, so they couldn't bring them back.
 */
export function cutItems(items: Item[], clipboard: DataTransfer, deleteItems: () => void): void {
  deleteItems()
  // The deletion may have left a mirror in an item's stead.
  const cut = items.flatMap((item): Cut["items"] => {
    const source = item.toPastable()
    const tree = source.projectTree
    return tree ? [{ tree: nameOf(tree), record: toRecord(source) }] : []
  })
  clipboard.setData(TYPE, toJson({ items: cut } satisfies Cut))
}

export const holdsCutItems = (clipboard: DataTransfer): boolean => clipboard.types.includes(TYPE)

/** The items that were cut, if they are this user's. Those that this page has never had are deleted items from now on. */
export function readCutItems(clipboard: DataTransfer): Reference[] | undefined {
  const json = clipboard.getData(TYPE)
  if (!json) return undefined
  const { items }: Cut = JSON.parse(json)
  const trees = new Map(getProjectTrees().map(tree => [nameOf(tree), tree]))
  const references: Reference[] = []
  for (const { tree: name, record } of items) {
    const tree = trees.get(name)
    if (!tree) return undefined
    if (!tree.knowAboutProjectId(record.id)) tree.addDeleted(record)
    references.push(tree.getProjectReferenceById(record.id))
  }
  return references
}

/** The same in every page of the same user, and in no other's. */
const nameOf = (tree: ProjectTree) =>
  [tree.userId, tree.ownerId, tree.dateJoinedTimestampInSeconds, tree.getShareId() ?? ""].join()

/** Any page may read the clipboard when something is pasted there, so the keys of shared lists stay here. */
function toRecord(item: Item): ItemRecord {
  const top = parseItemDataIntoInitializationDataFormat(item)
  const records = [top]
  for (const record of records) {
    if (record.shared) record.shared = {}
    if (record.ch?.length) for (const child of record.ch) records.push(child)
    // Most items have no children, and a cut may hold many thousands.
    else record.ch = undefined
  }
  return top
}
