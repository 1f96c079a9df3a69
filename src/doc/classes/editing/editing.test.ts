/*
 * Runs the editing operations on small trees written as outlines and compares the tree that
 * results, covering swaps, moves, duplicates, cut and paste, undeletes, metadata and whether a
 * move shows an item to others. In an outline, brackets hold the children and `mirr>plan` is an
 * item `mirr` that mirrors `plan`; the ids are the words themselves, and `show` writes a tree back
 * in that notation. Cutting is played by deleting an item after its reference is at hand and
 * handing that reference to `pasteUnder`. The clipboard, search, dialogs and messages are shared
 * by all the tests, so what one of them binds has to be put back before the next.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { ConfigStore } from "../../../metal/config-store"
import { appConfig, ioc } from "../../../metal/registries"
import { errorReporting } from "../../../org/errors/report"
import { clipboard } from "../../../org/ports/clipboard"
import { MessageType } from "../../../org/ports/messages"
import { search } from "../../../org/ports/search"
import { outline, sharedOutline, show, treeOf } from "../../../testing/outline"
import type { ProjectTree } from "../../trees/project-tree"
import type { Item } from "../item"
import { wouldShowToOthers } from "../readers"

// Swallows reports, such as the one `canMoveUnder` makes when the parent has no tree.
errorReporting.config.reporter = { log: value => value, warn: value => value, flush: async () => {} }

const dialogs = { showAlert: vi.fn() }
/**
 * The current message is said to be the one asked for, so `paste` goes on to `hideMessage`
 * whenever it brings an item back.
 */
const messages = { showMessage: vi.fn(), isCurrentMessage: vi.fn(() => true), hideMessage: vi.fn() }
ioc.resolver("dialogs", () => dialogs as any)
ioc.resolver("messages", () => messages as any)

beforeEach(() => {
  // Forgets the recorded calls but keeps the implementations, so `isCurrentMessage` goes on
  // answering true.
  vi.clearAllMocks()
})
afterEach(() => {
  // Several tests bind `isCut` to true and leave it so; without this the next test would start
  // with cut items on the clipboard.
  clipboard.bind({ isCut: () => false, setIsCut: () => {} })
})

/**
 * Answers the items in the order of the ids. An id that the tree doesn't know gives undefined in
 * spite of the type.
 */
const itemsOf = (tree: ProjectTree, ids: string) => ids.split(" ").map(id => tree.getItemById(id)!)

/** New items have random ids; their names say what they are. */
const named = (items: Item[]): string =>
  items.map(item => item.name + (item.children.length ? `(${named(item.children)})` : "")).join(" ")

// The order of the two moves inside `swap` matters for the places. For "a c", c goes to 0, which
// gives c a b; a then has to reach 2, asked for as 3 because a itself stands before that place,
// and c b a results. Neighbours are tried both ways, since there the first move already shifts the
// other item.
test.each([
  { name: "first and last", items: "a c", after: "c b a" },
  { name: "neighbours", items: "a b", after: "b a c" },
  { name: "neighbours, the other way", items: "b a", after: "b a c" },
])("swapping $name leaves each where the other stood", ({ items, after }) => {
  const tree = outline("a b c")
  const [one, other] = itemsOf(tree, items) as [Item, Item]
  one.swap(other)
  expect(show(tree)).toBe(after)
})

// A move is all or nothing. In the last case d could go below b, but a can't, being the parent of
// b, and so d stays as well.
test.each([
  { name: "into another place", items: "b d", to: "e", after: "a(c) e(b d f)" },
  { name: "into itself", items: "a", to: "a", after: "a(b c) d e(f)" },
  { name: "below itself", items: "d a", to: "b", after: "a(b c) d e(f)" },
])("items move $name", ({ items, to, after }) => {
  const tree = outline("a(b c) d e(f)")
  const moved = tree.getItemById(to)!.moveUnder(itemsOf(tree, items), 0)
  expect(show(tree)).toBe(after)
  // An outcome equal to the starting outline marks a refused move, which answers an empty list.
  // Otherwise the same items come back, in the order they were given.
  expect(moved.map(item => item.id).join(" ")).toBe(after === "a(b c) d e(f)" ? "" : items)
})

