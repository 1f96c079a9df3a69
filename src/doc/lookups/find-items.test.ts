/*
 * Checks how an id, a short id or a reference's text leads to an item when several open trees may
 * hold it, and how a shared tree appears in the main one through a placeholder. The trees are
 * registered globally, so the order in which they are searched decides the answers. Before each
 * test a main tree and a shared one are set up that both hold an item with the same id; some tests
 * then build an outline of their own.
 */
import { beforeEach, expect, test } from "vitest"
import { outline, sharedOutline } from "../../testing/outline"
import type { Item } from "../classes/item"
import { isItemVisible } from "../classes/item-visibility"
import type { ProjectTree } from "../trees/project-tree"
import {
  findItemByProjectIdGlobally,
  findProjectIdByTruncatedProjectIdGlobally,
  getProjectReferenceFromUniqueIdentifierWithTruncatedProjectIds as readIdentifier,
  resolveTruncatedVirtualProjectId,
} from "./find-items"
import { DEFUNCT_PROJECT_TREES, forEachProjectTree, getMainProjectTree, PROJECT_TREES } from "./open-trees"

/**
 * Pads to the twelve characters of the last group: "b" becomes "00000000000b", which is also the
 * short id that the tests look up.
 */
const guid = (last: string) => `00000000-0000-0000-0000-${last.padStart(12, "0")}`
let main: ProjectTree
let shared: ProjectTree

beforeEach(() => {
  main = outline(`${guid("a")}(${guid("b")}) ${guid("c")}`)
  // From here on "c" is the place in the main tree where the share "S" is shown, so it has to be
  // marked before tests look at its children.
  main.applyLocalMakeSharedSubtreePlaceholder(guid("c"), "S")
  shared = sharedOutline(`${guid("root")}(${guid("b")})`, "S")
})

test("of all trees, shared ones come first, by their numbers, but the user's own item is found before another's", () => {
  // Enough trees for numbers of two digits: compared as text, "10" would come before "9".
  const trees = Array.from({ length: 10 }, (_, count) => sharedOutline(`x${count}`, `X${count}`))
  const order: ProjectTree[] = []
  forEachProjectTree(tree => order.push(tree))
  expect(order).toEqual([shared, ...trees, main])
  expect(findItemByProjectIdGlobally(guid("b"))!.projectTree).toBe(main)
  // Both differ from the plain ids in the first group only, so "b" and its double share a short
  // id. The main tree is searched first and gives its own "b"; it has no "d", so that one comes
  // from the shared tree.
  const [like, other] = [`ffff${guid("b").slice(4)}`, `ffff${guid("d").slice(4)}`] as const
  sharedOutline(`${guid("r")}(${like} ${other})`, "Like")
  expect(["b", "d"].map(name => findProjectIdByTruncatedProjectIdGlobally(guid(name).slice(-12)))).toEqual([
    guid("b"),
    other,
  ])
  expect(findItemByProjectIdGlobally("None")).toBe(main.rootProject)
  // The shared tree still holds this id, but an item deleted in the main tree ends the search, or
  // mirrors of it would show somebody else's.
  main.getItemById(guid("b"))!.applyLocalDelete()
  expect(findItemByProjectIdGlobally(guid("b"))).toBeNull()
})

test("a reference's short text leads back to its item", () => {
  for (const tree of [main, shared]) {
    const reference = tree.getProjectReferenceById(guid("b"))
    expect(readIdentifier(reference.getUniqueIdentifierWithTruncatedProjectIds())!.equals(reference)).toBe(true)
  }
  // Three parts are refused, "nowhere" matches no root although the item's short id exists, and a
  // text without a colon is looked up in the main tree alone.
  for (const text of ["a:b:c", "nowhere:00000000000b", "00000000000x"]) expect(readIdentifier(text)).toBeNull()
})

test("a short id of an item inside a mirror makes the mirror's items down to it", () => {
  const [a, b, x, m] = ["aaaa", "bbbb", "cccc", "dddd"].map(part => `${part}0000-0000-0000-0000-${part.repeat(3)}`)
  outline(`${a}(${b}(${x})) ${m}>${a}`)
  // The last part has four characters for each level, here "ddddbbbb". The first four stand for
  // the mirror itself and are cut off; "bbbb" tells it which child to make on the way to the item.
  const id = resolveTruncatedVirtualProjectId(`v_${m!.slice(-12)}_${x!.slice(-12)}_${m!.slice(0, 4)}${b!.slice(0, 4)}`)
  expect(findItemByProjectIdGlobally(id!)?.name).toBe(x)
  expect(resolveTruncatedVirtualProjectId(b!)).toBeNull()
})

