/*
 * Takes an operation apart by its type: creations and moves are cut in two or more groups, edits
 * are separated by what they change. Parts keep the other fields of the operation and must be
 * applied in the order given, since later ones may name items that earlier ones created or moved.
 * A caller can divide the parts again until a list of one comes back. The operation passed in is
 * not altered.
 */
import { toJson } from "../../org/util/to-json"
import type { ItemRecord } from "../model/item-record"
import type { Operation } from "./types"

/**
 * The operations that together do what one does that is too large to be sent. Only this one itself when nothing can be
 * taken apart: one text, say.
 */
export function divideOperation(operation: Operation): Operation[] {
  switch (operation.type) {
    case "bulk_create":
      return divideCreation(operation)
    case "bulk_move":
      return divideMove(operation)
    case "edit":
      return divideEdit(operation)
    default:
      return [operation]
  }
}

/** The first half of the items, in reading order, then what is missing below each of them. */
function divideCreation(operation: Operation<"bulk_create">): Operation[] {
  const { data } = operation
  const top: ItemRecord[] = JSON.parse(data.project_trees)
  // The open levels from the top down to the current one. At each, `place` counts the records
  // already taken and so points to the next.
  const path = [{ parentid: data.parentid, records: top, place: 0 }]
  let size = 0
  for (let level = path.at(-1); level; level = path.at(-1)) {
    const record = level.records[level.place]
    if (!record) {
      path.pop()
      continue
    }
    const { ch, ...own } = record
    const ownSize = JSON.stringify(own).length
    // The first item is taken whatever its size. Otherwise one longer than half of the text would
    // leave the first part empty.
    if (size && size + ownSize > data.project_trees.length / 2) break
    size += ownSize
    // Advanced before going down, so that after the children the walk resumes at the next sibling.
    level.place += 1
    if (ch?.length) path.push({ parentid: record.id, records: ch, place: 0 })
  }

  const creation = (parentid: string, records: ItemRecord[], starting_priority: number, after?: string) => ({
    ...operation,
    data: { ...data, parentid, starting_priority, after, split: undefined, project_trees: toJson(records) },
  })
  // Stopped before w in "x(y(z w) v) u", this gives u after x, v after y and w after z. The
  // splices also cut these records out of `top`, which shares the arrays, so `top` must be written
  // out only afterwards.
  const rest = path.flatMap(({ parentid, records, place }, depth) => {
    const missing = records.splice(place)
    // Only the top level counts from the starting priority. Deeper levels belong to items just
    // created, where places begin at 0.
    const priority = depth ? place : data.starting_priority + place
    return missing.length ? [creation(parentid, missing, priority, records[place - 1]?.id)] : []
  })
  if (rest.length) return [creation(data.parentid, top, data.starting_priority, data.after), ...rest]

  const [{ nm, no, ...record }] = top as [ItemRecord]
  // Here everything fitted into the first part. A single item can still be divided by taking its
  // texts off.
  if (top.length > 1 || !(nm || no)) return [operation]
  const texts = { projectid: record.id, ...(nm && { name: nm }), ...(no && { description: no }) }
  // The item is created without texts, so undoing the edit restores empty ones and the creation's
  // own time and author.
  const undo_data = operation.undo_data && {
    previous_last_modified: operation.client_timestamp,
    previous_last_modified_by: operation.executed_by ?? null,
    previous_name: "",
    previous_description: "",
  }
  const edit: Operation<"edit"> = { ...operation, type: "edit", data: texts, undo_data }
  return [creation(data.parentid, [record as ItemRecord], data.starting_priority, data.after), ...divideEdit(edit)]
}

/** Its undo data tell the places as if one item moved after the other. */
function divideMove(operation: Operation<"bulk_move">): Operation[] {
  const { data, undo_data } = operation
  const ids: string[] = JSON.parse(data.projectids_json)
  const half = Math.ceil(ids.length / 2)
  // Ids and undo data are cut at the same places, because they belong together by position.
  const part = (from: number, to: number, place: object) => ({
    ...operation,
    data: { ...data, ...place, projectids_json: JSON.stringify(ids.slice(from, to)) },
    ...(undo_data && { undo_data: { move_undo_datas: undo_data.move_undo_datas.slice(from, to) } }),
  })
  if (ids.length < 2) return [operation]
  // The second half goes behind the first. Moving c, e, b to priority 1 gives c and e at 1, then b
  // at 3 after e.
  const behind = data.parentid == null ? {} : { priority: (data.priority ?? 0) + half, after: ids[half - 1] }
  return [part(0, half, {}), part(half, ids.length, behind)]
}

/** The metadata and each text apart. */
function divideEdit(operation: Operation<"edit">): Operation[] {
  const { name, description, seen, unseen, ...others } = operation.data
  const { previous_name, previous_description, ...undo } = operation.undo_data ?? {}
  const { projectid } = others
  const part = (data: object, undoData: object): Operation => ({
    ...operation,
    data: { projectid, metadataPatches: [], metadataInversePatches: [], ...data },
    ...(operation.undo_data && { undo_data: undoData }),
  })
  const { previous_last_modified, previous_last_modified_by } = undo
  // The empty patch list keeps the undo of a text away from the metadata, which have a part of
  // their own.
  const stamp = { previous_last_modified, previous_last_modified_by, metadataPatches: [] }
  // Compared with undefined, so a text that was emptied to "" still gets its part.
  const parts = [
    ...(others.metadataPatches?.length ? [part(others, undo)] : []),
    ...(name === undefined ? [] : [part({ name, seen, unseen }, { ...stamp, previous_name })]),
    ...(description === undefined ? [] : [part({ description, seen, unseen }, { ...stamp, previous_description })]),
  ]
  return parts.length > 1 ? parts : [operation]
}
