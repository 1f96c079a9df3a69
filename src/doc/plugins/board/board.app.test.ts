/*
 * Drives the board and dashboard layouts in a browser page that all tests share, opened once and
 * closed at the end. A test writes an outline with outline.set, gives an item its layout by a
 * slash command, the menu or setType, then sends keys and clicks and compares either the outline's
 * text or the names drawn under a CSS class. In the texts braces hold children, slashes part
 * siblings, a bar is the caret, a plus marks a collapsed item, an @ the one zoomed into and a tick
 * a completed one. Since the page updates in its own time, many checks poll.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
// Opening may have failed, and then there is nothing to close.
afterAll(() => outline?.close())

const list = (count: number, write: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => write(index)).join(" / ")
/**
 * Child selectors leave out names deeper inside, so a card counts once however much it holds.
 */
const names = (selector: string) => outline.page.locator(`${selector} > .name > .content`).allTextContents()
const text = (name: string) => outline.page.locator(".page").getByText(name, { exact: true })
const button = (name: string) => outline.page.getByRole("button", { name, exact: true })
const caret = () => outline.page.evaluate(() => document.activeElement?.textContent)

/** Gives the item the type from another device, which may write any value. */
async function setType(name: string, value: string) {
  await outline.served()
  const projectid = await outline.id(name)
  const metadataPatches = [{ op: "add", path: ["layoutMode"], value }]
  await outline.client.push([["edit", { projectid, metadataPatches }]])
  const type = () =>
    outline.page.evaluate(
      id => document.querySelector<any>(".page .content").editor.item.projectTree.getItemById(id).metadata.layoutMode,
      projectid,
    )
  // The patch reaches the page by way of the service; keys sent before it has arrived would still
  // act on the old layout.
  await expect.poll(type).toEqual(value)
}

/**
 * Sent as source text with the command filled in. It acts on the focused item, so the caret has to
 * be in one.
 */
const slash = (command: string) =>
  outline.page.evaluate(`ioc("slash.commands:${command}").execute({ items: [document.activeElement.editor.item] })`)

const caretShows = () =>
  outline.page.evaluate(() => {
    const { left, top } = document.activeElement!.getBoundingClientRect()
    // Tests a point just inside the element's corner. Outside the window elementFromPoint gives
    // null, and contains(null) is false, so scrolled away and covered both count as not showing.
    return document.activeElement!.contains(document.elementFromPoint(left + 3, top + 8))
  })

test("a list becomes a board with open columns and back, each in one undo step, and the caret stays", async () => {
  await outline.set("pl|an{+ to do{a{b}} / done}")
  await slash("board")
  // Only a column's children are cards: b lies inside the card a and isn't listed.
  await expect.poll(() => names(".boardCard")).toEqual(["a"])
  expect(await names(".boardColumn")).toEqual(["to do", "done"])
  expect(await outline.show()).toBe("pl|an{to do{a{b}} / done}")

  await slash("bullet")
  await expect.poll(() => names(".board")).toEqual([])
  expect([await names(".children .project"), await caret()]).toEqual([["plan", "to do", "a", "b", "done"], "plan"])
  await outline.press("Control+z")
  await expect.poll(() => names(".board")).toEqual(["plan"])
  // The shortcut has the same effect as the command, and x lands between l and a, where the caret
  // stood at the start.
  await outline.press("Alt+Control+8 'x'")
  expect([await names(".board"), await caret()]).toEqual([[], "plxan"])
})

test("a column of a mirrored board is back with its cards when its deletion is undone", async () => {
  await outline.set("pl|an{to do{a / b} / done} / mirrors{x}")
  await slash("board")
  await outline.page.evaluate(() => {
    const { item } = (document.activeElement as any).editor
    const [mirror] = (globalThis as any).ioc("undo").batch.sync(() => item.nextSibling.mirrorUnder([item], 0))
    mirror.isExpanded = true
    // With the original collapsed, the page draws just the mirror's columns, and each name is
    // found once.
    item.isExpanded = false
  })
  await expect.poll(() => names(".boardColumn")).toEqual(["to do", "done"])
  await text("to do").click()
  await outline.press("Control+Shift+Backspace")
  await expect.poll(() => names(".boardColumn")).toEqual(["done"])
  await outline.press("Control+z")
  await expect.poll(() => names(".boardCard")).toEqual(["a", "b"])
})

