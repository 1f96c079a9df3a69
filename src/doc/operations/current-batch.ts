import { reportWarn } from "../../org/errors/report"
import type { ClientViewState } from "../../org/ports/view"
import type { ProjectTreeReference } from "../lookups/open-trees"
import type { Operation } from "./types"

export interface OperationInfo {
  operation: Operation
  projectTreeReference: ProjectTreeReference
}

/** The operations of one action of the user, which are undone together. */
export interface OperationBatch {
  /** The latest merge when it was opened: what has come from elsewhere since, undo leaves alone. */
  merge: number
  operationInfos: OperationInfo[]
  preBatchClientViewState: ClientViewState
  /** Null while the batch is open. */
  postBatchClientViewState: ClientViewState | null
}

let current: OperationBatch | null = null

export function getCurrentBatch(): OperationBatch | null {
  return current
}

/** Opens a batch, or closes the open one with null. Only undo calls this. */
export function setCurrentBatch(batch: OperationBatch | null): void {
  current = batch
}

export function addOperationToCurrentBatch(operation: Operation, projectTreeReference: ProjectTreeReference): void {
  if (current) current.operationInfos.push({ operation, projectTreeReference })
  else reportWarn("Trying to add to operation batch while none are in progress.")
}
