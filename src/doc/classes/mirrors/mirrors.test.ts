/*
 * Checks mirrors and backlinks on small outlines: what they show, where changes made through them
 * go, how an original's list of mirrors is kept, and what becomes of an original that is deleted
 * while others still show it. Outlines are written as text, in which brackets hold children and
 * `mirr>plan` is a mirror with the id mirr that shows plan. `show` gives an outline back in the
 * same notation, so many tests compare plain text, while others take items by id from `itemsOf`
 * and look at single properties. The application state is made anew before each test and reset
 * after it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { ioc } from "../../../metal/registries"
import { errorReporting } from "../../../org/errors/report"
import { view } from "../../../org/ports/view"
import { initializeAppState, resetAppState, updateState } from "../../../org/state/store"
import { written } from "../../../testing/operation-laws"
import { outline, sharedOutline, show, treeOf } from "../../../testing/outline"
import { resolveTruncatedVirtualProjectId } from "../../lookups/find-items"
import { ItemMetadata } from "../../model/item-metadata"
import type { MetadataPatch } from "../../model/metadata-patch"
import { makeVirtualProjectId } from "../../model/virtual-ids"
import type { ProjectTree } from "../../trees/project-tree"
import { changeOutline } from "../../undo/change-outline"
import { undo } from "../../undo/undo"
import { isCommentContainer } from "../comment-container"
import { tieToOthers } from "../editing/create"
import { deleteItems } from "../editing/delete"
import type { Item } from "../item"
import { isItemVisible } from "../item-visibility"
import { ProjectItem } from "../project-item"
import { DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT } from "../sentinels"
import { letMirrorsCatchUp } from "./watching"

// Failures that the code reports go nowhere during these tests.
errorReporting.config.reporter = { log: value => value, warn: value => value, flush: async () => {} }

beforeEach(() => {
  // The backlink tests need this feature; one of them switches it off again to see what is left.
  initializeAppState({ settings: { features: { bdl: true } } })
})
afterEach(resetAppState)

/**
 * The cast hides a missing item: an id that the tree doesn't know gives undefined here, and the
 * test fails only where it uses it.
 */
const itemsOf = (tree: ProjectTree, ids: string) => ids.split(" ").map(id => tree.getItemById(id)!) as Item[]

/** What the page shows below an item, by name, two levels deep. */
function shown(item: Item): string {
  // The children inside a mirror may not be made yet, so plain `children` could show an older
  // state. Asking this way makes them first.
  const children = item.initChildrenIfNeeded()
  const below = (child: Item) => child.initChildrenIfNeeded().map(each => each.nameInPlainText)
  return children.map(child => [child.nameInPlainText, ...below(child)].join("/")).join(" ")
}

/**
 * Asks for the mirrors that count for the original, which can be fewer than its metadata names:
 * see `findAttached`.
 */
const mirrorsOf = (item: Item) => ioc("mirrors-of")(item).map(mirror => mirror.id)

test("a mirror shows its original's content and children, and changes go there", () => {
  const tree = outline("plan(step(more) last) other(mirr>plan)")
  const [plan, step, mirr] = itemsOf(tree, "plan step mirr") as [Item, Item, Item]
  expect([mirr.name, shown(mirr)]).toEqual(["plan", "step/more last"])
  // The id of an item inside a mirror is built from the shown item, the mirror's root and the
  // path. Directly below mirr the path is one piece, the first four characters of the root's id,
  // which here are the whole id.
  expect(mirr.children.map(child => child.id)).toEqual([
    makeVirtualProjectId("step", "mirr", "mirr"),
    makeVirtualProjectId("last", "mirr", "mirr"),
  ])

  // These three changes are made through the mirror and an item inside it, and are then read from
  // the originals.
  mirr.applyLocalEdit("new plan")
  mirr.children[0]!.applyLocalEdit("new step")
  mirr.applyLocalComplete()
  expect([plan.name, step.name, plan.isCompleted, mirr.isCompleted]).toEqual(["new plan", "new step", true, true])

  const [made] = mirr.createUnder([{ nm: "made" }], 1) as [Item]
  expect(show(plan).split(" ")).toHaveLength(3)
  // What is made through a mirror comes back as the item seen there, with mirr as its parent. Its
  // source is the stored item, which lies in plan between step and last.
  expect([made.name, made.parent, made.toSource().parent]).toEqual(["made", mirr, plan])
})

// The child words is mine's own. If mine counted as a mirror, it would show step instead and words
// would be out of sight, so `show` must print it without `>plan`.
test("an item that has others below it stays one, though somebody else has named an original in it", () => {
  expect(show(outline("plan(step) list(mine>plan(words(more)))"))).toBe("plan(step) list(mine(words(more)))")
})

// Each record would turn a bare item into a mirror, a list of backlinks or a comment container,
// and so hide its content or lock it. A name protects mine, and a file protects snap, which has no
// name.
test.each([
  { mirror: { originalId: "plan", isMirrorRoot: true } },
  { backlink: { sourceID: "plan", targetID: "mine" }, mirror: { originalId: "plan", isMirrorRoot: true } },
  { isReferencesRoot: true },
  { layoutMode: "cmnt-c" },
])("an item that has a name or a file shows it, though somebody else has given it %o", metadata => {
  const tree = treeOf([
    { id: "plan", nm: "plan" },
    { id: "mine", nm: "words", metadata },
    { id: "snap", metadata: { ...metadata, s3File: { fileName: "snap.jpg" } } },
  ])
  const [mine, snap] = itemsOf(tree, "mine snap") as [Item, Item]
  expect([mine, snap].map(item => [item.isReadOnly(), isCommentContainer(item)])).toEqual([
    [false, false],
    [false, false],
  ])
  expect([mine.name, snap.metadata.s3File?.fileName]).toEqual(["words", "snap.jpg"])
})