test("a project is planned on an empty board", async () => {
  await outline.set("plan|")
  await setType("plan", "board")
  await outline.press("Alt+ArrowRight")
  await outline.page.waitForSelector(".board.root .content:focus")
  // Enter on the empty line after books leaves that level, so van becomes a card beside pack.
  await outline.press("Enter 'to do' Enter 'pack' Enter Tab 'books' Enter Enter 'van'")
  await button("Add a column").press("Enter")
  // From done the caret goes up to van, and the next keys carry that card over into the new
  // column.
  await outline.press("'done' ArrowUp Alt+Shift+ArrowDown")
  await button("Add a card").first().click()
  await outline.press("'keys' ArrowDown Control+ArrowUp")
  await button("Expand column").waitFor()
  expect(await outline.show()).toContain("plan{to do{pack{books} / keys} / + |done{van}}")
  await button("Expand column").click()
  await expect.poll(() => names(".boardCard")).toEqual(["pack", "keys", "van"])
})

// biome-ignore format: a table
test.each([
  ["Enter after its completion",    "Control+Enter Enter 'new'",            "doing{new| / ✓ card}"],
  ["Enter after its deletion",      "Control+Shift+Backspace Enter 'new'",  "doing{new|}"],
  ["Enter before the name",         "Home ArrowUp Home Enter 'new'",        "doing{new| / card}"],
])("a column keeps its name when its only card goes: %s", async (_name, keys, after) => {
  // Each row ends with the caret inside doing, whose own name must be unchanged: the new text may
  // neither join it nor land in a neighbouring column.
  await outline.set("@ plan{to do / doing{card|} / done}")
  await setType("plan", "board")
  await text("card").click()
  await outline.press(keys)
  expect(await outline.show()).toBe(`@ plan{to do / ${after} / done}`)
})

test("Enter goes on when what followed an empty column is completed", async () => {
  await outline.set("plan{to do} / call")
  await setType("plan", "board")
  await text("call").click()
  await outline.press("Control+Enter Enter 'new'")
  // The new item follows the completed one and doesn't become a card of the empty column to do
  // above it.
  expect(await outline.show()).toBe("plan{to do} / ✓ call / new|")
})

test("a card moved to an empty column by its name shows there", async () => {
  await outline.set("@ plan{to do{card} / done}")
  await setType("plan", "board")
  await text("card").click()
  await outline.press("Alt+Control+m")
  const picker = outline.page.locator(".popper-container")
  await picker.locator("input:focus").fill("done")
  await picker.getByText("done", { exact: true }).first().click()
  await expect.poll(() => outline.show()).toBe("@ plan{to do| / done{card}}")
})

test("cards pasted into an empty column show there, and the next letters go on behind them", async () => {
  await outline.set("@ plan{to do{card / next} / done}")
  await setType("plan", "board")
  await text("card").click()
  await outline.press("End Shift+ArrowDown Control+x")
  await text("done").click()
  await outline.press("End Control+v 'x'")
  expect(await outline.show()).toBe("@ plan{to do{next} / done{cardx|}}")
})

test("an empty board that a link leads to opens with the caret in its name", async () => {
  await outline.set("plan / |")
  await setType("plan", "board")
  const link = `<a href="${outline.client.address}/#/${(await outline.id("plan")).slice(-12)}">it</a>`
  await outline.page.evaluate(link => {
    const { item } = (document.activeElement as any).editor
    ;(globalThis as any).ioc("undo").batch.sync(() => item.applyLocalEdit(link))
  }, link)
  await expect.poll(() => outline.show()).toContain("Backlink")
  await text("plan").click()
  await outline.press("Alt+ArrowRight")
  // The board has no columns that could take the caret, so its own name has to.
  await outline.page.locator(".board.root > .name > .content:focus").waitFor()
})

test("a click reaches its target while the caret is in the board's name", async () => {
  await outline.set("@ plan|{to do{a}}")
  await setType("plan", "board")
  await outline.press("'s'")
  await button("Add a column").click()
  await outline.press("'done'")
  // Both inputs count: the s typed before the click is kept, and the click still adds the column.
  expect(await outline.show()).toBe("@ plans{to do{a} / done|}")
})

test("a double click adds a column, but no card by the button that comes under the pointer", async () => {
  await outline.set("plan{to do{a}}")
  await setType("plan", "board")
  // The button is held for 60 ms in each click. The second one must do nothing: one column is
  // added, with no card in it.
  await button("Add a column").dblclick({ delay: 60 })
  await outline.press("'done'")
  expect(await outline.show()).toBe("plan{to do{a} / done|}")
})

