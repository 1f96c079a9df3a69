import type { UserId } from "../model/item-record"
import type { Operation, OperationData, OperationType } from "./types"

export function makeOperation<T extends OperationType>(
  type: T,
  data: OperationData[T],
  clientTimestamp: number | null,
  executedBy?: UserId | null,
): Operation {
  const operation = { type, data, client_timestamp: clientTimestamp } as Operation
  if (executedBy != null) operation.executed_by = executedBy
  return operation
}

export function makeOperationWithUndo<T extends OperationType>(
  type: T,
  data: OperationData[T],
  undoData: unknown,
  clientTimestamp: number | null,
  executedBy?: UserId | null,
): Operation {
  return { ...makeOperation(type, data, clientTimestamp, executedBy), undo_data: undoData }
}

/** A deep copy that carries the given undo data itself. */
export function copyOperationWithUndo<O extends Operation>(operation: O, undoData: unknown): O {
  const { undo_data: _, ...rest } = operation
  return { ...plainCopy(rest), undo_data: undoData }
}

/** Reads a field that an operation can't do without. */
export function requiredField(record: any, name: string): any {
  const value = record?.[name]
  if (value === undefined) throw new Error(`Expected field '${name}' not found.`)
  return value
}

/** What a round trip through JSON gives. Texts are shared, so a paste of thousands of items isn't written out. */
function plainCopy(value: any): any {
  if (typeof value !== "object" || value === null) return value
  if (typeof value.toJSON === "function") return plainCopy(value.toJSON())
  if (Array.isArray(value)) return value.map(entry => plainCopy(entry ?? null))
  const copy: Record<string, unknown> = {}
  for (const key of Object.keys(value)) if (value[key] !== undefined) copy[key] = plainCopy(value[key])
  return copy
}
