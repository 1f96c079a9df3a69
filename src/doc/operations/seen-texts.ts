import type { NewItem } from "../classes/item"
import { losesWords } from "../rules/merge-texts"
import { describeSeen, type EditedTexts, settledEdit, textBefore } from "../rules/seen-texts"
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

/** The edit without what its writer saw, in case it can't be sent with that. Nothing if it has none. */
export function withoutSeenTexts(operation: Operation): Operation | undefined {
  const { type, data } = withSeenTexts(operation)
  if (type !== "edit" || (!data.seen?.name && !data.seen?.description)) return undefined
  return { ...operation, data: { ...data, seen: {} } } as Operation
}

/** Adapts an own edit to what others have written since. `noteOverwritten` gets each text that loses words to it. */
export function onCurrentTexts(
  operation: Operation,
  tree: ProjectTree,
  noteOverwritten: (text: NewItem) => void,
): Operation {
  if (operation.type !== "edit") return operation
  const { data, undo_data } = operation
  const item = tree.getItemById(data.projectid)
  if (!item) return operation
  const current = { name: item.name, description: item.note }
  const isSeen = fields.every(([field, previous]) => data[field] == null || undo_data?.[previous] === current[field])
  if (isSeen && !data.seen) return operation

  const { data: change } = withSeenTexts(operation) as typeof operation
  const settled = settledEdit(change, current)
  for (const [field, previous, recordField] of fields) {
    const [text, now, seen] = [data[field], current[field], change.seen?.[field]]
    if (text == null || !now || now === text || now === undo_data?.[previous]) continue
    // An edit that was only kept for the service has no undo data.
    if (!seen || losesWords(textBefore(text, seen), now, text)) noteOverwritten({ [recordField]: now })
  }
  return { ...operation, data: settled }
}

/** With their names in undo data and in records. */
const fields = [
  ["name", "previous_name", "nm"],
  ["description", "previous_description", "no"],
] as const
