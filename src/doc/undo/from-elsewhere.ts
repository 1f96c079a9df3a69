import { monotonicNow } from "../../org/util/monotonic-now"
import type { Item } from "../classes/item"
import { walkSubtree } from "../classes/walk-subtree"
import type { MetadataPatch } from "../model/metadata-patch"
import type { OperationBatch, OperationInfo } from "../operations/current-batch"
import type { Operation, OperationData } from "../operations/types"
import { mergeTexts } from "../rules/merge-texts"
import { idsOfRecords } from "../rules/refusal"
import { describeSeen } from "../rules/seen-texts"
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

/**
 * Only the step's own words change: what others have written into the text since stays. Nothing when they have left
 * nothing of the step.
 */
export function besideOthersWords(
  tree: ProjectTree,
  { data, undo_data }: Operation<"edit">,
): OperationData["edit"] | undefined {
  const item = tree.getItemById(data.projectid)
  if (!item) return data
  const merged = { ...data, ...withoutOthersMarks(item, data) }
  const { name, description } = data
  if (name !== undefined) merged.name = mergeTexts(undo_data.previous_name, item.name, name, "current")
  if (description !== undefined) {
    merged.description = mergeTexts(undo_data.previous_description, item.note, description, "current")
  }
  const { name: newName = item.name, description: newNote = item.note, metadataPatches } = merged
  const hasChangedTexts = name !== undo_data.previous_name || description !== undo_data.previous_description
  const isLeft = newName !== item.name || newNote !== item.note || metadataPatches?.some(patch => !isMark(patch))
  return isLeft || !hasChangedTexts ? merged : undefined
}

/** In a shared list, each change also notes who has made it, and when. */
const isMark = ({ path }: MetadataPatch) => path[0] === "changes"

/** The step takes back the marks that it has made, and not those that tell of what others have changed since. */
function withoutOthersMarks(item: Item, { metadataPatches, metadataInversePatches }: OperationData["edit"]) {
  if (!metadataPatches?.some(isMark)) return {}
  const marks = Object(item.identity.ownMetadata.changes)
  const isOthers = ({ path: [_, key], value }: MetadataPatch) => JSON.stringify(marks[key!]) !== JSON.stringify(value)
  const theirs = metadataInversePatches?.filter(patch => isMark(patch) && isOthers(patch)).map(({ path }) => `${path}`)
  const isLeft = ({ path }: MetadataPatch) => !theirs?.includes(`${path}`)
  return {
    metadataPatches: metadataPatches.filter(isLeft),
    metadataInversePatches: metadataInversePatches?.filter(isLeft),
  }
}

/**
 * Whoever takes back a new item, or deletes one again, doesn't mean what others have put into it since: it stays, and as
 * it is.
 */
export function sparingOthers({ operationInfos, merge }: OperationBatch): OperationInfo[] {
  if (isSplitAgain(operationInfos) || areMovedWordsGone(operationInfos, merge)) return []
  const leaving = new Set(
    operationInfos.flatMap(({ operation: { type, data } }) => (type === "move" ? data.projectid : [])),
  )
  const staying = new Set<string>()
  const keepingText = new Set<string>()
  for (const { operation, projectTreeReference } of operationInfos) {
    const tree = operation.type === "delete" ? projectTreeReference.getProjectTree() : null
    const item = tree?.getItemById(operation.data.projectid!)
    if (!item || !holdsNewsSince(merge, tree!, item, leaving)) continue
    staying.add(item.id)
    for (const { id } of tree!.subtreeOf(item)) keepingText.add(id)
  }
  if (!staying.size) return operationInfos
  // What the step has put into such an item by itself, and nobody has touched, goes: a comment below its header.
  const isSpared = ({ operation: { type, data } }: OperationInfo) =>
    (type === "delete" && staying.has(data.projectid)) || (type === "edit" && keepingText.has(data.projectid))
  const rest = operationInfos.filter(info => !isSpared(info))
  // The step has split a text, or joined two: half of it would leave the same words in both.
  return rest.some(info => bringsWordsBack(info, rest)) ? [] : rest
}

/**
 * Whether others have split a text further down that the step has split: its first part would come back behind theirs,
 * which stands right below it now.
 */