test("a mirror on the page follows its original, and keeps the items that stay", () => {
  const tree = outline("plan(step last) mirr>plan")
  const [plan, step, mirr] = itemsOf(tree, "plan step mirr") as [Item, Item, Item]
  mirr.inDom = true
  // Set twice on purpose: a single false further down must be enough to end the following, so the
  // two aren't counted.
  mirr.inDom = true
  const last = mirr.children[1]
  const { version } = mirr
  step.applyLocalDelete()
  expect(mirr.children).toEqual([last])
  // The version has to rise along with the change of children, since a page that compares versions
  // would otherwise keep the deleted row.
  expect(mirr.version).toBeGreaterThan(version)

  mirr.inDom = false
  plan.createUnder([{ nm: "late" }], 0)
  // Off the page the mirror keeps the children that it had. It catches up when `shown` asks for
  // them in the next line.
  expect(mirr.children).toEqual([last])
  expect(shown(mirr)).toBe("late last")
})

test("an original learns of many mirrors by one change, which names them alone", () => {
  const tree = outline("plan list(mir1>plan mir2>plan) mir3>plan")
  const [plan, list] = itemsOf(tree, "plan list") as [Item, Item]
  const before = JSON.stringify(plan.metadata)
  // Runs the action as one step of the user's and returns the edits that it queued. Each is a pair
  // of sorted lists: the patches to the metadata and those that undo them. Other operations, such
  // as creating or deleting, are left out.
  const changesOf = (action: () => void) => {
    const from = tree.getPendingOperationList().length
    changeOutline(action)
    const edits = tree
      .getPendingOperationList()
      .slice(from)
      .filter(({ type }) => type === "edit")
    return edits.map(({ data, undo_data }: any) =>
      [data.metadataPatches, undo_data.exactPatches].map(patches =>
        patches.map(({ op, path }: MetadataPatch) => `${op} ${path.join()}`).sort(),
      ),
    )
  }
  // The ids are sorted just as `changesOf` sorts its lists, so the order in which mirrors were
  // made or deleted doesn't matter. Both helpers can be joined for one list, since "mirror" sorts
  // before "virtualRootIds".
  const paths = (op: string, ids: string[]) => ids.map(id => `${op} mirror,mirrorRootIds,${id}`).sort()
  const olderPaths = (op: string, ids: string[]) => ids.map(id => `${op} virtualRootIds,${id}`).sort()

  const copies: string[] = []
  const made = changesOf(() => {
    const [copy] = tree.rootProject.duplicateUnder([list], 0)
    copies.push(...copy!.children.map(({ id }) => id))
  })
  // Copying the list makes two mirrors, yet plan gets one edit with two patches.
  // `tellOriginalsOnce` gathers the names until the action ends. The undo patches also cover the
  // older place of the names at the top of the metadata.
  expect(made).toEqual([[paths("add", copies), [...paths("remove", copies), ...olderPaths("remove", copies)]]])

  const gone = ["mir1", "mir2"]
  const deleted = changesOf(() => list.applyLocalDelete())
  // Only the two mirrors that went are named. mir3 and the copies must not appear in the patches,
  // or changes that other devices make to them meanwhile could be overwritten.
  expect(deleted).toEqual([[paths("remove", gone), [...paths("add", gone), ...olderPaths("add", gone)]]])
  expect(mirrorsOf(plan)).toEqual(["mir3", ...copies])

  // The trash brings them back without telling the original.
  tree.operationRunner.applyOperations([written("undelete", { projectid: "list", parentid: "None", priority: 0 })])
  // After the list has come back, its mirrors are there but plan doesn't name them. `tieToOthers`
  // adds the missing names, again in one edit.
  expect(changesOf(() => tieToOthers([list]))).toEqual([[paths("add", gone), expect.anything()]])
  expect(mirrorsOf(plan)).toEqual(["mir3", ...copies, ...gone])
  undo()

  // Three calls of `changesOf` made three steps to undo. The first `undo` took back the tying, and
  // these two take back the deletion of the list and its duplication.
  undo()
  undo()
  // The state before was kept as text because the metadata object itself goes on changing. Both
  // sides are parsed, so the order of keys plays no part.
  expect(JSON.parse(JSON.stringify(plan.metadata))).toEqual(JSON.parse(before))
})

test("a mirror that was deleted for a while comes back with the same items inside, and what is new", () => {
  const tree = outline("plan(step) mirr>plan")
  const [plan, mirr] = itemsOf(tree, "plan mirr") as [Item, Item]
  mirr.inDom = true
  const [step] = mirr.children
  mirr.applyLocalDelete()
  plan.createUnder([{ nm: "late" }], 0)
  mirr.undelete()
  letMirrorsCatchUp()
  expect(shown(mirr)).toBe("late step")
  // It must be the same object, not merely an equal one. `obtainMirrorChildren` looks among the
  // children that the mirror still has, finds step under its virtual id and reuses it, while late
  // has no such entry and is made.
  expect(mirr.children[1]).toBe(step)
})

