/*
 * Opens two outlines and lets the first share its list with the second at permission level 1, so
 * that the second holds a list it may read but not change. The tests then try to change or
 * decorate that list in the second page by keys, an input method, drags and scripts, and compare
 * what `show` and `served` answer before and after. Both pages live through all the tests, so each
 * test that needs a certain text or caret sets it first with `place`. The last test raises the
 * link to level 2, after which the list may be written in, so it has to stay the last.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { carryBelow, grab } from "../src/testing/app/mouse"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"
import { readOutline } from "../src/testing/app/outline-text"

let owner: OutlinePage
let outline: OutlinePage

beforeAll(async () => {
  ;[owner, outline] = await Promise.all([openOutline("list{ab{x} / cd // n}"), openOutline("mine")])
  // The token is chosen here and not made by the service, so the second outline can use it without
  // asking the first.
  const [projectid, access_token] = [await owner.id("list"), "a-token-for-the-list"]
  // The list is shared first and then gets its link, both in one push.
  await owner.client.push([
    ["share", { projectid }],
    ["add_shared_url", { projectid, permission_level: 1, access_token }],
  ])
  // The token is exchanged for the id of the share, which is what the next request takes.
  const { share_id } = await outline.client.post("/get-share-id", { access_token })
  await outline.client.post("/add_shared_subtree", { share_id })
  // The list was added by a request and not in the page, so the tests must wait until the page has
  // caught up and shows it.
  await outline.page.waitForSelector("text=list")
})
// If opening fails, the variables are still unset; `?.` keeps a second error here from hiding the
// first.
afterAll(() => Promise.all([owner?.close(), outline?.close()]))

// Some keys would cancel each other out in a list that may be written in, as `x` and Backspace do,
// but in `a|b` the Delete after them would still take the `b`.
test.each([
  ["'x' Backspace Delete Control+Backspace", "a|b"],
  ["Control+b Control+x Control+v", "[a|b"],
  ["Enter", "ab|"],
  ["Tab Shift+Tab Alt+Shift+ArrowDown", "a|b"],
  ["Control+Enter Control+Shift+Backspace", "a|b"],
  ["Shift+Enter 'x'", "a|b"],
])("in a list that may only be read %s changes nothing", async (keys, name) => {
  // The same text is the start and the expected end. For `a|b` it is `list{a|b{x} / cd // n} /
  // mine`, so the caret or the selection must be where it was, too.
  const wanted = `list{${name}{x} / cd // n} / mine`
  await outline.place(readOutline(wanted))
  await outline.press(keys)
  expect(await outline.show()).toBe(wanted)
  expect(await outline.mistakes()).toEqual([])
})

test("a word from an input method doesn't stay", async () => {
  await outline.place(readOutline("list{a|b{x} / cd // n} / mine"))
  // The composition grows from `x` to `xy` and is then confirmed, a way into the text other than
  // the key presses tested above.
  await outline.compose(["x", "xy"], "xy")
  expect(await outline.mistakes()).toEqual([])
})

test.each(["Control+Shift+H", "Control+Alt+h", "Control+Alt+m", "'[['", "'/'", "Shift+ArrowDown Control+Alt+h"])(
  "%s opens no popup",
  async keys => {
    await outline.place(readOutline("list{ab{x} / cd| // n} / mine"))
    await outline.press(keys)
    // `count` looks once and doesn't wait, so it tells what is there when `press` has finished.
    expect(await outline.page.locator("[role=dialog], .suggestMenu").count()).toBe(0)
  },
)

// The first three rows carry an own item into the list, the fourth moves an item within it, and
// the last takes one out of it.
test.each([
  ["mine", "ab", []],
  ["mine", "ab", ["Alt"]],
  ["mine", "ab", ["Shift"]],
  ["cd", "x", ["Alt"]],
  ["cd", "mine", []],
])("dragging %s below %s with %j changes nothing", async (grabbed, below, modifiers) => {
  const { page } = outline
  const before = await outline.served()
  await outline.place(readOutline("list{ab{x} / cd // n} / mine|"))
  // The modifiers are held until the mouse button is up, so they count while dragging and also at
  // the drop.
  for (const key of modifiers) await page.keyboard.down(key)
  await grab(page, grabbed)
  await carryBelow(page, below)
  await page.mouse.up()
  for (const key of modifiers) await page.keyboard.up(key)
  // The grab may move the caret, so its mark is taken out before comparing.
  expect((await outline.show()).replace("|", "")).toBe("list{ab{x} / cd // n} / mine")
  expect(await outline.served()).toBe(before)
  // A refused drop must also clear away what the drag itself had drawn.
  expect(await page.locator(".dropLine, .dragging").count()).toBe(0)
})

test("words dropped on it stay where they were", async () => {
  const { page } = outline
  await outline.place(readOutline("list{ab{x} / cd // n} / mine|"))
  const place = async (text: string) => (await page.getByText(text, { exact: true }).boundingBox())!
  const [from, to] = [await place("mine"), await place("ab")]
  // The double click selects the word. Pressing the button on selected text and moving then drags
  // the text instead of selecting anew.
  await page.mouse.dblclick(from.x + 4, from.y + 8)
  await page.mouse.down()
  await page.mouse.move(from.x + 12, from.y + 10)
  await page.mouse.move(to.x + 8, to.y + 8, { steps: 8 })
  await page.mouse.up()
  // Nothing is expected to happen, so there is nothing to wait for; the pause gives a wrong drop
  // time to show.
  await outline.pause(100)
  expect((await outline.show()).replace(/[[|]/g, "")).toBe("list{ab{x} / cd // n} / mine")
})

test("the caret walks through it all the same", async () => {
  await outline.place(readOutline("list{ab|{x} / cd // n} / mine"))
  // The `y` lands in `mine`, the first item outside the list, which shows that the caret got
  // through and that writing works again there.
  await outline.press("ArrowRight ArrowDown End ArrowDown 'y'")
  expect(await outline.show()).toBe("list{ab{x} / cd // n} / y|mine")
})

test.each([
  "PL.setItemName(item, 'x')",
  "PL.setItemNote(item, 'x')",
  "PL.createItem(item)",
  "PL.deleteItem(item)",
  "PL.duplicateItem(item)",
  "PL.completeItem(item)",
  "PL.moveItems([item], mine, 0)",
  "PL.moveItems([mine], item, 0)",
  "(PL.editItemName(item), PL.insertText('x'))",
])("a script's %s is refused", async script => {
  const before = await outline.served()
  // `item` is `ab` inside the shared list, and `mine` is the reader's own, so the two calls of
  // `moveItems` try both directions, out of the list and into it.
  const items = "const [list, mine] = PL.rootItem().getChildren(); const [item] = list.getChildren()"
  await expect(outline.page.evaluate(`{ ${items}; ${script} }`)).rejects.toThrow("can't")
  // The names `ab` and `mine` are left out, because the caret may stand in them and the test
  // before has written in `mine`.
  expect(await outline.show()).toContain("x} / cd // n} / ")
  expect(await outline.served()).toBe(before)
})

test("it gets neither today's note nor a day from the calendar", async () => {
  // The daily notes are made to point to an item inside the shared list before the page goes
  // there, so a note for today would have to be created where nothing may be written.
  await outline.page.evaluate(`{
    const [item] = PL.rootItem().getChildren()[0].getChildren()
    ioc("calendar").add([item.data], [new Date()])
    PL.editGroup(() => PL.rootItem().data.setMetadata(draft => void (draft.dailyNotes = { id: item.getId() })))
    PL.zoomTo(item)
  }`)
  await outline.served()
  expect(await outline.show()).not.toContain("<time")
})

test("a browser may translate it, but not what can be saved, also once one may write in the list", async () => {
  // The test before left the page inside an item of the list.
  await outline.page.evaluate("PL.zoomTo(PL.rootItem())")
  await outline.place(readOutline("list{ab{x} / cd // n} / mine"))
  const names = outline.page.locator(".page .project .project > .name > .content")
  const written = await names.allTextContents()
  await names.evaluateAll(texts => {
    // This stands in for a browser's translator, which rewrites the texts whose `translate` is
    // true.
    for (const text of texts as HTMLElement[]) if (text.translate) text.innerHTML = "<font>translated</font>"
  })
  // The names come in the order `list`, `ab`, `x`, `cd`, `mine`. The first four can't be changed
  // here and are translated; `mine` at index 4 keeps its text.
  expect(await names.allTextContents()).toEqual([...Array(4).fill("translated"), written[4]])
  // The same token is pushed again with level 2 instead of 1, which changes what the existing link
  // allows.
  const link = { projectid: await owner.id("list"), permission_level: 2, access_token: "a-token-for-the-list" }
  await owner.client.push([["add_shared_url", link]])
  // Once the names can be edited, their own words must be back, or the translation could be saved
  // as if someone had typed it.
  await expect.poll(() => names.allTextContents()).toEqual(written)
  expect(await names.evaluateAll(texts => texts.some(text => (text as HTMLElement).translate))).toBe(false)
})
