/*
 * Checks tree search from two sides: runs started through the active search, which mark items
 * batch by batch over several tasks, and bare iterators, which list their finds at once. The
 * search port, the app state and the operators are set up once, before the first test, since items
 * and queries reach them from there on. A hook notes the size of each batch in a list that the
 * tests share. After each test the search is reset, the mocks are restored and that list starts
 * afresh, so a run still going can't spill into the next test.
 */
import { afterEach, expect, test, vi } from "vitest"
import { hooks, ioc } from "../../../metal/registries"
import { search } from "../../../org/ports/search"
import { initializeAppState } from "../../../org/state/store"
import { written } from "../../../testing/operation-laws"
import { outline, sharedOutline, treeOf } from "../../../testing/outline"
import type { Item } from "../../classes/item"
import { ItemSharedInfo } from "../../model/item-shared-info"
import type { ProjectTree } from "../../trees/project-tree"
import searchOperatorsProvider from "../operators"
import { MetaMatchNode } from "../query/nodes"
import { addSearchQueryNode } from "../query/registry"
import { SearchQuery } from "../query/search-query"
import * as active from "./active-search"
import { branchTextOf, readBranchTexts } from "./branch-texts"
import { emptySearchResult, SearchResult } from "./search-result"
import { TreeSearchIterator } from "./tree-search-iterator"

search.bind({
  isSearchActive: active.isSearchActive,
  getActiveSearchQuery: active.getActiveSearchQuery,
  getSearchGeneration: active.getSearchGeneration,
  // The port takes a function here, while the shared empty result is a plain value.
  emptySearchResult: () => emptySearchResult,
  createSearchResult: SearchResult.createByItem,
})
initializeAppState({ globals: [["USER_ID", "1"]] })
searchOperatorsProvider.register!(ioc as never)

let batches: number[] = []
// Batches without matches are noted too, as 0. Without the call of `next`, whatever else listens
// to this hook would hear nothing.
hooks.middleware("tree-search:results-batch", ({ matches }, next) => {
  batches.push(matches.length)
  next()
})

afterEach(() => {
  active.resetTreeSearch()
  vi.restoreAllMocks()
  batches = []
})

const listOf = (count: number, nameAt: (place: number) => string) =>
  treeOf(Array.from({ length: count }, (_, place) => ({ id: `item${place}`, nm: nameAt(place) })))
const start = (tree: ProjectTree, text: string, firstFlushSize?: number) =>
  active.startTreeSearch(text, tree.getRootProject().projectReference, firstFlushSize)
const ended = () => vi.waitFor(() => expect(active.isTreeSearchInProgress()).toBe(false))
/**
 * Counts direct children only, so a match of the page's own item never shows in this number.
 */
const markedIn = (tree: ProjectTree) => tree.getRootProject().children.filter(item => item.searchResult.matches).length
const found = (tree: ProjectTree, text: string) =>
  new TreeSearchIterator(tree.getRootProject(), new SearchQuery(text)).all().map(item => item.id)

// With 1700 asked for, the first flush comes at match 1700 and the size falls back to 1000. The
// next comes when the total reaches 2000, hence 300, and the end brings the last 500. In the third
// case 2497 misses follow the hits: the empty steps after 1000 and 2000 of them flush 3 and 0, and
// the end flushes 0.
test.each([
  { name: "by the thousand", hits: 2500, first: undefined, atOnce: 1000, all: [1000, 1000, 500] },
  { name: "with a larger first batch", hits: 2500, first: 1700, atOnce: 1700, all: [1700, 300, 500] },
  { name: "after a thousand misses", hits: 3, first: undefined, atOnce: 3, all: [3, 0, 0] },
])("matches are marked $name", async ({ hits, first, atOnce, all }) => {
  // A clock that stands still never ends a stretch, so only flushes do, and the sizes don't depend
  // on the machine.
  vi.spyOn(performance, "now").mockReturnValue(0)
  const tree = listOf(2500, place => (place < hits ? "hit" : "miss"))
  start(tree, "hit", first)
  expect(markedIn(tree)).toBe(atOnce)
  await ended()
  expect(batches).toEqual(all)
  expect(markedIn(tree)).toBe(hits)
})

