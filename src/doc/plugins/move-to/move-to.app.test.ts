/*
 * Moves items with the picker, opened by slash command, keys or item menu, and checks the outline,
 * the caret and the message with its links. One page serves all tests, so each sets the outline it
 * needs first. In the outline texts, "/" parts siblings, braces hold children and "|" is the
 * caret.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

/**
 * Polls, because the outline changes only some time after the input.
 */
const shows = (text: string) => expect.poll(() => outline.show()).toBe(text)
/**
 * The message's links are button elements, hence the role. `last()` takes the latest should
 * several match.
 */
const link = (name: string) => outline.page.getByRole("button", { name, exact: true }).last()

/**
 * Waiting for the focused field makes sure that the picker is open before its name is filled in.
 */
async function pick(name: string) {
  await outline.page.locator(".popper-container input:focus").fill(name)
  await outline.page.locator(".popper-container").getByText(name, { exact: true }).first().click()
}

// Moved items become the first children of cellar, ahead of x, in their old order. The caret stays
// behind with a neighbour: after a when b leaves, before cellar when both a and b leave. In the
// slash case the space typed before the command stays in b's name, hence the two spaces in "b  /
// x".
test.each([
  ["the slash menu", "a / b | / cellar{x}", "'/move' Enter", "a| / cellar{b  / x}", "a / b | / cellar{x}"],
  ["the keys", "a / b| / cellar{x}", "Alt+Control+m", "a| / cellar{b / x}", "a / b| / cellar{x}"],
  [
    "a selection",
    "a| / b / cellar{x}",
    "Shift+ArrowDown Shift+ArrowDown Alt+Control+m",
    "|cellar{a / b / x}",
    "a| / b / cellar{x}",
  ],
])("moves from %s, and the link takes it back", async (_name, before, keys, after, back) => {
  await outline.set(before)
  await outline.press(keys)
  await pick("cellar")
  await shows(after)
  await link("Undo").click()
  await shows(back)
})

// Enter makes a new item and thereby a newer undo step than the move. Undo would now take back
// that item, so its link has to vanish, while View still works.
test("the link goes with the next step", async () => {
  await outline.set("a / b| / attic{x}")
  await outline.press("Alt+Control+m")
  await pick("attic")
  await outline.press("Enter")
  await shows("a / | / attic{b / x}")
  await expect.poll(() => link("Undo").count()).toBe(0)
  expect(await link("View").count()).toBe(1)
})

test("refuses to move an item into itself, and Escape gives the caret back", async () => {
  await outline.set("|a{inside}")
  await outline.press("Alt+Control+m")
  await outline.page.locator(".popper-container input:focus").press("Escape")
  await shows("|a{inside}")

  // Box can't go under its own child, and one such item stops the whole move: a stays as well. The
  // caret then returns to the start of the first selected item.
  await outline.set("a| / box{inside}")
  await outline.press("Shift+ArrowDown Shift+ArrowDown Alt+Control+m")
  await pick("inside")
  await outline.page.getByText("Can't move selected item(s) to 'inside'").waitFor()
  await shows("|a / box{inside}")
})

test("cutting in its field takes the text there and no selected item", async () => {
  await outline.set("a / |b / cellar{x}")
  await outline.press("Shift+ArrowDown Shift+ArrowDown")
  await outline.page.locator(".page .content").getByText("b", { exact: true }).hover()
  await outline.page.getByRole("button", { name: "Item menu" }).click()
  await outline.page.getByRole("menuitem", { name: "Move To..." }).click()
  const field = outline.page.locator(".popper-container input:focus")
  await field.waitFor()
  // The keys go to the picker's field while b is still selected in the outline, so Control+x must
  // cut only the typed word.
  await outline.press("'word' Control+a Control+x")
  expect(await field.inputValue()).toBe("")
  await outline.press("Escape")
  // Whether b ends up selected or with the caret behind it doesn't matter here, only that it is
  // still between a and cellar.
  await expect.poll(() => outline.show()).toMatch(/^a \/ (\* b|b\|) \/ cellar/)
})

test("what somebody else deletes while the picker is open doesn't keep the others from moving", async () => {
  await outline.set("a| / b / cellar{x}")
  await outline.served()
  await outline.press("Shift+ArrowDown Shift+ArrowDown Alt+Control+m")
  await outline.page.locator(".popper-container input:focus").waitFor()
  await outline.client.push([["delete", { projectid: await outline.id("a") }]])
  // Picking before the deletion has arrived would test an ordinary move, so the row must be gone
  // first.
  await expect.poll(() => outline.page.locator(".page").getByText("a", { exact: true }).count()).toBe(0)
  await pick("cellar")
  await shows("|cellar{b / x}")

  // Here the only item to move is deleted. Nothing is left, and the picker's choice ends in the
  // refusal instead of a success message.
  await outline.set("a| / cellar{x}")
  await outline.served()
  await outline.press("Alt+Control+m")
  await outline.page.locator(".popper-container input:focus").waitFor()
  await outline.client.push([["delete", { projectid: await outline.id("a") }]])
  await expect.poll(() => outline.page.locator(".page").getByText("a", { exact: true }).count()).toBe(0)
  await pick("cellar")
  await outline.page.getByText("Can't move selected item(s) to 'cellar'").waitFor()
})
