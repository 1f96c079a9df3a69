import type { MetadataPatch } from "../model/metadata-patch"
import { describeSeen } from "../rules/seen-texts"
import { copyOperationWithUndo } from "./make-operation"
import type { Operation, OperationData } from "./types"

/**
 * One operation in place of two consecutive ones, or null when both are needed. Typing a sentence or pressing Tab three
 * times then reaches the service as one change.
 */
export function mergeOperations(earlier: Operation, later: Operation): Operation | null {
  if (earlier.type !== later.type || earlier.undo_data === undefined) return null
  switch (earlier.type) {
    case "edit":
      return later.type === "edit" &&
        isSameItem(earlier, later) &&
        canJoinPatches(earlier.data, later.data) &&
        (isTakenBack(earlier, later) || !takesWordsAway(earlier))
        ? mergeEdits(earlier, later)
        : null
    case "move":
      return isSameItem(earlier, later) ? copyOperationWithUndo(later, earlier.undo_data) : null
    case "bulk_move":
      return canMergeMoves(earlier, later) ? copyOperationWithUndo(later, earlier.undo_data) : null
    default:
      return null
  }
}

function isSameItem(earlier: Operation, later: Operation): boolean {
  return earlier.data.projectid === later.data.projectid
}

/** In a shared list, each edit of a text also notes who has made it, and when. */
const canJoinPatches = (earlier: OperationData["edit"], later: OperationData["edit"]): boolean =>
  [earlier, later].every(({ name, description }) => (name ?? description) !== undefined) ||
  (["metadataPatches", "metadataInversePatches"] as const).every(field => isSame(earlier[field], later[field]))

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** Of two patches of the same entry, the later one counts. In a list, it may be another entry by then. */
function joinedPatches(earlier: MetadataPatch[] = [], later: MetadataPatch[] = []): MetadataPatch[] {
  const isReplaced = ({ path }: MetadataPatch) =>
    path.every(key => typeof key === "string") && later.some(patch => isSame(patch.path, path))
  return [...earlier.filter(patch => !isReplaced(patch)), ...later]
}

/** Whether the later edit undoes the earlier one. */
const isTakenBack = ({ undo_data }: Operation, { data }: Operation<"edit">) =>
  data.name !== undefined && data.name === undo_data.previous_name

/**
 * Merged with the next edit, this one would say that the new words replace those it removes. But a user who splits a
 * name just goes on typing: if two users did that at the same time, one would lose his words.
 */
function takesWordsAway({ data: { name }, undo_data }: Operation<"edit">): boolean {
  if (name === undefined) return false
  const gone = describeSeen(undo_data.previous_name ?? "", name)
  return gone !== undefined && gone.start + gone.end === name.length && /\s/.test(gone.text)
}

function mergeEdits(earlier: Operation<"edit">, later: Operation<"edit">): Operation {
  const undoData = { ...earlier.undo_data }
  const merged = copyOperationWithUndo(earlier, undoData)
  delete merged.data.seen
  for (const [field, previous] of [
    ["name", "previous_name"],
    ["description", "previous_description"],
  ] as const) {
    if (later.data[field] === undefined) continue
    merged.data[field] = later.data[field]
    undoData[previous] ??= later.undo_data?.[previous]
  }
  if (!later.data.metadataPatches?.length) return merged
  const [{ data, undo_data }, { data: laterData, undo_data: laterUndo }] = [earlier, later]
  const inverse = joinedPatches(laterData.metadataInversePatches, data.metadataInversePatches)
  merged.data.metadataPatches = joinedPatches(data.metadataPatches, laterData.metadataPatches)
  merged.data.metadataInversePatches = undoData.metadataPatches = inverse
  undoData.exactPatches = joinedPatches(laterUndo?.exactPatches, undo_data.exactPatches)
  return merged
}

/**
 * The positions to go back to were noted while the items left their old parents one after the other for the first
 * move's parent. If that is one of the old parents, or the second move's is, going back in one step would misplace them.
 */
function canMergeMoves(earlier: Operation, later: Operation): boolean {
  const parents = [earlier.data.parentid, later.data.parentid]
  return (
    earlier.data.projectids_json === later.data.projectids_json &&
    !earlier.undo_data.move_undo_datas.some((undo: any) => parents.includes(undo.previous_parentid))
  )
}
