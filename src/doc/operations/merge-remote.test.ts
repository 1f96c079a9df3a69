/*
 * Checks how others' transactions are merged into a tree that has changes of its own which the
 * service hasn't confirmed. Own operations are taken back, the others' are applied, and the own
 * ones go on top again, with undo data and texts fitted to the new state. Clearing the pending
 * queue plays the part of the service having taken those operations; copying it to the in-flight
 * queue first plays a push that has no answer yet. Later tests put a fresh copy of the outline in
 * the place of transactions.
 */
import { expect, test, vi } from "vitest"
import { hooks } from "../../metal/registries"
import { written } from "../../testing/operation-laws"
import { outline, sharedOutline, show } from "../../testing/outline"
import { LONGEST_TEXT } from "../rules/longest-text"
import { beginPushAndPoll, getPushPollData } from "../sync/exchange/tree-exchange"
import type { ProjectTree } from "../trees/project-tree"
import { takeOverTexts } from "./merge-remote"
import type { OperationData, OperationTransaction } from "./types"

/**
 * ex is the user behind the transaction and ends up as lmb of an item it changes, which the first
 * test checks with 3. The optional third entry is what the service adds to an operation, such as
 * was_noop.
 */
const remote = (...operations: [type: string, data: object, server?: object][]): OperationTransaction => ({
  id: 7,
  client_timestamp: 900,
  ex: 3,
  ops: operations.map(([type, data, server_data]) => ({
    ...written(type, data),
    ...(server_data && { server_data }),
  })),
})
const merge = (tree: ProjectTree, transaction: OperationTransaction, isRedoWithoutRun = false) =>
  tree.operationRunner.applyConcurrentRemoteOperationTransactionsOrRefreshProjectTree(
    [transaction],
    null,
    false,
    isRedoWithoutRun,
  )
const pendingTypes = (tree: ProjectTree) => tree.getPendingOperationList().map(({ type }) => type)

test("others' changes come under one's own", () => {
  const tree = outline("a b c")
  const a = tree.getItemById("a")!
  tree.applyLocalEdit(a, "mine", null, [], [])
  tree.applyLocalMove(tree.getItemById("c")!, a, 0)
  // The edit and the move are now in flight while the creation below is pending, so the merge has
  // to take back and reapply both queues.
  tree.pendingOperationQueue.copyTo(tree.inFlightOperationQueue)
  tree.pendingOperationQueue.clear()
  const [{ id = "" } = {}] = tree.applyLocalBulkCreateChildren(a, 0, [{ nm: "new" }]).map(each => each.getItem()!)
  const created = tree.getItemById(id)

  const transaction = remote(
    ["edit", { projectid: "a", name: "theirs", description: "their note" }],
    ["move", { projectid: "b", parentid: "a", priority: 0 }],
  )
  expect(merge(tree, transaction)).toEqual({ errorEncountered: false, loadedRefreshedProjectTree: false })
  // Theirs puts b at 0 in a. The own move then puts c at 0 and the creation puts the new item at
  // 0, so each lands above the one before. The note is theirs because the own edit carried none.
  expect(show(tree)).toBe(`a(${id} c b)`)
  expect([a.name, a.note, tree.getItemById("b")!.lmb]).toEqual(["mine", "their note", 3])
  expect(tree.getItemById(id)).toBe(created)
  // The queue goes on from the new state: undone, it leads to theirs.
  tree.operationRunner.undoLocalOperations(tree.getPendingOperationList())
  tree.operationRunner.undoLocalOperations(tree.getInFlightOperationList())
  expect([show(tree), a.name]).toEqual(["a(b) c", "theirs"])
})

test("own words come on top of others', and are sent as a change of what was seen", () => {
  const tree = outline("a")
  const a = tree.getItemById("a")!
  tree.applyLocalEdit(a, "call Ann", "one", [], [])
  tree.pendingOperationQueue.clear()
  tree.applyLocalEdit(a, "call Ann ok", "", [], [])
  // Both sides started from "call Ann" and "one". The own edit added a word and emptied the note,
  // theirs added a word to each text. Both changes hold, so of the note just the added word is
  // left.
  merge(tree, remote(["edit", { projectid: "a", name: "call Ann today", description: "one two" }]))
  expect([a.name, a.note]).toEqual(["call Ann ok today", "two"])

  tree.applyLocalEdit(a, "call Ann ok today!", null, [], [])
  const { operations = [] } = beginPushAndPoll(tree)
  // seen tells how to get from the sent text to the others' text: keep start characters in front
  // and end characters at the back, and put text between them. For the name, the first 9
  // characters and "today" give "call Ann today"; for the note, "one " before the last 3 gives
  // "one two". The array has to match in length too, so both edits have become one operation.
  expect(operations.map(({ data }) => data)).toMatchObject([
    {
      name: "call Ann ok today!",
      description: "two",
      seen: { name: { start: 9, end: 0, text: "today" }, description: { start: 0, end: 3, text: "one " } },
    },
  ])
  expect(getPushPollData(tree)!.operations).toEqual(operations)
  tree.operationRunner.undoLocalOperations(tree.getInFlightOperationList())
  expect([a.name, a.note]).toEqual(["call Ann today", "one two"])
})

