import { ioc } from "../../metal/registries"
import { MessageType } from "../../org/ports/messages"
import { view } from "../../org/ports/view"
import { getAppState, isAppStateInitialized, noteInState } from "../../org/state/store"
import { letMirrorsCatchUp } from "../classes/mirrors/watching"
import { isVirtualProjectId } from "../model/virtual-ids"
import type { OperationBatch, OperationInfo } from "../operations/current-batch"
import { invertOperation } from "../operations/invert"
import { queueTogether } from "../operations/outbox"
import type { Operation } from "../operations/types"
import type { ProjectTree } from "../trees/project-tree"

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
  redoStack = []
  if (isDelete) lastDeleteStep = step
  publish()
}

/** The last step that can still be undone and holds such an operation. Steps are kept inverted: it is what undo will do. */
export const findUndoStep = (undoes: (operation: Operation) => boolean): OperationBatch | undefined =>
  undoStack.findLast(step => step.operationInfos.some(({ operation }) => undoes(operation)))

/** Undoing the step takes the batch back, too. */
export function joinStep(step: OperationBatch, { operationInfos }: OperationBatch): void {
  if (undoStack.includes(step)) step.operationInfos.unshift(...inverted(operationInfos))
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
    operationInfos: inverted(batch.operationInfos),
    preBatchClientViewState: batch.postBatchClientViewState ?? batch.preBatchClientViewState,
    postBatchClientViewState: batch.preBatchClientViewState,
  }
}

function inverted(infos: OperationInfo[]): OperationInfo[] {
  return infos
    .toReversed()
    .flatMap(({ operation, projectTreeReference, isOfCreation = /create$/.test(operation.type) }) =>
      invertOperation(operation).map(inverse => ({ operation: inverse, projectTreeReference, isOfCreation })),
    )
}

function applyStep({ operationInfos, postBatchClientViewState }: OperationBatch, restoreFocus: boolean): void {
  view.blurFocusedContentOrInput()
  let isTreeMissing = false
  const isOfTexts = operationInfos.every(({ operation }) => operation.type === "edit")
  const isOthers = isOfTexts ? isOverwritten : holdsOthersItems
  // Half a step that has split a text, or joined two, would lose words itself.
  const isRefused = !isOfTexts && overwritesOthers(operationInfos)
  queueTogether(() => {
    for (const info of operationInfos) {
      const { operation, projectTreeReference } = info
      const tree = projectTreeReference.getProjectTree()
      if (!tree) isTreeMissing = true
      else if (!isRefused && !isOthers(tree, info)) {
        tree.applyLocalOperationAndAddToPendingQueue(operation.type, operation.data, operation.undo_data)
      }
    }
  })
  letMirrorsCatchUp()
  if (!isTreeMissing && postBatchClientViewState) {
    view.restoreClientViewState(postBatchClientViewState, { focusAfterRestore: restoreFocus })
  }
  if (!restoreFocus) scrollToRow(operationInfos.at(-1)?.operation.data.projectid)
}

function overwritesOthers(infos: OperationInfo[]): boolean {
  const edits = infos.filter(({ operation }) => operation.type === "edit")
  // Of each item the first one counts: those after it go on from what it makes.
  const first = new Map(edits.toReversed().map(info => [info.operation.data.projectid, info]))
  return [...first.values()].some(info => {
    const tree = info.projectTreeReference.getProjectTree()
    return tree !== null && isOverwritten(tree, info)
  })
}

/** Another device has gone on with the text since. */
function isOverwritten(tree: ProjectTree, { operation: { data, undo_data } }: OperationInfo): boolean {
  const item = tree.getItemById(data.projectid!)
  if (!item) return false
  const { previous_name = item.name, previous_description = item.note } = undo_data
  return item.name !== previous_name || item.note !== previous_description
}

/** Whoever takes back a new item doesn't mean what others have put into it since. */
function holdsOthersItems(tree: ProjectTree, { operation, isOfCreation }: OperationInfo): boolean {
  const isTakenBack = isOfCreation && operation.type === "delete"
  const item = isTakenBack ? tree.getItemById(operation.data.projectid) : undefined
  return item !== undefined && tree.subtreeOf(item).some(({ id, cb }) => cb !== tree.userId && !isVirtualProjectId(id))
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
