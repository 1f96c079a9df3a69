import { applyMetadataPatches, setLastModified } from "../../classes/item-data"
import { type Apply, previousStamp } from "./apply"
import { getItemByIdOrThrow } from "./find-item"
import { fire, guarded } from "./notify"

export const applyEdit: Apply = (data, { tree, clientTimestamp, executedBy, quiet }) => {
  const item = getItemByIdOrThrow(tree, data.projectid)
  const undoData: Record<string, unknown> = {
    ...previousStamp(item),
    metadataPatches: data.metadataInversePatches ?? [],
  }
  if (data.name != null) {
    undoData.previous_name = item.name
    item.name = data.name
  }
  if (data.description != null) {
    undoData.previous_description = item.note
    item.note = data.description
  }
  guarded(() => applyMetadataPatches(item, data.metadataPatches ?? [], executedBy))
  setLastModified(item, clientTimestamp ?? undefined, executedBy)

  // The main root is the document itself: its metadata are settings, and its name is never shown.
  if (!quiet && item.isMainDocumentRoot) return undoData
  guarded(() => item.tagManager?.nameOrNoteChanged(quiet))
  fire("edited", { item, data, executedBy })
  guarded(() => item.publish("operation:edited", item))
  return undoData
}

export const applyComplete: Apply = (data, { tree, clientTimestamp, executedBy }) => {
  const item = getItemByIdOrThrow(tree, data.projectid)
  const undoData = { ...previousStamp(item), previous_completed: item.completed }
  item.completed = clientTimestamp ?? tree.getCurrentClientTimestamp()
  setLastModified(item, clientTimestamp ?? undefined, executedBy)
  fire("completed", { item, value: true, executedBy })
  return undoData
}

export const applyUncomplete: Apply = (data, { tree, clientTimestamp, executedBy }) => {
  const item = getItemByIdOrThrow(tree, data.projectid)
  const undoData = { ...previousStamp(item), previous_completed: item.completed }
  item.completed = false
  fire("completed", { item, value: false })
  setLastModified(item, clientTimestamp ?? undefined, executedBy)
  return undoData
}