test("a text that can't be merged, or a word that both replaced, tells the service that the other one was unseen", () => {
  const tree = outline("a")
  const a = tree.getItemById("a")!
  // Two characters times a quarter of the limit make half the limit: short enough to stay in one
  // item, yet too long to be merged word by word.
  const long = (letter: string) => `${letter} `.repeat(LONGEST_TEXT / 4)
  tree.applyLocalEdit(a, null, long("x"), [], [])
  tree.pendingOperationQueue.clear()
  tree.applyLocalEdit(a, "short", long("y"), [], [])
  const unseen = () => tree.getPendingOperationList().map(({ data }) => (data as OperationData["edit"]).unseen)
  merge(tree, remote(["complete", { projectid: "a" }]))
  // A change that leaves the texts alone sets no flag.
  expect(unseen()).toEqual([undefined])
  merge(tree, remote(["edit", { projectid: "a", description: "theirs" }]))
  expect(a.note).toBe(long("y"))
  expect(unseen()).toEqual([{ description: true }])
  merge(tree, remote(["edit", { projectid: "a", name: "theirs" }]))
  expect(a.name).toBe("short")
  expect(unseen()).toEqual([{ name: true, description: true }])
  // The word that both replaced stays the own one, but the word added behind it can be merged. The
  // flag for the name stays set even so.
  merge(tree, remote(["edit", { projectid: "a", name: "theirs too" }]))
  expect(a.name).toBe("short too")
  // Typing on doesn't make it seen.
  tree.applyLocalEdit(a, "short too!", null, [], [])
  expect(unseen()).toEqual([{ name: true, description: true }])
})

test("where the service has made another text of an own edit, that holds", () => {
  const tree = outline("a b")
  const [a, b] = ["a", "b"].map(id => tree.getItemById(id)!)
  tree.applyLocalEdit(b!, "unsent", null, [], [])
  const edits = ["a", "b"].map((projectid): [string, object] => ["edit", { projectid, name: "theirs" }])
  // The last operation is an edit that the service ran without effect, so a takes the text from
  // before it. b still has an unsent edit, and its text must go on showing that.
  takeOverTexts(tree, remote(...edits, ["edit", { projectid: "a", name: "refused" }, { was_noop: true }]))
  expect([a!.name, b!.name]).toEqual(["theirs", "unsent"])
})

test("what no longer applies leaves the queue", () => {
  const tree = outline("a b(c)")
  tree.applyLocalMove(tree.getItemById("a")!, tree.getItemById("c")!, 0)
  tree.applyLocalComplete(tree.getItemById("b")!)
  // Theirs puts b into a, so the own move would now put a under c, inside itself. It is dropped
  // without counting as an error, and the completion of b stays.
  expect(merge(tree, remote(["move", { projectid: "b", parentid: "a", priority: 0 }])).errorEncountered).toBe(false)
  expect(show(tree)).toBe("a(b(c))")
  expect(pendingTypes(tree)).toEqual(["complete"])

  tree.applyLocalBulkCreateChildren(tree.getItemById("c")!, 0, [{ nm: "x" }])
  // With c gone the creation has no parent to go into, so it leaves the queue as well.
  merge(tree, remote(["delete", { projectid: "c" }]))
  expect([show(tree), pendingTypes(tree)]).toEqual(["a(b)", ["complete"]])
})

test("a merge that fails midway keeps the user's words", () => {
  const tree = outline("a b")
  tree.applyLocalEdit(tree.getItemById("a")!, "mine", null, [], [])
  // Copied, so the comparison below can't succeed merely because both sides are the same list.
  const queued = [...tree.getPendingOperationList()]
  const transaction = remote(["complete", { projectid: "b" }], ["edit", { projectid: "gone", name: "x" }])
  expect(merge(tree, transaction).errorEncountered).toBe(true)
  expect(tree.getItemById("a")!.name).toBe("mine")
  expect(tree.getPendingOperationList()).toEqual(queued)
})