test("only the branch that a short id names is made", () => {
  const tree = outline("plan(step(deep(down)) last(tiny)) mirr>plan")
  // The path mirrstepdeep reads as mirr, step and deep, in pieces of four characters. It leads
  // from the mirror by way of step to deep, below which down lies.
  const id = resolveTruncatedVirtualProjectId("v_mirr_down_mirrstepdeep")
  expect(id).toBe(makeVirtualProjectId("down", "mirr", "mirrstepdeep"))
  expect(tree.getItemById(id!)!.name).toBe("down")
  // tiny would lie on the path mirrlast. That branch isn't named, so its items must not have been
  // made on the way.
  expect(tree.getItemById(makeVirtualProjectId("tiny", "mirr", "mirrlast"))).toBeUndefined()
})

test("a mirror of what is in a shared list goes and comes with the list", () => {
  const tree = outline("list mirr>item")
  const [list, mirr] = itemsOf(tree, "list mirr") as [Item, Item]
  // The placeholder ties list to the share S, and the outline loaded for S then holds item. So
  // mirr, in the main tree, shows something from another tree.
  tree.applyLocalMakeSharedSubtreePlaceholder(list.id, "S")
  sharedOutline("root(item(step))", "S")
  mirr.inDom = true
  const { version } = mirr
  changeOutline(() => tree.getItemById("list")!.applyLocalDelete())
  // Nothing in mirr's own record changes when the list goes, so its version must be raised from
  // outside for the page to notice that it is hidden.
  expect([isItemVisible(mirr), mirr.version > version]).toEqual([false, true])
  undo()
  expect([isItemVisible(mirr), shown(mirr)]).toEqual([true, "step"])
})

test("a mirror without its original isn't shown, and finds it when it comes", () => {
  const tree = outline("mirr>gone self>self list")
  const [mirr, self] = itemsOf(tree, "mirr self") as [Item, Item]
  for (const item of [mirr, self]) {
    expect([item.isDisplayable(), item.toDestination()]).toEqual([false, DELETED_OR_NO_ACCESS_PROJECT_TREE_OBJECT])
    expect(item.toDestination().nameInPlainText).toBe("The original item was deleted or you don't have access to it")
  }
  tree.applyLocalMakeSharedSubtreePlaceholder("list", "share")
  sharedOutline("gone(x)", "share")
  // The arrival of gone is enough for mirr, with no change to the mirror itself. The mirror of
  // itself has nothing to find and stays hidden.
  expect([mirr.name, mirr.isDisplayable(), self.isDisplayable()]).toEqual(["gone", true, false])
})

test("expanding lists that mirror each other opens each original in one place, and collapsing closes them all", () => {
  const tree = outline("work(mir1>home) home(mir2>work paint(blue))")
  // Items inside mirrors are registered in the main tree as well, so this list also shows whether
  // one of them is open.
  const open = () => [...tree.idToItemMap.values()].filter(item => item.isVisuallyExpanded).map(item => item.id)
  const { projectReference: everything } = tree.rootProject
  everything.expandOrCollapseAllDescendants(true)
  // work and home are opened where they are stored, so their mirrors stay closed. blue has no
  // children and isn't opened either.
  expect(open()).toEqual(["None", "work", "home", "paint"])
  // A mirror that stays closed needs no items inside. Making them here would go round between the
  // two lists.
  expect(tree.getItemById("mir1")!.children).toEqual([])

  everything.expandOrCollapseAllDescendants(false)
  tree.getItemById("work")!.projectReference.expandOrCollapseAllDescendants(true)
  // From work alone, home can be reached only through mir1, so this time the mirror is opened and
  // paint inside it. The mirror of work in there stays closed, since work is open already.
  expect(open()).toEqual(["work", "mir1", makeVirtualProjectId("paint", "mir1", "mir1")])
  // Collapsing has to reach paint inside mir1 too, although expanding from the same place would
  // not have opened it.
  everything.expandOrCollapseAllDescendants(false)
  expect(open()).toEqual([])
})

test("a mirror inside its own original ends where it has gone round three times", () => {
  const tree = outline("plan(mirr>plan)")
  const [plan, mirr] = itemsOf(tree, "plan mirr") as [Item, Item]
  let item = mirr
  const circular: boolean[] = []
  for (let level = 0; level < 5; level++) {
    // Each step goes one level deeper into the ring, where the single child is again a mirror of
    // plan.
    item = item.initChildrenIfNeeded()[0]!
    circular.push(item.identity.isCircular)
  }
  // The third item inside mirr is the first that counts as circular, and what lies below it stays
  // so. Code that walks the whole depth stops there, as `obtainMirrorItemsRecursively` does when
  // it has no path.
  expect(circular).toEqual([false, false, true, true, true])
  plan.name = "renamed"
  const { version } = plan
  mirr.initChildrenIfNeeded()
  const after = plan.version
  mirr.initChildrenIfNeeded()
  // The first look after the renaming raises plan's version once more, and the second must leave
  // it alone. A ring that raised it at each look would never come to rest.
  expect([plan.version, after > version]).toEqual([after, true])
})

// `list` is the id of the parent that the moved item reports. In the first two cases plan would
// end up inside itself, so it changes places with its mirror: plan goes to some, and mirr takes
// plan's former place, alone or within hold, and lands in plan. In the third nothing is in the
// way: else is stored in plan but is seen, and returned, as a child of mirr.
test.each([
  {
    name: "an original into its mirror",
    move: "plan",
    after: "some(plan(mirr>plan step))",
    before: "plan(step) some(mirr>plan)",
    list: "plan",
  },
  {
    name: "what holds the original",
    move: "hold",
    after: "some(plan(hold(mirr>plan) step))",
    before: "hold(plan(step)) some(mirr>plan)",
    list: "plan",
  },
  {
    name: "anything else",
    move: "else",
    after: "plan(else step) some(mirr>plan)",
    before: "plan(step) some(mirr>plan) else",
    list: "mirr",
  },
])("moving $name leaves nothing inside itself, and open what was open", ({ before, move, after, list }) => {
  const tree = outline(before)
  const mirr = tree.getItemById("mirr")!
  // Whichever of the two receives the item must be open afterwards, also when plan has taken the
  // mirror's place.
  mirr.isExpanded = true
  const moved = mirr.moveUnder(itemsOf(tree, move), 0)
  expect(show(tree)).toBe(after)
  expect(moved.map(({ parent }) => [parent?.id, parent?.isExpanded])).toEqual([[list, true]])
})

