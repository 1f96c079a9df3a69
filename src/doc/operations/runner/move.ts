import { tagging } from "../../../org/ports/tagging"
import type { Item } from "../../classes/item"
import type { UserId } from "../../model/item-record"
import { placeBehind } from "../../rules/placed"
import type { OperationData } from "../types"
import { type Application, type Apply, previousStamp } from "./apply"
import { placeAmong } from "./delete"
import { getItemByIdOrThrow } from "./find-item"
import { fire, guarded } from "./notify"
import { childrenChanged, setParent, stamp } from "./stamp"

export const applyMoveOperation: Apply<"move"> = (data, by) => {
  const [undoData] = moveProjects([data.projectid], data, by)
  const item = by.tree.getItemById(data.projectid)
  if (item) fire("moved", { item, executedBy: by.executedBy })
  const { priority_used_for_move: _, ...rest } = undoData!
  return rest
}

export const applyBulkMoveOperation: Apply<"bulk_move"> = (data, by) => {
  const ids: string[] = JSON.parse(data.projectids_json)
  const undoDatas = moveProjects(ids, data, by)
  for (const id of ids) {
    const item = by.tree.getItemById(id)
    if (item) fire("moved", { item })
  }
  return { move_undo_datas: undoDatas }
}

interface MoveUndoData {
  previous_parentid: string
  previous_priority: number
  previous_after?: string | undefined
  previous_last_modified: number | null
  previous_last_modified_by: UserId | null
  priority_used_for_move?: number
}

/** Where a moved item stands among its siblings. */
interface Place {
  index: number
  /** How many siblings before it stay. */
  staying: number
  /** The sibling right before it. */
  above: Item | undefined
}

/**
 * The moved items end up together, in the given order, after `priority` children of the new parent that aren't moved.
 *
 * The lists are made anew once, but the undo records tell the places as if one item moved after the other: undone from
 * the last to the first, each returns to where it was, also when several came from one parent.
 */
function moveProjects(ids: string[], to: OperationData["move" | "bulk_move"], by: Application): MoveUndoData[] {
  const { tree, executedBy, quiet } = by
  const parent = to.parentid == null ? null : getItemByIdOrThrow(tree, to.parentid)
  const items = ids.map(id => getItemByIdOrThrow(tree, id, true))
  const moved = new Set(items)
  const formerParents = items.map(item => item.pa!)
  const places = new Map([...new Set(formerParents)].map(former => [former, placesOf(moved, former.ch)]))
  const departures = new Map([...places.keys()].map(former => [former, new Departures()]))
  const stood = items.map((item, count) => {
    const place = places.get(formerParents[count]!)!.get(item)
    if (!place) throw new Error(`Not among its parent's children: ${item.id}`)
    return place
  })

  // From here on nothing may fail: the items would be lost.
  for (const [former, placesThere] of places) takeOut(former, placesThere)
  const priority = parent ? placeBehind(to.after, to.priority!, parent.ch, item => item.id) : 0

  const standsBefore = (place: Place) => place.staying < priority
  let stillBefore = [...((parent && places.get(parent)?.values()) ?? [])].filter(standsBefore).length
  const undoDatas = items.map((item, count): MoveUndoData => {
    const former = formerParents[count]!
    const place = stood[count]!
    let { index, above } = departures.get(former)!.add(item, place)
    if (former === parent) {
      if (standsBefore(place)) stillBefore -= 1
      else {
        // The items that were moved before this one stand in front of it by now.
        index += count
        if (count && place.staying === priority && !(above && moved.has(above))) above = items[count - 1]
      }
    }
    const undoData: MoveUndoData = {
      previous_parentid: former.id,
      previous_priority: index,
      previous_after: above?.id,
      ...previousStamp(item),
    }
    if (parent) undoData.priority_used_for_move = priority + stillBefore + count
    return undoData
  })

  if (parent) putIn(parent, items, priority)
  for (const changed of new Set(parent ? [...places.keys(), parent] : places.keys())) childrenChanged(changed)
  for (const item of items) {
    if (parent) {
      setParent(item, parent)
      stamp(item, by)
    } else {
      for (const each of tree.subtreeOf(item)) forget(each, tree)
    }
  }
  if (quiet) return undoDatas
  for (const [index, item] of items.entries()) {
    const from = formerParents[index]!
    guarded(() => tagging.itemMoved(item, from, parent))
    fire("subtreeMoved", parent ? { from, to: parent, item, executedBy } : { from, item, executedBy })
  }
  return undoDatas
}

/** One pass for all moved children; a single one is found faster without. */
function placesOf(moved: ReadonlySet<Item>, siblings: readonly Item[]): Map<Item, Place> {
  if (moved.size === 1) {
    const [only] = moved
    const index = placeAmong(siblings, only!)
    return new Map([[only!, { index, staying: index, above: siblings[index - 1] }]])
  }
  const places = new Map<Item, Place>()
  for (const [index, child] of siblings.entries()) {
    if (moved.has(child)) places.set(child, { index, staying: index - places.size, above: siblings[index - 1] })
  }
  return places
}

// Thousands of single moves follow each other when a large one is undone: they change the lists in place.

function takeOut(parent: Item, places: ReadonlyMap<Item, Place>) {
  if (places.size > 1) parent.ch = parent.ch.filter(child => !places.has(child))
  else for (const { index } of places.values()) parent.ch.splice(index, 1)
}

function putIn(parent: Item, items: Item[], priority: number) {
  if (items.length > 1) parent.ch = parent.ch.slice(0, priority).concat(items, parent.ch.slice(priority))
  else parent.ch.splice(priority, 0, ...items)
}

/** The children that have left one parent, one after the other. */
class Departures {
  private readonly indexes: number[] = []
  private areInOrder = true
  /** Those that have left, with the sibling that each stood below then. */
  private readonly left = new Map<Item, Item | undefined>()

  /** Notes that a child leaves and tells where it stood among those that hadn't left. */
  add(child: Item, { index, above }: Place): Pick<Place, "index" | "above"> {
    // Nearly always items leave in the order in which they stand.
    this.areInOrder &&= index > (this.indexes.at(-1) ?? -1)
    const before = this.areInOrder ? this.indexes.length : this.indexes.filter(each => each < index).length
    this.indexes.push(index)
    let sibling = above
    while (sibling && this.left.has(sibling)) sibling = this.left.get(sibling)
    this.left.set(child, sibling)
    return { index: index - before, above: sibling }
  }
}

function forget(item: Item, tree: Application["tree"]) {
  tree.idToItemMap.remove(item.id)
  if (item.shared_info) tree.registerRemovedSharedProject(item)
}