test("scattered matches don't hold the page for the whole walk, and are still marked together", async () => {
  let now = 0
  // Each look at the clock takes a millisecond, so a stretch of 8 is over after some hundred
  // visits, long before the 5000 items are through.
  vi.spyOn(performance, "now").mockImplementation(() => now++)
  const tree = listOf(5000, place => (place % 100 ? "miss" : "hit"))
  start(tree, "hit")
  expect(active.isTreeSearchInProgress()).toBe(true)
  await ended()
  // Only 99 misses lie between two hits, so no empty step forces a flush. A pause doesn't flush
  // either, and all 50 wait for the end.
  expect(batches).toEqual([50])
})

test("nothing of a replaced search stays or comes later", async () => {
  const tree = listOf(5000, place => (place ? "old" : "new"))
  start(tree, "old")
  const made = tree.getItemById("item7")!
  made.isCreatedForSearch = true
  start(tree, "new")
  await ended()
  expect([markedIn(tree), made.isCreatedForSearch]).toEqual([1, false])
})

test("a change that comes while the search runs is due for drawing", () => {
  const tree = listOf(5000, () => "hit")
  start(tree, "hit")
  // Taken after the first batch was marked, so that only the renaming can raise it.
  const { version } = tree.getRootProject()
  tree.getItemById("item1")!.name = "changed"
  expect(tree.getRootProject().version).toBeGreaterThan(version)
})

test("branches that were read ahead hide no match, also after they have changed", () => {
  const leaf = (id: string, nm: string, no = "") => ({ id, nm, no })
  // The words stand here in forms that plain comparison would miss: a tag and an accent within a
  // word, an entity, and a capital sigma at the end, which lower case may turn into another letter
  // than the one in the query.
  const low = [leaf("marked", "<b>Caf</b>É &amp; bar"), leaf("noted", "", "ΟΔΟΣ"), leaf("edited", "old")]
  const tree = treeOf([
    { id: "top", nm: "roof", ch: [{ id: "middle", nm: "", ch: low }] },
    { id: "other", nm: "", ch: [leaf("moved", "guest")] },
  ])
  const item = (id: string) => tree.getItemById(id)!
  // `Array.from` runs the reading to its end.
  const readAhead = () => Array.from(readBranchTexts(tree.getRootProject()))
  readAhead()
  // Five are top, middle and the three leaves: the item itself counts. The walk adds this number
  // to its misses when it skips the branch.
  expect(branchTextOf(item("top"))?.items).toBe(5)
  for (const [word, id] of [
    ['"cafe & b"', "marked"],
    ["οδοσ", "noted"],
    ["roof", "top"],
  ])
    expect(found(tree, word!)).toEqual([id])

  // The text read before lacks the new word. If it were still used, the whole branch would be
  // skipped.
  item("edited").name = "fresh"
  expect(found(tree, "fresh")).toEqual(["edited"])
  readAhead()
  tree.operationRunner.applyOperations([written("move", { projectid: "moved", parentid: "middle", priority: 0 })])
  expect([item("moved").parent?.id, found(tree, "guest")]).toEqual(["middle", ["moved"]])
})

test("an operator that fails ends the search", async () => {
  addSearchQueryNode(
    "has:file",
    () =>
      class extends MetaMatchNode {
        static override readonly pattern = "has:file"
        override matches(item: Item) {
          if (item.id === "item1500") throw new Error("Broken")
          return this._generateMetaMatchResult(item.id !== "item0")
        }
      },
  )
  vi.spyOn(console, "warn").mockImplementation(() => {})
  const tree = listOf(2000, () => "")
  start(tree, "has:file")
  await ended()
  // The page's own item matches this operator as well and takes a place in the first batch of
  // 1000, which leaves item1 to item999. The 500 matches from item1000 to item1499 were still
  // pending when item1500 threw, and are never marked.
  expect(markedIn(tree)).toBe(999)
})

