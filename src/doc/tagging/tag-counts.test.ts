/*
 * Tests the tag counts by themselves first, then as a tree of items keeps them. The provider is
 * registered before the tests run, so tag managers are made and told of moves through the port it
 * binds. The random test compares sums kept up by differences with sums made from scratch.
 */
import { expect, test, vi } from "vitest"
import type { App } from "../../metal/app"
import { hooks, ioc } from "../../metal/registries"
import { findTags } from "../../org/text/find-tags"
import { outline, sharedOutline } from "../../testing/outline"
import { SeededRandom } from "../../testing/random"
import type { Item } from "../classes/item"
import { isMirror } from "../classes/mirrors/is-mirror"
import taggingProvider from "./provider"
import { TagCounts, tagCountsForItem } from "./tag-counts"

// Their modules need a page.
vi.mock("./tag-autocompleter", () => ({ getTagAutocompleter: () => ({}) }))
taggingProvider.register!(ioc as unknown as App)

const written = (list: { tag: string; count: number }[]) => list.map(({ tag, count }) => tag + count).join(" ")

test("tags are listed by count, then words before numbers, in the spelling that came first", () => {
  const counts = new TagCounts()
  counts.incrementWithString("#2024 #b #Ab #ab #c @ann #gone #a #c #c")
  counts.applyTagDelta("#GONE", -1)
  // "#Ab" and "#ab" share one key and make 2 under the first spelling, while "#gone" falls to 0
  // and leaves the map. Among the tags that stand once, "#" sorts before "@", and "#2024" comes
  // last for its digit.
  expect(written(counts.getTagList())).toBe("#c3 #Ab2 #a1 #b1 @ann1 #20241")
  expect(written(counts.getTagList("#A"))).toBe("#Ab2 #a1")
  expect(written(counts.getTagList("#", 1))).toBe("#c3")
  // Without "#c" the order is "#Ab", "#a", "#b": the offset skips "#Ab" and the limit takes the
  // next two.
  expect(written(counts.getTagList("#", 2, 1, new Set(["#c"])))).toBe("#a1 #b1")
})

test.each([1, 2, 3, 4, 5])("after random changes the counts of every subtree equal a recount (seed %i)", seed => {
  const random = new SeededRandom(seed)
  const text = () => ["#a", "#b", "@c", "word"].filter(() => random.chance(0.4)).join(" ")
  const tree = outline("aaaa(bbbb(cccc) dddd) eeee pppp")
  tree.applyLocalMakeSharedSubtreePlaceholder("pppp", "S")
  sharedOutline("root(xxxx(yyyy))", "S")
  const root = tree.rootProject
  // A mirror is listed but not entered, so what lies below its original isn't visited twice.
  const below = (item: Item): Item[] => (isMirror(item) ? [] : item.children.flatMap(each => [each, ...below(each)]))
  // These names are written past the managers, so the hook that follows must sum up the whole tree
  // before later differences can build on it.
  for (const item of below(root)) item.toDestination().nm = text()
  hooks("app:trees-created", { data: {} as never }, undefined)

  const recount = (top: Item) => {
    const counts = new TagCounts()
    for (const item of [top, ...below(top)].filter(each => !isMirror(each))) {
      for (const { tag } of findTags(`${item.name} ${item.note}`)) counts.applyTagDelta(tag, 1)
    }
    return written(counts.getTagList())
  }
  for (let step = 0; step < 150; step++) {
    const items = below(root)
    const originals = items.filter(item => !isMirror(item))
    const parent = random.pick([root, ...originals])
    const item = random.pick(items)
    const isInSameTree = item.projectTree === parent.treeForChildren
    random.pick([
      () => item.applyLocalEdit(text(), random.chance(0.5) ? text() : null),
      () => parent.createUnder([{ nm: text(), ch: [{ nm: text(), no: text() }] }], 0),
      () =>
        isInSameTree && !item.isAncestor(parent) && item.projectTree!.applyLocalMove(item, parent.toDestination(), 0),
      () => isInSameTree && !item.as && parent.mirrorUnder([item]),
      () => {
        // The difference still includes the item itself: of 5 entries, one with 2 below it gives 3
        // and may go, since 2 others stand outside its subtree.
        if (items.length - below(item).length < 3) return
        const { pa, projectTree } = item
        projectTree!.applyLocalDelete(item)
        if (random.chance(0.5)) projectTree!.applyLocalUndelete(item.id, pa!, 0)
      },
    ])()
    // Checking each level after each step catches a difference that got lost on its way up, close
    // to the change that lost it.
    for (const top of [root, ...below(root).filter(each => !isMirror(each))]) {
      expect(written(tagCountsForItem(top).getTagList()), `step ${step}, ${top.id}`).toBe(recount(top))
    }
  }
})