test("what the stored outline was too old for stays in the queue, and doesn't keep others' changes out", () => {
  const tree = outline("a")
  tree.pendingOperationQueue.setList([
    { ...written("undelete", { projectid: "gone", parentid: "a", priority: 0 }), undo_data: {} },
  ])
  // The tree has no deleted item of that id, so the undelete can't be applied. It stays queued
  // without having changed anything, and the merge has to cope with that.
  tree.operationRunner.reconstructTreeStateFromUserstorageOperations([])
  expect(merge(tree, remote(["edit", { projectid: "a", name: "theirs" }])).errorEncountered).toBe(false)
  expect([tree.getItemById("a")!.name, pendingTypes(tree)]).toEqual(["theirs", ["undelete"]])
})

test("operations that the service ran before aren't done twice", () => {
  const tree = outline("a b c")
  tree.inFlightOperationQueue.setList(
    tree.operationRunner.applyOperations([
      { type: "move", data: { projectid: "a", parentid: "None", priority: 2 }, client_timestamp: 5 },
    ]),
  )
  // The first operation is the own move that is still in flight. Put on once more after the
  // delete, it would look for an item that is gone.
  const ran = remote(["move", { projectid: "a", parentid: "None", priority: 2 }], ["delete", { projectid: "a" }])
  expect(merge(tree, ran, true).errorEncountered).toBe(false)
  expect(show(tree)).toBe("b c")
})

test("operations without effect are skipped, and a feature that fails stops nothing", () => {
  const tree = outline("a")
  const step = vi.fn(() => {
    throw new Error("feature")
  })
  hooks.middleware("operation:subtree:create", step)
  // Each of the three could upset a merge: the delete is marked as without effect and must leave a
  // in place, the hook throws while x is created, and the last type is made up here.
  merge(
    tree,
    remote(
      ["delete", { projectid: "a" }, { was_noop: true }],
      ["create", { projectid: "x", parentid: "a", priority: 0 }],
      ["their_plugin", {}],
    ),
  )
  expect(step).toHaveBeenCalled()
  expect(show(tree)).toBe("a(x)")
})

test("an unsent placeholder survives a merge", () => {
  const tree = outline("a b")
  tree.applyLocalMakeSharedSubtreePlaceholder("a", "S")
  merge(tree, remote(["move", { projectid: "b", parentid: "None", priority: 0 }]))
  expect([show(tree), pendingTypes(tree)]).toEqual(["b a", ["make_shared_subtree_placeholder"]])
  expect(tree.getSharedSubtreePlaceholder("S")).toBe(tree.getItemById("a"))
})

// The answer is true when an undelete names an item that neither the tree nor an earlier creation
// in the transactions knows. A creation counts at any depth of its records, but not when it is
// marked was_noop. Text that isn't valid JSON gives false instead of an error.
test.each([
  ["undelete", false, [["undelete", { projectid: "a", parentid: "None" }]]],
  ["undelete", true, [["undelete", { projectid: "far", parentid: "None" }]]],
  [
    "undelete",
    false,
    [
      ["bulk_create", { project_trees: '[{"id":"x","ch":[{"id":"far"}]}]' }],
      ["undelete", { projectid: "far" }],
    ],
  ],
  [
    "undelete",
    true,
    [
      ["bulk_create", { project_trees: '[{"id":"far"}]' }, { was_noop: true }],
      ["undelete", { projectid: "far" }],
    ],
  ],
  ["unreadable", false, [["bulk_create", { project_trees: "[" }]]],
] as const)("%s of something unknown: %s", (_name, expected, operations) => {
  const transaction = remote(...(operations as unknown as [string, object][]))
  expect(outline("a").operationRunner.operationTransactionsContainUndeleteOfUnknownProject([transaction])).toBe(
    expected,
  )
})

test("a fresh copy takes the tree's place, with the unsent operations on top", () => {
  const tree = outline("a b")
  tree.rootProject.setMetadata(metadata => {
    Object.assign(metadata, { css: "x" })
  })
  tree.applyLocalDelete(tree.getItemById("b")!)
  tree.pendingOperationQueue.clear()
  tree.applyLocalEdit(tree.getItemById("a")!, "mine", null, [], [])
  // The copy puts a below c under another name and has no metadata for the root. The place comes
  // from the copy and the name from the unsent edit, css is carried over from the old root, and
  // the deleted b is forgotten.
  const refreshed = {
    refreshedRootProject: { id: "None", nm: "Home" },
    refreshedRootProjectChildren: [{ id: "c", ch: [{ id: "a", nm: "theirs" }] }],
  }
  const result = tree.operationRunner.applyConcurrentRemoteOperationTransactionsOrRefreshProjectTree(
    [],
    refreshed,
    true,
  )
  expect(result).toEqual({ errorEncountered: false, loadedRefreshedProjectTree: true })
  expect([show(tree), tree.getItemById("a")!.name]).toEqual(["c(a)", "mine"])
  expect(tree.rootProject.metadata.toJSON().css).toBe("x")
  expect(tree.getDeletedItemById("b")).toBeUndefined()
})