test("the home page is no match of its own, whatever it is asked for", async () => {
  const tree = outline("a b")
  // A negated word holds for nearly everything, the page's own item included.
  start(tree, "-z")
  await ended()
  expect([tree.getRootProject().searchResult.matches, markedIn(tree)]).toEqual([false, 2])
})

test("words that an operator takes still find themselves, unless they are negated", () => {
  addSearchQueryNode(
    "date words",
    () =>
      class extends MetaMatchNode {
        static override readonly alsoMatchesAsWords = true
        static override parseToken = (rest: string) => /^-?next sun/.exec(rest)?.[0]
        static override matchesToken = (token: string) => token === "next sun"
        override matches(item: Item) {
          return this._generateMetaMatchResult(item.id === "dated")
        }
      },
  )
  const tree = outline("dated sun-is-next sun-cream")
  expect(found(tree, "next sun")).toEqual(["dated", "sun-is-next"])
  // "sun-is-next" holds both words and still stays: the negation rules out only what the operator
  // itself matches.
  expect(found(tree, "-next sun sun")).toEqual(["sun-is-next", "sun-cream"])
})

test("lists of others are searched, and told from one's own", () => {
  const tree = outline("mine theirs")
  tree.applyLocalMakeSharedSubtreePlaceholder("theirs", "share")
  tree.getItemById("theirs")!.added_subtree = sharedOutline("list(inner passed)", "share")
  // Both get the same sharing details, so the different answers below come from where they stand:
  // one in the user's own list, the other in an embedded one.
  for (const item of [tree.getItemById("mine")!, tree.getItemById("theirs")!.children[1]!])
    item.sharedInfo = new ItemSharedInfo({})
  // The embedded root "list" is found as the item that holds it, "theirs".
  expect(found(tree, "list OR inner")).toEqual(["theirs", "inner"])
  expect(found(tree, "is:shared")).toEqual(["mine"])
  expect(found(tree, "is:shared-with-me")).toEqual(["theirs", "passed"])
  expect(found(tree, "is:embedded")).toEqual(["theirs", "passed"])
  expect(found(tree, "changed-by:others")).toEqual(["inner", "passed"])
})

/** Where the search under an item finds something: "a/b" is b in a. */
function placesFound(tree: ProjectTree, under: string, text: string): string[] {
  const pathOf = (item: Item) => [item, ...item.getAncestors()].map(each => each.nameInPlainText).reverse()
  // The paths start at the top of the tree, not at the item searched under. `slice(1)` drops the
  // name of the home page.
  const search = new TreeSearchIterator(tree.getItemById(under)!, new SearchQuery(text))
  return search.all().map(item => pathOf(item).slice(1).join("/"))
}

// Mirrors wait in a queue until the page itself is done. Under desk, mir3 and mir4 queue first,
// and mir1, met inside mir3, goes behind them. So mir4 shows "plan" before the walk could reach it
// through work, home and mow.
test.each([
  ["in its own place", "None", "paint", ["home/paint"]],
  ["in a mirror when the page shows it nowhere else", "work", "paint", ["work/home/paint"]],
  ["in the nearest of several mirrors", "desk", "plan", ["desk/plan"]],
  ["in the mirror that is the page", "mir1", "mow", ["work/home/mow"]],
  ["as a mirror wherever it is one", "None", "is:mirror", ["work/home", "home/work", "desk/work", "desk/plan"]],
  ["as a mirror on a mirror's page", "mir1", "is:mirror work", ["work/home/work"]],
])("an item of lists that mirror each other is found %s", (_, under, text, places) => {
  // "mir1>home" is a mirror with the id mir1 that shows home. Work and home contain each other
  // this way, so a walk that entered an original again and again would never end.
  const tree = outline("work(mir1>home) home(mir2>work paint mow(plan)) desk(mir3>work mir4>plan)")
  expect(placesFound(tree, under, text)).toEqual(places)
})
