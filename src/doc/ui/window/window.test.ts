/*
 * Checks which rows of an outline are drawn, how they are numbered and how they are counted.
 * Outlines are written as text, with the children of an item in brackets. One helper builds a tree
 * from that, and another writes the drawn lists in the same notation, so that they compare as
 * strings. The names of the items serve as their ids.
 */
import { beforeEach, expect, test } from "vitest"
import { initializeAppState, updateState } from "../../../org/state/store"
import { outline, sharedOutline } from "../../../testing/outline"
import type { Item } from "../../classes/item"
import { rowKey } from "../../lookups/item-rows"
import type { ProjectTree } from "../../trees/project-tree"
import { RowCounter } from "./count-rows"
import { shareOutRows } from "./render-budgets"
import { itemAtRow, rowNumberOf } from "./row-numbers"

beforeEach(() => initializeAppState({}))

/** "+" before a name leaves its item closed, "✓" completes it. */
function openOutline(text: string): ProjectTree {
  const tree = outline(text.replace(/[+✓]/g, ""))
  // The match keeps a mark before the name: "+a(" gives "+a", which is skipped, and "✓a(" gives
  // "✓a", which `item` strips before the lookup.
  for (const [, name] of text.matchAll(/([^\s()]+)\(/g)) if (!name!.startsWith("+")) item(tree, name!).isExpanded = true
  for (const [, name] of text.matchAll(/✓([^\s()]+)/g)) item(tree, name!).cp = 1
  return tree
}

const item = (tree: ProjectTree, id: string): Item => tree.getItemById(id.replace(/[+✓]/g, ""))!
const count = (tree: ProjectTree) => new RowCounter(tree.rootProject.children).run()

/** The rows that the lists draw for ranges such as "0-2 5-7", as an outline. A number is a gap of so many rows. */
function drawn(tree: ProjectTree, ranges: string): string {
  // The end of a range is exclusive: in "a(b c(d e)) f", "0-4" takes a, b, c and d, but not e in
  // row 4.
  const ends = ranges.split(" ").map(range => range.split("-").map(Number))
  const budgets = shareOutRows(tree.rootProject, ...ends.map(([from, to]) => ({ from: from!, to: to! })))
  const write = (parent: Item): string => {
    const names = budgets[parent.id]?.drawn?.map(entry => {
      if ("firstRow" in entry) return entry.rows
      const inner = write(entry)
      return entry.id + (inner && `(${inner})`)
    })
    return names?.join(" ") ?? ""
  }
  return write(tree.rootProject)
}

// In the case "7-9", c is hidden and the rows are a0 b1 d2 e3 f4 g5 h6 i7 j8. That draws i and j.
// The rows a, b and d become a gap of 3, f and h gaps of 1, and e and g stay as ancestors of i.
test.each([
  { name: "the first rows in document order", text: "a(b c(d e)) f", ranges: "0-4", rows: "a(b c(d))" },
  { name: "nothing of closed items", text: "+a(b c) d(e) f", ranges: "0-3", rows: "a d(e)" },
  { name: "completed items take no room", text: "✓a(b) c ✓d e", ranges: "0-2", rows: "c e" },
  { name: "all when there is room", text: "a(b(c)) d", ranges: "0-99", rows: "a(b(c)) d" },
  { name: "later rows with their ancestors", text: "a(b) ✓c d e(f g(h i)) j", ranges: "7-9", rows: "3 e(1 g(1 i)) j" },
  { name: "two parts with a gap between", text: "a(b c) d(e) f g", ranges: "5-6 0-1", rows: "a(2) 2 f" },
  { name: "parts that overlap", text: "a b c d e", ranges: "1-4 2-3", rows: "1 b c d" },
])("draws $name", ({ text, ranges, rows }) => {
  updateState({ showCompleted: false })
  const tree = openOutline(text)
  expect(drawn(tree, ranges)).toBe(rows)
  // Again with counted rows: the numbers then take the place of a look at the items.
  count(tree)
  expect(drawn(tree, ranges)).toBe(rows)
})

test("an item of somebody else's list that has the id of one's own draws nothing in its place", () => {
  const tree = openOutline("a(b) list")
  tree.applyLocalMakeSharedSubtreePlaceholder("list", "S")
  const shared = sharedOutline("r(a(c))", "S")
  for (const each of [item(tree, "list"), item(shared, "a")]) each.isExpanded = true
  const budgets = shareOutRows(tree.rootProject, { from: 0, to: 9 })
  // Both trees have an item "a", so the plain id would mix up their lists.
  const below = [tree, shared].map(each => budgets[rowKey(item(each, "a"))]!.drawn)
  expect(below).toEqual([[item(tree, "b")], [item(shared, "c")]])
})

test("rows have the numbers of their places on the page", () => {
  updateState({ showCompleted: false })
  const tree = openOutline("a(b ✓c(d) e(f)) +g(h) i(j(k))")
  const root = tree.rootProject
  const shown = [..."abefgijk"]
  expect(shown.map(id => rowNumberOf(root, item(tree, id)))).toEqual([0, 1, 2, 3, 4, 5, 6, 7])
  expect([0, 1, 2, 3, 4, 5, 6, 7, 50].map(number => itemAtRow(root, number)?.id)).toEqual([...shown, "k"])
  // c is completed, d lies inside it, and h is in the closed g.
  expect([..."cdh"].map(id => rowNumberOf(root, item(tree, id)))).toEqual([undefined, undefined, undefined])
  // Below i the numbers start anew: j is 0 and k is 1. The top itself and what lies outside it
  // have none.
  expect([..."aik"].map(id => rowNumberOf(item(tree, "i"), item(tree, id)))).toEqual([undefined, undefined, 1])
})

test("counts again what has changed, and nothing else", () => {
  const tree = openOutline("a(b c(d e)) +f(g) h")
  expect(count(tree)).toBe(7)
  item(tree, "c").isExpanded = false
  expect(count(tree)).toBe(5)
  item(tree, "f").isExpanded = true
  expect(count(tree)).toBe(6)
  item(tree, "h").applyLocalDelete()
  expect(count(tree)).toBe(5)
  item(tree, "a").cp = 1
  item(tree, "a").markChanged()
  expect(count(tree)).toBe(5)
  // This takes away a with b and c, and leaves f and g.
  updateState({ showCompleted: false })
  expect(count(tree)).toBe(2)
})

test("lists are drawn again when rows inside them change places, and only then", () => {
  const tree = openOutline("a(b c(d e)) f")
  const before = shareOutRows(tree.rootProject, { from: 0, to: 99 })
  expect(shareOutRows(tree.rootProject, { from: 0, to: 99 }).None!.checkSum).toBe(before.None!.checkSum)
  // No row is added or lost, and the root and a keep their direct children. Their check sums must
  // change all the same, because a row further in has moved.
  tree.applyLocalMove(item(tree, "e"), item(tree, "c"), 0)
  const after = shareOutRows(tree.rootProject, { from: 0, to: 99 })
  expect(["None", "a", "c"].map(id => before[id]!.checkSum === after[id]!.checkSum)).toEqual([false, false, false])
})

test("a long count stops when its time is up and goes on later, however deep the outline is", () => {
  const levels = 5000
  const names = Array.from({ length: levels }, (_, level) => `i${level}`)
  const tree = outline(names.join("(") + ")".repeat(levels - 1))
  for (const name of names.slice(0, -1)) item(tree, name).isExpanded = true
  const counter = new RowCounter(tree.rootProject.children)
  // Without any time the count stays unfinished. The same counter then goes on without a limit.
  expect(counter.run(0)).toBeUndefined()
  expect(counter.run()).toBe(levels)
})
