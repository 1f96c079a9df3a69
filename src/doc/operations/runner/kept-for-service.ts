import type { ProjectTree } from "../../trees/project-tree"
import { withSeenTexts } from "../seen-texts"
import type { Operation } from "../types"

/**
 * What becomes of an unsent operation that can't be done again here: it leaves its queue, unless it names an item that
 * this page doesn't know at all. A fresh copy of the outline holds no deleted items, so undoing a deletion can't be shown
 * on it. The service still knows them: it decides, and the page gets its answer.
 */
export function keptForService(operation: Operation, tree: ProjectTree): Operation[] {
  if (namedItems(operation).every(id => tree.knowAboutProjectId(id))) return []
  return [waiting(operation)]
}

export function waiting(operation: Operation): Operation {
  const { undo_data: _, ...kept } = withSeenTexts(operation)
  return kept
}

/** The operation is only kept for the service: nothing of it shows here. */
export function isWaiting(operation: Operation): boolean {
  return operation.undo_data === undefined
}

/** The items that must be there before the operation. */
function namedItems({ type, data }: Operation): string[] {
  const ids: unknown[] = data.projectids_json === undefined ? [] : JSON.parse(data.projectids_json)
  if (type !== "create") ids.push(data.projectid)
  return [...ids, data.parentid].filter(id => typeof id === "string")
}
