import { beforeAll, expect, test } from "vitest"
import { initializeAppState, updateState } from "../../../org/state/store"
import { outline, treeOf } from "../../../testing/outline"
import { SeededRandom } from "../../../testing/random"
import type { NewItem } from "../../classes/item"
import { pastedItemsToRecords } from "../clipboard/item-records"
import { readPlainText } from "../clipboard/reading/plain-text"
import { ExportFormat, exporters } from "./exporters"

beforeAll(() => {
  initializeAppState({ settings: {} })
  updateState({ showCompleted: false })
})

test.each([
  {
    name: "is written with its children where the original isn't, though it was never opened",
    items: "plan(step) hold(mirr>plan)",
    exported: "hold",
    text: "hold\n\n- plan\n  - step\n",
  },
  {
    name: "is only named where its original is written",
    items: "hold(mirr>plan) plan(step)",
    exported: "hold plan",
    text: "- hold\n  - plan\n- plan\n  - step\n",
  },
  {
    name: "stands for an original that is hidden with a completed item",
    items: "home(done(plan(step)) hold(mirr>plan))",
    exported: "home",
    text: "home\n\n- hold\n  - plan\n    - step\n",
  },
  {
    name: "of what holds the exported item shows the rest, and comes to an end",
    items: "home(work(mirr>home) paint)",
    exported: "work",
    text: "work\n\n- home\n  - work\n  - paint\n",
  },
])("a mirror $name", ({ items, exported, text }) => {
  const tree = outline(items)
  Object.assign(tree.getItemById("done") ?? {}, { cp: 1 })
  const references = exported.split(" ").map(id => tree.getItemById(id)!.projectReference)
  expect(exporters[ExportFormat.Text](references)).toBe(text)
})

test("plain text comes back as it was, whatever stands in the notes", () => {
  const random = new SeededRandom(1)
  const lines = ["a", '"', 'say "b"', '"c', "- d", '- "e"', "- ", '- f" ', "[x] g", "  h\ti", '/* "', ""]
  const text = (count: number) => Array.from({ length: count }, () => random.pick(lines)).join("\n")
  const newItem = (depth: number): NewItem => {
    const note = random.chance(0.7) && text(1 + random.below(5))
    const children = Array.from({ length: depth < 3 ? random.below(3) : 0 }, () => newItem(depth + 1))
    return {
      nm: random.pick(["a", 'say "b"', '"c', "h\ti", "1. j", "* * *", "- - -", "+ k"]),
      ...(note && { no: note }),
      ...(random.chance(0.2) && { cp: 1 }),
      ...(children.length && { ch: children }),
    }
  }
  const withIds = (items: NewItem[], above = "item"): any[] =>
    items.map(({ ch = [], ...item }, place) => ({
      ...item,
      id: `${above}-${place}`,
      ch: withIds(ch as NewItem[], `${above}-${place}`),
    }))
  updateState({ showCompleted: true })
  for (let round = 0; round < 500; round++) {
    const items = Array.from({ length: 1 + (round % 2) }, () => newItem(0))
    const references = treeOf(withIds(items)).rootProject.ch.map(item => item.projectReference)
    const exported = exporters[ExportFormat.Text](references)
    expect(pastedItemsToRecords(readPlainText(exported)), exported).toEqual(items)
  }
})
