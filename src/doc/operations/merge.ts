import { describeSeen } from "../rules/seen-texts"
import { copyOperationWithUndo } from "./make-operation"
import type { Operation } from "./types"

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
        hasSamePatches(earlier, later) &&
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

function hasSamePatches(earlier: Operation<"edit">, later: Operation<"edit">): boolean {
  return (["metadataPatches", "metadataInversePatches"] as const).every(
    field => JSON.stringify(earlier.data[field]) === JSON.stringify(later.data[field]),
  )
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
