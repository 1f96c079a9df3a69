import { isRecord } from "../../../org/util/is-record"
import type { Item } from "../../classes/item"
import type { MetadataPatch } from "../../model/metadata-patch"
import { newMaker } from "../../rules/item-maker"
import { applyMetadataPatches } from "../item-data"
import { type Apply, previousStamp } from "./apply"
import { getItemByIdOrThrow } from "./find-item"
import { fire, guarded } from "./notify"
import { stamp } from "./stamp"

export const applyEditOperation: Apply<"edit"> = (data, by) => {
  const { tree, executedBy, quiet } = by
  const item = getItemByIdOrThrow(tree, data.projectid)
  const undoData: Record<string, unknown> = {
    ...previousStamp(item),
    metadataPatches: data.metadataInversePatches ?? [],
  }
  const { name, description, metadataPatches } = data
  const maker = newMaker(data, item, executedBy ?? tree.ownerId)
  if (maker !== undefined) item.cb = maker
  if (name != null) {
    undoData.previous_name = item.nm ?? ""
    guarded(() => {
      item.name = name
    })
  }
  if (description != null) {
    undoData.previous_description = item.no ?? ""
    guarded(() => {
      item.note = description
    })
  }
  if (metadataPatches?.length) {
    const before = item.identity.ownMetadata.toJSON()
    guarded(() => applyMetadataPatches(item, metadataPatches, executedBy))
    undoData.exactPatches = patchesBetween(item.identity.ownMetadata.toJSON(), before)
  }
  stamp(item, by)

  // The main root is the document itself: its metadata are settings, and its name is never shown.
  if (!quiet && item.isMainDocumentRoot) return undoData
  guarded(() => item.tagManager?.nameOrNoteChanged(quiet))
  fire("edited", { item, data, executedBy })
  guarded(() => item.publish("operation:edited", item))
  return undoData
}

/**
 * The patches that turn one state of an item's metadata into the other. The edit's own inverse patches won't do: they
 * know neither what others have changed since, nor the keys that `ItemMetadata` derives from others.
 */
function patchesBetween(from: Values, to: Values, above: string[] = []): MetadataPatch[] {
  const changed = [...new Set([...Object.keys(from), ...Object.keys(to)])].filter(key => from[key] !== to[key])
  return changed.flatMap((key): MetadataPatch | MetadataPatch[] => {
    const path = [...above, key]
    const [former, value] = [from[key], to[key]]
    if (!Object.hasOwn(to, key)) return { op: "remove", path }
    // Of a long list of mirrors only those that came or went.
    return isRecord(former) && isRecord(value) ? patchesBetween(former, value, path) : { op: "add", path, value }
  })
}

type Values = Record<string, unknown>

export const applyCompleteOperation: Apply<"complete"> = (data, by) => {
  const { tree, clientTimestamp, executedBy } = by
  const item = getItemByIdOrThrow(tree, data.projectid)
  const undoData = { ...previousStamp(item), previous_completed: item.completed }
  setCompleted(item, data.since ?? clientTimestamp ?? tree.getCurrentClientTimestamp())
  stamp(item, by)
  fire("completed", { item, value: true, executedBy })
  return undoData
}

export const applyUncompleteOperation: Apply<"uncomplete"> = (data, by) => {
  const item = getItemByIdOrThrow(by.tree, data.projectid)
  const undoData = { ...previousStamp(item), previous_completed: item.completed }
  setCompleted(item, false)
  fire("completed", { item, value: false })
  stamp(item, by)
  return undoData
}

function setCompleted(item: Item, completed: number | false) {
  guarded(() => {
    item.completed = completed
  })
}
