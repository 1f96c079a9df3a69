import { monotonicNow } from "../../org/util/monotonic-now"
import type { Item } from "../classes/item"
import { walkSubtree } from "../classes/walk-subtree"
import type { MetadataPatch } from "../model/metadata-patch"
import type { Operation } from "../operations/types"
import { idsOfRecords } from "../rules/refusal"
import type { ProjectTree } from "../trees/project-tree"

/**
 * Tree → item id → the merge that last brought a change of it: by somebody else, or by another device of the user. A list
 * inside another one is a tree of its own, to which the page's own changes of the other come back, too.
 */
const changed = new WeakMap<ProjectTree, Map<string, Merge>>()

interface Merge {
  count: number
  time: number
}
let merges = 0

/** In a shared list, each change also notes who has made it, and when. */
export const isMark = ({ path }: MetadataPatch) => path[0] === "changes"

/** Whether undo can take the item away without losing anything of theirs. */
const leavesNothing = ({ type, data }: Operation) =>
  type === "edit"
    ? data.name === undefined && data.description === undefined && data.metadataPatches?.every(isMark)
    : /^(complete|uncomplete|delete)$/.test(type)

/**
 * Called with the operations that a merge has brought. The page's `own` ones are among them when the answer to their push
 * was lost.
 */
export function noteChangesFromElsewhere(
  tree: ProjectTree,
  operations: readonly Operation[],
  own: readonly Operation[] = [],
): void {
  merges += 1
  const merge = { count: merges, time: monotonicNow() }
  const inTree = changed.get(tree) ?? new Map<string, Merge>()
  changed.set(tree, inTree)
  const ownLeft = new Map<string, number>()
  for (const operation of own) {
    const key = keyOf(operation, itemsIn(operation))
    ownLeft.set(key, (ownLeft.get(key) ?? 0) + 1)
  }
  for (const operation of operations) {
    if (operation.server_data?.was_noop) continue
    const ids = itemsIn(operation)
    const key = ownLeft.size ? keyOf(operation, ids) : ""
    const left = ownLeft.get(key)
    if (left) ownLeft.set(key, left - 1)
    else if (!leavesNothing(operation)) for (const id of ids) inTree.set(id, merge)
  }
}

/** All else in an operation may come back otherwise than it was sent. */
const keyOf = ({ type }: Operation, ids: readonly string[]) => `${type} ${ids}`

function itemsIn({ type, data }: Operation): string[] {
  if (type === "bulk_create") return idsOfRecords(JSON.parse(data.project_trees))
  if (data.projectids_json) return JSON.parse(data.projectids_json)
  return data.projectid ? [data.projectid] : []
}

/** Whether others, or another device of the user, may be writing in the item: they have changed it in the last minute. */
export function isChangedElsewhereNow(item: Item): boolean {
  const { id, projectTree } = item.toSource()
  const merge = projectTree && changed.get(projectTree)?.get(id)
  return merge != null && monotonicNow() - merge.time < 60_000
}

/** A moment to compare with: changes that come later count as new. */
export const latestMerge = (): number => merges

export const isChangedSince = (merge: number, tree: ProjectTree, id: string): boolean =>
  (changed.get(tree)?.get(id)?.count ?? 0) > merge

/** Whether the item, or something below it that isn't in `without`, has been changed from elsewhere since the merge. */
export function holdsNewsSince(merge: number, tree: ProjectTree, top: Item, without: ReadonlySet<string>): boolean {
  if (merge === merges) return false
  let holds = false
  // What a mirror or an embedded list shows stays where it is stored.
  walkSubtree(top, item => {
    holds ||= !without.has(item.id) && isChangedSince(merge, tree, item.id)
    return holds || without.has(item.id) || item.as || item.identity.mirroringMetadata !== undefined
  })
  return holds
}
