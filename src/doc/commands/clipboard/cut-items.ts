import { toJson } from "../../../org/util/to-json"
import { MAX_PASTE_ITEMS } from "../../classes/editing/size-limits"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { getProjectTrees } from "../../lookups/open-trees"
import type { ItemRecord } from "../../model/item-record"
import type { ProjectTree } from "../../trees/project-tree"
import { parseItemDataIntoInitializationDataFormat } from "../../trees/tree-snapshot"
import { exportWhole } from "../export/exporters"

/** Other programs don't ask for it: they get only what was in sight. */
const TYPE = "application/x-plorin-cut"

interface Cut {
  items: { tree: string; record: ItemRecord }[]
  /** The same for other users, who can't have the items themselves. Empty when it is more than they could paste. */
  opml: string
}

/**
 * Deletes items and adds the whole of them to the clipboard. Pages that open from now on never get these items from the
 * service, so they couldn't bring them back.
 */
export function cutItems(items: Item[], clipboard: DataTransfer, deleteItems: () => void): void {
  const references = items.map(item => item.projectReference)
  const count = references.reduce((sum, each) => sum + 1 + each.getNumDescendants(MAX_PASTE_ITEMS), 0)
  const opml = count > MAX_PASTE_ITEMS ? "" : exportWhole(references, true)
  deleteItems()
  // The deletion may have left a mirror in an item's stead.
  const cut = items.flatMap((item): Cut["items"] => {
    const source = item.toPastable()
    const tree = source.projectTree
    return tree ? [{ tree: nameOf(tree), record: toRecord(source) }] : []
  })
  clipboard.setData(TYPE, toJson({ items: cut, opml } satisfies Cut))
}

/**
 * The items that were cut. Those that this page has never had are deleted items from now on. Where the user has no such
 * items, a text in OPML.
 */
export function readCutItems(clipboard: DataTransfer): Reference[] | string | undefined {
  const json = clipboard.getData(TYPE)
  if (!json) return undefined
  const { items, opml }: Cut = JSON.parse(json)
  const trees = new Map(getProjectTrees().map(tree => [nameOf(tree), tree]))
  const references: Reference[] = []
  for (const { tree: name, record } of items) {
    const tree = trees.get(name)
    if (!tree) return opml || undefined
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