test("a shared tree is shown in its placeholder until it is gone, and its number isn't used again", () => {
  const placeholder = main.getItemById(guid("c"))!
  expect(placeholder.children).toEqual([shared.getItemById(guid("b"))])
  expect(shared.getItemById(guid("b"))!.parent).toBe(placeholder)

  shared.makeDefunct()
  expect([placeholder.children, PROJECT_TREES.has(shared.treeId)]).toEqual([[], false])
  expect(DEFUNCT_PROJECT_TREES.get(shared.treeId)).toBe(shared)
  expect(Number(sharedOutline("r(x)", "T").treeId)).toBe(Number(shared.treeId) + 1)
})

test("undoing a deletion brings a placeholder back to its place in the tree", () => {
  const placeholder = main.getItemById(guid("c"))!
  expect(main.projectSubtreeContainsAddedSubtreePlaceholder(main.rootProject)).toBe(true)
  const deleted = main.operationRunner.applyOperations([
    { type: "delete" as const, data: { projectid: placeholder.id }, client_timestamp: 1 },
  ])
  expect(main.getSharedSubtreePlaceholder("S")).toBeUndefined()
  // The share goes while its placeholder is deleted. Undoing must register the placeholder for "S"
  // again, yet leave it without a tree to show.
  shared.makeDefunct()
  main.operationRunner.undoLocalOperations(deleted)
  expect([main.getSharedSubtreePlaceholder("S"), placeholder.added_subtree]).toEqual([placeholder, null])
})

test("a list that has come to stand in two places is shown in one, and in the other when that is deleted", () => {
  const former = main.getItemById(guid("c"))!
  former.applyLocalDelete()
  const [item] = main.rootProject.createUnder([{}], 0) as [Item]
  main.applyLocalMakeSharedSubtreePlaceholder(item.id, "S")
  const placeholder = main.getItemById(item.id)!
  // Now two items stand for "S". The tree can hang in one place only, so the other has no children
  // and is hidden until the first is deleted.
  former.undelete()
  expect([former.children, placeholder.children]).toEqual([[shared.getItemById(guid("b"))], []])
  expect([former, placeholder].map(place => isItemVisible(place))).toEqual([true, false])

  former.applyLocalDelete()
  expect(isItemVisible(placeholder)).toBe(true)
  expect([shared.isInGlobalTree(), placeholder.children]).toEqual([true, [shared.getItemById(guid("b"))]])
  placeholder.applyLocalDelete()
  expect(shared.isInGlobalTree()).toBe(false)
})

test("an item that two lists hold is found where the user sees it, and may write if he may in one of them", () => {
  const tree = outline("one two")
  for (const id of ["one", "two"]) tree.applyLocalMakeSharedSubtreePlaceholder(id, id)
  const outer = sharedOutline("trip(map(north))", "one", { isReadOnly: true })
  const inner = sharedOutline("map(north)", "two")
  // Both lists are on the page, so the one that may be edited wins, although the outer one has the
  // lower number. Once the inner one's place is deleted, only the outer one is shown, and being
  // read-only no longer matters.
  expect(findItemByProjectIdGlobally("north")!.projectTree).toBe(inner)
  tree.getItemById("two")!.applyLocalDelete()
  expect(findItemByProjectIdGlobally("north")!.projectTree).toBe(outer)
})

test("an outline 5,000 levels deep loads, changes, merges and is stored", () => {
  // A single chain, "top(i0(i1(…": a walk that calls itself for each level could exhaust the call
  // stack here.
  const names = Array.from({ length: 5000 }, (_, depth) => `i${depth}`)
  const tree = outline(`top(${names.join("(")}${")".repeat(5000)}`)
  const bottom = tree.getItemById("i4999")!
  tree.applyLocalEdit(bottom, "deep", null, [], [])
  const [copy] = tree.applyLocalBulkCreateChildren(tree.rootProject, 1, [
    tree.parseTreeForInitializationData().rootProjectChildren[0]!,
  ])
  expect(copy!.getNumDescendants()).toBe(5000)
  copy!.forItem(item => tree.applyLocalDelete(item))
  const delta = {
    id: 1,
    client_timestamp: 9,
    ops: [{ type: "complete" as const, data: { projectid: "i9" }, client_timestamp: 9 }],
  }
  expect(tree.operationRunner.applyConcurrentRemoteOperationTransactions([delta]).errorEncountered).toBe(false)
  // The deleted copy isn't counted: "top" and its 5,000 descendants make 5,001 items, with one
  // leaf, and "i9" completed by the remote change.
  expect([bottom.level, bottom.name, getMainProjectTree().getStats()]).toEqual([
    5001,
    "deep",
    { items: 5001, leaves: 1, completed: 1 },
  ])
})
