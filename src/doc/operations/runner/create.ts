import { search } from "../../../org/ports/search"
import { tagging } from "../../../org/ports/tagging"
import type { Item } from "../../classes/item"
import type { ItemRecord } from "../../model/item-record"
import { placeOfNew } from "../../rules/split-text"
import type { ProjectTree } from "../../trees/project-tree"
import type { Operation } from "../types"
import type { Application, Apply } from "./apply"
import { applyUndeleteOperation } from "./delete"
import { getItemByIdOrThrow } from "./find-item"
import { fire, guarded, runHook } from "./notify"
import { childrenChanged } from "./stamp"

export const applyCreateOperation: Apply<"create"> = ({ projectid, parentid, priority, isForSearch = false }, by) => {
  create([{ id: projectid }], parentid, priority, isForSearch, by)
  return {}
}

export const applyBulkCreateOperation: Apply<"bulk_create"> = (data, by) => {
  const { project_trees, parentid, isForSearch = false } = data
  const priority = placeOfNew(data, getItemByIdOrThrow(by.tree, parentid).ch, item => item.id)
  create(JSON.parse(project_trees), parentid, priority, isForSearch, by)
  return {}
}

/** Items that a merge has deleted by taking back their creation, which it is about to do again. */
const takenBack = new WeakSet<Item>()

export function noteTakenBack(tree: ProjectTree, { type, data }: Operation): void {
  const ids: string[] =
    type === "create" ? [data.projectid] : type === "bulk_create" ? idsAtTop(JSON.parse(data.project_trees)) : []
  for (const id of ids) {
    const item = tree.getDeletedItemById(id)
    if (item) takenBack.add(item)
  }
}

const idsAtTop = (records: ItemRecord[]) => records.map(({ id }) => id)

function create(records: ItemRecord[], parentid: string, priority: number, isForSearch: boolean, by: Application) {
  const items = by.asRedo ? records.map(record => by.tree.getDeletedItemById(record.id)) : []
  // What somebody else has deleted under these ids isn't brought back: like the service, this makes new items.
  if (items.length && items.every(item => item && takenBack.has(item))) {
    // Brings back the same objects instead of making new ones, so that code which holds them can go on.
    for (const [index, item] of items.entries()) {
      takenBack.delete(item!)
      applyUndeleteOperation({ projectid: item!.id, parentid, priority: priority + index }, by)
    }
  } else createProjects(parentid, priority, records, by, isForSearch)
}

function createProjects(
  parentId: string,
  priority: number,
  records: ItemRecord[],
  by: Application,
  isForSearch = false,
) {
  const { tree, executedBy, quiet } = by
  const parent = getItemByIdOrThrow(tree, parentId)
  const place = Math.min(priority, parent.ch.length)
  const made = freshRecords(records, by, isForSearch)

  // The records are put into the list first: an item looks for itself among its parent's children as it is made.
  const siblings = parent.ch
  const after = siblings.splice(place)
  for (const record of made) siblings.push(record as unknown as Item)
  for (const sibling of after) siblings.push(sibling)
  const created = tree.initializeChildren(parent, place, place + made.length)
  childrenChanged(parent)

  for (const item of created) {
    if (!quiet) guarded(() => tagging.itemMoved(item, null, parent))
    runHook("operation:subtree:create", { subtree: item, executedBy })
    fire("subtreeCreated", { item, executedBy })
  }
}

/** The records of the new items, with only what an item may bring along. A loop: pastes can be thousands of levels deep. */
function freshRecords(records: ItemRecord[], { tree, clientTimestamp, executedBy }: Application, isForSearch: boolean) {
  const fresh = (record: ItemRecord) => {
    const made: Record<string, unknown> = { id: record.id, version: 0, metadata: record.metadata ?? {} }
    if (record.nm != null) made.nm = record.nm
    if (record.no != null) made.no = record.no
    if (typeof record.cp === "number") made.cp = clientTimestamp
    if (record.gid) made.gid = record.gid
    if (record.ct != null) made.ct = record.ct
    if (record.cb != null) made.cb = record.cb
    if (clientTimestamp != null) made.lm = clientTimestamp
    if (executedBy != null) made.lmb = executedBy
    if (isForSearch) search.markSearchCreation(made as unknown as ItemRecord)
    // An item that was deleted under this id is replaced, as the service does.
    tree.deletedIdToItemMap.remove(record.id)
    return made
  }
  const top = records.map(fresh)
  const waiting = records.map((record, index) => ({ record, made: top[index]! }))
  for (let pair = waiting.pop(); pair; pair = waiting.pop()) {
    const { record, made } = pair
    if (!record.ch?.length) continue
    const children = record.ch.map(fresh)
    made.ch = children
    for (const [index, child] of record.ch.entries()) waiting.push({ record: child, made: children[index]! })
  }
  return top
}
