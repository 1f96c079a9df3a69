/*
 * Tests the places where separately written code plugs in: operation types, metadata recipes,
 * guide ids and decorators. Some mistakes are left to the type checker, in a function that is
 * compiled but not called. The other tests build a small outline, change it, mostly within a
 * batch, and look at the result.
 */
import { expect, test, vi } from "vitest"
import { hooks } from "../../metal/registries"
import { GUIDE_ITEM_REFERENCES } from "../../org/ports/guides"
import type { UserSettings } from "../../org/state/app-state"
import { outline, show, treeOf } from "../../testing/outline"
import { makeOperation } from "../operations/make-operation"
import { registerOperationType } from "../operations/operation-types"
import { changeOutline as batch } from "../undo/change-outline"
import { undo } from "../undo/undo"
import { registerCoreDecorator } from "./core-decorators"
import type { Item, Metadata } from "./item"

/**
 * Merged into the existing interface, so that `makeOperation` knows the data of this type and can
 * refuse `{ projectid: "a" }` for it.
 */
declare module "../operations/types" {
  interface OperationData {
    "local:count": { by: number }
  }
}

/** Never run: `npm run check` fails when one of these mistakes compiles. */
void ((item: Item, settings: UserSettings) => [
  // @ts-expect-error: nobody declared this key
  item.metadata.pinnned,
  // @ts-expect-error: nor this one
  settings.thme,
  // @ts-expect-error: the answer is yes or no
  hooks.middleware("item:is-empty", () => "banana"),
  // @ts-expect-error: a step that doesn't answer
  hooks.middleware("item:classes", (value, next) => void next(value)),
  // @ts-expect-error: no such type
  makeOperation("compleet", { projectid: "a" }, 1),
  // @ts-expect-error: another type's data
  makeOperation("local:count", { projectid: "a" }, 1),
  // @ts-expect-error: most items aren't shared
  item.sharedInfo.getShareId(),
])

test("an operation type whose `do` returns nothing is done and undone", () => {
  let count = 0
  registerOperationType({
    type: "local:count",
    do({ by }) {
      count += by
    },
    // Undoing is described by further operations and not done directly. For `by: 2` this gives an
    // operation with -2, which takes the count from 2 back to 0.
    undo: ({ by }) => [makeOperation("local:count", { by: -by }, null)],
  })
  const tree = outline("a")
  batch(() => tree.applyLocalOperationAndAddToPendingQueue("local:count", { by: 2 }))
  expect(count).toBe(2)
  undo()
  expect(count).toBe(0)
})

test("an operation outside a batch is told on the console", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {})
  // There is deliberately no batch around this call, since the warning is what is tested.
  outline("a").getItemById("a")!.applyLocalComplete()
  expect(warn).toHaveBeenCalledWith(expect.stringContaining("operation batch"))
})

test("the record of a copy is as open as the original", () => {
  const tree = outline("a(b(c) d(e))", { serverExpandedProjectsList: ["a", "b"] })
  // The round trip through JSON leaves only plain data, so the open state must be stored in the
  // record itself and not be read from live items.
  const record = JSON.parse(JSON.stringify(tree.getItemById("a")!.duplicateProjectTree()))
  const [copy] = batch(() => tree.rootProject.createUnder([record], 1))!
  // These are the copies of a, b and d, in this order. Only a and b were expanded in the outline.
  expect([copy!, ...copy!.children].map(item => item.isExpanded)).toEqual([true, true, false])
})

const link = { sourceID: "s", targetID: "t" }
const before = { fmt: "x", virtualRootIds: { m: true } }

// An arrow function that only assigns also returns the assigned value. In the last two rows that
// value is an object too, but it must not replace the whole metadata as the records returned in
// the first two rows do.
test.each<[string, (draft: Metadata, live: Metadata) => unknown, object]>([
  ["a new record", () => ({ layoutMode: "h1" }), { layoutMode: "h1" }],
  ["a changed copy", draft => ({ ...draft, fmt: "y" }), { ...before, fmt: "y" }],
  ["what it assigned", draft => (draft.backlink = link), { ...before, backlink: link }],
  ["what it assigned again", (draft, live) => (draft.virtualRootIds = live.virtualRootIds), before],
])("a metadata recipe that returns %s", (_, recipe, after) => {
  const item = treeOf([{ id: "a", metadata: before }]).getItemById("a")!
  batch(() => item.setMetadata(draft => recipe(draft, item.metadata)))
  expect(JSON.parse(JSON.stringify(item.metadata))).toEqual(after)
})

// The rows are JSON text because `JSON.parse` turns "__proto__" into an ordinary key, whereas an
// object literal would set the prototype.
test.each([
  '"setMirrorMetadata": 1, "mirror": { "a": 1 }',
  '"__proto__": { "x": 1 }, "mirror": { "a": 1 }',
  '"toJSON": 1, "produceMetaData": 1, "constructor": null, "mirrorMetadata": 1',
  '"mirror": { "originalId": 5 }, "layoutMode": { "toString": 1 }, "backlink": [1, 2]',
])("an item with the metadata %s loads and can be changed", text => {
  const tree = treeOf([{ id: "a", metadata: JSON.parse(`{ "fmt": "x", ${text} }`), ch: [{ id: "b" }] }])
  const item = tree.getItemById("a")!
  // In the last row `layoutMode` is an object, and it has to be read as null like a missing one.
  expect([show(tree), item.layoutMode]).toEqual(["a(b)", null])
  batch(() => item.setMetadata(draft => (draft.layoutMode = "h1")))
  expect(JSON.parse(JSON.stringify(item.metadata))).toMatchObject({ fmt: "x", layoutMode: "h1" })
})

test("created items are found by their guide ids", () => {
  const tree = outline("a")
  // The guide id is on the nested record, so the items below the top one must be registered too.
  batch(() => tree.rootProject.createUnder([{ nm: "top", ch: [{ nm: "below", gid: "step" }] }], 0))
  expect(GUIDE_ITEM_REFERENCES.get("step")?.getItem()?.name).toBe("below")
})

test.each([false, true])("an item does without a decorator that can't be made for it (lazy: %s)", lazy => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  // Differs between the two runs, so that each decorator matches only the items of its own run.
  const prefix = `picky-${lazy}`
  registerCoreDecorator(
    class {
      static lazy = lazy
      static matches = (item: Item) => item.id.startsWith(prefix)
      featureId = prefix
      constructor(public item: Item) {
        if (item.id.endsWith("bad")) throw new Error("broken")
      }
      isDuplicable = () => false
    },
  )
  const text = `${prefix}-bad(b) ${prefix}-good`
  const tree = outline(text)
  // The item whose decorator threw an error is still in the tree, and so is its child.
  expect(show(tree)).toBe(text)
  // The first item keeps its own answer, true. For the second the decorator was made, and its
  // `isDuplicable` answers false.
  expect(tree.rootProject.children.map(item => item.isDuplicable())).toEqual([true, false])
})
