import { ioc } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { type ClientViewState, view, withoutHalfTyped } from "../../org/ports/view"
import { letMirrorsCatchUp } from "../classes/mirrors/watching"
import { getCurrentBatch, type OperationBatch, type OperationInfo, setCurrentBatch } from "../operations/current-batch"
import { isMark, latestMerge } from "./from-elsewhere"
import { recordStep, revertBatch } from "./undo"

export function isInOperationBatch(): boolean {
  return getCurrentBatch() !== null
}

/**
 * Opens a batch: all local changes until its end are undone as one step. The text being edited is saved first, as a step
 * of its own.
 */
export function startOperationBatch(skipSavingEditor = false, viewState: ClientViewState | null = null): void {
  if (isInOperationBatch()) {
    const problem = "Trying to start operation batch while one is already in progress."
    reportLog(problem)
    ioc.maybe("ga")?.push(["event", "Miscellaneous", problem])
    return
  }
  if (!skipSavingEditor) view.saveEditingContent()
  setCurrentBatch(newBatch(viewState ?? undefined))
}

/** Closes the batch. `isDelete` makes it the step that the message "Undelete" offers. */
export function finishOperationBatch(isDelete = false, keepSelection = false): void {
  const batch = getCurrentBatch()
  if (!batch) {
    reportLog("Trying to finish operation batch while none are in progress.")
    return
  }
  setCurrentBatch(null)
  // Undo would seem to do nothing.
  if (batch.operationInfos.every(changesNothing)) return
  if (batch.operationInfos.some(({ operation: { type } }) => type === "delete" || type === "undelete")) {
    letMirrorsCatchUp()
  }
  recordStep({ ...batch, postBatchClientViewState: saveClientViewStateForUndoRedo() }, isDelete)
  if (!keepSelection) view.restoreSelectionState(batch.preBatchClientViewState.itemSelectionState)
}

/** An edit that leaves the texts as they were: a letter was typed and deleted again at once. */
const changesNothing = ({ operation: { type, data, undo_data } }: OperationInfo): boolean =>
  type === "edit" &&
  (data.name === undefined || data.name === undo_data.previous_name) &&
  (data.description === undefined || data.description === (undo_data.previous_description ?? "")) &&
  (data.metadataPatches ?? []).every(isMark)

/**
 * Runs an action that waits as one step, or as a part of the batch that is open already. All that is changed meanwhile
 * gets into its step, also by the user: only scripts may wait for long.
 */
export async function runInOperationBatch<T>(action: () => T | Promise<T>): Promise<T> {
  const isOpen = isInOperationBatch()
  if (!isOpen) startOperationBatch()
  try {
    return await action()
  } finally {
    if (!isOpen) finishOperationBatch()
  }
}

/** Runs the action as one step of its own. When it fails, what it has changed so far is reverted. */
export function runWholeOrNotAtAll<T>(action: () => T, keepSelection = false): T {
  startOperationBatch()
  const batch = getCurrentBatch()!
  let result: T
  try {
    result = action()
  } catch (error) {
    setCurrentBatch(null)
    revertBatch(batch)
    throw error
  }
  finishOperationBatch(false, keepSelection)
  return result
}

/** The name that scripts know. */
export { runInOperationBatch as runInOperationBatchInteligently }

export const newBatch = (preBatchClientViewState = saveClientViewStateForUndoRedo()): OperationBatch => ({
  merge: latestMerge(),
  operationInfos: [],
  preBatchClientViewState,
  postBatchClientViewState: null,
})

/** What a step brings back: the place and the caret, not the half-typed text or its list of tags. */
function saveClientViewStateForUndoRedo(): ClientViewState {
  return view.saveClientViewState(withoutHalfTyped)
}
