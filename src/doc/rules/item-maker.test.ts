/*
 * Checks how newMaker settles an item's creator when a button names a template: the editor,
 * nobody, or undefined for no change, depending on the former name.
 */
import { expect, test } from "vitest"
import { newMaker } from "./item-maker"

const button = "a #use-template:0123456789ab"
const [maker, editor, nobody] = [1, 2, -1]

test.each([
  ["nothing", "", editor],
  ["another template", "a #use-template:ba9876543210", editor],
  ["the same button", `more ${button}`, undefined],
  ["its id behind another's", `<i title="#use-template:ba9876543210">a</i> ${button}`, nobody],
  ["its id with a slip", "a #use template: 0123-4567.89AB", nobody],
  ["its id between tags", "a 01234<b>56789ab</b>", nobody],
  ["its id in an attribute", '<a href="/x/0123456789ab">a</a>', nobody],
])("who makes a button of what held %s: %s", (_name, nm, expected) => {
  expect(newMaker({ name: button }, { nm, cb: maker }, editor)).toBe(expected)
  // An editor who is the creator already stays so, where otherwise nobody would follow.
  expect(newMaker({ name: button }, { nm, cb: editor }, editor)).toBe(expected === editor ? editor : undefined)
})
