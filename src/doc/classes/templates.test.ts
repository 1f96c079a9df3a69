/*
 * Builds an outline of two lists for each case, shares the one that holds the button, and expects
 * a forgery only where a visitor names a template outside that list.
 */
import { expect, test } from "vitest"
import { treeOf } from "../../testing/outline"
import { isForgedButton } from "./templates"

const visitor = -1
const template = { id: "0f0f0f0f-0000-0000-0000-123456789abc", nm: "task #template" }

test.each([
  { maker: "the user", cb: 1, place: "diary", isForged: false },
  { maker: "a visitor", cb: visitor, place: "diary", isForged: true },
  { maker: "a visitor", cb: visitor, place: "list", isForged: false },
])("a button that $maker has made for a template in $place is forged: $isForged", ({ cb, place, isForged }) => {
  // The twelve characters after the colon are the last group of the template's id.
  const button = { id: "button", nm: "new #use-template:123456789abc", cb }
  const tree = treeOf([
    { id: "list", ch: place === "list" ? [button, template] : [button] },
    { id: "diary", ch: place === "diary" ? [template] : [] },
  ])
  tree.applyLocalAddSharedUrl(tree.getItemById("list")!.applyLocalShare(), 2)
  expect(isForgedButton(tree.getItemById("button")!)).toBe(isForged)
})