test("a board inside a board is a plain list until the outer one is, and so is an item of an unknown type", async () => {
  await outline.set("outer{column{card{inner{x{y}}}}} / odd{z}")
  await setType("inner", "board")
  await setType("outer", "board")
  await setType("odd", "Board ")
  // Inner has the type too but is drawn as a list within its card. The capital and the trailing
  // space make the type of odd an unknown one.
  expect([await names(".board"), await names(".boardCard .project")]).toEqual([["outer"], ["inner", "x", "y"]])
  await text("z").waitFor()
  // An unknown type turns outer into a list, which lets inner become the board, with x as its
  // column and y as its card.
  await setType("outer", "kanban")
  expect([await names(".board"), await names(".boardCard")]).toEqual([["inner"], ["y"]])

  // It is wider than the sheet, with its first column under its bullet.
  const box = async (selector: string) => (await outline.page.locator(selector).boundingBox())!
  expect(await box(".board > .children")).toMatchObject({ x: 0, width: 1000 })
  expect((await box(".boardColumn")).x - (await box(".board")).x).toBe(10)
})

test("undo shows the card that it changes, however wide the board is", async () => {
  await outline.set(`@ plan{${list(8, column => `c${column}{card ${column}}`)}}`)
  await setType("plan", "board")
  await text("c0").click()
  await outline.press("Control+End '!'")
  // Card 7 has just been changed and is now scrolled out of sight, so undo has to bring it back
  // into view by itself.
  await outline.page.locator(".board > .children").evaluate(box => box.scrollTo(0, 0))
  await text("card 0").click()
  await outline.press("Control+z")
  expect([await caret(), await caretShows()]).toEqual(["card 7", true])
})

test("of a large board only what shows is drawn; keys reach all of it, and it prints whole", async () => {
  await outline.set(`@ plan{${list(12, column => `c${column}{${list(150, card => `${column}-${card}`)}}`)}}`)
  await setType("plan", "board")
  // The board has 12 columns of 150 cards, 1,800 in all.
  expect((await names(".boardCard")).length).toBeLessThan(200)

  await text("c1").click()
  await outline.press("Home ArrowUp")
  expect([await caret(), await caretShows()]).toEqual(["0-149", true])
  await outline.press("Alt+Shift+ArrowDown")
  expect(await outline.show()).toContain("0-148} / c1{|0-149 / 1-0")
  expect(await caretShows()).toBe(true)
  await outline.press("Control+End")
  expect([await caret(), await caretShows()]).toEqual(["11-149", true])
  // The board scrolls inside its own box; the window stays where it was.
  expect(await outline.page.evaluate(() => scrollY)).toBe(0)
  // The caret has passed all columns on its way, and those far behind are no longer drawn.
  expect((await names(".boardColumn")).slice(0, 2)).not.toContain("c2")
  expect((await names(".boardColumn")).length).toBeLessThan(8)

  await outline.page.emulateMedia({ media: "print" })
  const clipped = await outline.page.evaluate(() => {
    // Changing the media type applies print styles but fires no print events, so they are
    // dispatched by hand, and the counting is done between the two.
    dispatchEvent(new Event("beforeprint"))
    const cards = document.querySelectorAll(".boardCard").length
    const boxes = [...document.querySelectorAll(".board > .children, .boardColumn, .boardColumn > .children")]
    // Content up to 20 pixels taller than its box is let pass; beyond that the box would cut off
    // cards on paper.
    const clipping = boxes.filter(box => box.scrollHeight > box.clientHeight + 20).length
    dispatchEvent(new Event("afterprint"))
    return { cards, clipping }
  })
  await outline.page.emulateMedia({ media: null })
  expect(clipped).toEqual({ cards: 1800, clipping: 0 })
})

test("a search shows a scrolled board's first match, and Esc comes back to the place", async () => {
  await outline.set(`@ plan{${list(14, column => `c${column}{card / ${column === 5 ? "needle" : "other"}}`)}}`)
  await setType("plan", "board")
  await text("c0").click()
  const strip = outline.page.locator(".board > .children")
  const place = () => strip.evaluate(element => element.scrollLeft)
  await strip.evaluate(element => element.scrollTo({ left: 2400 }))
  await outline.pause(300)
  await outline.press("Escape 'needle'")
  const left = () => outline.page.locator(".contentMatch").evaluate(match => match.getBoundingClientRect().left)
  // The match has to lie between 0 and 900 pixels from the window's left edge, so that it is seen
  // without scrolling.
  await expect.poll(left).toBeGreaterThan(0)
  expect(await left()).toBeLessThan(900)
  await outline.press("Escape")
  await expect.poll(place).toBe(2400)
})

