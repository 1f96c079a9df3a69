import { ioc } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { type ClientViewState, view } from "../../org/ports/view"
import { letMirrorsCatchUp } from "../classes/mirrors/watching"
import { getCurrentBatch, type OperationBatch, setCurrentBatch } from "../operations/current-batch"
import { queueTogether } from "../operations/outbox"
import { joinStep, recordStep, revertBatch } from "./undo"

export { addOperationToCurrentBatch } from "../operations/current-batch"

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
  setCurrentBatch({
    operationInfos: [],
    preBatchClientViewState: viewState ?? saveClientViewStateForUndoRedo(),
    postBatchClientViewState: null,
  })
}

/** Closes the batch. `isDelete` makes it the step that the message "Undelete" offers. */
export function finishOperationBatch(isDelete = false, keepSelection = false): void {
  const batch = getCurrentBatch()
  if (!batch) {
    reportLog("Trying to finish operation batch while none are in progress.")
    return
  }
  setCurrentBatch(null)
  if (!batch.operationInfos.length) return
  if (batch.operationInfos.some(({ operation: { type } }) => type === "delete" || type === "undelete")) {
    letMirrorsCatchUp()
  }
  recordStep({ ...batch, postBatchClientViewState: saveClientViewStateForUndoRedo() }, isDelete)
  if (!keepSelection) view.restoreSelectionState(batch.preBatchClientViewState.itemSelectionState)
}

/** Runs the action as one step, or as a part of the batch that is open already. */
export async function runInOperationBatch<T>(action: () => T | Promise<T>): Promise<T> {
  const isOwn = openOwnBatch()
  try {
    return await action()
  } finally {
    // Also after a failure: a batch left open would swallow all later steps.
    if (isOwn) finishOperationBatch()
  }
}

/** The same for an action that doesn't wait. */
export function runInOperationBatchSynchronously<T>(action: () => T): T {
  const isOwn = openOwnBatch()
  try {
    return queueTogether(action)
  } finally {
    if (isOwn) finishOperationBatch()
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

/** For changes that the user wouldn't think of as a step, such as remembering a choice. Undo never takes them back. */
export function runWithoutUndo(action: () => void): OperationBatch {
  const open = getCurrentBatch()
  const preBatchClientViewState = saveClientViewStateForUndoRedo()
  const batch: OperationBatch = { operationInfos: [], preBatchClientViewState, postBatchClientViewState: null }
  setCurrentBatch(batch)
  try {
    action()
  } finally {
    setCurrentBatch(open)
  }
  return batch
}

/** For what a feature writes by itself because of something that the user did. It goes when that step is undone. */
export function runAsEffectOf(step: OperationBatch | undefined, action: () => void): void {
  const batch = runWithoutUndo(action)
  if (step) joinStep(step, batch)
}

export {
  runInOperationBatch as runInOperationBatchInteligently,
  runInOperationBatchSynchronously as runInSynchronousOperationBatch,
}

function openOwnBatch(): boolean {
  if (isInOperationBatch()) return false
  startOperationBatch()
  return true
}

/** What a step brings back: the place and the caret, not the half-typed text or its list of tags. */
function saveClientViewStateForUndoRedo(): ClientViewState {
  return view.saveClientViewState({ editingContentText: false, tagAutocompleterState: false })
}
