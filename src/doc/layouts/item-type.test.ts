/*
 * Checks how a type is read from an item's stored metadata and what a change of type writes back.
 * The cases go through one item built from raw metadata, and the results are read both as the
 * derived type and as the stored fields.
 */
import { expect, test } from "vitest"
import { sharedOutline, treeOf } from "../../testing/outline"
import { readItemType, setItemType } from "./item-type"

const itemWith = (metadata: Record<string, unknown>) => treeOf([{ id: "a", metadata }]).getItemById("a")!

// The lookup is a Map, so "constructor" finds nothing, as it would on a plain object. The array
// isn't equal to the key "board", and `fmt` may only give "p", "h1" or "h2".
test.each([
  [{}, "bullets"],
  [{ layoutMode: "check" }, "todo"],
  [{ fmt: "h1" }, "h1"],
  [{ fmt: "h1", layoutMode: "board" }, "board"],
  [{ layoutMode: "constructor" }, "bullets"],
  [{ layoutMode: ["board"], fmt: "board" }, "bullets"],
])("%j is of the type %s", (metadata, type) => {
  expect(readItemType(itemWith(metadata))).toBe(type)
})

// With `fmt` left in place, both would still read as "h1", since a mode of "bullets" falls back to
// it.
test.each(["bullets", null] as const)("an older heading that is set to %s is one no longer", type => {
  const item = itemWith({ fmt: "h1", layoutMode: "h1" })
  setItemType(item, type)
  expect([readItemType(item), item.layoutMode]).toEqual(["bullets", type])
})

test.each([{ layoutMode: "cmnt" }, { cmnt: true }, { layoutMode: "cmnt-c" }])("%j keeps its type", metadata => {
  const item = itemWith(metadata)
  setItemType(item, "todo")
  expect(item.metadata.toJSON()).toEqual(metadata)
})

test("the outline's root takes a type, an item of a read-only list doesn't", () => {
  const { rootProject } = treeOf([])
  const locked = sharedOutline("list(a)", "share", { isReadOnly: true }).getItemById("a")!
  for (const item of [rootProject, locked]) setItemType(item, "board")
  expect([rootProject, locked].map(readItemType)).toEqual(["board", "bullets"])
})
