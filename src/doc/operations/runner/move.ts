import type { Item } from "../../classes/item"
import { setLastModified } from "../../classes/item-data"
import type { UserId } from "../../model/item-record"
import { type Application, type Apply, previousStamp } from "./apply"
import { placeAmong } from "./delete"
import { getItemByIdOrThrow } from "./find-item"
import { fire, guarded } from "./notify"

export const applyMove: Apply = (data, by) => {
  const [undoData] = moveItems([data.projectid], data.parentid, data.priority, by)
  const item = by.tree.getItemById(data.projectid)
  if (item) fire("moved", { item, executedBy: by.executedBy })
  const { priority_used_for_move: _, ...rest } = undoData!
  return rest
}

export const applyBulkMove: Apply = (data, by) => {
  const ids: string[] = JSON.parse(data.projectids_json)
  const undoDatas = moveItems(ids, data.parentid, data.priority, by)
  for (const id of ids) {
    const item = by.tree.getItemById(id)
    if (item) fire("moved", { item })
  }
  return { move_undo_datas: undoDatas }
}

interface MoveUndoData {
  previous_parentid: string
  previous_priority: number
  previous_last_modified: number | null
  previous_last_modified_by: UserId | null
  priority_used_for_move?: number
}

/**
 * The moved items end up together, in the given order, after `priority` children of the new parent that aren't moved.
 *
 * The undo records tell the places one move after the other: undone from the last to the first, each item returns to
 * where it was, also when several came from one parent.
 */
function moveItems(ids: string[], parentId: string | null, priority: number, by: Application): MoveUndoData[] {
  const { tree, clientTimestamp, executedBy, quiet } = by
  const parent = parentId === null ? null : getItemByIdOrThrow(tree, parentId)
  const items = ids.map(id => getItemByIdOrThrow(tree, id, true))
  const before = parent ? movedFromBefore(parent, items, priority) : new Set<Item>()
  const formerParents = items.map(item => item.pa!)
  const changedParents = new Set(parent ? [...formerParents, parent] : formerParents)

  let lastPlace = 0
  const undoDatas = items.map((item, index): MoveUndoData => {
    const formerParent = formerParents[index]!
    lastPlace = placeAmong(formerParent.ch, item, lastPlace)
    formerParent.ch.splice(lastPlace, 1)
    const undoData: MoveUndoData = {
      previous_parentid: formerParent.id,
      previous_priority: lastPlace,
      ...previousStamp(item),
    }
    if (!parent) return undoData
    before.delete(item)
    const place = priority + before.size + index
    parent.ch.splice(place, 0, item)
    // Behind the place of insertion, the next sibling has moved up by one.
    if (formerParent === parent && place <= lastPlace) lastPlace += 1
    undoData.priority_used_for_move = place
    return undoData
  })

  for (const changed of changedParents) changed.children = changed.ch
  for (const item of items) {
    if (parent) {
      item.parent = parent
      setLastModified(item, clientTimestamp ?? undefined, executedBy)
    } else {
      for (const each of tree.subtreeOf(item)) forget(each, tree)
    }
  }
  if (quiet) return undoDatas
  for (const [index, item] of items.entries()) {
    const from = formerParents[index]!
    guarded(() => item.tagManager?.itemMoved(from.projectReference, parent?.projectReference ?? null))
    fire("subtreeMoved", parent ? { from, to: parent, item, executedBy } : { from, item, executedBy })
  }
  return undoDatas
}

/** The moved items that stand in the new parent before the place where all of them go. */
function movedFromBefore(parent: Item, items: Item[], priority: number): Set<Item> {
  const moved = new Set(items.filter(item => item.pa === parent))
  const before = new Set<Item>()
  if (!moved.size) return before
  if (moved.size === 1) {
    const [only] = moved
    return placeAmong(parent.ch, only!) < priority ? moved : before
  }
  let others = 0
  for (const child of parent.ch) {
    if (others === priority) break
    if (moved.has(child)) before.add(child)
    else others += 1
  }
  return before
}

function forget(item: Item, tree: Application["tree"]) {
  tree.idToItemMap.remove(item.id)
  if (item.shared_info) tree.registerRemovedSharedProject(item)
}
