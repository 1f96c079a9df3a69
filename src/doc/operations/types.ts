import type { UserId } from "../model/item-record"

/** One change of an outline. `client_timestamp` null (inverses of creations) and missing are different things. */
export interface Operation<Data = any, UndoData = any> {
  type: string
  data: Data
  client_timestamp: number | null
  /** Absent when the tree's owner made the change. */
  executed_by?: UserId
  /** Added when the operation has been applied: enough to build its inverse. */
  undo_data?: UndoData
  server_data?: { was_noop?: boolean }
}

/** Operations that the service saved together. Its time and executor replace those of its operations. */
export interface OperationTransaction {
  id: number
  ops: Operation[]
  client_timestamp: number
  ex?: UserId | null
}

/** Serves an operation type that a feature adds. */
export interface OperationTypeHandler<Data = any, UndoData = any> {
  type: string
  do(data: Data, clientTimestamp: number | null, executedBy: UserId | null, quiet: boolean): UndoData
  undo(data: Data, undoData: UndoData, clientTimestamp: number | null, executedBy: UserId | null): Operation[]
}
