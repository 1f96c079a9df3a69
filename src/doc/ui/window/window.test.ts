import { beforeEach, expect, test } from "vitest"
import { initializeAppState, updateState } from "../../../org/state/store"
import { outline } from "../../../testing/outline"
import type { Item } from "../../classes/item"
import type { ProjectTree } from "../../trees/project-tree"
import { RowCounter } from "./count-rows"
import { sameBudgets, shareOutRows } from "./render-budgets"

beforeEach(() => initializeAppState({}))

/** "+" before a name leaves its item closed, "✓" completes it. */
function openOutline(text: string): ProjectTree {
  const tree = outline(text.replace(/[+✓]/g, ""))
  for (const [, name] of text.matchAll(/([^\s()]+)\(/g)) if (!name!.startsWith("+")) item(tree, name!).isExpanded = true
  for (const [, name] of text.matchAll(/✓([^\s()]+)/g)) item(tree, name!).cp = 1
  return tree
}

const item = (tree: ProjectTree, id: string): Item => tree.getItemById(id.replace(/[+✓]/g, ""))!
const count = (tree: ProjectTree) => new RowCounter(tree.rootProject.children).run()

/** The rows that the lists draw from the budgets, as an outline. */
function drawn(tree: ProjectTree, budget: number): string {
  const budgets = shareOutRows(tree.rootProject, budget)
  const write = (parent: Item): string => {
    const visible = parent.children.filter(child => !child.isCompleted)
    const names = visible.slice(0, budgets[parent.id]?.value ?? 0).map(child => {
      const inner = child.isVisuallyExpanded ? write(child) : ""
      return child.id + (inner && `(${inner})`)
    })
    return names.join(" ")
  }
  return write(tree.rootProject)
}

test.each([
  { name: "the first rows in document order", text: "a(b c(d e)) f", budget: 4, rows: "a(b c(d))" },
  { name: "nothing of closed items", text: "+a(b c) d(e) f", budget: 3, rows: "a d(e)" },
  { name: "completed items take no room", text: "✓a(b) c ✓d e", budget: 2, rows: "c e" },
  { name: "all when there is room", text: "a(b(c)) d", budget: 99, rows: "a(b(c)) d" },
])("draws $name", ({ text, budget, rows }) => {
  updateState({ showCompleted: false })
  const tree = openOutline(text)
  expect(drawn(tree, budget)).toBe(rows)
  // Once counted, an item's number takes the place of a look at it.
  count(tree)
  expect(drawn(tree, budget)).toBe(rows)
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
  updateState({ showCompleted: false })
  expect(count(tree)).toBe(2)
})

test("lists are drawn again when rows inside them change places, and only then", () => {
  const tree = openOutline("a(b c(d e)) f")
  const before = shareOutRows(tree.rootProject, 99)
  expect(sameBudgets(before, shareOutRows(tree.rootProject, 99))).toBe(true)
  tree.applyLocalMove(item(tree, "e"), item(tree, "c"), 0)
  const after = shareOutRows(tree.rootProject, 99)
  expect(sameBudgets(before, after)).toBe(false)
  expect(["None", "a", "c"].map(id => before[id]!.checkSum === after[id]!.checkSum)).toEqual([false, false, false])
})

test("a long count stops when its time is up and goes on later, however deep the outline is", () => {
  const levels = 5000
  const names = Array.from({ length: levels }, (_, level) => `i${level}`)
  const tree = outline(names.join("(") + ")".repeat(levels - 1))
  for (const name of names.slice(0, -1)) item(tree, name).isExpanded = true
  const counter = new RowCounter(tree.rootProject.children)
  expect(counter.run(0)).toBeUndefined()
  expect(counter.run()).toBe(levels)
})