test("Enter in the title of a column that a search has folded opens it for the new card", async () => {
  await outline.set("pl|an{to do{pack} / done{van}}")
  await slash("board")
  await outline.press("Control+f 'van'")
  await expect.poll(() => names(".boardCard")).toEqual(["van"])
  await text("to do").click()
  await outline.press("End Enter 'food' Enter 'maps'")
  // Pack is back although it doesn't match van: the column was opened for the new cards, which
  // stand before it.
  expect(await names(".boardCard")).toEqual(["food", "maps", "pack", "van"])
  await outline.press("Escape Escape")
  expect(await outline.show()).toContain("{to do{food / maps / pack} / done{van}}")
})

test("a column's note takes one line until it is edited; name and note as long as the window leave room for cards", async () => {
  // The name comes to 2,000 characters and the note to 4,500.
  await outline.set(`@ plan{${"word ".repeat(400)} // ${"note ".repeat(900)}{card}}`)
  await setType("plan", "board")
  const note = outline.page.locator(".boardColumn > .notes > .content")
  expect((await note.boundingBox())!.height).toBeLessThan(30)
  await note.click()
  // Measured after the click, while the note is being edited; the card must still end above 800
  // pixels.
  const { y, height } = (await text("card").boundingBox())!
  expect(y + height).toBeLessThan(800)
})

test("a dashboard shows cards only while it is zoomed into, and makes new ones at both ends", async () => {
  await outline.set("home{+ one{a} / two}")
  await setType("home", "dashboard")
  // Home is still an item in a list here, so its type doesn't show yet.
  expect(await names(".dashboard-card")).toEqual([])
  await text("home").click()
  await outline.press("Alt+ArrowRight")
  await outline.page.waitForSelector(".dashboard-card .content:focus")
  await text("two").click()
  await outline.press("End Enter 'b'")
  await button("Add a card at the front").click()
  await text("Add a title …").waitFor()
  // Takes back the card just added, which the next check proves together with the caret's return
  // to b.
  await outline.press("Control+z")
  expect(await outline.show()).toBe("@ home{one{a} / two{b|}}")
  await button("Add a card at the front").click()
  await text("Add a title …").waitFor()
  await outline.press("'first'")
  await button("Add a card at the end").click()
  await outline.press("'last'")
  await outline.page.locator(".dashboard-card").last().getByLabel("Add an item").click()
  await outline.page.waitForSelector(".dashboard-card .project .content:focus")
  await outline.press("'c'")
  expect(await outline.show()).toBe("@ home{first / one{a} / two{b} / last{c|}}")

  await outline.press("Alt+ArrowLeft")
  await expect.poll(() => names(".children .project")).toEqual(["home", "first", "one", "a", "two", "b", "last", "c"])
})

test("a mirror that is made a dashboard on its own page shows what its cards hold", async () => {
  await outline.set("home{+ one{a}} / other")
  await outline.page.evaluate(() => {
    const [home, other] = document.querySelector<any>(".page .content").editor.item.projectTree.rootProject.children
    other.mirrorUnder([home])
    other.isExpanded = true
  })
  // The name occurs twice, and the mirror is the lower one.
  await text("home").last().click()
  await outline.press("Alt+ArrowRight")
  await outline.page.waitForSelector(".root:has(> .name:has-text('home')) .project .content:focus")
  await button("Change layout").click()
  await outline.page.getByRole("menuitem", { name: "Dashboard" }).click()
  await expect.poll(() => names(".dashboard-card .project")).toEqual(["a"])
})

test("cards that stand side by side have no gaps between them, however far the page jumps", async () => {
  await outline.set(`@ home{${list(200, index => `card ${index}`)}}`)
  await setType("home", "dashboard")
  await text("card 0").click()
  await outline.press("Control+End")
  expect([await caret(), await caretShows()]).toEqual(["card 199", true])
  // Checked after the jump from the first card to the last, when the view has moved past the 198
  // between them.
  expect(await outline.page.locator(".rowGap").count()).toBe(0)
})
