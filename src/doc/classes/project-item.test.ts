/*
 * Builds small outlines from a compact notation, in which "a(b c) d" nests b and c under a, then
 * acts on single items and compares what the tree answers. The root of such a tree has the id
 * "None" and counts as level 0. App state and the search binding are shared by the whole module,
 * so both are set back around each test. A shared list is a tree of its own, joined to the main
 * one by the name that its placeholder carries, here "share".
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { hooks } from "../../metal/registries"
import { errorReporting } from "../../org/errors/report"
import { search } from "../../org/ports/search"
import { initializeAppState, resetAppState, updateState } from "../../org/state/store"
import { outline, sharedOutline, show, treeOf } from "../../testing/outline"
import { registerCoreDecorator } from "./core-decorators"
import type { Item } from "./item"
import { itemFactory } from "./item-factory"
import { isItemVisible } from "./item-visibility"
import { LayoutRegistry } from "./layout-registry"
import { hasTemplateTagOutsideLinks, isTemplate } from "./templates"

const reporter = { log: (value: unknown) => value, warn: (value: unknown) => value, flush: async () => {} }
errorReporting.config.reporter = reporter as typeof errorReporting.config.reporter

beforeEach(() => {
  initializeAppState({})
})
// The search binding is put back separately, so that a test which fails in the middle of a search
// doesn't leave it active for the next one.
afterEach(() => {
  resetAppState()
  search.bind({ isSearchActive: () => false })
})

test("a change raises the versions of the item and of all above it, and tells who listens", () => {
  const tree = outline("a(b(c d)) e")
  const items = ["None", "a", "b", "c", "d", "e"].map(id => tree.getItemById(id)!)
  // Only differences are compared below, so the test doesn't depend on the versions with which a
  // new tree starts.
  const before = items.map(item => item.version)
  const ownBefore = items.map(item => item.ownVersion)
  const told: string[] = []
  for (const item of items) item.subscribe("markChanged", changed => told.push(changed.id))
  tree.getItemById("c")!.name = "new"
  // Renaming c raises c, b, a and the root by one each. Its sibling d and the unrelated e keep
  // their versions, and the own version rises for c alone.
  expect(items.map((item, index) => item.version - before[index]!)).toEqual([1, 1, 1, 1, 0, 0])
  expect(items.map((item, index) => item.ownVersion - ownBefore[index]!)).toEqual([0, 0, 0, 1, 0, 0])
  // The order counts too: listeners are told from the root down to the changed item.
  expect(told).toEqual(["None", "a", "b", "c"])
})

test("a new name of a shared list is drawn in its place too, unlike one inside the list", () => {
  const place = treeOf([{ id: "place", as: "share" }]).getItemById("place")!
  const shared = sharedOutline("root(x)", "share")
  const changes = [shared.rootProject, shared.getItemById("x")!].map(item => {
    const before = place.ownVersion
    item.name = "new"
    return place.ownVersion - before
  })
  // The placeholder shows the name of the list's root, so its own version rises by one for that.
  // The name of x is drawn by x itself and leaves it at 0.
  expect(changes).toEqual([1, 0])
})

test("a placeholder inside a shared list says that there is nothing to see", () => {
  outline("a")
  // No list called "other" is set up here, so the nested placeholder has nothing to show but the
  // fallback text.
  const shared = sharedOutline("root", "share", { rootProjectChildren: [{ id: "nested", as: "other" }] })
  const nested = shared.getItemById("nested")!
  expect([nested.nameContentText.getPlainText(), nested.nameInPlainText]).toEqual([
    "(removed by owner)",
    "(removed by owner)",
  ])
})

test("a shared list hangs under its placeholder, and its changes go on from there", () => {
  const main = outline("a(b) c")
  main.applyLocalMakeSharedSubtreePlaceholder("b", "share")
  const placeholder = main.getItemById("b")!
  expect([placeholder.name, placeholder.isReadOnly(), placeholder.children]).toEqual([
    "<i>(removed by owner)</i>",
    true,
    [],
  ])

  // Creating the shared tree is enough to fill the waiting placeholder, which has no children and
  // can't be edited until then.
  const shared = sharedOutline("root(x(y) z)", "share")
  const [x, y] = ["x", "y"].map(id => shared.getItemById(id)!) as [Item, Item]
  expect(placeholder.name).toBe("root")
  expect(placeholder.children.map(child => child.id)).toEqual(["x", "z"])
  // The list's root and its placeholder count as one place: x names b as its parent, not the
  // shared root. Hence y is at level 4, after a at 1, b at 2 and x at 3.
  expect([x.parent?.id, shared.rootProject.parent?.id, y.level]).toEqual(["b", "b", 4])
  expect(shared.rootProject.toViewable()).toBe(placeholder)

  // A change deep in the shared tree has to cross into the main one, or the items above the
  // placeholder would keep a stale version.
  const { version } = main.getItemById("a")!
  y.name = "new"
  expect(main.getItemById("a")!.version).toBe(version + 1)

  // The edit lands on the shared root, while the placeholder's own stored name stays "b".
  placeholder.applyLocalEdit("renamed")
  expect([shared.rootProject.name, placeholder.nm]).toEqual(["renamed", "b"])
})

test("deleting a placeholder changes nothing in the list that it showed", () => {
  const main = outline("a")
  main.applyLocalMakeSharedSubtreePlaceholder("a", "share")
  const shared = sharedOutline("root(plan mirr>plan)", "share")
  const placeholder = main.getItemById("a")!
  placeholder.applyLocalDelete()
  // The empty list of pending operations shows that deleting the placeholder queued nothing for
  // the shared tree.
  expect([show(main), shared.getPendingOperationList()]).toEqual(["", []])
  placeholder.undelete()
  expect([placeholder.name, main.getSharedSubtreePlaceholder("share")]).toEqual(["root", placeholder])
})

test("a walk goes on where visits move and delete items, however deep the outline is", () => {
  const tree = outline("a(b(x) c d(y)) e")
  const seen: string[] = []
  tree.rootProject.forEachItemInSubtree(item => {
    seen.push(item.id)
    if (item.id === "b" || item.id === "d") item.applyLocalDelete()
    return item.id === "e"
  })
  // x and y are still visited although their parents were deleted just before, and the walk finds
  // its way from the deleted b on to c.
  expect(seen).toEqual(["None", "a", "b", "x", "c", "d", "y", "e"])
  expect(show(tree)).toBe("a(c) e")

  const records: any = { id: "0" }
  // Each round hangs one child under the last, which gives a single chain with the ids 0 to 4999.
  // Code that called itself once or more per level could run out of stack on it.
  for (let level = 1, at = records; level < 5000; level++) {
    at.ch = [{ id: String(level) }]
    at = at.ch[0]
  }
  const deep = treeOf([records])
  const leaf = deep.getItemById("4999")!
  // Item "0" is at level 1, so "4999" is at 5000. The count of 5001 includes the root, whereas the
  // copy made from "0" below has 5000.
  expect([leaf.level, deep.rootProject.countItemsInSubtree(), leaf.visualDepth]).toEqual([5000, 5001, 5000])
  deep.rootProject.projectReference.expandOrCollapseAllDescendants(true)
  expect(deep.getItemById("0")!.lastVisibleLeaf.id).toBe("4999")
  expect(deep.getItemById("0")!.duplicateProjectTree().countItemsInSubtree()).toBe(5000)
})

test("places are found again after items moved, near or far", () => {
  const names = Array.from({ length: 50 }, (_, place) => `item${place}`)
  const tree = outline(names.join(" "))
  // The copy matters because reverse works in place and would otherwise turn round the array it is
  // given.
  const places = () => [...tree.rootProject.children].reverse().map(item => item.priority)
  const all = names.map((_, place) => place).reverse()
  expect(places()).toEqual(all)
  const [first, second, last] = [0, 1, 49].map(place => tree.getItemById(names[place]!)!) as [Item, Item, Item]
  tree.rootProject.moveUnder([last, second], 0)
  // item49 comes from the far end and item1 from next door. Together they push item0 from place 0
  // to 2.
  expect([last, second, first].map(item => item.priority)).toEqual([0, 1, 2])
  expect(places()).toEqual(all)
  expect([tree.rootProject.priority, tree.rootProject.siblings]).toEqual([0, [tree.rootProject]])
})

test.each([
  { open: "", zoomed: "None", order: "a d" },
  { open: "a", zoomed: "None", order: "a b c d" },
  { open: "a b", zoomed: "None", order: "a b x c d" },
  { open: "a b", zoomed: "a", order: "b x c" },
])("rows with '$open' open below $zoomed stand in the order $order", ({ open, zoomed, order }) => {
  const tree = outline("a(b(x) c) d")
  // Splitting an empty string gives one empty id, which the filter drops before it is looked up.
  for (const id of open.split(" ").filter(Boolean)) tree.getItemById(id)!.isExpanded = true
  const top = tree.getItemById(zoomed)!
  updateState({ currentItem: top })
  const down: string[] = []
  // The longest order expected has five items, so the limit of nine only stops a walk that goes
  // round in circles.
  for (let item = top.nextVisibleItem; item && down.length < 9; item = item.nextVisibleItem) {
    if (!top.isAncestor(item)) break
    down.push(item.id)
  }
  expect(down.join(" ")).toBe(order)
  const up: string[] = []
  // Going up starts at the last row found and ends at the zoomed item, which isn't recorded. With
  // a zoomed and b open it collects c, x, b, which reversed must equal the way down.
  for (let item = tree.getItemById(down.at(-1)!)!; item.id !== zoomed; item = item.previousVisibleItem!)
    up.push(item.id)
  expect(up.reverse()).toEqual(down)
})

test("completed items show when the page shows them, or while they are being completed", () => {
  const tree = outline("a")
  const a = tree.getItemById("a")!
  a.applyLocalComplete()
  expect(isItemVisible(a)).toBe(true)
  updateState({ showCompleted: false })
  expect(isItemVisible(a)).toBe(false)
  a.isAnimatingCompletion = true
  expect(isItemVisible(a)).toBe(true)
})

test("an item made from another keeps its data, not its place on the page", () => {
  const tree = outline("a(b)")
  const a = tree.getItemById("a")!
  a.subscribe("markChanged", () => {})
  a.name = "Tom &amp; <b>Jerry</b>"
  const copy = itemFactory.create(itemFactory.defaultClass, a.identity)
  // The copy starts again at version 0, although renaming had raised that of a. The plain name has
  // its tags removed and its entities decoded.
  expect([copy.name, copy.nameInPlainText, copy.version, copy.ch]).toEqual([a.name, "Tom & Jerry", 0, a.ch])
  expect(JSON.parse(JSON.stringify(a))).toEqual({
    id: "a",
    nm: a.name,
    lm: 5,
    unsaved: false,
    metadata: {},
    ch: [expect.anything()],
  })
  // Without any data the id becomes the text "undefined", but data that lacks an id is refused.
  expect(itemFactory.create(itemFactory.defaultClass).id).toBe("undefined")
  expect(() => itemFactory.create(itemFactory.defaultClass, {})).toThrow("Project item must have an id")
  expect([a.cb, a.toSource(), a.toDestination()]).toEqual([1, a, a])
})

test("decorators registered later act around earlier ones, and a failing one doesn't stop the rest", () => {
  const calls: string[] = []
  const decorator = (featureId: string, only: string, fails = false) =>
    class {
      static matches = (item: Item) => item.id === only
      featureId = featureId
      constructor(public item: Item) {}
      beforeDelete(): boolean {
        if (fails) throw new Error("fails")
        // The inner call comes before the note, so the decorator nearest to the item is noted
        // first, even though the outer one is entered first.
        const answer = this.item.beforeDelete()
        calls.push(featureId)
        return answer
      }
    }
  registerCoreDecorator(decorator("inner", "decorated"))
  registerCoreDecorator(decorator("outer", "decorated"))
  registerCoreDecorator(decorator("failing", "other", true))

  const tree = outline("decorated other")
  const item = tree.getItemById("decorated")!
  item.beforeDelete()
  expect(calls).toEqual(["inner", "outer"])
  expect(item.featured("outer").featureId).toBe("outer")
  expect(() => item.featuredOrThrow("none")).toThrow("none decorator hasn't been found in the chain")

  const logged = vi.spyOn(console, "error").mockReturnValue()
  // The decorator throws in beforeDelete, yet the item is deleted all the same and the failure is
  // only logged.
  tree.getItemById("other")!.applyLocalDelete()
  expect(logged).toHaveBeenCalledWith("couldn't find appropriate instance for the method beforeDelete")
  expect(show(tree)).toBe("decorated")
  logged.mockRestore()
})

test("a search opens what it found, and leaves what the user opened as it was", () => {
  const tree = outline("a(b) c(d)")
  const [a, b, c, d] = ["a", "b", "c", "d"].map(id => tree.getItemById(id)!) as [Item, Item, Item, Item]
  c.isExpanded = true
  const found = { ...a.searchResult, hasDescendantMatches: () => true }
  let generation = 1
  // The function reads the variable at each call, so raising it further down counts as a new
  // search without binding again.
  search.bind({ isSearchActive: () => true, getSearchGeneration: () => generation })
  a.searchResult = found
  // a opens because something below it matches. c has no such match and shows as closed, though
  // the user had opened it before.
  expect([a.isExpanded, c.isExpanded]).toEqual([true, false])
  c.isExpanded = true
  expect([b.isCreatedForSearch, d.isCreatedForSearch]).toEqual([false, true])
  // What was opened by hand during one search doesn't carry over to the next, so c is closed
  // again.
  generation = 2
  expect(c.isExpanded).toBe(false)

  search.bind({ isSearchActive: () => false })
  // Once the search ends, both items are back to what they were before it: a closed, c open.
  expect([a.isExpanded, c.isExpanded]).toEqual([false, true])
})

test("a feature may put its own expansion in front, one at a time", () => {
  const state: any = outline("a(b)").getItemById("a")!.expansionState
  const front = { expanded: true, halfExpanded: false }
  // Only one expansion can stand in front, so any present is taken off first. Otherwise the next
  // line could throw.
  state.purify()
  state.decorate(front)
  expect(state.expanded).toBe(true)
  expect(() => state.decorate(front)).toThrow("expansion is already decorated")
  state.purify()
  expect(state.expanded).toBe(false)
})

test.each([
  { zoomed: "None", boards: "a", renders: "a" },
  { zoomed: "a", boards: "a", renders: "a" },
  { zoomed: "None", boards: "a b c", renders: "a" },
  { zoomed: "b", boards: "a b", renders: "b" },
  { zoomed: "b", boards: "a c", renders: "c" },
])("of the boards $boards seen from $zoomed only $renders takes the page", ({ zoomed, boards, renders }) => {
  const tree = outline("a(b(c))")
  const layouts = new LayoutRegistry()
  layouts.add("board", true)
  layouts.add("board")
  updateState({ currentItem: tree.getItemById(zoomed)! })
  const items = ["a", "b", "c"].map(id => tree.getItemById(id)!)
  // The boards are one string, searched for the id as a substring, which works because the ids are
  // single letters.
  for (const item of items) if (boards.includes(item.id)) item.setMetadata(draft => void (draft.layoutMode = "board"))
  // The outermost board at or below the zoomed item wins. Seen from b, a board on a lies above the
  // page, so c renders.
  expect(items.filter(item => layouts.canRender("board", item)).map(item => item.id)).toEqual([renders])
  expect(layouts.canRender("unknown", items[0]!)).toBe(true)
})

test.each([
  { name: "Trip #template", template: true, outside: true },
  { name: "Trip #templates", template: false, outside: true },
  { name: "Trip#template", template: false, outside: true },
  { name: "#use-template:Trip", template: true, outside: true },
  { name: '<a href="https://x.example/#template">Trip</a>', template: false, outside: false },
  { name: "https://x.example/#template", template: false, outside: false },
])("'$name' is a template: $template", ({ name, template, outside }) => {
  const { rootProject } = treeOf([{ id: "a", nm: name }])
  const [item] = rootProject.children as [Item]
  // With the feature not switched on in the settings, even "Trip #template" is no template.
  expect(isTemplate(item)).toBe(false)
  updateState({ settings: { features: { templates: true } } })
  // The second check is the looser one: it accepts "#templates" and a tag stuck to a word, and
  // only rules out tags within links.
  expect([isTemplate(item), hasTemplateTagOutsideLinks(item)]).toEqual([template, outside])
})

test("features hear of changed children", () => {
  const changed: string[] = []
  hooks.middleware("item:children-changed", (item, next) => {
    changed.push(item.id)
    return next()
  })
  outline("a(b)")
    .getItemById("a")!
    .createUnder([{ nm: "x" }], 0)
  // Asking only that a is among the ids leaves room for reports about other items, or several
  // about a.
  expect(changed).toContain("a")
})