// A deleted original moves to the place of a mirror that survives. With none left, it goes. The
// hardest case deletes plan, which contains hold with plan's own mirror: hold is saved first, at
// mor2 in some, so mirr within it survives and gives its place to plan. mor2 in turn lands where
// hold was, inside plan.
test.each([
  { name: "the original itself", before: "plan(step) some(mirr>plan)", remove: "plan", after: "some(plan(step))" },
  {
    name: "what holds the original",
    before: "hold(plan(step) x) some(mirr>plan)",
    remove: "hold",
    after: "some(plan(step))",
  },
  {
    name: "the last child that has a mirror",
    before: "hold(x plan(step)) some(mirr>plan)",
    remove: "hold",
    after: "some(plan(step))",
  },
  { name: "the mirror", before: "plan(step) some(mirr>plan)", remove: "mirr", after: "plan(step) some" },
  {
    name: "what holds both, with a third elsewhere",
    before: "hold(plan(step) mirr>plan) some(mor2>plan)",
    remove: "hold",
    after: "some(plan(step))",
  },
  { name: "what holds both", before: "hold(plan(step) mirr>plan) some", remove: "hold", after: "some" },
  {
    name: "what holds its own mirror in something else that is mirrored",
    before: "plan(step hold(mirr>plan)) some(mor2>hold)",
    remove: "plan",
    after: "some(hold(plan(step mor2>hold)))",
  },
  {
    name: "an item together with what holds its mirror",
    before: "plan(step) hold(mirr>plan) some(mor2>hold)",
    remove: "plan hold",
    after: "some(hold(plan(step)))",
  },
])("deleting $name keeps what is mirrored elsewhere", ({ before, remove, after }) => {
  const tree = outline(before)
  deleteItems(itemsOf(tree, remove))
  expect(show(tree)).toBe(after)
  const plan = tree.getItemById("plan")
  // The last mirror is used up or deleted in these cases, so no name of one may remain in plan's
  // metadata. Where plan itself is gone there is nothing to look at.
  if (plan) expect(plan.metadata.toJSON()).toEqual({})
})

test("a mirror goes on showing what its owner moves to another of his lists", () => {
  const tree = outline("one two mirr>item")
  tree.applyLocalMakeSharedSubtreePlaceholder("one", "S")
  tree.applyLocalMakeSharedSubtreePlaceholder("two", "T")
  const former = sharedOutline("root(item(step))", "S")
  const mirr = tree.getItemById("mirr")!
  const [step] = mirr.initChildrenIfNeeded() as [Item]
  // A move to another list appears here as two events: the item is deleted in the former tree, and
  // one with the same id arrives with the other.
  former.getItemById("item")!.applyLocalDelete()
  expect(mirr.isDisplayable()).toBe(false)
  sharedOutline("top(item(step))", "T")
  // step was made inside the mirror before the move. It has to find its original again too, though
  // that now belongs to another tree.
  expect([mirr, step].map(item => item.isDisplayable())).toEqual([true, true])
})

test("an original finds no shelter in what else is deleted with it", () => {
  const tree = outline("plan(step) some(mirr>plan) rest(mor2>plan)")
  // mirr can't take plan in, as some is deleted in the same call. The place must come from mor2,
  // whatever the order in which the two items are handled.
  deleteItems(itemsOf(tree, "plan some"))
  expect(show(tree)).toBe("rest(plan(step))")
})

// The flag tells whether mirrors are left without their original. In the first case plan was
// private, and moving it into the shared list would show it to others, so it is deleted and mirr
// stays behind. In the second a private mirror offers a place. In the third plan was inside the
// list already, so mirr's place there reveals nothing new.
test.each([
  ["stays out, and the user is told", "list(mirr>plan) hold(plan)", "list(mirr>plan) hold", true],
  ["lives on elsewhere", "list(mirr>plan) hold(plan) some(mor2>plan)", "list(mirr>plan) hold some(plan)", false],
  ["lives on in the list if it was there", "list(hold(plan) mirr>plan)", "list(hold plan)", false],
])("mirrored in a shared list, a deleted item %s", (_name, before, after, leavesMirrors) => {
  const tree = outline(before)
  const [list, hold, plan, mirr] = itemsOf(tree, "list hold plan mirr") as [Item, Item, Item, Item]
  list.applyLocalShare()
  // Into itself, by way of the mirror: for that, the two would exchange their places.
  if (!list.isAncestor(plan)) expect(mirr.moveUnder([hold])).toEqual([])
  expect(deleteItems([plan])).toBe(leavesMirrors)
  expect(show(tree)).toBe(after)
})

