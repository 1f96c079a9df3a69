import { ioc } from "../../metal/registries"
import { MessageType } from "../../org/ports/messages"
import { view } from "../../org/ports/view"
import { getAppState, isAppStateInitialized, noteInState } from "../../org/state/store"
import { letMirrorsCatchUp } from "../classes/mirrors/watching"
import type { OperationBatch } from "../operations/current-batch"
import { invertOperation } from "../operations/invert"

const maxSteps = 100
const scrolledToPx = 160

// Steps are kept inverted: applying the newest one takes back what was done last.
let undoStack: OperationBatch[] = []
let redoStack: OperationBatch[] = []
/** The step behind the message "Undelete". */
let lastDeleteStep: OperationBatch | null = null

/** Makes a finished batch the newest step. */
export function recordStep(batch: OperationBatch, isDelete: boolean): void {
  const step = inverseOf(batch)
  undoStack.push(step)
  if (isDelete) lastDeleteStep = step
  publish()
}

/** Reverts a batch that never became a step. */
export function revertBatch(batch: OperationBatch): void {
  applyStep(inverseOf(batch), true)
}

/** Lets a link that undoes one particular step tell whether that is still the next to be undone. */
export const getNewestUndoStep = (): OperationBatch | undefined => undoStack.at(-1)

/** Forgets steps that together changed nothing, unless another step lies between or after them. */
export function forgetStepsIfNewest(steps: OperationBatch[]): void {
  if (!steps.every(step => undoStack.includes(step, -steps.length))) return
  undoStack.length -= steps.length
  publish()
}

export function emptyRedoStack(): void {
  if (!redoStack.length) return
  redoStack = []
  publish()
}

/** Forgets all steps: their operations no longer fit an outline that was replaced. */
export function clearStacks(): void {
  undoStack = []
  redoStack = []
  publish()
}

/** Takes back the newest step. False when there is none. */
export function undo(restoreFocus = true): boolean {
  view.saveEditingContent()
  const step = undoStack.pop()
  if (!step) return false
  redoStack.push(inverseOf(step))
  applyStep(step, restoreFocus)
  if (step === lastDeleteStep) forgetDeletion()
  publish()
  return true
}

/** Does again what was taken back last. False when there is nothing. */
export function redo(restoreFocus = true): boolean {
  view.saveEditingContent()
  const step = redoStack.pop()
  if (!step) return false
  pushTrimmed(inverseOf(step))
  applyStep(step, restoreFocus)
  publish()
  return true
}

/** The link "Undelete": brings back what was deleted last, whatever was done since. */
export function undoLastDeleteTriggeringDropdown(): void {
  const step = lastDeleteStep
  if (!step) return
  applyStep(step, true)
  pushTrimmed(inverseOf(step))
  forgetDeletion()
  publish()
}

function inverseOf(batch: OperationBatch): OperationBatch {
  return {
    operationInfos: batch.operationInfos
      .toReversed()
      .flatMap(({ operation, projectTreeReference }) =>
        invertOperation(operation).map(inverse => ({ operation: inverse, projectTreeReference })),
      ),
    preBatchClientViewState: batch.postBatchClientViewState ?? batch.preBatchClientViewState,
    postBatchClientViewState: batch.preBatchClientViewState,
  }
}

function applyStep({ operationInfos, postBatchClientViewState }: OperationBatch, restoreFocus: boolean): void {
  view.blurFocusedContentOrInput()
  let isTreeMissing = false
  for (const { operation, projectTreeReference } of operationInfos) {
    const tree = projectTreeReference.getProjectTree()
    if (tree) tree.applyLocalOperationAndAddToPendingQueue(operation.type, operation.data, operation.undo_data)
    else isTreeMissing = true
  }
  letMirrorsCatchUp()
  if (!isTreeMissing && postBatchClientViewState) {
    view.restoreClientViewState(postBatchClientViewState, { focusAfterRestore: restoreFocus })
  }
  if (!restoreFocus) scrollToRow(operationInfos.at(-1)?.operation.data.projectid)
}

function scrollToRow(id: string | undefined) {
  const row = id && globalThis.document?.querySelector(`[projectid="${CSS.escape(id)}"]`)
  if (row) globalThis.scrollBy(0, row.getBoundingClientRect().top - scrolledToPx)
}

function pushTrimmed(step: OperationBatch) {
  undoStack = [...undoStack, step].slice(-maxSteps)
}

function forgetDeletion() {
  const messages = ioc.maybe("messages")
  // Their links would do nothing now.
  if ([MessageType.Undelete, MessageType.Cut].some(type => messages?.isCurrentMessage(type))) messages?.hideMessage()
  lastDeleteStep = null
}

function publish() {
  if (!isAppStateInitialized()) return
  const possible: [boolean, boolean] = [undoStack.length > 0, redoStack.length > 0]
  const shown = getAppState().undoRedo
  if (possible[0] === shown[0] && possible[1] === shown[1]) return
  noteInState({ undoRedo: possible })
}
