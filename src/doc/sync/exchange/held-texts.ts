import { divideOperation } from "../../operations/divide"
import type { Operation } from "../../operations/types"
import type { ProjectTree } from "../../trees/project-tree"

/**
 * Texts that were too large to be sent, even alone. They stay in their queue while all else goes, until a shorter one
 * takes their place or the page starts again.
 */
const held = new Set<string>()

const textsOf = ({ type, data }: Operation): string[] =>
  type === "edit" ? [data.name, data.description].filter(text => text !== undefined) : []

/** Whether nothing of the operation can go. */
export function isHeld(operation: Operation): boolean {
  const texts = held.size ? textsOf(operation) : []
  return texts.length > 0 && texts.every(text => held.has(text))
}

/** Holds the largest of the operations back, when it is a text. Answers the id of its item. */
export function holdText(operations: readonly Operation[]): string | undefined {
  const sizeOf = ({ data }: Operation) => JSON.stringify(data).length
  const [largest] = operations.toSorted((a, b) => sizeOf(b) - sizeOf(a))
  const [text] = largest ? textsOf(largest) : []
  if (!text) return undefined
  held.add(text)
  return largest!.data.projectid
}

/** Held texts of deleted items: undoing the deletion brings them back, and nobody else will miss them. */
const ofDeletedItems = new WeakMap<ProjectTree, Operation[]>()

/** Parts what waits to be sent into what can go and what is held. */
export function partHeld(
  tree: ProjectTree,
  operations: Operation[],
  isDeleted: (id: string) => boolean,
): { sendable: Operation[]; held: Operation[] } {
  if (!held.size) return { sendable: operations, held: [] }
  const sendable: Operation[] = []
  let kept = ofDeletedItems.get(tree) ?? []
  // A short text that was typed after a held one may have joined its operation.
  const single = (operation: Operation) =>
    textsOf(operation).some(text => held.has(text)) ? divideOperation(operation) : operation
  for (const operation of operations.flatMap(single)) {
    const replaced = kept.filter(former => replaces(operation, former))
    kept = kept.filter(former => !replaced.includes(former))
    // The service never had the text that it replaces here.
    const next = replaced.reduce(withUndoOf, operation)
    if (isHeld(next)) kept.push(next)
    else sendable.push(next)
  }
  const isOfDeleted = ({ data }: Operation) => isDeleted(data.projectid!)
  ofDeletedItems.set(tree, kept.filter(isOfDeleted))
  return { sendable, held: kept.filter(operation => !isOfDeleted(operation)) }
}

/** A held operation changes one text and nothing else. */
function replaces(operation: Operation, former: Operation): boolean {
  if (operation.type !== "edit" || former.type !== "edit" || operation.data.projectid !== former.data.projectid) {
    return false
  }
  return (["name", "description"] as const).some(
    field => operation.data[field] !== undefined && former.data[field] !== undefined,
  )
}

function withUndoOf(operation: Operation, { undo_data }: Operation): Operation {
  if (!operation.undo_data || !undo_data) return operation
  const previous = Object.entries(undo_data).filter(([name]) => /^previous_(name|description)$/.test(name))
  return { ...operation, undo_data: { ...operation.undo_data, ...Object.fromEntries(previous) } }
}