// What counts is who could read plan before. With bob and cat in both lists nobody is added, and
// plan takes mirr's place. With bob alone in team, moving it would show it to cat, so the mirror
// is left as it is.
test.each([
  { people: "the same people", team: ["bob", "cat"], after: "list(plan) team" },
  { people: "one more", team: ["bob"], after: "list(mirr>plan) team" },
])("a deleted item of a list lives on in another one, which $people can read: $after", ({ team, after }) => {
  const tree = outline("list(mirr>plan) team(plan)")
  for (const [id, people] of Object.entries({ list: ["bob", "cat"], team })) {
    const item = tree.getItemById(id)!
    item.applyLocalShare()
    for (const name of people) tree.applyLocalAddSharedEmail(item, `${name}@example.org`, 2)
  }
  tree.getItemById("plan")!.applyLocalDelete()
  expect(show(tree)).toBe(after)
})

test.each(["a link", "one more person"])(
  "in a list with %s, a duplicate of what shows an item of another list shows a copy there",
  reader => {
    const tree = outline("list(mirr>plan) team(plan)")
    const [list, mirr, team] = itemsOf(tree, "list mirr team") as [Item, Item, Item]
    for (const item of [list, team]) item.applyLocalShare()
    const [own] = list.duplicateUnder([mirr], 1) as [Item]
    // As long as list has no reader whom team lacks, the duplicate is a plain copy within list,
    // and team still holds plan alone.
    expect([own.isMirror(), own.name, show(team)]).toEqual([false, "plan", "plan"])
    if (reader === "a link") tree.applyLocalAddSharedUrl(list, 1)
    else tree.applyLocalAddSharedEmail(list, "cat@example.org", 2)
    const [copy] = list.duplicateUnder([mirr], 1) as [Item]
    // With a further reader in list, a plain copy would hand him the content. The copy is
    // therefore made in team, next to what it was copied from, and list gets a mirror of it.
    expect([copy.isMirror(), copy.toDestination().parent]).toEqual([true, team])
  },
)

test("a mirror that was once deleted in its original's stead, and came back, moves alone when it is cut", () => {
  const tree = outline("home(plan hold(mirr>plan)) list")
  const [plan, hold, list] = itemsOf(tree, "plan hold list") as [Item, Item, Item]
  list.applyLocalShare()
  // plan goes to mirr's place by this deletion, and the undo brings both back. From then on mirr
  // must be an ordinary mirror again.
  changeOutline(() => void deleteItems([plan]))
  undo()
  // The reference is taken before the deletion, since pasting afterwards is what makes this a cut.
  const { projectReference } = hold
  changeOutline(() => void deleteItems([hold]))
  list.pasteUnder([projectReference], 0)
  expect(show(tree)).toBe("home(plan) list(hold(mirr>plan))")
})

test("in a shared list, a duplicate of what shows a private item shows a private copy", () => {
  const tree = outline("list(mirr>plan note) plan(step) last")
  const before = show(tree)
  const [list, mirr, note, plan] = itemsOf(tree, "list mirr note plan") as [Item, Item, Item, Item]
  list.applyLocalShare()
  // With true as the last argument the copies are marked in their names, as note becomes "note
  // #copy". Both items are duplicated in one step, so the single `undo` below takes back all of
  // it.
  const [shown, copy] = changeOutline(() => list.duplicateUnder([mirr, note], 2, true)) as [Item, Item]
  // The duplicate in the shared list is again a mirror. It shows a new private copy that lies
  // right after plan, not plan itself, and so the content stays out of the list.
  expect([shown.isMirror(), shown.toDestination(), copy.name]).toEqual([true, plan.nextSibling, "note #copy"])
  expect(tree.rootProject.children.map(({ name }) => name)).toEqual(["list", "plan", "plan #copy", "last"])
  undo()
  expect(show(tree)).toBe(before)
})

test("what is copied into a shared list is a copy there, though the original has mirrors", () => {
  const tree = outline("list plan(step) mirr>plan")
  const [list, plan] = itemsOf(tree, "list plan") as [Item, Item]
  list.applyLocalShare()
  const [copy] = list.duplicateUnder([plan], 0) as [Item]
  // A mirror would be possible, as plan already has one. In the shared list the copy must stand by
  // itself, with children of its own.
  expect([copy.isMirror(), copy.name, shown(copy)]).toEqual([false, "plan", "step"])
})

// The duplicate is a mirror in all three cases, since a plain copy would carry another person's
// content out of his list. Where that list can be changed, the copy is made there and the
// duplicate shows it. Where it is read-only nothing can be added, so the duplicate shows the same
// item as before.
test.each([
  { place: "list", isReadOnly: false, shown: "theirs #copy", after: ["theirs", "theirs #copy"] },
  { place: "team", isReadOnly: false, shown: "theirs #copy", after: ["theirs", "theirs #copy"] },
  { place: "team", isReadOnly: true, shown: "theirs", after: ["theirs"] },
])("a duplicate in $place shows $shown, but opens nothing of another person's list", options => {
  const tree = outline("list(mir1>theirs) one two")
  tree.applyLocalMakeSharedSubtreePlaceholder("one", "S")
  tree.applyLocalMakeSharedSubtreePlaceholder("two", "T")
  const theirs = sharedOutline("root(theirs)", "S", { isReadOnly: options.isReadOnly })
  const team = sharedOutline("team(mir2>theirs)", "T", { ownerId: 3 }).rootProject
  const list = tree.getItemById("list")!.applyLocalShare()
  const place = options.place === "list" ? list : team
  const [copy] = place.duplicateUnder([place.children[0]!], 1, true) as [Item]
  expect([ioc("is-mirror")(copy), copy.name]).toEqual([true, options.shown])
  expect(theirs.rootProject.children.map(({ name }) => name)).toEqual(options.after)
})

