import type { Item } from "../classes/item"
import type { MetadataPatch } from "../model/metadata-patch"
import type { OperationBatch, OperationInfo } from "../operations/current-batch"
import type { Operation, OperationData } from "../operations/types"
import { mergeTexts } from "../rules/merge-texts"
import { describeSeen } from "../rules/seen-texts"
import type { ProjectTree } from "../trees/project-tree"
import { holdsNewsSince, isChangedSince, isMark } from "./from-elsewhere"
import { withNewsOfParted } from "./news-of-parted"

/** What undo or redo can do of a step without taking away what others have changed since, if anything. */
export function sparingOthers(step: OperationBatch): OperationInfo[] {
  // The service would refuse a change in a list that the user may only read by now, and all steps would be lost with it.
  const { operationInfos, merge } = withNewsOfParted(step)
  const left = operationInfos.filter(info => !isMovedOn(info, step))
  const possible = sparingTheirItems(left, merge).filter(
    info => !info.projectTreeReference.getProjectTree()?.isReadOnly() && !isListedAgain(info),
  )
  return possible.every(isOverwritten) ? [] : possible
}

/** Whether others have moved the item on since the step has moved it, maybe twice. */
function isMovedOn({ operation: { type, data }, projectTreeReference }: OperationInfo, step: OperationBatch): boolean {
  const tree = type === "move" ? projectTreeReference.getProjectTree() : null
  const item = tree?.getItemById(data.projectid!)
  if (!item || !isChangedSince(step.merge, tree!, item.id)) return false
  return !step.operationInfos.some(
    ({ operation: { data, undo_data } }) => data.projectid === item.id && undo_data.previous_parentid === item.pa?.id,
  )
}

/** A list that came back from the trash has made new entries where its links lead: the former ones would be there, too. */
const isListedAgain = ({ operation: { type, data }, projectTreeReference }: OperationInfo): boolean => {
  const entry = type === "undelete" ? projectTreeReference.getProjectTree()?.getDeletedItemById(data.projectid) : null
  const sourceOf = ({ identity }: Item) => identity.ownMetadata.backlink?.sourceID
  return !!entry && !!sourceOf(entry) && entry.pa!.ch.some(other => sourceOf(other) === sourceOf(entry))
}

const isOverwritten = ({ operation, projectTreeReference }: OperationInfo): boolean => {
  const tree = projectTreeReference.getProjectTree()
  return tree !== null && operation.type === "edit" && besideOthersWords(tree, operation) === undefined
}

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
  const merged = { ...data, ...withoutOthersMetadata(item, data) }
  const { name, description } = data
  if (name !== undefined) merged.name = mergeTexts(undo_data.previous_name, item.name, name, "current")
  if (description !== undefined) {
    merged.description = mergeTexts(undo_data.previous_description, item.note, description, "current")
  }
  const { name: newName = item.name, description: newNote = item.note, metadataPatches } = merged
  const hasMoreThanMarks = (patches?: MetadataPatch[]) => patches?.some(patch => !isMark(patch))
  const hasChangedTexts = name !== undo_data.previous_name || description !== undo_data.previous_description
  const isLeft = newName !== item.name || newNote !== item.note || hasMoreThanMarks(metadataPatches)
  return isLeft || !(hasChangedTexts || hasMoreThanMarks(data.metadataPatches)) ? merged : undefined
}

/** The step takes back the metadata that it has written, and not what others have put in its place since. */
function withoutOthersMetadata(item: Item, { metadataPatches, metadataInversePatches }: OperationData["edit"]) {
  if (!metadataPatches?.length) return {}
  const valueAt = (path: MetadataPatch["path"]) =>
    path.reduce<unknown>((record, key) => Object(record)[key], item.identity.ownMetadata)
  const isStillMine = ({ path }: MetadataPatch) => {
    // The step may have written to a place twice: the last value counts.
    const written = metadataInversePatches?.findLast(patch => `${patch.path}` === `${path}`)
    return !written || holds(valueAt(path), written.value)
  }
  return {
    metadataPatches: metadataPatches.filter(isStillMine),
    metadataInversePatches: metadataInversePatches?.filter(isStillMine),
  }
}

/** What came to a record later doesn't matter: an uploaded file tells where its bytes lie. */
const holds = (value: unknown, part: unknown): boolean =>
  Object(part) === part
    ? Object.entries(part as object).every(([key, each]) => holds(Object(value)[key], each))
    : value === part

/**
 * Whoever takes back a new item, or deletes one again, doesn't mean what others have put into it since: it stays, and as
 * it is.
 */
function sparingTheirItems(operationInfos: OperationInfo[], merge: number): OperationInfo[] {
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
    return tree !== null && isChangedSince(merge, tree, data.projectid!)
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
