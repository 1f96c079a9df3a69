/*
 * Checks what a user's change does on its way through applyLocalOperation: the place it sends, the
 * undo data it keeps, what lands in the pending queue and how often the scheduler is called. Trees
 * are built from short outline strings, changed through their applyLocal methods and printed again
 * with show, so an expected string is a whole outline. changeOutline groups changes into one step
 * that undo takes back. The schedule mock is shared, so it is cleared before each test to keep the
 * counts apart.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { schedulerPort } from "../../org/ports/scheduler"
import { outline, sharedOutline, show } from "../../testing/outline"
import { LONGEST_TEXT } from "../rules/longest-text"
import { isInOperationBatch } from "../undo/batches"
import { changeOutline } from "../undo/change-outline"
import { undo } from "../undo/undo"
import { getCurrentBatch } from "./current-batch"
import { registerOperationType } from "./operation-types"

const schedule = vi.fn()
beforeEach(() => {
  schedule.mockClear()
  schedulerPort.bind({ schedule })
})

// The place is given as counted before the move but sent as counted without the item. c stands at
// 2, so 5 under the same parent is sent as 4, while 1 lies above c and stays 1. Under another
// parent nothing shifts, so 3 stays 3 even though a has no children yet.
test.each([
  { from: "c", to: "None", priority: 5, sent: 4, after: "a b d e c" },
  { from: "c", to: "None", priority: 1, sent: 1, after: "a c b d e" },
  { from: "c", to: "a", priority: 3, sent: 3, after: "a(c) b d e" },
])("moving $from to $priority under $to sends $sent", ({ from, to, priority, sent, after }) => {
  const tree = outline("a b c d e")
  expect(tree.applyLocalMove(tree.getItemById(from)!, tree.getItemById(to)!, priority)).toBe(sent)
  expect(show(tree)).toBe(after)
  expect(tree.getPendingOperationList()[0]!.data.priority).toBe(sent)
})

test("a move of several counts those that leave their place before the target", () => {
  const tree = outline("p(a b c d e) x")
  const items = ["a", "b", "x"].map(id => tree.getItemById(id)!)
  // a and b leave places above 4 while x comes from outside p, so 4 - 2 = 2. Without the moved
  // items p holds c d e, and place 2 is right below d.
  expect(tree.applyLocalBulkMove(items, tree.getItemById("p")!, 4)).toBe(2)
  expect(show(tree)).toBe("p(c d a b x e)")
})

// The second move finds b and d side by side at the top, and its undo leads back just there. Only
// the first move knows their two different parents, so the later move has to be undone before the
// earlier one.
test("items of several parents that are moved on together can be taken back for a merge", () => {
  const tree = outline("a(b) c d e")
  const items = ["b", "d"].map(id => tree.getItemById(id)!)
  tree.applyLocalBulkMove(items, tree.rootProject, 0)
  tree.applyLocalBulkMove(items, tree.getItemById("e")!, 0)
  expect(show(tree)).toBe("a c e(b d)")
  tree.operationRunner.undoLocalOperations(tree.getPendingOperationList())
  expect(show(tree)).toBe("a(b) c d e")
})

test.each([
  { name: "words", part: "word " },
  { name: "no blanks", part: "😀" },
  { name: "formats", part: "<b>a</b> &amp; " },
  { name: "links", part: '<a href="https://example.org/">two words</a>' },
])("a text of $name that is too long goes on in new items below, and one step of undo takes them away", ({ part }) => {
  const tree = outline("a(b)")
  const item = tree.getItemById("a")!
  const text = part.repeat((2.2 * LONGEST_TEXT) / part.length)
  changeOutline(() => item.applyLocalEdit(null, text))
  // The new items are made at place 0, above b. The last child is therefore b itself and is left
  // out, which leaves the item and two new ones: three pieces for 2.2 times the limit.
  const notes = [item, ...item.children.slice(0, -1)].map(({ note }) => note)
  expect(notes).toHaveLength(3)
  expect(notes.filter(({ length }) => length > LONGEST_TEXT)).toEqual([])
  expect(notes.join("") === text).toBe(true)
  undo()
  expect([show(tree), item.note]).toEqual(["a(b)", ""])
})

test("what a command has changed before it fails is sent, since it shows", () => {
  const tree = outline("a b")
  const command = () =>
    changeOutline(() => {
      tree.applyLocalComplete(tree.getItemById("a")!)
      throw new Error("odd")
    })
  expect(command).toThrow("odd")
  expect(tree.getItemById("a")!.isCompleted).toBe(true)
  tree.applyLocalComplete(tree.getItemById("b")!)
  expect(tree.getPendingOperationList().map(({ data }) => data.projectid)).toEqual(["a", "b"])
  // The failed command and the change after it make two calls. Two changes inside one
  // changeOutline, as in the next test, make one.
  expect(schedule).toHaveBeenCalledTimes(2)
})

test("every change is stamped, queued, kept for undo and announced to sync", () => {
  const tree = outline("a")
  const shared = sharedOutline("s(b)", "S")
  Object.assign(tree.getItemById("a")!, { gid: "guide" })
  changeOutline(() => {
    tree.applyLocalComplete(tree.getItemById("a")!)
    shared.applyLocalComplete(shared.getItemById("b")!)
    expect(getCurrentBatch()!.operationInfos.map(info => info.projectTreeReference.getProjectTree())).toEqual([
      tree,
      shared,
    ])
  })
  // The user owns this tree, so the operation has no executed_by. In the shared outline the user
  // isn't the owner and is named.
  const [own] = tree.getPendingOperationList()
  expect(own).toEqual({
    type: "complete",
    data: { projectid: "a" },
    client_timestamp: tree.getCurrentClientTimestamp(),
    undo_data: { previous_last_modified: 5, previous_last_modified_by: null, previous_completed: false },
  })
  expect(shared.getPendingOperationList()[0]!.executed_by).toBe(1)
  expect(tree.getItemById("a")!.gid).toBeUndefined()
  expect(schedule).toHaveBeenCalledTimes(1)

  expect(undo()).toBe(true)
  expect([tree.getItemById("a")!.isCompleted, shared.getItemById("b")!.isCompleted]).toEqual([false, false])
  // Undo takes nothing out of the queues. It adds the opposite change behind the first, hence two
  // operations in each.
  expect([tree, shared].map(({ pendingOperationQueue }) => pendingOperationQueue.getLength())).toEqual([2, 2])
})

test("a failing change queues nothing; as a step of undo it answers false", () => {
  const tree = outline("a")
  const data = { projectid: "gone" }
  // Without undo data the error reaches the caller. With it, applyLocalOperation reports the error
  // and answers false. Both ways end before queueOperations.
  expect(() => tree.applyLocalOperationAndAddToPendingQueue("complete", data)).toThrow("No project tree object")
  expect(tree.applyLocalOperationAndAddToPendingQueue("complete", data, { previous_completed: false })).toBe(false)
  expect(tree.hasUnsavedData()).toBe(false)
})

declare module "./types" {
  interface OperationData {
    "local:test": { value: number }
  }
}

test("a change of this page alone is applied and can be undone, but isn't sent", () => {
  const values: number[] = []
  registerOperationType({
    type: "local:test",
    // push answers the new length, here 1, so the undo data becomes { value: -1 }.
    do: ({ value }) => ({ value: -values.push(value) }),
    undo: () => [],
  })
  const tree = outline("a")
  changeOutline(() => {
    tree.applyLocalOperationAndAddToPendingQueue("local:test", { value: 4 })
    expect(getCurrentBatch()!.operationInfos[0]!.operation.undo_data).toEqual({ value: -1 })
  })
  // The scheduler is called although nothing is queued, since queueOperations still runs, with an
  // empty list.
  expect([values, tree.hasUnsavedData(), schedule.mock.calls.length]).toEqual([[4], false, 1])
})

test("new items get ids that no item has, the time and their creator", () => {
  vi.useFakeTimers({ toFake: ["Date"] })
  const tree = outline("a(b)")
  const parent = tree.getItemById("a")!
  // b is in the tree already and free occurs twice. Top-level records get their ids before
  // anything below them, so the second record keeps free and the child of x gets a new id.
  const records = [{ nm: "x", ch: [{ id: "b", nm: "y" }, { id: "free" }] }, { id: "free" }]
  const references = tree.applyLocalBulkCreateChildren(parent, 1, records)
  const [x, second] = references.map(reference => reference.getItem()!)
  expect(x!.children.map(({ nm, ct, cb }) => [nm, ct, cb])).toEqual([
    ["y", tree.getCurrentClientTimestamp(), 1],
    [undefined, tree.getCurrentClientTimestamp(), 1],
  ])
  expect(new Set(["b", ...x!.children.map(({ id }) => id), second!.id]).size).toBe(4)

  const child = tree.applyLocalCreateChild(parent, 0)!
  expect([child.getPriority(), isInOperationBatch()]).toEqual([0, false])
  vi.useRealTimers()
})

test("a link keeps its token when its level changes, and is gone once its making is undone", () => {
  const tree = outline("a")
  const item = tree.getItemById("a")!
  expect(() => tree.applyLocalAddSharedUrl(item, 1)).toThrow("'add_shared_url' applied to an item that isn't shared.")
  tree.applyLocalShare(item)
  const link = () => [item.sharedInfo!.getUrlAccessToken(), item.sharedInfo!.getUrlSharingPermissionLevel()]
  changeOutline(() => tree.applyLocalAddSharedUrl(item, 1))
  const [token] = link()
  expect(token).toMatch(/^[A-Za-z0-9]{16}$/)
  tree.applyLocalAddSharedUrl(item, 3)
  expect(link()).toEqual([token, 3])
  // The level was changed outside changeOutline, so the step undone here is the one that made the
  // link, and the token goes with it.
  undo()
  expect(link()).toEqual([null, null])
})
