import { expect } from "vitest"
import { invertOperation } from "../doc/operations/invert"
import type { Operation } from "../doc/operations/types"
import type { ProjectTree } from "../doc/trees/project-tree"
import { parseItemDataIntoInitializationDataFormat } from "../doc/trees/tree-snapshot"
import { outline, show } from "./outline"

export interface OperationCase {
  type: string
  data: Record<string, unknown>
  /** The outline before and after, as `outline` reads it. */
  before: string
  after: string
  /** Operations that make the outline from `before` what it needs to be, such as a share or a deletion. */
  first?: [type: string, data: Record<string, unknown>][]
}

const clientTimestamp = 1000

/** An operation as a table of cases writes it: unchecked, since cases may be malformed on purpose. */
export const written = (type: string, data: object, client_timestamp = 1) =>
  ({ type, data, client_timestamp }) as Operation

/**
 * Checks what holds for every operation: it leads from one outline to the other, undone it leaves no trace, and from
 * its stored form it can be done again, here and on a page that sees it for the first time.
 */
export function checkOperation({ type, data, before, after, first = [] }: OperationCase): ProjectTree {
  const start = () => {
    const tree = outline(before)
    const operations = first.map(([firstType, firstData]) => written(firstType, firstData, 500))
    tree.operationRunner.applyOperations(operations)
    return tree
  }
  const tree = start()
  const former = records(tree)
  const applied = tree.operationRunner.applyOperations([written(type, data, clientTimestamp)])
  expect(show(tree)).toBe(after)
  const changed = records(tree)
  const stored: Operation[] = JSON.parse(JSON.stringify(applied))

  tree.operationRunner.undoLocalOperations(stored)
  expect(records(tree), "undone").toEqual(former)
  const again = tree.operationRunner.applyOperations(stored, true, true)
  expect(records(tree), "done again").toEqual(changed)

  // The undo stack keeps inverses, and the redo stack the inverses of those.
  const undone = tree.operationRunner.applyOperations(inverses(JSON.parse(JSON.stringify(again))))
  expect(records(tree), "undone by the user").toEqual(former)
  tree.operationRunner.applyOperations(inverses(undone))
  expect(show(tree), "redone by the user").toBe(after)

  const other = start()
  other.operationRunner.applyOperations(stored)
  expect(records(other), "on another page").toEqual(changed)
  return tree
}

const inverses = (operations: Operation[]) => operations.toReversed().flatMap(invertOperation)

const records = (tree: ProjectTree) => parseItemDataIntoInitializationDataFormat(tree.rootProject)