test("another user's list can't go into a list that is shared", () => {
  const tree = outline("a(b) c(d)")
  // From here on b stands for another user's list, and a holds it.
  tree.applyLocalMakeSharedSubtreePlaceholder("b", "share")
  const [a, c, d] = itemsOf(tree, "a c d") as [Item, Item, Item]
  expect(d.canMoveUnder(a, false)).toBe(true)
  c.applyLocalShare()
  // The item a is unchanged; what differs is that d now has a shared ancestor, and a shared list
  // may not take in a placeholder.
  expect(d.canMoveUnder(a, false)).toBe(false)
  // x belongs to another tree, and moves never cross trees.
  expect(c.canMoveUnder(itemsOf(outline("x"), "x")[0]!, false)).toBe(false)
})

test("a duplicate has new ids and no mirrors, and the copy of a completed item is completed", () => {
  const tree = outline("plan(step(detail)) mirr>plan")
  const plan = tree.getItemById("plan")!
  tree.getItemById("step")!.applyLocalComplete()
  const [copy] = tree.rootProject.duplicateUnder([plan], 1, true)
  // The third argument marks the copy with #copy, on the top item only. The outline's last item,
  // the mirror, is cut off by the slice.
  expect(named(tree.rootProject.children.slice(0, 2))).toBe("plan(step(detail)) plan #copy(step(detail))")
  expect(copy!.metadata.toJSON()).toEqual({})
  expect(copy!.children[0]!.isCompleted).toBe(true)
  expect(tree.getItemById(copy!.id)).toBe(copy)
})

test("copies are open where their originals are, here and for the service", () => {
  const tree = outline("plan(step(detail) other(x))")
  tree.setExpandedForProjectIds(["plan", "step"], true)
  const [copy] = tree.rootProject.duplicateUnder([tree.getItemById("plan")!], 1) as [Item]
  expect([copy, ...copy.children].map(item => [item.name, item.isExpanded])).toEqual([
    ["plan", true],
    ["step", true],
    ["other", false],
  ])
  // The delta that is kept for the service uses the first eight characters of an id as its key.
  expect(tree.pendingExpandedProjectsDelta.get(copy.id.slice(0, 8))).toBe(true)
})

test.each([
  { name: "opened by the user", opened: true },
  { name: "opened by the search", opened: false },
])("in a search, a copy of an item $name is open as long as that", ({ opened }) => {
  const tree = outline("plan(step) b")
  tree.setExpandedForProjectIds(["plan"], opened)
  search.bind({ isSearchActive: () => true, getSearchGeneration: () => 1 })
  const [plan, b] = itemsOf(tree, "plan b") as [Item, Item]
  // During a search this opens the item for the search alone; the state set above lasts
  // underneath.
  plan.isExpanded = true
  const [copy] = tree.rootProject.duplicateUnder([plan, b], 0) as [Item]
  // The children are now the copies of plan and b, then plan and b themselves, so each copy is as
  // open as its original.
  expect(tree.rootProject.children.map(item => item.isExpanded)).toEqual([true, false, true, false])
  // With the search over, the lasting state shows again. No hook resets the search, so this also
  // keeps it from the tests that follow.
  search.bind({ isSearchActive: () => false })
  expect([copy.isExpanded, plan.isExpanded]).toEqual([opened, opened])
})

test.each([
  { count: 2000, made: 1 },
  { count: 2001, made: 0 },
])("of $count items $made are duplicated", ({ count, made }) => {
  // The top item counts too: with 1999 children there are 2000 items, which is still allowed, and
  // with 2000 children there are 2001.
  const ch = Array.from({ length: count - 1 }, (_, index) => ({ id: `child ${index}` }))
  const { rootProject } = treeOf([{ id: "a", ch }])
  expect(rootProject.duplicateUnder(rootProject.children)).toHaveLength(made)
  expect(dialogs.showAlert.mock.calls).toEqual(
    made ? [] : [["Duplicating subtrees containing more than 2000 items is not supported.", "Error"]],
  )
})

test("a mirror that was never opened counts with all that it would copy", () => {
  const { rootProject } = outline(
    `plan(${Array.from({ length: 2000 }, (_, index) => `i${index}`).join(" ")}) mirr>plan`,
  )
  // The mirror and the 2000 children it would copy make 2001. Counted as a single item, it would
  // slip under the limit.
  expect(rootProject.duplicateUnder([rootProject.children[1]!])).toEqual([])
})

