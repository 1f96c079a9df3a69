import type { Item } from "../classes/item"
import { walkSubtree } from "../classes/walk-subtree"
import type { OperationBatch, OperationInfo } from "../operations/current-batch"
import type { Operation, OperationData, OperationType } from "../operations/types"
import { mergeTexts } from "../rules/merge-texts"
import { idsOfRecords } from "../rules/refusal"
import type { ProjectTree } from "../trees/project-tree"

/** Item id → the merge that last brought a change of it: by somebody else, or by another device of the user. */
const changed = new Map<string, number>()
let merges = 0

/** These leave nothing in an item that undo could take away with it. */
const leavingNothing = new Set<OperationType>(["complete", "uncomplete", "delete"])

/** Called with the operations that a merge has brought. */
export function noteChangesFromElsewhere(operations: readonly Operation[]): void {
  merges += 1
  for (const { type, data, server_data } of operations) {
    if (server_data?.was_noop || leavingNothing.has(type)) continue
    if (data.projectid) changed.set(data.projectid, merges)
    if (data.projectids_json) for (const id of JSON.parse(data.projectids_json)) changed.set(id, merges)
    if (type === "bulk_create") for (const id of idsOfRecords(JSON.parse(data.project_trees))) changed.set(id, merges)
  }
}

/** A moment to compare with: changes that come later count as new. */
export const latestMerge = (): number => merges

/** Only the step's own words change: what others have written into the text since stays. */
export function besideOthersWords(tree: ProjectTree, { data, undo_data }: Operation<"edit">): OperationData["edit"] {
  const item = tree.getItemById(data.projectid)
  if (!item) return data
  const merged = { ...data }
  const { name, description } = data
  if (name !== undefined) merged.name = mergeTexts(undo_data.previous_name, item.name, name, "current")
  if (description !== undefined) {
    merged.description = mergeTexts(undo_data.previous_description, item.note, description, "current")
  }
  return merged
}

/**
 * Whoever takes back a new item, or deletes one again, doesn't mean what others have put into it since: it stays, and as
 * it is.
 */
export function sparingOthers({ operationInfos, merge }: OperationBatch): OperationInfo[] {
  const leaving = new Set(
    operationInfos.flatMap(({ operation: { type, data } }) => (type === "move" ? data.projectid : [])),
  )
  const staying = new Set<string>()
  const keepingText = new Set<string>()
  for (const { operation, projectTreeReference } of operationInfos) {
    const tree = operation.type === "delete" ? projectTreeReference.getProjectTree() : null
    const item = tree?.getItemById(operation.data.projectid!)
    if (!item || !holdsNewsSince(merge, item, leaving)) continue
    staying.add(item.id)
    for (const { id } of tree!.subtreeOf(item)) keepingText.add(id)
  }
  if (!staying.size) return operationInfos
  // What the step has put into such an item by itself, and nobody has touched, goes: a comment below its header.
  const isSpared = ({ operation: { type, data } }: OperationInfo) =>
    (type === "delete" && staying.has(data.projectid)) || (type === "edit" && keepingText.has(data.projectid))
  const rest = operationInfos.filter(info => !isSpared(info))
  // The step has split a text, or joined two: half of it would leave the same words in both.
  return textsChangedBy(rest).length ? [] : rest
}

/** The names and notes that the operations write, each as one text. */
export const textsChangedBy = (infos: OperationInfo[]): string[] =>
  infos.flatMap(({ operation: { type, data } }) =>
    type === "edit"
      ? (["name", "description"] as const).flatMap(field =>
          data[field] === undefined ? [] : `${data.projectid} ${field}`,
        )
      : [],
  )

/** Whether the item, or something below it that isn't in `without`, has been changed from elsewhere since the merge. */
function holdsNewsSince(merge: number, top: Item, without: ReadonlySet<string>): boolean {
  if (merge === merges) return false
  let holds = false
  // What a mirror or an embedded list shows stays where it is stored.
  walkSubtree(top, item => {
    holds ||= !without.has(item.id) && (changed.get(item.id) ?? 0) > merge
    return holds || without.has(item.id) || item.as || item.identity.mirroringMetadata !== undefined
  })
  return holds
}
