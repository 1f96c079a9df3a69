import type { Item } from "../../classes/item"
import type { UserId } from "../../model/item-record"
import type { ProjectTree } from "../../trees/project-tree"
import type { OperationData, OperationType } from "../types"

/** How an operation is applied. */
export interface Application {
  tree: ProjectTree
  clientTimestamp: number | null
  executedBy: UserId | null
  /** The start replays stored operations: tag counts, rows and dialogs come later, for the whole outline. */
  quiet: boolean
  /** The operation was undone here and is done again: what it had made comes back instead of being made anew. */
  asRedo: boolean
}

/** Applies the data of one operation type and answers what its inverse needs to know. */
export type Apply<T extends OperationType> = (data: OperationData[T], by: Application) => unknown

/** Who changed an item last, before the operation. */
export function previousStamp(item: Item) {
  return { previous_last_modified: item.lm ?? null, previous_last_modified_by: item.lmb ?? null }
}