test("a fresh copy goes on showing the lists that others share", () => {
  const tree = outline("a b")
  tree.applyLocalMakeSharedSubtreePlaceholder("b", "S")
  tree.pendingOperationQueue.clear()
  const shared = sharedOutline("r(x)", "S")
  tree.operationRunner.loadRefreshedProjectTree({
    refreshedRootProject: { id: "None", nm: "Home" },
    refreshedRootProjectChildren: [{ id: "a", ch: [{ id: "b", as: "S" }] }],
  })
  // b comes from the copy, which gives it S again, so it has to be joined to the shared outline
  // that is already open.
  expect(tree.getItemById("b")!.children).toEqual(shared.rootProject.ch)
})

test("metadata go back to what they were before an unsent change, with all keys that follow from others", () => {
  const tree = outline("a")
  const a = tree.getItemById("a")!
  tree.applyLocalEdit(
    a,
    null,
    null,
    [{ op: "add", path: ["mirror"], value: { mirrorRootIds: { m: true } } }],
    [{ op: "remove", path: ["mirror"] }],
  )
  // The patch doesn't name virtualRootIds; it follows from mirror. The inverse patch names mirror
  // alone, yet undo must take both away.
  expect(a.metadata.virtualRootIds).toEqual({ m: true })
  tree.operationRunner.undoLocalOperations(tree.getPendingOperationList())
  expect(a.metadata.toJSON()).toEqual({})
})

test("an unsent end of a share is taken back with the share's settings", () => {
  const tree = outline("a")
  const a = tree.getItemById("a")!
  tree.applyLocalShare(a)
  tree.applyLocalAddSharedUrl(a, 2)
  tree.pendingOperationQueue.clear()
  tree.applyLocalUnshare(a)
  // Their operation needs the link that the unsent unshare has removed here. Taking back the
  // unshare must therefore restore sharedInfo with its link; theirs then applies, and the unshare
  // on top leaves null.
  const isMerged = !merge(tree, remote(["remove_shared_url", { projectid: "a" }])).errorEncountered
  expect([isMerged, a.sharedInfo]).toEqual([true, null])
})

test("a creation that others have run, changed and deleted meanwhile makes a new item", () => {
  const tree = outline("b")
  tree.applyLocalBulkCreateChildren(tree.rootProject, 0, [{ id: "x", nm: "x" }])
  const id = tree.rootProject.ch[0]!.id
  const project_trees = JSON.stringify([{ id, nm: "x" }])
  merge(
    tree,
    remote(
      ["bulk_create", { parentid: "None", starting_priority: 0, project_trees }],
      ["move", { projectid: "b", parentid: id, priority: 0 }],
      ["delete", { projectid: id }],
    ),
  )
  // Their delete takes b along, since b stood below the item by then. The own creation makes the
  // item anew from its record, so it comes back without b.
  expect(show(tree)).toBe(id)
})

test("what a fresh copy doesn't know stays in the queue for the service, which knows deleted items", () => {
  const tree = outline("a b")
  tree.applyLocalDelete(tree.getItemById("b")!)
  tree.pendingOperationQueue.clear()
  tree.applyLocalUndelete("b", tree.rootProject, 1)
  tree.applyLocalEdit(tree.getItemById("b")!, "words", null, [], [])
  const refreshed = {
    refreshedRootProject: { id: "None", nm: "Home" },
    refreshedRootProjectChildren: [{ id: "a" }],
  }
  tree.operationRunner.loadRefreshedProjectTree(refreshed)
  // The copy lacks b, so neither operation shows. Dropping them would lose the undelete and the
  // words typed after it.
  expect([show(tree), pendingTypes(tree)]).toEqual(["a", ["undelete", "edit"]])
  merge(tree, remote(["create", { projectid: "c", parentid: "a", priority: 0 }]))
  expect([show(tree), pendingTypes(tree)]).toEqual(["a(c)", ["undelete", "edit"]])

  // Somebody else has brought it back: the words go on from what their writer saw.
  const children = [{ id: "a" }, { id: "b", nm: "b" }]
  tree.operationRunner.loadRefreshedProjectTree({ ...refreshed, refreshedRootProjectChildren: children })
  expect(tree.getItemById("b")!.name).toBe("words")
  // The name in this copy is the one the writer saw before typing, so nothing of others' went
  // unseen.
  expect(tree.getPendingOperationList().at(-1)!.data).not.toHaveProperty("unseen")
})
