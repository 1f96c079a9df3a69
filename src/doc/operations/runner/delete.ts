import { tagging } from "../../../org/ports/tagging"
import type { Item } from "../../classes/item"
import { getSharedProjectTreeByShareId } from "../../lookups/find-items"
import { isVirtualProjectId } from "../../model/virtual-ids"
import { placeBehind } from "../../rules/placed"
import { setAddedSubtree } from "../item-data"
import { type Application, type Apply, previousStamp } from "./apply"
import { getItemByIdOrThrow } from "./find-item"
import { fire, guarded } from "./notify"
import { childrenChanged, setParent, stampSubtree } from "./stamp"

export const applyDeleteOperation: Apply<"delete"> = (data, by) => {
  const { tree, executedBy, quiet } = by
  const item = getItemByIdOrThrow(tree, data.projectid, true)
  const parent = item.pa
  if (!parent) throw new Error("Delete operation assumes item has a parent")
  const place = placeAmong(parent.ch, item)
  fire("subtreeDeleted", { item, executedBy })

  const undoData = { ...previousStamp(item), parentid: parent.id, priority: place, after: parent.ch[place - 1]?.id }
  // The item keeps its link to the parent (`pa`), so that undeleting brings it back there.
  parent.ch.splice(place, 1)
  childrenChanged(parent)

  for (const each of stampSubtree(item, by)) {
    tree.idToItemMap.remove(each.id)
    tree.deletedIdToItemMap.set(each.id, each)
    if (each.shared_info) tree.registerRemovedSharedProject(each)
    if (each.as) tree.registerRemovedSharedSubtreePlaceholder(each)
  }
  if (!quiet) guarded(() => tagging.itemMoved(item, parent, null))
  return undoData
}

export const applyUndeleteOperation: Apply<"undelete"> = (data, by) => {
  const { tree, executedBy, quiet } = by
  const item = tree.getDeletedItemById(data.projectid)
  if (!item) throw new Error(`No deleted project with projectid ${data.projectid}`)
  const undoData = previousStamp(item)

  if (data.parentid === null) {
    // The items were brought back outside of this shared list, so its tree forgets them.
    for (const each of tree.subtreeOf(item)) tree.deletedIdToItemMap.remove(each.id)
    return undoData
  }

  const parent = getItemByIdOrThrow(tree, data.parentid ?? item.pa!.id)
  dropReplaced(item, by)
  for (const each of stampSubtree(item, by)) {
    tree.deletedIdToItemMap.remove(each.id)
    tree.idToItemMap.set(each.id, each)
    if (each.shared_info) tree.registerAddedSharedProject(each)
    if (each.as) bringBackPlaceholder(each, by)
  }
  insertProjectIntoProjectTree(
    item,
    parent,
    placeBehind(data.after, data.priority!, parent.ch, item => item.id),
  )
  fire("subtreeUndeleted", { item, executedBy })
  if (!quiet) guarded(() => tagging.itemMoved(item, null, parent))
  return undoData
}

/** Drops deleted items whose id has been created anew elsewhere since, also if that item is deleted as well by now. */
function dropReplaced(top: Item, { tree }: Application) {
  for (const item of tree.subtreeOf(top)) {
    // A mirror whose row is still on the page may have put the items inside it back into the map already.
    if (item === top || isVirtualProjectId(item.id) || tree.getDeletedItemById(item.id) === item) continue
    const siblings = item.pa!.ch
    siblings.splice(siblings.indexOf(item), 1)
  }
}

function insertProjectIntoProjectTree(item: Item, parent: Item, priority: number): void {
  parent.ch.splice(priority, 0, item)
  setParent(item, parent)
  childrenChanged(parent)
}

export function placeAmong(siblings: readonly Item[], item: Item): number {
  const place = siblings.indexOf(item)
  if (place < 0) throw new Error(`Not among its parent's children: ${item.id}`)
  return place
}

function bringBackPlaceholder(placeholder: Item, { tree }: Application) {
  tree.registerAddedSharedSubtreePlaceholder(placeholder)
  if (!tree.isMainProjectTree) return
  // While it was deleted, its list may have been closed, or opened again.
  const shown = getSharedProjectTreeByShareId(placeholder.as!) ?? null
  if (placeholder.added_subtree !== shown) setAddedSubtree(placeholder, shown)
}
