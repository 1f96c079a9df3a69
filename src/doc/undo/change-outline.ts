import { getCurrentBatch, type OperationBatch, setCurrentBatch } from "../operations/current-batch"
import { queueTogether } from "../operations/outbox"
import { finishOperationBatch, newBatch, startOperationBatch } from "./batches"
import { changeBehindUser } from "./behind-user"
import { joinStep } from "./undo"

export interface ChangeOptions {
  /**
   * What takes the change back: a step of the user's "own", or an earlier step that it follows from, which is undone
   * together with it. With "none" nothing does, as for a choice that is only remembered.
   */
  undoStep: "own" | "none" | OperationBatch
  /**
   * The user hasn't asked for it just now, and rows may change, come or go: a feature does it by itself, or after a wait.
   * What he has typed is saved first. His place, caret and selection stay, and so does the row in which he writes.
   */
  behindUser?: boolean
}

/** Refuses an action that waits: what it changes afterwards would belong to no step. `runInOperationBatch` takes it. */
type AtOnce<T> = T extends PromiseLike<unknown> ? never : T

/**
 * All changes of the outline run in this. What the user has just asked for is one step of undo, or a part of the step
 * that is open already; for other changes, the options tell whose they are.
 */
export function changeOutline<T>(action: () => AtOnce<T>, options: ChangeOptions = { undoStep: "own" }): T {
  const { undoStep, behindUser = false } = options
  const change = () => (undoStep === "own" ? runInOwnStep(action) : runBesideOpenStep(action, undoStep))
  return behindUser ? changeBehindUser(change, true) : change()
}

// Both close what they have opened also after a failure: a batch left open would swallow all later steps.

function runInOwnStep<T>(action: () => T): T {
  const isOpen = getCurrentBatch() !== null
  if (!isOpen) startOperationBatch()
  try {
    return queueTogether(action)
  } finally {
    if (!isOpen) finishOperationBatch()
  }
}

function runBesideOpenStep<T>(action: () => T, step: "none" | OperationBatch): T {
  const open = getCurrentBatch()
  const batch = newBatch()
  setCurrentBatch(batch)
  try {
    return queueTogether(action)
  } finally {
    setCurrentBatch(open)
    if (step !== "none") joinStep(step, batch)
  }
}

/** The names that scripts know. */
export { changeOutline as runInOperationBatchSynchronously, changeOutline as runInSynchronousOperationBatch }