// Starting from a mirror of the card must give the same result as starting from the card: what is
// duplicated is the content.
test.each([
  { copied: "a card", id: "card" },
  { copied: "a mirror of it", id: "mir5" },
])("the duplicate of $copied has a to-do of its own, and its mirrors show what was copied along", ({ id }) => {
  const tree = outline("card(todo(mir1>card) more(mir2>todo mir3>away)) away(mir4>todo) mir5>card")
  const away = tree.getItemById("away")!
  const [copy] = tree.rootProject.duplicateUnder([tree.getItemById(id)!], 0) as [Item]
  const [todo, more] = copy.children as [Item, Item]
  expect([todo.name, ioc("is-mirror")(todo), mirrorsOf(todo)]).toEqual(["todo", false, [more.children[0]!.id]])
  // Mirrors of what was copied along are turned to the copies: mir1's to the new card, mir2's to
  // the new to-do. away wasn't copied, so the copy of mir3 still shows the same item.
  expect([...todo.children, ...more.children].map(each => each.toDestination())).toEqual([copy, todo, away])
})

test("a mirror finds its original behind a hundred others, but not behind thousands", () => {
  const names = Array.from({ length: 200 }, (_, place) => `mirr${place}`)
  // mirr0 shows plan, as there is no name before it, and each later one shows the mirror before
  // it.
  const tree = outline(`plan ${names.map((name, place) => `${name}>${names[place - 1] ?? "plan"}`).join(" ")}`)
  const finds = (name: string) => !tree.getItemById(name)!.toDestination().isOriginalNotFound
  // `findLastInMirrorChain` gives up when it has passed more than `longestChain` items and there
  // is still another to come. From mirr199 it is 200 steps to plan, too many, while from mirr50 it
  // is 51.
  expect([finds("mirr199"), finds("mirr50")]).toEqual([false, true])
})

test.each(["mirrorRootIds", "backlinkMirrorRootIds"])("an item acts on nothing that its %s name wrongly", set => {
  const tree = outline("entry plan(step) mirr>plan")
  const entry = tree.getItemById("entry")!
  // The three names cover an ordinary item, its child, and a real mirror that shows something
  // else. `findAttached` drops all of them, since none shows entry.
  entry.setItemMetadata(draft => void (draft.mirror = { [set]: { plan: true, step: true, mirr: true } }))
  expect(entry.isMirror()).toBe(false)
  entry.applyLocalDelete()
  // Deleting entry must neither put it in the place of one of the named items nor take them along.
  expect(show(tree)).toBe("plan(step) mirr>plan")
})

test("an original learns of its mirror also where others have written something else than a list of them", () => {
  // A number stands where a record of ids belongs. It has no keys and no entry for the new mirror,
  // so the mirror counts as not yet named and is added.
  const tree = treeOf([{ id: "plan", metadata: { mirror: { mirrorRootIds: 5 } } }])
  const plan = tree.getItemById("plan")!
  const [mirror] = tree.rootProject.mirrorUnder([plan], 1)
  expect(mirrorsOf(plan)).toEqual([mirror!.id])
})

test("an item of a former version keeps the mirrors that it names at the top", () => {
  const mirror = { mirror: { originalId: "plan", isMirrorRoot: true } }
  const tree = treeOf([
    { id: "plan", metadata: { virtualRootIds: { mirr: true } } },
    { id: "mirr", metadata: mirror },
  ])
  const [plan, mirr] = itemsOf(tree, "plan mirr") as [Item, Item]
  changeOutline(() => mirr.applyLocalDelete())
  undo()
  expect(mirrorsOf(plan)).toEqual(["mirr"])
  // As soon as there is a record `mirror`, the names at the top no longer count. `changeIds`
  // therefore moves mirr over in the same edit that adds the new one.
  const [made] = tree.rootProject.mirrorUnder([plan], 2) as [Item]
  expect(mirrorsOf(plan)).toEqual(["mirr", made.id])
  for (const each of [made, mirr]) each.applyLocalDelete()
  // Both places must be empty at the end. A name left at the top would still claim a mirror that
  // is gone.
  expect(plan.metadata.toJSON()).toEqual({})
})

// Pasting an original gives a mirror if it is already mirrored by the user, and a copy otherwise.
// A name in the metadata isn't enough, because others can write it: the mirror it leads to must
// show plan and be the user's own.
test.each([
  { maker: "the user", cb: 1, named: "mirr", isMirrored: true },
  { maker: "somebody else", cb: 2, named: "mirr", isMirrored: false },
  { maker: "nobody, though the item names itself,", cb: 1, named: "plan", isMirrored: false },
])("an item whose mirror $maker has made is pasted as a mirror: $isMirrored", ({ cb, named, isMirrored }) => {
  const tree = treeOf([
    { id: "plan", nm: "plan", metadata: { mirror: { mirrorRootIds: { [named]: true } } } },
    { id: "mirr", cb, metadata: { mirror: { originalId: "plan", isMirrorRoot: true } } },
    { id: "diary" },
  ])
  const [plan, diary] = itemsOf(tree, "plan diary") as [Item, Item]
  diary.pasteUnder([plan.projectReference], 0)
  expect(diary.children.map(copy => [copy.name, copy.toDestination() === plan])).toEqual([["plan", isMirrored]])
})

