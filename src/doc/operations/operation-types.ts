import type { OperationType, OperationTypeHandler } from "./types"

const handlers = new Map<string, OperationTypeHandler>()

/** Adds an operation type of a feature. The built-in types are looked up first, so they can't be replaced. */
export function registerOperationType<T extends OperationType, UndoData>(
  handler: OperationTypeHandler<T, UndoData>,
): void {
  handlers.set(handler.type, handler)
}

export function getOperationType(type: string): OperationTypeHandler | undefined {
  return handlers.get(type)
}

/** Types that change only this page: they can be undone, but are never sent. */
export function isLocalOperationType(type: string): boolean {
  return type.startsWith("local:")
}