test("cut items come back where they are pasted, each once", () => {
  const tree = outline("a(b c) d")
  const b = tree.getItemById("b")!
  const reference = b.projectReference
  b.applyLocalDelete()
  const setIsCut = vi.fn()
  clipboard.bind({ isCut: () => true, setIsCut })

  // The plan is made before anything comes back, so both references still count as deleted. The
  // first brings back b itself; the second is a repeat, so it becomes a copy, resets the cut state
  // and shows the warning.
  tree.getItemById("d")!.pasteUnder([reference, reference], 0)
  expect(named(tree.rootProject.children)).toBe("a(c) d(b b)")
  expect(tree.getItemById("d")!.children[0]).toBe(b)
  expect(setIsCut).toHaveBeenCalledWith(false)
  expect(messages.showMessage.mock.calls[0]!.slice(1)).toEqual([false, MessageType.CopyUndeletedItems])
})

test("cut items are copied into another user's list, since moves stay within one", () => {
  const tree = outline("a b")
  tree.applyLocalMakeSharedSubtreePlaceholder("b", "share")
  const shared = sharedOutline("root(x)", "share")
  const { projectReference } = tree.getItemById("a")!
  tree.getItemById("a")!.applyLocalDelete()
  // The list behind b is another tree, so the undelete is refused and a is copied, landing at 1,
  // behind x.
  tree.getItemById("b")!.pasteUnder([projectReference], 1)
  expect(named(shared.rootProject.children)).toBe("x a")
  expect(messages.showMessage).toHaveBeenCalledOnce()
})

test("an item that lived on in its mirror's place comes back itself when it is cut there", () => {
  const tree = outline("plan(step) some(mirr>plan) other")
  const [plan, other] = itemsOf(tree, "plan other") as [Item, Item]
  clipboard.bind({ isCut: () => true })
  plan.applyLocalDelete()
  expect(show(tree)).toBe("some(plan(step)) other")
  // The first delete took the mirror away and put plan in its place. Now no mirror is left to
  // exchange with, so plan itself is deleted, and the paste must bring back plan and not the
  // mirror.
  plan.applyLocalDelete()
  other.pasteUnder([plan.projectReference], 0)
  expect(show(tree)).toBe("some other(plan(step))")
})

test("a row that is moved within a shared list by cutting it stays there, though the user has mirrored it elsewhere", () => {
  const tree = outline("list(plan(step) last) some(mirr>plan)")
  const [list, plan] = itemsOf(tree, "list plan") as [Item, Item]
  list.applyLocalShare()
  clipboard.bind({ isCut: () => true })
  plan.applyLocalDelete()
  expect(show(tree)).toBe("list(last) some(plan(step))")
  // The mirror was deleted in plan's stead, so it is what comes back into the list. As plan stands
  // in a private place and the list is shared, `pasteUnder` then swaps the two.
  list.pasteUnder([plan.projectReference], 1)
  expect(show(tree)).toBe("list(last plan(step)) some(mirr>plan)")
})

// In the second case the cut row has no mirror, but step inside it has one. So the pasted subtree
// must be searched for mirrors that were deleted in the stead of their originals, not just its
// top.
test.each([
  ["plan", "list(some(mirr>plan)) other(plan(step))"],
  ["step", "list(some(mirr>step)) other(plan(step))"],
])("a row that is cut from a shared list leaves it, though others have mirrored %s there", (original, after) => {
  const tree = outline(`list(plan(step) some(mirr>${original})) other`)
  const [list, plan, other] = itemsOf(tree, "list plan other") as [Item, Item, Item]
  list.applyLocalShare()
  clipboard.bind({ isCut: () => true })
  plan.applyLocalDelete()
  other.pasteUnder([plan.projectReference], 0)
  expect(show(tree)).toBe(after)
})

test("what was cut from another user's list is copied whole, also where it has a mirror", () => {
  const tree = outline("list mirr>step b")
  tree.applyLocalMakeSharedSubtreePlaceholder("list", "share")
  const shared = sharedOutline("root(item(step))", "share")
  const [item, step] = itemsOf(shared, "item step") as [Item, Item]
  // Ties step by hand to `mirr`, which lies in the user's own tree and not in the shared one.
  step.setMetadata(draft => void (draft.mirror = { mirrorRootIds: { mirr: true } }))
  item.applyLocalDelete()
  tree.getItemById("b")!.pasteUnder([item.projectReference], 0)
  expect(named(tree.getItemById("b")!.children)).toBe("item(step)")
})

