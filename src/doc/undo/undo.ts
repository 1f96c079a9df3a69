import { ioc } from "../../metal/registries"
import { MessageType } from "../../org/ports/messages"
import { view, withoutHalfTyped } from "../../org/ports/view"
import { noteInState } from "../../org/state/store"
import { letMirrorsCatchUp } from "../classes/mirrors/watching"
import type { Reference } from "../classes/reference"
import type { OperationBatch, OperationInfo } from "../operations/current-batch"
import { invertOperation } from "../operations/invert"
import { queueTogether } from "../operations/outbox"
import type { Operation, OperationData } from "../operations/types"
import type { ProjectTree } from "../trees/project-tree"
import { latestMerge } from "./from-elsewhere"
import { besideOthersWords, sparingOthers } from "./sparing-others"

const maxSteps = 100
const scrolledToPx = 160
const noticeMs = 5_000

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

/** Makes the newest step a part of the given one, if that comes right before it and changes the same text. */
export function joinNewestStep(to: OperationBatch): void {
  const [former, newest] = undoStack.slice(-2)
  if (former !== to || !newest) return
  const texts = textsChangedBy(to.operationInfos)
  if (!textsChangedBy(newest.operationInfos).some(text => texts.includes(text))) return
  undoStack.pop()
  to.operationInfos.unshift(...newest.operationInfos)
  to.preBatchClientViewState = newest.preBatchClientViewState
}

/** The names and notes that the step writes, each as one text. Steps are kept inverted: what it deletes was new. */
const textsChangedBy = (infos: OperationInfo[]): string[] =>
  infos.flatMap(({ operation: { type, data } }) => {
    if (type === "delete") return `${data.projectid} name`
    if (type !== "edit") return []
    return (["name", "description"] as const).flatMap(field =>
      data[field] === undefined ? [] : `${data.projectid} ${field}`,
    )
  })

