import { describeSeen, type EditedTexts, settledEdit } from "../rules/seen-texts"
import type { ProjectTree } from "../trees/project-tree"
import type { Operation } from "./types"

/** Adds to an edit what its writer saw, so that the service doesn't replace anything that others have written. */
export function withSeenTexts(operation: Operation): Operation {
  const { type, data, undo_data } = operation
  if (type !== "edit" || data.seen || !undo_data) return operation
  const seen: EditedTexts["seen"] = {}
  for (const [field, previous] of fields) {
    const text = data[field]
    if (text != null && undo_data[previous] != null) seen[field] = describeSeen(undo_data[previous], text)
  }
  return Object.keys(seen).length ? { ...operation, data: { ...data, seen } } : operation
}

/** The operation without what its writer saw, in case it can't be sent with that. Nothing if it has none. */
export function withoutSeenTexts(operation: Operation): Operation | undefined {
  if (operation.type === "undelete" && operation.data.project_trees) {
    const { project_trees: _, ...data } = operation.data
    return { ...operation, data }
  }
  const { type, data } = withSeenTexts(operation)
  if (type !== "edit" || (!data.seen?.name && !data.seen?.description)) return undefined
  return { ...operation, data: { ...data, seen: {} } } as Operation
}

/**
 * Adapts an own edit to what others have written since. It notes where their words lose to it: the service then puts
 * them into their writer's trash.
 */
export function onCurrentTexts(operation: Operation, tree: ProjectTree): Operation {
  if (operation.type !== "edit") return operation
  const { data, undo_data } = operation
  const item = tree.getItemById(data.projectid)
  if (!item) return operation
  const current = { name: item.name, description: item.note }
  const isSeen = fields.every(([field, previous]) => data[field] == null || undo_data?.[previous] === current[field])
  if (isSeen && !data.seen) return operation
  // The service refuses this edit and those before it: only the whole text still holds all that was typed.
  if (item.isRoot ? tree.isReadOnly() : item.isReadOnly()) return operation

  const { data: change } = withSeenTexts(operation) as typeof operation
  const unseen: EditedTexts["unseen"] = {}
  const settled = settledEdit(change, current, field => {
    unseen[field] = true
  })
  for (const [field, previous] of fields) {
    // What was seen may be too long to be told: then the edit takes the place of the whole text.
    const isReplaced = data[field] != null && !change.seen?.[field] && undo_data?.[previous] !== current[field]
    if (isReplaced) unseen[field] = true
  }
  return { ...operation, data: { ...settled, ...(Object.keys(unseen).length && { unseen }) } }
}

const fields = [
  ["name", "previous_name"],
  ["description", "previous_description"],
] as const