test("items come back together with what ties them to each other", () => {
  const tree = outline("plan(step) mirr>plan other")
  const [plan, mirror, other] = itemsOf(tree, "plan mirr other") as [Item, Item, Item]
  const inside = mirror.initChildrenIfNeeded()[0]!.projectReference
  const cut = [mirror, plan].map(item => item.projectReference)
  // The mirror goes first, so plan finds none to exchange places with and is really deleted.
  for (const item of [mirror, plan]) item.applyLocalDelete()
  // The mirror returns while plan is still gone and can't make itself known to it. The last pass
  // in `paste` does that once both are back.
  other.pasteUnder(cut, 0)
  expect(show(tree)).toBe("other(mirr>plan plan(step))")
  // Else the original wouldn't live on in the mirror when it is deleted.
  expect(plan.isMirror()).toBe(true)

  // The reference was taken from the child inside the mirror, yet its source, the step below plan,
  // is what is deleted and comes back.
  inside.toSource().forItem(item => item.applyLocalDelete())
  tree.rootProject.pasteUnder([inside], 0)
  expect(show(tree)).toBe("step other(mirr>plan plan)")
})

test("an original that comes back learns of a mirror that was copied along", () => {
  const tree = outline("plan list other")
  tree.applyLocalMakeSharedSubtreePlaceholder("list", "share")
  const [mirror] = itemsOf(sharedOutline("root(mirr>plan)", "share"), "mirr") as [Item]
  const [plan, other] = itemsOf(tree, "plan other") as [Item, Item]
  const cut = [mirror, plan].map(item => item.projectReference)
  for (const item of [mirror, plan]) item.applyLocalDelete()
  // The mirror comes from another tree and is copied, while plan is undeleted. One undeleted item
  // among several pasted ones is enough for the pass that attaches mirrors to their originals.
  other.pasteUnder(cut, 0)
  expect([other.children.map(item => item.toDestination()), plan.isMirror()]).toEqual([[plan, plan], true])
})

test("an item that is chosen twice, itself and in a mirror, moves once", () => {
  const tree = outline("plan(step) mirr>plan other")
  const [step, mirror, other] = itemsOf(tree, "step mirr other") as [Item, Item, Item]
  // Both choices have the same source, so `moveUnder` keeps one entry for them and answers one
  // item.
  expect(other.moveUnder([step, mirror.initChildrenIfNeeded()[0]!])).toEqual([step])
  expect(show(tree)).toBe("plan mirr>plan other(step)")
})

test("a cut item that has gone since along with its new parent is copied", () => {
  const tree = outline("a(b) c")
  const { projectReference } = tree.getItemById("b")!
  tree.getItemById("a")!.applyLocalDelete()
  // Deleted along with a, b still stands among the children of a. It therefore didn't go alone,
  // and is copied instead of undeleted.
  tree.getItemById("c")!.pasteUnder([projectReference], 0)
  expect(named(tree.rootProject.children)).toBe("c(b)")
  // Had b itself been moved to c, it would now be missing here.
  tree.getDeletedItemById("a")!.undelete()
  expect(named(tree.rootProject.children)).toBe("a(b) c(b)")
})

test("a deleted item comes back to its place", () => {
  const tree = outline("a b(x) c")
  const b = tree.getItemById("b")!
  b.applyLocalDelete()
  expect(show(tree)).toBe("a c")
  b.undelete()
  expect(show(tree)).toBe("a b(x) c")
})

test("a copy of a shared list doesn't tell who has that list", () => {
  const tree = treeOf([{ id: "a", metadata: { layoutMode: "board", participants: { 2: "Bob" } } }])
  const [copy] = tree.rootProject.duplicateUnder(itemsOf(tree, "a"), 1, false)
  expect(copy!.metadata.toJSON()).toEqual({ layoutMode: "board" })
})