/** What was made in an item stands in another one by now: there the steps bring it back, and the user to its page. */
export function redirectSteps(from: Reference, to: Reference): void {
  const steps = [...undoStack, ...redoStack]
  for (const { operation } of steps.flatMap(step => step.operationInfos)) {
    for (const place of [operation.data, operation.undo_data]) {
      if (place?.parentid === from.projectid) place.parentid = to.projectid
    }
  }
  for (const state of steps.flatMap(step => [step.preBatchClientViewState, step.postBatchClientViewState])) {
    if (state?.selectedProjectReference?.equals(from)) state.selectedProjectReference = to
  }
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

/** Takes back what can be of the newest step, or says that nothing can: an older one never goes in its place. */
export function undo(restoreFocus = true): boolean {
  view.saveEditingContent()
  const step = undoStack.pop()
  const back = step && applyStep(step, restoreFocus)
  if (back) redoStack.push(back)
  else if (step) sayImpossible("This can't be undone")
  if (step && step === lastDeleteStep) forgetDeletion()
  publish()
  return step !== undefined
}

/** Does again what was taken back last. False when there is nothing. */
export function redo(restoreFocus = true): boolean {
  view.saveEditingContent()
  const step = redoStack.pop()
  const back = step && applyStep(step, restoreFocus)
  if (back) pushTrimmed(back)
  else if (step) sayImpossible("This can't be done again")
  publish()
  return step !== undefined
}

const sayImpossible = (what: string) =>
  ioc.maybe("messages")?.failure(`${what}: it was changed elsewhere since.`, noticeMs)

/** The link "Undelete": brings back what was deleted last, whatever was done since. */
export function undoLastDeleteTriggeringDropdown(): void {
  view.saveEditingContent()
  const step = lastDeleteStep
  if (!step) return
  const place = view.saveClientViewState(withoutHalfTyped)
  // Whoever writes goes on there, unless the deletion has taken his row.
  if (place.editingContentInfo && hasSparedCaret(step)) {
    const back = view.keepPlace(() => applyOperations(step), "feature")
    pushTrimmed(back && { ...back, preBatchClientViewState: place, postBatchClientViewState: place })
  } else pushTrimmed(applyStep(step, true))
  forgetDeletion()
  publish()
}

/** Whether the user was writing elsewhere at that step. */
function hasSparedCaret({ preBatchClientViewState, postBatchClientViewState }: OperationBatch): boolean {
  const before = postBatchClientViewState?.editingContentInfo
  return !before || before.projectReference.equals(preBatchClientViewState.editingContentInfo?.projectReference)
}

/** Takes the link "Undelete" away once all that it offers has come back by another road, such as the trash. */
export function forgetDeletionIfBack(): void {
  const isDeleted = ({ operation: { type, data }, projectTreeReference }: OperationInfo) =>
    type === "undelete" && projectTreeReference.getProjectTree()?.getDeletedItemById(data.projectid) !== undefined
  if (lastDeleteStep && !lastDeleteStep.operationInfos.some(isDeleted)) forgetDeletion()
}

function inverseOf(batch: OperationBatch): OperationBatch {
  return {
    merge: batch.merge,
    operationInfos: inverted(batch.operationInfos),
    preBatchClientViewState: batch.postBatchClientViewState ?? batch.preBatchClientViewState,
    postBatchClientViewState: batch.preBatchClientViewState,
  }
}

function inverted(infos: OperationInfo[]): OperationInfo[] {
  return infos
    .toReversed()
    .flatMap(({ operation, projectTreeReference }) =>
      invertOperation(operation).map(inverse => ({ operation: inverse, projectTreeReference })),
    )
}

/** Answers the step that does the opposite of what could be done, if anything could. */
function applyStep(step: OperationBatch, restoreFocus: boolean): OperationBatch | undefined {
  const possible = sparingOthers(step)
  // The place that the step brings back may be a selection, and the next letter would erase what others have written there.
  if (!possible.length) return undefined
  const left = view.blurFocusedContentOrInput()
  const back = applyOperations(step, possible)
  const { operationInfos, postBatchClientViewState } = step
  if (postBatchClientViewState && possible.every(({ projectTreeReference }) => projectTreeReference.getProjectTree())) {
    const options = { focusAfterRestore: restoreFocus, bringsIntoSight: true, left }
    view.restoreClientViewState(postBatchClientViewState, options)
  }
  if (!restoreFocus) scrollToRow(operationInfos.at(-1)?.operation.data.projectid)
  return back
}

/** The same, while the user's place is the caller's affair. */
function applyOperations(step: OperationBatch, possible = sparingOthers(step)): OperationBatch | undefined {
  const done: OperationInfo[] = []
  queueTogether(() => {
    for (const info of possible) {
      const tree = info.projectTreeReference.getProjectTree()
      const operation = tree && apply(tree, info.operation)
      if (operation) done.push({ ...info, operation })
    }
  })
  letMirrorsCatchUp()
  return done.length ? { ...inverseOf({ ...step, operationInfos: done }), merge: latestMerge() } : undefined
}

/** Answers what was done. Nothing when the outline has changed so that it can't be done any more. */
function apply(tree: ProjectTree, operation: Operation): Operation | undefined {
  const { type, undo_data } = operation
  const item = tree.getItemById(operation.data.projectid!)
  const { name: previous_name, note: previous_description } = item ?? {}
  const invitation = type === "remove_shared_email" && item?.sharedInfo?.getInfoForEmail(operation.data.shared_email)
  const data = type === "edit" ? besideOthersWords(tree, operation) : operation.data
  if (!data || !tree.applyLocalOperationAndAddToPendingQueue(type, data, undo_data)) return undefined
  // Whoever has accepted the invitation since gets it back.
  if (invitation) return { ...operation, undo_data: { ...undo_data, ...invitation } }
  if (operation.type !== "edit") return operation
  // Among others' words, only the texts of this moment tell where its own stood.
  const { name, description } = data as OperationData["edit"]
  return {
    ...operation,
    data: { ...operation.data, name, description },
    undo_data: { ...undo_data, previous_name, previous_description },
  }
}

function scrollToRow(id: string | undefined) {
  const row = id && globalThis.document?.querySelector(`[projectid="${CSS.escape(id)}"]`)
  if (row) globalThis.scrollBy(0, row.getBoundingClientRect().top - scrolledToPx)
}

function pushTrimmed(step: OperationBatch | undefined) {
  if (step) undoStack = [...undoStack, step].slice(-maxSteps)
}

function forgetDeletion() {
  const messages = ioc.maybe("messages")
  // Their links would do nothing now.
  if ([MessageType.Undelete, MessageType.Cut].some(type => messages?.isCurrentMessage(type))) messages?.hideMessage()
  lastDeleteStep = null
}

const publish = () => noteInState({ undoRedo: [undoStack.length > 0, redoStack.length > 0] })