test("making, copying, deleting and restoring mirrors keeps the original's list of them", () => {
  const tree = outline("plan(step) some")
  const [plan, some] = itemsOf(tree, "plan some") as [Item, Item]
  const [first] = some.mirrorUnder([plan]) as [Item]
  // `isMirror()` on the item is also true for an original that has mirrors. The function
  // "is-mirror" in the next check asks for something else: whether the item shows another one,
  // which plan doesn't.
  expect([mirrorsOf(plan), plan.isMirror(), first.isMirror()]).toEqual([[first.id], true, true])
  expect(ioc("is-mirror")(plan)).toBe(false)

  some.pasteUnder([first.projectReference, plan.projectReference], 1)
  expect(some.children.map(item => item.toDestination())).toEqual([plan, plan, plan])
  // Asked of a mirror, the list is that of its original. The two pasted references, one to a
  // mirror and one to plan, have both become mirrors of plan.
  expect(mirrorsOf(first)).toHaveLength(3)

  first.applyLocalDelete()
  expect(mirrorsOf(plan)).toHaveLength(2)
  first.undelete()
  // Here the restored mirror is named again at once, because `undelete` tells the original.
  expect(mirrorsOf(plan)).toHaveLength(3)
})

test("a mirror that comes back shows what its original got meanwhile", () => {
  const tree = outline("plan(step) mirr>plan")
  const [plan, mirr] = itemsOf(tree, "plan mirr") as [Item, Item]
  mirr.inDom = true
  changeOutline(() => mirr.applyLocalDelete())
  // Its row is still there and listens.
  plan.createUnder([{ nm: "more" }], 0)
  changeOutline(() => mirr.undelete())
  // The parent is compared by identity: it has to be the wrapper that the tree holds. Children
  // synced while the mirror was out of the tree could have got another object as their parent,
  // which `childFor` puts right.
  expect(mirr.children.map(child => [child.name, child.parent === mirr])).toEqual([
    ["more", true],
    ["step", true],
  ])
})

test("a detached mirror keeps its content, an original leaves a copy behind", () => {
  const tree = outline("plan(step) mirr>plan more>plan")
  const [plan, mirr] = itemsOf(tree, "plan mirr") as [Item, Item]
  const names = () => tree.rootProject.children.map(item => `${item.name}(${shown(item)})`).join(" ")

  const copy = ioc("detach-mirror")(mirr)
  // The copy stands in the mirror's place, at priority 1, and plan no longer names mirr.
  expect([copy.isMirror(), copy.priority, mirrorsOf(plan)]).toEqual([false, 1, ["more"]])
  copy.applyLocalEdit("copy")
  // plan and its other mirror keep their name, which shows that the copy shares nothing with them.
  expect(names()).toBe("plan(step) copy(step) plan(step)")

  // For an original it works the other way round: a copy stays in its place, and plan itself moves
  // to where its last mirror was, at priority 2. That mirror is used up, so plan's metadata is
  // empty.
  const left = ioc("detach-mirror")(plan)
  left.applyLocalEdit("left")
  expect(names()).toBe("left(step) copy(step) plan(step)")
  expect([plan.priority, plan.metadata.toJSON()]).toEqual([2, {}])
})

test("inside a mirror, a nested mirror is detached where it is stored", () => {
  const tree = outline("plan(nest>item) item(step) mirr>plan")
  const [nested] = tree.getItemById("mirr")!.initChildrenIfNeeded() as [Item]
  expect([nested.isMirror(), nested.name, shown(nested)]).toEqual([true, "item", "step"])
  // nested is only a view of nest, which is stored in plan. Detaching therefore changes plan's
  // child, and mirr shows the result.
  const detached = ioc("detach-mirror")(nested)
  expect([detached.isMirror(), detached.name, shown(detached)]).toEqual([false, "item", "step"])
  expect(tree.getItemById("plan")!.children[0]!.isMirror()).toBe(false)
  // nest was item's sole mirror, so no name is left over.
  expect(tree.getItemById("item")!.metadata.toJSON()).toEqual({})
})

/**
 * A link carries only the last group of an id: goalgoalgoal leads to the item whose full id ends
 * with it. The names have four letters to give groups of four and twelve characters.
 */
const id = (name: string) => `${name}-0000-0000-0000-${name.repeat(3)}`
const link = (name: string) => `<a href="https://x.example/#/${name.repeat(3)}">see</a>`

test("an item is listed once under each item that it links to, as long as it links there", () => {
  const tree = treeOf(["from", "goal", "next"].map(name => ({ id: id(name), nm: name })))
  const [from, goal, next] = ["from", "goal", "next"].map(name => tree.getItemById(id(name))!) as [Item, Item, Item]
  // Gives one text for each of the two targets: the name of its list of backlinks, which holds the
  // count, and then the entries in it.
  const listed = () => [goal, next].map(item => item.children.map(root => `${root.name}: ${shown(root)}`).join())

  // goal is linked in the name and again in the note, yet it gets a single entry.
  from.applyLocalEdit(`to ${link("goal")}`, `and ${link("goal")} and ${link("next")}`)
  expect(listed()).toEqual(["1 Backlink: to see", "1 Backlink: to see"])
  const [root] = goal.children as [Item]
  // The list of backlinks can't be edited or moved by the user. Its entries show from, but they
  // don't count among from's mirrors.
  expect([root.isReadOnly(), root.canMoveUnder(next, false), isItemVisible(root), mirrorsOf(from)]).toEqual([
    true,
    false,
    true,
    [],
  ])
  const [own] = root.children as [Item]
  // The entry shows from, so this would put from inside itself. Nothing moves, and from stays at
  // the top level.
  expect([own.moveUnder([from]), from.parent]).toEqual([[], tree.rootProject])

  from.applyLocalEdit(null, "nothing")
  // The link to goal in the name remains, so that entry stays. next loses its only one: its list
  // is still stored, with a count of 0, but is no longer visible.
  expect(listed()).toEqual(["1 Backlink: to see", "0 Backlink: "])
  expect(isItemVisible(next.children[0]!)).toBe(false)

  // Stands in for the page. The answer true means that the user is still at the entry and that the
  // change will be run later.
  const onceLeft = vi.fn((_entry: Item, _change: () => void) => true)
  view.bind({ onceLeft })
  const [entry] = root.children as [Item]
  entry.applyLocalEdit("nowhere")
  // The edit made in the entry has removed the link from its own source. The entry stays for now,
  // or it would vanish while the user is writing in it.
  expect(listed()[0]).toBe("1 Backlink: nowhere")
  onceLeft.mockReturnValue(false)
  // Runs the postponed change by hand, as the page would once the user has gone. `onceLeft`
  // answers false by then, so it isn't put off again.
  onceLeft.mock.calls[0]![1]()
  expect([from.name, listed()[0]]).toEqual(["nowhere", "0 Backlink: "])
})

