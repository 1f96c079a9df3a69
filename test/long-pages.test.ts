/*
 * Checks that commands on a whole outline reach rows that the page has not drawn. One page is
 * opened for all tests, and its outline is refilled before each of them, so no test depends on
 * what another left behind. A test presses keys, then compares the outline written as text with
 * the text it expects.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

/** Far more than the page draws at first. */
const COUNT = 300
/**
 * Joins the rows into outline notation, so a writer that returns the name with {x} gives "i0{x} /
 * i1{x} / …" up to i299: 300 parents with one child each.
 */
const rows = (write: (name: string) => string) =>
  Array.from({ length: COUNT }, (_, index) => write(`i${index}`)).join(" / ")

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
  await outline.context.grantPermissions(["clipboard-read"])
})
afterAll(() => outline?.close())

beforeEach(async () => {
  await outline.set(`|${rows(name => `${name}{x}`)}`)
  // If the page drew all parents at once, the tests would pass without touching an undrawn row.
  expect(await outline.page.locator(".project").count()).toBeLessThan(COUNT)
  await outline.press("End")
})

/** Only rows that are drawn show that they are selected. */
const shown = async () => (await outline.show()).replaceAll("* ", "")

test.each([
  ["bold", "Control+b", "<b>", "</b>"],
  ["completed", "Control+Enter", "✓ ", ""],
])("everything gets %s, drawn or not", async (_name, key, before, after) => {
  await outline.press(`Control+a Control+a ${key}`)
  await expect.poll(shown).toBe(rows(name => `${before}${name}${after}{${before}x${after}}`))
})

test("everything is deleted, drawn or not", async () => {
  await outline.press("Control+a Control+a Delete")
  // The 300 parents and their 300 children make 600 nodes.
  await outline.page.getByText(`You are about to delete ${COUNT * 2} nodes.`).waitFor()
  await outline.page.getByText("Delete Nodes").click()
  await expect.poll(shown).toBe("")
})

test("everything is cut, and the caret follows what is pasted", async () => {
  await outline.press("Control+a Control+a Control+x")
  await expect.poll(() => outline.show()).toBe("")
  expect((await outline.page.evaluate(() => navigator.clipboard.readText())).split("\n")).toHaveLength(COUNT * 2)
  await outline.press("Control+v")
  // Cutting the last three characters removes the final {x}, so that the caret mark fits between
  // the last parent and its child: "… / i299|{x}".
  expect(await outline.show()).toBe(`${rows(name => `${name}{x}`).slice(0, -3)}|{x}`)
})

test("the title's keys fold whole levels", async () => {
  await outline.set(`@ |title{${rows(name => `${name}{x}`)}}`)
  const folded = `@ |title{${rows(name => `+ ${name}{x}`)}}`
  await outline.press("Control+ArrowUp")
  expect(await outline.show()).toBe(folded)
  await outline.press("Control+ArrowDown")
  expect(await outline.show()).toBe(folded.replaceAll("+ ", ""))
})
