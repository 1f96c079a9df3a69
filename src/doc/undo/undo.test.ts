import { beforeEach, expect, test, vi } from "vitest"
import { view } from "../../org/ports/view"
import { getAppState, initializeAppState } from "../../org/state/store"
import { addOperationToCurrentBatch } from "../operations/current-batch"
import type { Operation } from "../operations/types"
import {
  finishOperationBatch,
  isInOperationBatch,
  runInOperationBatch,
  runInOperationBatchSynchronously,
  startOperationBatch,
} from "./batches"
import { clearStacks, redo, undo, undoLastDeleteTriggeringDropdown } from "./undo"

/** A tree of one item. */
let text: string
let isCompleted: boolean
const tree = {
  getItemById: () => ({ name: text }),
  applyLocalOperationAndAddToPendingQueue(type: string, data: any) {
    if (type === "edit") text = data.name
    else isCompleted = type === "complete"
    return true
  },
}
const reference = { getProjectTree: () => tree } as any

function type(name: string) {
  const operation: Operation = {
    type: "edit",
    data: { projectid: "a", name },
    undo_data: { previous_name: text },
    client_timestamp: 1,
  }
  text = name
  addOperationToCurrentBatch(operation, reference)
}
const step = (...names: string[]) => runInOperationBatchSynchronously(() => names.forEach(type))

beforeEach(() => {
  initializeAppState({})
  clearStacks()
  text = ""
  view.bind({ saveEditingContent: () => {}, restoreClientViewState: () => {} })
})

test("undoes and redoes whole steps, and tells what is possible", () => {
  step("a", "ab")
  step("abc")
  expect(getAppState().undoRedo).toEqual([true, false])
  expect([undo(), text, undo(), text, undo(), text]).toEqual([true, "ab", true, "", false, ""])
  expect([redo(), text, redo(), text, redo(), text]).toEqual([true, "ab", true, "abc", false, "abc"])

  undo()
  expect(getAppState().undoRedo).toEqual([true, true])
  step("new")
  expect(getAppState().undoRedo).toEqual([true, false])
})

test("a text that somebody else has changed since stays", () => {
  step("a")
  step("ab")
  text = "ab and more"
  expect([undo(), text, redo(), text]).toEqual([true, "ab and more", true, "ab and more"])
})

test("a step that changes more than a text is done whole or, when somebody else has changed the text since, not at all", () => {
  runInOperationBatchSynchronously(() => {
    for (const name of ["a", "ab"]) type(name)
    isCompleted = true
    const undo_data = { previous_completed: false }
    addOperationToCurrentBatch(
      { type: "complete", data: { projectid: "a" }, undo_data, client_timestamp: 1 },
      reference,
    )
  })
  expect([undo(), text, isCompleted, redo(), text, isCompleted]).toEqual([true, "", false, true, "ab", true])
  text = "ab and more"
  expect([undo(), text, isCompleted, redo(), text, isCompleted]).toEqual([true, text, true, true, text, true])
})

test("a failing action ends its own batch only", async () => {
  const fail = () => {
    type("half")
    throw new Error("failed")
  }
  await expect(runInOperationBatch(async () => fail())).rejects.toThrow("failed")
  expect(isInOperationBatch()).toBe(false)

  startOperationBatch()
  expect(() => runInOperationBatchSynchronously(fail)).toThrow("failed")
  expect(isInOperationBatch()).toBe(true)
  finishOperationBatch()
  undo()
  undo()
  expect(text).toBe("")
})

test("saves the text being edited as a step before the batch", () => {
  view.bind({
    saveEditingContent() {
      startOperationBatch(true)
      type("typed")
      finishOperationBatch()
    },
  })
  startOperationBatch()
  type("action")
  finishOperationBatch()
  view.bind({ saveEditingContent: () => {} })
  undo()
  expect(text).toBe("typed")
})

test("an empty batch leaves no step, and only a redo trims the steps", () => {
  for (let count = 1; count <= 150; count++) step(String(count))
  step()
  undo()
  redo()
  let undone = 0
  while (undo()) undone += 1
  expect(undone).toBe(100)
})

test("the last deletion can be taken back on its own, and a view state comes with each step", () => {
  const restore = vi.fn()
  startOperationBatch()
  type("deleted")
  finishOperationBatch(true)
  view.bind({ restoreClientViewState: restore })
  undoLastDeleteTriggeringDropdown()
  expect([text, restore.mock.calls.length]).toEqual(["", 1])
  undoLastDeleteTriggeringDropdown()
  expect(restore).toHaveBeenCalledTimes(1)
  undo()
  expect(text).toBe("deleted")
})