test("without the feature, links make no backlinks and existing ones are hidden", () => {
  const tree = treeOf(["from", "goal"].map(name => ({ id: id(name), nm: name })))
  const [from, goal] = ["from", "goal"].map(name => tree.getItemById(id(name))!) as [Item, Item]
  from.applyLocalEdit(link("goal"))
  const [root] = goal.children as [Item]
  updateState({ settings: { features: {} } })
  // The list made while the feature was on is still a child of goal. It is hidden, not deleted.
  expect(isItemVisible(root)).toBe(false)
  goal.applyLocalEdit(link("from"))
  expect(from.children).toEqual([])
})

// Shows which mark wins when a record has several. A share goes before a mirror, and a backlink
// counts only with exactly its two ids: one key more and the item is a plain mirror. For a virtual
// id the marks decide between a mirror, its like inside another one and a backlink's item, and
// without metadata it is an ordinary item, as is one with an empty `as`.
test.each([
  { record: { as: "share", metadata: { mirror: { originalId: "x" } } }, type: "SharedSubtreePlaceholder" },
  { record: { isSharedRoot: true }, type: "EmbeddedRootItem" },
  { record: { metadata: { isReferencesRoot: true } }, type: "BacklinksRootItem" },
  { record: { metadata: { backlink: { sourceID: "a", targetID: "b" }, originalId: "a" } }, type: "BacklinkMirrorItem" },
  {
    record: { metadata: { backlink: { sourceID: "a", targetID: "b", more: 1 }, originalId: "a" } },
    type: "MirrorItem",
  },
  { record: { metadata: { originalId: "a" } }, type: "MirrorItem" },
  { record: { id: "virtual_a_m", metadata: { mirror: { originalId: "a", isMirrorRoot: true } } }, type: "MirrorItem" },
  {
    record: { id: "virtual_a_m", metadata: { mirror: { originalId: "a", isMirrorRoot: true, isMirrorSubRoot: true } } },
    type: "MirrorSubItem",
  },
  { record: { id: "virtual_r_m", metadata: { mirror: { originalId: "r" } } }, type: "BacklinkSubItem" },
  { record: { id: "virtual_a_m" }, type: "ProjectItem" },
  { record: { as: "" }, type: "ProjectItem" },
])("the record $record becomes a $type", ({ record, type }) => {
  // r has to exist as a list of backlinks beforehand, since the record that shows it can be told
  // from other items in mirrors only by looking at r.
  treeOf([{ id: "a" }, { id: "r", metadata: { isReferencesRoot: true } }])
  const item = ioc("item:assign-type")({ id: "new", ...record })
  expect(item.identity.constructor.name).toBe(type)
  // An item that already has its type passes through as the same object, so it is harmless to ask
  // twice.
  expect(ioc("item:assign-type")(item)).toBe(item)
})

test("an item whose type can't be made keeps what its record holds", () => {
  const logged = vi.spyOn(console, "error").mockReturnValue()
  // The failure happens at a single read. The type of mirr can't be found then, while later reads,
  // such as those for saving, work as usual.
  vi.spyOn(ItemMetadata.prototype, "mirrorMetadata", "get").mockImplementationOnce(() => {
    throw new Error("no")
  })
  const tree = outline("plan mirr>plan")
  const item = tree.getItemById("mirr")!
  // The item falls back to the plain type but must still write out its mirror data. Otherwise the
  // next save would turn the mirror into an empty item for good.
  expect([item.identity.constructor, tree.parseTreeForInitializationData().rootProjectChildren[1]]).toMatchObject([
    ProjectItem,
    { id: "mirr", metadata: { mirror: { originalId: "plan", isMirrorRoot: true } } },
  ])
  expect(logged).toHaveBeenCalledWith("couldn't resolve type for item with id mirr")
  logged.mockRestore()
})

test("a name that others give to a mirror itself changes nothing in what it shows", () => {
  const tree = outline("plan list")
  const [plan, list] = itemsOf(tree, "plan list")
  const [mirror] = changeOutline(() => list!.mirrorUnder([plan!], 0))
  // An edit made by the user through the mirror would go to plan. This one arrives as a written
  // operation addressed to the mirror's own id, as somebody else could send it.
  const forged = written("edit", { projectid: mirror!.id, name: "forged", description: "forged" })
  tree.operationRunner.applyOperations([forged])
  // Neither the original nor the view of it takes on the forged text: the mirror's name is read
  // from plan, not from its own record.
  expect([plan!.name, plan!.note, mirror!.name]).toEqual(["plan", "", "plan"])
})
