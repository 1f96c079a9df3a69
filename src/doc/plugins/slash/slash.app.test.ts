/*
 * Types slashes into a real outline page and checks when the menu opens, what it lists, and what a
 * chosen command leaves in the text, the caret and the undo steps. A "|" in the outlines stands
 * for the caret. One page serves all tests, and their order counts: the first needs an account
 * that has not opened the menu yet, and the last turns the feature off without turning it on
 * again.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("|")
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
})
afterAll(() => outline?.close())

const count = (selector: string) => outline.page.locator(selector).count()
const listed = () => outline.page.locator(".suggestMenu .menuItem").allInnerTexts()
const hint = () => outline.page.getByText('Type "/" for commands').count()

test("the hint shows until the menu was opened once, which leaves nothing to undo", async () => {
  await outline.set("a / ")
  await outline.served()
  await outline.reload()
  await outline.page.locator(".page .project:not(.root) .content:empty").first().click()
  await expect.poll(hint).toBe(1)
  // The "b" is the one lasting change. The "/" opens the menu, which retires the hint, and is
  // deleted again, so the undo below must take back the "b" and not some step of the slash.
  await outline.press("ArrowUp End 'b' ArrowDown '/' Backspace")
  await expect.poll(hint).toBe(0)
  await outline.press("Control+z")
  expect(await outline.show()).toBe("a| / ")

  await outline.served()
  await outline.reload()
  await outline.set("a / |")
  await outline.press("ArrowUp ArrowDown")
  expect(await hint()).toBe(0)
})

// "/hd1" finds h, d and 1 in this order at 0, 3 and 8 of "heading 1". "/ing" finds nothing, as its
// first letter has to stand at the edge of a word.
test.each([
  ["a |", "/to", ["To-do", "Move To..."]],
  ["|", "/do", ["To-do"]],
  ["|", "/hd1", ["Heading 1"]],
  ["|", "/H", ["Heading 1", "Heading 2"]],
  ["|", "/ch", ["To-do"]],
  ["|", "/.", ["Move To..."]],
  ["|word", "/para", ["Paragraph"]],
  ["a // |", "/dup", ["Duplicate"]],
  ["|", "/ing", []],
  ["|", "/(", []],
  ["|", "/ ", []],
  ["and|", "/do", []],
  ['<a href="http://x.org">and</a>|', "/do", []],
  ["a |b", "/do", []],
])("in %j, typing %j lists %j", async (before, typed, labels) => {
  await outline.set(before.replace("// |", "// note |"))
  await outline.page.keyboard.type(typed)
  await expect.poll(listed).toEqual(labels)
  if (labels.length) await outline.press("Escape")
  expect(await outline.show()).toBe(before.replace("// |", "// note |").replace("|", `${typed}|`))
})

test.each([
  ["board", "x / a |{b}", ".boardColumn"],
  ["todo", "x / a |{b}", ".checkmark .item-checkbox"],
  ["h1", "x / a |{b}", ".header1"],
  ["h2", "x / a |{b}", ".header2"],
  ["text", "x / a |{b}", ".paragraph"],
  ["complete", "x / ✓ a {|b}", ".done"],
  ["dupl", "x / a |{b} / a  #copy{b}", ".contentTag"],
  ["delete", "x|", ".page:not(:has(.open))"],
])("/%s is one step of undo, apart from what was typed before", async (term, after, sign) => {
  await outline.set("x / |{b}")
  await outline.press(`'a /${term}'`)
  // A save while the menu is open must not make the typed command a step.
  await outline.show()
  await outline.press("Enter")
  await expect.poll(() => count(sign)).toBeGreaterThan(0)
  if (term !== "complete") expect((await outline.show()).replace("+ ", "")).toBe(after)
  // The first undo takes back the command together with the typed "/board", the second the "a "
  // from before the menu.
  await outline.press("Control+z")
  await expect.poll(() => count(sign)).toBe(0)
  expect(await outline.show()).toBe("x / a |{b}")
  await outline.press("Control+z")
  expect((await outline.show()).replace("|", "")).toBe("x / {b}")
  expect(await outline.mistakes()).toEqual([])
})

test.each([
  ["note", "a  // go|{b} / z"],
  ["board", "a go|{b} / z"],
  ["comment", "a {b / {go|}} / z"],
  ["complete", "✓ a {b} / go|z"],
])("/%s has acted before a next key that was waiting already", async (term, after) => {
  await outline.set("a |{b} / z")
  await outline.press(`'/${term}'`)
  // Both presses are sent without waiting in between, so "go" lands wherever the command has put
  // the caret by then.
  await Promise.all([outline.press("Enter"), outline.press("'go'")])
  expect(await outline.show()).toBe(after)
})

test("a slash from an input method opens the menu too", async () => {
  await outline.set("a |")
  // The menu opens by way of compositionend here, as the input hook lets a slash inside a
  // composition pass.
  await outline.compose(["/"], "/")
  await outline.press("'h1' Enter")
  await expect.poll(() => count(".header1")).toBe(1)
  expect(await outline.show()).toBe("a |")
})

test("a click chooses too, and the caret goes into the note", async () => {
  await outline.set("a |")
  await outline.press("'/'")
  await outline.page.getByText("Add note").click()
  await expect.poll(() => count(".notes .content:focus")).toBe(1)
  await outline.press("'n'")
  expect(await outline.show()).toBe("a  // n|")
})

// The address is read inside a function because the table is built before beforeAll has set
// outline.
test.each([
  ["mirror", (id: string) => `/mirror/${id}`, "Mirror(s) copied"],
  ["copy", (id: string) => `${outline.client.address}/#/${id.slice(-12)}`, "The link is copied."],
])("/%s fills the clipboard and leaves the caret", async (term, copied, notice) => {
  await outline.set("a | b")
  await outline.press(`'/${term}' Enter`)
  await outline.page.getByText(notice).waitFor()
  // Without its caret, "a | b" has two blanks between the letters, and so has the name looked up
  // here.
  expect(await outline.page.evaluate(() => navigator.clipboard.readText())).toBe(copied(await outline.id("a  b")))
  expect(await outline.show()).toBe("a | b")
})

test("with the switch off a slash is text", async () => {
  await outline.client.post("/features/disable/slash-command", {})
  await outline.reload()
  await expect.poll(() => outline.page.evaluate("ioc('features').on('slash-command')")).toBe(false)
  await outline.set("|")
  // No menu takes the Enter, so it opens a new row.
  await outline.press("'/todo' Enter")
  expect(await outline.show()).toBe("/todo / |")
})