function isSplitAgain(step: readonly OperationInfo[]): boolean {
  const edits = step.filter(({ operation: { type, undo_data } }) => type === "edit" && undo_data.previous_name)
  if (!edits.length) return false
  return step.some(({ operation: { type, data }, projectTreeReference }) => {
    const tree = type === "delete" ? projectTreeReference.getProjectTree() : null
    const next = tree?.getItemById(data.projectid!)?.nextSibling
    const theirs = next?.name.trim()
    // The step may itself have split the text twice.
    if (!theirs || step.some(({ operation }) => operation.data.projectid === next!.id)) return false
    const hasLost = ({ operation: { data, undo_data } }: OperationInfo) =>
      undo_data.previous_name.startsWith(theirs) &&
      tree!.getItemById(data.projectid!)?.name.startsWith(theirs) === false
    return edits.some(hasLost)
  })
}

/**
 * Whether the step would bring an item back with words that another one gives away, and these don't stand in both any
 * more, since others have moved them, too: there would be two of each, or none.
 */
function areMovedWordsGone(step: readonly OperationInfo[], merge: number): boolean {
  const isNews = ({ operation: { data }, projectTreeReference }: OperationInfo) => {
    const tree = projectTreeReference.getProjectTree()
    return ((tree && changed.get(tree)?.get(data.projectid!)?.count) ?? 0) > merge
  }
  if (!step.some(isNews)) return false
  const back = step.flatMap(({ operation: { type, data }, projectTreeReference }) =>
    type === "undelete" ? (projectTreeReference.getProjectTree()?.getDeletedItemById(data.projectid)?.name ?? []) : [],
  )
  if (!back.length) return false
  return step.some(({ operation: { type, data, undo_data }, projectTreeReference }) => {
    const current = type === "edit" && projectTreeReference.getProjectTree()?.getItemById(data.projectid)?.name
    const moved = current && data.name != null && wordsBeside(data.name, undo_data.previous_name ?? "")
    if (!moved) return false
    const isIn = (text: string) => moved.split(/\s+/).every(word => text.includes(word))
    return !isIn(current) || !isIn(back.join(" "))
  })
}

/** What a text has more than one of its parts. */
function wordsBeside(part: string, whole: string): string | undefined {
  // Both parts may begin with the same letters.
  if (whole.endsWith(part)) return whole.slice(0, whole.length - part.length)
  const between = describeSeen(whole, part)
  return between && between.start + between.end === part.length ? between.text : undefined
}

/** Whether an edit puts words into a text that don't come from an item which the same step deletes. */
function bringsWordsBack({ operation }: OperationInfo, step: readonly OperationInfo[]): boolean {
  if (operation.type !== "edit") return false
  const { data, undo_data } = operation
  return [
    [data.name, undo_data.previous_name],
    [data.description, undo_data.previous_description],
  ].some(([text, former]) => {
    if (text == null) return false
    const words = describeSeen(text, former ?? "")?.text.trim()
    if (words === "") return false
    return !words || !step.some(info => textThatGoes(info)?.includes(words))
  })
}

const textThatGoes = ({ operation: { type, data }, projectTreeReference }: OperationInfo): string | undefined =>
  type === "delete" ? projectTreeReference.getProjectTree()?.getItemById(data.projectid)?.name : undefined

/** An edit that leaves the texts as they were: a letter was typed and deleted again at once. */
export const changesNothing = ({ operation: { type, data, undo_data } }: OperationInfo): boolean =>
  type === "edit" &&
  (data.name === undefined || data.name === undo_data.previous_name) &&
  (data.description === undefined || data.description === (undo_data.previous_description ?? "")) &&
  (data.metadataPatches ?? []).every(isMark)

/** The names and notes that the step writes, each as one text. Steps are kept inverted: what it deletes was new. */
export const textsChangedBy = (infos: OperationInfo[]): string[] =>
  infos.flatMap(({ operation: { type, data } }) => {
    if (type === "delete") return `${data.projectid} name`
    if (type !== "edit") return []
    return (["name", "description"] as const).flatMap(field =>
      data[field] === undefined ? [] : `${data.projectid} ${field}`,
    )
  })

/** Whether the item, or something below it that isn't in `without`, has been changed from elsewhere since the merge. */
function holdsNewsSince(merge: number, tree: ProjectTree, top: Item, without: ReadonlySet<string>): boolean {
  const inTree = changed.get(tree)
  if (merge === merges || !inTree) return false
  let holds = false
  // What a mirror or an embedded list shows stays where it is stored.
  walkSubtree(top, item => {
    holds ||= !without.has(item.id) && (inTree.get(item.id)?.count ?? 0) > merge
    return holds || without.has(item.id) || item.as || item.identity.mirroringMetadata !== undefined
  })
  return holds
}