test("metadata change by edits of what the item shows", () => {
  const tree = outline("plan mirr>plan")
  const [plan, mirror] = itemsOf(tree, "plan mirr") as [Item, Item]
  mirror.setMetadata(draft => void (draft.layoutMode = "board"))
  // The mirror reads and writes the metadata of its original; its own record stays untouched, as
  // the last value shows.
  expect([plan.layoutMode, mirror.layoutMode, mirror.identity.ownMetadata.layoutMode]).toEqual([
    "board",
    "board",
    undefined,
  ])
  expect(tree.getPendingOperationList().at(-1)).toMatchObject({ type: "edit", data: { projectid: "plan" } })
  // `setItemMetadata` is the counterpart: it writes to the mirror's own record and leaves plan
  // alone.
  mirror.setItemMetadata(draft => void (draft.fmt = "own"))
  expect([plan.metadata.fmt, mirror.identity.ownMetadata.fmt]).toEqual([undefined, "own"])

  const [other] = tree.rootProject.createUnder([{ metadata: { color: { a: 1, b: 1 } } }], 0) as [Item]
  plan.setMetadata(draft => Object.assign(draft, { color: { b: 2 } }))
  // Nested records are merged key by key: { b: 2 } laid over { a: 1, b: 1 } keeps a and changes b.
  // Ties to mirrors are left out, or the other item would claim the mirror of plan.
  plan.mergeMetadataWith(other)
  expect(other.metadata.toJSON().color).toEqual({ a: 1, b: 2 })
  expect(other.metadata.mirrorMetadata).toEqual({})
  expect(other.layoutMode).toBe("board")
})

// Each configured pair holds what the former item has and what the next one gets. An item that
// matches no pair passes nothing on, so the layout mode stays null.
test.each([
  { from: { layoutMode: "check" }, to: "todo" },
  { from: { fmt: "h1" }, to: "p" },
  { from: {}, to: null },
])("after $from comes $to", ({ from, to }) => {
  ;(appConfig as unknown as ConfigStore).init({
    item: {
      shape: [
        [{ fmt: "h1" }, { layoutMode: "p" }],
        [{ layoutMode: "check" }, { layoutMode: "todo" }],
      ],
    },
  })
  const { rootProject } = treeOf([{ id: "a", metadata: from }, { id: "b" }])
  const [a, b] = rootProject.children as [Item, Item]
  a.shape(b)
  expect(b.layoutMode).toBe(to)
})

// A move shows an item to others when its new place lies in a shared list that didn't hold it
// before. Going inwards from mine to inner counts, as inner is shared by itself; going outwards
// doesn't, since whoever reads mine could already read what is in inner.
test.each([
  { name: "into a list of one's own", item: "own1", parent: "own2", shows: false },
  { name: "out of a shared list", item: "row1", parent: "own1", shows: false },
  { name: "into a shared list", item: "own1", parent: "mine", shows: true },
  { name: "into a deeper row of it", item: "own1", parent: "row1", shows: true },
  { name: "within a shared list", item: "row1", parent: "mine", shows: false },
  { name: "from a shared list into one within it", item: "row1", parent: "inner", shows: true },
  { name: "out of the inner list", item: "deep", parent: "mine", shows: false },
  { name: "from a shared list into another", item: "row1", parent: "top1", shows: true },
  { name: "into what mirrors a shared list", item: "own1", parent: "mirr", shows: true },
  { name: "into a followed list", item: "own1", parent: "list", shows: true },
  { name: "from the top of a followed list into it", item: "top1", parent: "list", shows: false },
  { name: "from deeper in a followed list to its top", item: "step", parent: "list", shows: false },
  { name: "within a followed list", item: "top2", parent: "top1", shows: false },
  { name: "out of a followed list", item: "top1", parent: "own1", shows: false },
  { name: "inside a mirror of a shared list", item: "virtual", parent: "mine", shows: false },
  { name: "into an item there that has got its id", item: "own1", parent: "twin", shows: true },
])("moving $name shows an item to others: $shows", ({ item, parent, shows }) => {
  const tree = outline("own1 own2 mine(row1 inner(deep)) mirr>mine list")
  for (const id of ["mine", "inner"]) tree.getItemById(id)!.applyLocalShare()
  tree.applyLocalMakeSharedSubtreePlaceholder("list", "share")
  // This tree has an own1 too, shared by itself and holding twin. It tells whether places are
  // compared by more than their ids, which two trees may have in common.
  const followed = sharedOutline("root(top1(step) top2 own1(twin))", "share")
  followed.getItemById("own1")!.applyLocalShare()
  const [virtual] = tree.getItemById("mirr")!.initChildrenIfNeeded()
  // The user's tree is asked first, so own1 means the user's item, and the one in the followed
  // list is reached only through twin.
  const find = (id: string) => (id === "virtual" ? virtual! : (tree.getItemById(id) ?? followed.getItemById(id)!))
  expect(wouldShowToOthers(find(item), find(parent))).toBe(shows)
})

test("on a link's page all that there is lies in the shared list", () => {
  const [a, b] = itemsOf(outline("a b"), "a b") as [Item, Item]
  expect(wouldShowToOthers(a, b)).toBe(false)
})
