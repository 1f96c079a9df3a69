/*
 * Checks that an operation split as far as possible has the same effect as the whole, both when
 * applied and when undone. Each case runs the whole operation on a small outline, notes the
 * records before and after, then repeats both directions with the parts.
 */
import { expect, test } from "vitest"
import { written } from "../../testing/operation-laws"
import { outline, readRecords } from "../../testing/outline"
import { parseItemDataIntoInitializationDataFormat } from "../trees/tree-snapshot"
import { divideOperation } from "./divide"
import type { Operation } from "./types"

/**
 * Splits again and again, keeping the order, until a part comes back as a list of one, the sign
 * that nothing more can be taken apart.
 */
const smallestParts = (operation: Operation): Operation[] => {
  const parts = divideOperation(operation)
  return parts.length > 1 ? parts.flatMap(smallestParts) : parts
}

const creation = (text: string, place: object) =>
  written("bulk_create", { project_trees: JSON.stringify(readRecords(text)), ...place })
const move = (ids: string[], place: object) => written("bulk_move", { projectids_json: JSON.stringify(ids), ...place })

// The paste has eight items with a name each. Every item ends as one creation without text and one
// edit that sets the name, which makes 16 parts. The deep paste has four items and so 8 parts.
// Moves end with one part for each item, and the edit with its metadata, name and description
// apart.
test.each([
  {
    name: "a paste",
    operation: creation("x(y(z w) v) u t(s)", { parentid: "a", starting_priority: 1, after: "b" }),
    parts: 16,
  },
  { name: "a deep paste", operation: creation("x(y(z(w)))", { parentid: "None", starting_priority: 0 }), parts: 8 },
  {
    name: "a move of several",
    operation: move(["c", "e", "b"], { parentid: "None", priority: 1, after: "a" }),
    parts: 3,
  },
  { name: "a move within one parent", operation: move(["d", "b"], { parentid: "a", priority: 0 }), parts: 2 },
  {
    name: "an edit",
    operation: written("edit", {
      projectid: "b",
      name: "x",
      description: "y",
      metadataPatches: [{ op: "add", path: ["k"], value: 1 }],
      metadataInversePatches: [{ op: "remove", path: ["k"] }],
    }),
    parts: 3,
  },
])("$name does the same in parts, and can be taken back by them", ({ operation, parts }) => {
  const start = () => outline("a(b c d) e f")
  const tree = start()
  const records = (from = tree) => parseItemDataIntoInitializationDataFormat(from.rootProject)
  const [applied] = tree.operationRunner.applyOperations([operation]) as [Operation]
  const changed = records()
  tree.operationRunner.undoLocalOperations([applied])
  const former = records()
  // Brings the tree back to the changed state, from which the parts are then undone.
  tree.operationRunner.applyOperations([applied], true, true)

  // Divided from the applied operation, because only that one carries the undo data the parts must
  // share out.
  const divided = smallestParts(applied)
  expect(divided).toHaveLength(parts)
  tree.operationRunner.undoLocalOperations(divided)
  expect(records()).toEqual(former)
  tree.operationRunner.applyOperations(divided, true, true)
  expect(records()).toEqual(changed)

  // A fresh outline shows that the parts also work where the whole operation was never applied.
  const other = start()
  other.operationRunner.applyOperations(divided)
  expect(records(other)).toEqual(changed)
})
