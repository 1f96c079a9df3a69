/*
 * Drives drags through the app in a real browser, with mouse, touch and file input, and compares
 * the outline as text before and after. In that text "/" parts siblings, braces hold children, "+"
 * marks a closed item, "@" a zoomed page, "|" the caret and "*" a selected item. Tests that don't
 * open a page of their own share one, so they depend on running one after another and on each
 * writing its outline anew first. After each test the shared page must show no trace of a drag.
 * Tests that need a second user, a phone or a tablet open that page themselves and close it at the
 * end.
 */
import type { Page } from "playwright"
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest"
import { carryBelow, grab, nameOf } from "../../../testing/app/mouse"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"
import { openPhone } from "../../../testing/app/phone"
import { shareFirstItem } from "../../../testing/app/shared-list"

let outline: OutlinePage
let page: Page
beforeAll(async () => {
  outline = await openOutline("a")
  page = outline.page
})
// If opening failed, `outline` is still undefined, and the optional call keeps a second error from
// hiding the first.
afterAll(() => outline?.close())

/**
 * Counts what a drag adds to the page or changes in it. The `hidden` part of the selector finds a
 * bullet that was made invisible and a row that was folded away, since both are changed by inline
 * style. The page is a parameter because the phone test asks this of its own page.
 */
const leftBehind = (page: Page) =>
  page.evaluate(() => ({
    elements: document.querySelectorAll(".dropLine, .dragging, .draggableNameClone, .moving, .page [style*=hidden]")
      .length,
    cursor: getComputedStyle(document.body).cursor,
    happening: (globalThis as any).ioc("moving").happening,
  }))
const NOTHING = { elements: 0, cursor: "auto", happening: false }
// Polls because rows may stay lit for a while after a drop. It looks at the shared page only, so a
// test with its own page has to check that one itself.
afterEach(() => expect.poll(() => leftBehind(page)).toEqual(NOTHING))

/**
 * `to` is not included: list(0, 3) gives "n0 / n1 / n2".
 */
const list = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, index) => `n${from + index}`).join(" / ")
const select = async (...names: string[]) => {
  for (const name of names)
    await nameOf(page, name)
      .locator(".content")
      .click({ modifiers: ["Alt"] })
}
/**
 * Runs `code` in the page with `item` bound to the named item. The code is pasted in as text, so
 * it can't see variables of the test, and the id is looked up beforehand for the same reason. The
 * tree is reached through the first row's editor, so at least one row must be drawn.
 */
const withItem = async (name: string, code: string) =>
  page.evaluate(
    `(item => { ${code} })(document.querySelector(".page .content").editor.item.projectTree.getItemById("${await outline.id(name)}"))`,
  )

// biome-ignore format: a table
test.each([
  { name: "after an item",                        before: "a / b / c",       grab: "a", below: "b", dx: 20,  after: "b / a / c" },
  { name: "into it, which opens",                 before: "a / b / c",       grab: "a", below: "b", dx: 30,  after: "b{a} / c" },
  { name: "into a closed one, which stays so",    before: "a / + b{x}",      grab: "a", below: "b", dx: 30,  after: "+ b{a / x}" },
  { name: "into an open one, from anywhere",      before: "a / b{x}",        grab: "a", below: "b", dx: -40, after: "b{a / x}" },
  { name: "one level out",                        before: "a / b{c{d}} / e", grab: "a", below: "d", dx: -26, after: "b{c{d} / a} / e" },
  { name: "no further out than the next item",    before: "a / b{c{d} / e}", grab: "a", below: "d", dx: -99, after: "b{c{d} / a / e}" },
  { name: "below a note",                         before: "a / b // n / c",  grab: "a", below: "b", dx: 10,  after: "b // n / a / c" },
  { name: "to the top of a zoomed page",          before: "@ p{a / b}",      grab: "b", below: "p", dx: 10,  after: "@ p{b / a}" },
  { name: "never into itself",                    before: "a{b{c}} / d",     grab: "a", below: "c", dx: 40,  after: "a{b{c}} / d" },
  { name: "under the item above, over its own",   before: "a / b{c} / d",    grab: "b", below: "c", dx: 10,  after: "a{b{c}} / d" },
])("an item is dragged $name", async ({ before, below, dx, after, ...row }) => {
  // The table's `dx` decides the depth. Below the same b, 20 leaves a beside it while 30 makes it
  // a child. Negative values lead outwards, but even -99 goes no further than the level of e, the
  // row that follows.
  await outline.set(before)
  await grab(page, row.grab)
  await carryBelow(page, below, dx)
  await page.mouse.up()
  expect(await outline.show()).toBe(after)
})

test("a scattered selection moves in its order, as one step", async () => {
  await outline.set("a / b{c} / d / e")
  // Selected out of order on purpose: the drop below must give a, c, d, the order of the page, and
  // not that of the clicks. The c also has to leave its parent b.
  await select("d", "a", "c")
  await grab(page, "c")
  // The whole selection is lit up, not just the row that was grabbed.
  expect(await page.locator(".moving").count()).toBe(3)
  await carryBelow(page, "e")
  await page.mouse.up()
  expect(await outline.show()).toBe("b / e / * a / * c / * d")
  // One undo must bring back all three, and c to its place under b.
  await outline.press("Control+z")
  expect(await outline.served()).toBe("a / b{c} / d / e")
})

test("Alt copies and Shift mirrors, and the caret goes to what was made", async () => {
  await outline.set("a / b / c")
  for (const [key, from, below] of [
    ["Alt", "a", "c"],
    ["Shift", "b", "c"],
  ] as const) {
    await page.keyboard.down(key)
    await grab(page, from)
    // The key is let go before the row is carried, so copying or mirroring has to be settled when
    // the drag starts and not when it ends.
    await page.keyboard.up(key)
    await carryBelow(page, below)
    await page.mouse.up()
  }
  // The second round put a mirror of b right below c, above the copy of a from the first. One
  // typed x then appears both in b and in its mirror, which shows that they share their text, and
  // the caret stands in the mirror.
  await outline.press("'x'")
  expect(await outline.show()).toBe("a / xb / c / x|b / a #copy")
})

test.each([
  ["another row", "a", 10, "twx|o / b / a / z"],
  ["the row itself", "two", 10, "a / b / twx|o / z"],
  ["the row itself, into a list", "two", 30, "a / b{twx|o} / z"],
  ["the row itself into a list, which closes a menu,", "two", 30, "a / b{twx|o} / z", "F10"],
])("whoever drags %s goes on where he was writing", async (_name, row, dx, after, keys = "") => {
  // The caret stands between w and o, so an x typed after the drop must give "twx|o" wherever the
  // row is by then. A caret that was set anew at either end of the text would give another result.
  await outline.set("a / tw|o / b / z")
  await outline.press(keys)
  await grab(page, row)
  await carryBelow(page, "b", dx)
  await page.mouse.up()
  await outline.press("'x'")
  expect(await outline.show()).toBe(after)
})

test("whoever drags his row out of sight writes nowhere until he clicks, and undo brings the caret back", async () => {
  await outline.set("a / tw|o / + list{x} / z")
  await grab(page, "two")
  await carryBelow(page, "list", 30)
  await page.mouse.up()
  // Checked right after the drop and again after undo and redo, which must not give a caret to the
  // hidden row either. The keys would type, delete, split, indent or format if some row still took
  // them, and the outline has to stay as it is.
  for (const again of ["", "Control+z Control+y "]) {
    await outline.press(`${again}'x' Backspace Enter Tab Control+b`)
    expect(await outline.show()).toBe("a / + list{two / x} / z")
  }
  // Undo makes the row visible again, so now the x must arrive, at the old place within the word.
  await outline.press("Control+z 'x'")
  expect(await outline.show()).toBe("a / twx|o / + list{x} / z")
})

test("a result that is dragged into an empty one is written on after the search", async () => {
  await outline.set("|x / hit a / hit b")
  await outline.press("Escape 'hit' Enter")
  // Once x is gone the search has taken effect, and the two results lie next to each other for the
  // drag.
  await expect.poll(() => nameOf(page, "x").count()).toBe(0)
  await grab(page, "hit b")
  await carryBelow(page, "hit a", 30)
  await page.mouse.up()
  await nameOf(page, "hit b").locator(".content").click()
  // The 1 is typed while the search is on and the 2 after Escape has ended it. Both must land in
  // the same item, at its new place inside "hit a".
  await outline.press("End '1' Escape '2'")
  expect(await outline.show()).toBe("x / hit a{hit b12|}")
})

test("a copy that is taken back leaves the caret beside its place", async () => {
  await outline.set("a / b / c")
  await page.keyboard.down("Alt")
  await grab(page, "a")
  await page.keyboard.up("Alt")
  await carryBelow(page, "c")
  await page.mouse.up()
  // Undo removes the copy that held the caret. It goes to the end of c, the row above, so the x
  // gives "cx|".
  await outline.press("Control+z 'x'")
  expect(await outline.show()).toBe("a / b / cx|")
})

test("Escape cancels, and so does deleting the item elsewhere; other changes only move the line", async () => {
  // Leaves the mouse button down, so that the drag is still going on when the caller interferes.
  const carry = async () => {
    await grab(page, "a")
    await carryBelow(page, "c")
  }
  // Waits until the row has gone from the page, or the next step could run before the drag has met
  // the change.
  const deleteElsewhere = async (name: string) => {
    await outline.client.push([["delete", { projectid: await outline.id(name) }]])
    await nameOf(page, name).waitFor({ state: "detached" })
  }
  await outline.set("a / b / c / d / e")
  await outline.served()
  // Escape has to work with a modifier held as well, since that is how copies and mirrors are
  // made. The mouse button comes up only afterwards and must no longer cause a drop.
  for (const held of ["Alt", "Shift", undefined]) {
    if (held) await page.keyboard.down(held)
    await carry()
    await page.keyboard.press("Escape")
    await page.mouse.up()
    if (held) await page.keyboard.up(held)
    expect(await outline.show()).toBe("a / b / c / d / e")
  }

  await carry()
  // With b gone the rows below move up while the pointer rests, so d now lies where c was. The
  // place is looked for again without a move of the mouse, and a lands after d instead of c.
  await deleteElsewhere("b")
  await page.mouse.up()
  expect(await outline.served()).toBe("c / d / a / e")

  await carry()
  await deleteElsewhere("a")
  // Asked before the button is released and without polling: losing the grabbed item must itself
  // end the drag.
  expect(await leftBehind(page)).toEqual(NOTHING)
  await page.mouse.up()
  expect(await outline.show()).toBe("c / d / e")
})

test("a drop on a read-only list, or one that fails halfway, changes nothing", async () => {
  await outline.set("a / b / c / d")
  // Without a tree for its children, c can't take any items.
  await withItem("c", `Object.defineProperty(item.identity, "treeForChildren", { value: null })`)
  await grab(page, "a")
  await carryBelow(page, "b")
  // The place below b was a good one and stays in force until something replaces it. A list that
  // refuses must clear it, or letting go over c would still drop a below b.
  await carryBelow(page, "c", 40)
  await page.mouse.up()
  expect(await outline.show()).toBe("a / b / c / d")

  // A drop into the childless d opens it, so a setter that throws makes the drop fail in the
  // middle. What was done up to then has to be taken back, and the marks of the drag must be gone
  // all the same.
  await withItem(
    "d",
    `Object.defineProperty(item.identity, "isExpanded", { get() {}, set() { throw new Error("on purpose") } })`,
  )
  await grab(page, "a")
  await carryBelow(page, "d", 40)
  await page.mouse.up()
  expect(await outline.served()).toBe("a / b / c / d")
})

test("rows don't leave a shared list for the own outline, nor the other way, and the page says so", async () => {
  const owner = await openOutline("list{one / two}")
  const guest = await openOutline("a / b / c")
  await shareFirstItem(owner, guest)
  await guest.page.locator(".addedShared").getByRole("button", { name: "Expand or collapse" }).click()
  await nameOf(guest.page, "two").waitFor()
  // In the first two rounds a row tries to enter the shared list and then to leave it, and the
  // message names the place that refuses. In the third, a row moves within the shared list, which
  // is allowed.
  for (const [text, passed, below, dx, refusal, after] of [
    ["a", "b", "one", 10, "Can't move selected item(s) to 'list'", "list{one / two} / a / b / c"],
    ["one", "two", "b", 10, "Can't move selected item(s) to 'Home'", "list{one / two} / a / b / c"],
    ["one", "one", "two", -20, undefined, "list{two / one} / a / b / c"],
  ] as const) {
    await grab(guest.page, text)
    // Goes over a permitted place first, so that a refusal which failed to clear it would show up
    // as a move.
    await carryBelow(guest.page, passed)
    await carryBelow(guest.page, below, dx)
    await guest.page.mouse.up()
    if (refusal) await guest.page.getByText(refusal).waitFor()
    // Where the caret ends up doesn't matter here, so its mark is taken out before comparing.
    expect((await guest.show()).replace("|", "")).toBe(after)
  }
  // The same rule holds for the keyboard: a follows the shared list, so Tab would make it a child
  // of that list.
  await nameOf(guest.page, "a").click()
  await guest.press("Tab")
  await guest.page.getByText("Can't move selected item(s) to 'list'").waitFor()
  await Promise.all([owner.close(), guest.close()])
})

test("1,000 selected items travel down and up a long page by its edges, while the grabbed row stays drawn", async () => {
  await outline.set(`@ p{${list(0, 1200)}}`)
  // Gives undefined for a row that isn't drawn, as on a long page only some are. Comparing that
  // with "<" is false, so a poll goes on waiting.
  const topOf = async (name: string) =>
    (await nameOf(page, name).count()) ? (await nameOf(page, name).boundingBox())!.y : undefined
  // Counts 27 pixels to a row, which only has to bring the row near the window. It scrolls again
  // on each try until the row is drawn, and waits for some name to lie under the middle of the
  // window before it looks.
  const jumpTo = async (index: number, name: string) => {
    const jump = async () => {
      await page.evaluate(top => scrollTo(0, top), index * 27)
      await page.waitForFunction(() => document.elementFromPoint(500, 400)?.closest(".name"))
      return nameOf(page, name).count()
    }
    await expect.poll(jump).toBe(1)
  }
  // Holds the pointer still near an edge and lets the page scroll by itself. Moving back to the
  // middle then stops the scrolling, so the next target keeps its place.
  const carryUntil = async (y: number, hasArrived: () => Promise<unknown>) => {
    await page.mouse.move(220, y, { steps: 3 })
    await expect.poll(hasArrived).toBeTruthy()
    await page.mouse.move(220, 400)
  }
  const order = async () => (await outline.served()).replace(/^\+? ?p/, "")

  await select("n0")
  await jumpTo(990, "n999")
  await nameOf(page, "n999")
    .locator(".content")
    .click({ modifiers: ["Shift"] })
  await grab(page, "n999")
  await carryUntil(799, async () => (await topOf("n1199"))! < 750)
  // The page has scrolled about 200 rows away from n999, yet its row must still be in the
  // document.
  expect(await page.locator(".moving").filter({ hasText: "n999" }).count()).toBe(1)
  await carryBelow(page, "n1195")
  await page.mouse.up()
  // The thousand rows now stand between n1195 and n1196, in their old order: 1000 to 1195, then 0
  // to 999, then 1196 to 1199.
  expect(await order()).toBe(`{${list(1000, 1196)} / ${list(0, 1000)} / ${list(1196, 1200)}}`)

  // 196 rows now precede n0, so scrolling to row 190 puts it a little below the window's top.
  await jumpTo(190, "n0")
  await grab(page, "n0")
  await carryUntil(1, () => page.evaluate(() => scrollY === 0))
  // At the top of the page n0 should lie about 196 × 27 = 5292 pixels down. The check also fails
  // if its row is no longer drawn.
  expect(await topOf("n0")).toBeGreaterThan(5000)
  await carryBelow(page, "n1003")
  await page.mouse.up()
  expect(await order()).toBe(`{${list(1000, 1004)} / ${list(0, 1000)} / ${list(1004, 1200)}}`)
  await outline.press("Escape")
})

test("files from outside get a line at the pointer's depth, until they leave the window", async () => {
  await outline.set("a{b} / c")
  const devtools = await outline.devtools()
  const row = (await nameOf(page, "b").locator("..").boundingBox())!
  const data = { items: [], files: [import.meta.filename], dragOperationsMask: 1 }
  for (const type of ["dragEnter", "dragOver"] as const) {
    await devtools.send("Input.dispatchDragEvent", { type, x: row.x + 9, y: row.y + 9, data })
  }
  // The line begins at b's own left edge and runs along its bottom, so a file would become b's
  // next sibling inside a.
  expect(await page.locator(".dropLine").boundingBox()).toMatchObject({ x: row.x, y: row.y + row.height })
  await page.evaluate(() => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([], "plan.txt"))
    // Stands in for the pointer leaving the window with a file.
    document.dispatchEvent(new DragEvent("dragleave", { dataTransfer }))
  })
  expect(await leftBehind(page)).toEqual(NOTHING)
  // Ends the drag on the browser's side too, so it doesn't reach into the next test.
  await devtools.send("Input.dispatchDragEvent", { type: "dragCancel", x: 0, y: 0, data })
})

test("files that are let go beside the sheet end the drag, and the browser doesn't open them", async () => {
  await outline.set("a{b} / c")
  const devtools = await outline.devtools()
  const data = { items: [], files: [import.meta.filename], dragOperationsMask: 1 }
  const send = (type: "dragEnter" | "dragOver" | "drop", { x, y }: { x: number; y: number }) =>
    devtools.send("Input.dispatchDragEvent", { type, x, y, data })
  const row = (await nameOf(page, "b").locator("..").boundingBox())!
  // A listener on the window hears the bubbling event after those on the elements and the
  // document, so it sees whether one of them has prevented the default. If none had, the browser
  // would open the file.
  await page.evaluate(() =>
    addEventListener("drop", event => Object.assign(window, { isTaken: event.defaultPrevented }), { once: true }),
  )
  for (const type of ["dragEnter", "dragOver"] as const) await send(type, { x: row.x + 9, y: row.y + 9 })
  // The drag has found a place at b before it goes beside the sheet. The drop there must still be
  // taken, but change nothing.
  for (const type of ["dragOver", "dragOver", "drop"] as const) await send(type, { x: 980, y: 400 })
  await expect.poll(() => page.evaluate("window.isTaken")).toBe(true)
  expect(await leftBehind(page)).toEqual(NOTHING)
  expect(await outline.show()).toBe("a{b} / c")
})

describe("on a board", () => {
  // `write` puts the plan into a larger outline; without it the page is zoomed to the plan. The
  // layout is set on the item afterwards, and the wait accepts the columns of a board or the cards
  // of a dashboard.
  const makeBoard = async (columns: string, type = "board", write = (plan: string) => `@ ${plan}`) => {
    await outline.set(write(`plan{${columns}}`))
    await withItem("plan", `ioc("undo").batch.sync(() => item.setMetadata(draft => { draft.layoutMode = "${type}" }))`)
    await page.waitForSelector(".boardColumn, .dashboard-card")
  }
  // biome-ignore format: a table
  test.each([
    { name: "a card goes after another",       grab: "a",   below: "c",     dx: 60,  after: "one{b} / two{c / a / d} / three" },
    { name: "into it, by its right third",     grab: "a",   below: "c",     dx: 220, after: "one{b} / two{c{a} / d} / three" },
    { name: "to the top of a column",          grab: "b",   below: "two",   dx: 100, after: "one{a} / two{b / c / d} / three" },
    { name: "into an empty column",            grab: "a",   below: "three", dx: 100, after: "one{b} / two{c / d} / three{a}" },
    { name: "to the end, in the room below",   grab: "a",   below: "two",   dx: 100, down: 400, after: "one{b} / two{c / d / a} / three" },
    { name: "a column goes between two",       grab: "one", below: "three", dx: 0,   after: "two{c / d} / one{a / b} / three" },
    { name: "but not into a card",             grab: "three", below: "c",   dx: 220, after: "one{a / b} / two{c / d} / three" },
  ])("$name", async ({ below, dx, after, down, ...row }) => {
    await makeBoard("one{a / b} / two{c / d} / three")
    await grab(page, row.grab)
    await carryBelow(page, below, dx)
    // `down` is a height in the window and not a distance, here far below the last card of the
    // middle column.
    if (down) await page.mouse.move(500, down)
    await page.mouse.up()
    expect(await outline.show()).toBe(`@ plan{${after}}`)
  })

  test.each([
    { dx: 10, after: "list{plan{one{a} / two} / x} / y" },
    { dx: -30, after: "list{plan{one{a} / two}} / x / y" },
  ])("an item goes below a board inside a page: $after", async ({ dx, after }) => {
    await makeBoard("one{a} / two", "board", plan => `x / list{${plan}} / y`)
    // The box is that of the whole row, board included, so its bottom edge is the end of the
    // board. Counted from its left edge, 10 keeps x inside the list and -30 takes it one level
    // out, beside the list.
    const board = (await nameOf(page, "plan").locator("..").boundingBox())!
    await grab(page, "x")
    await page.mouse.move(board.x + dx, board.y + board.height + 15, { steps: 3 })
    await page.mouse.up()
    expect(await outline.show()).toBe(after)
  })

  test("the line stands below the title of an empty column, whatever follows the board", async () => {
    await makeBoard("one{a / b} / two", "board", plan => `${plan} / y`)
    await grab(page, "a")
    await carryBelow(page, "two", 100)
    const title = (await nameOf(page, "two").boundingBox())!
    // The next row of the outline, y, comes only after the whole board. The line must stay within
    // 10 pixels of the column's title and not go down there.
    expect((await page.locator(".dropLine").boundingBox())!.y).toBeLessThan(title.y + title.height + 10)
    await page.mouse.up()
    expect(await outline.show()).toBe("plan{one{b} / two{a}} / y")
  })

  test("selected cards are dragged by the last one's bullet, which their menu leaves free", async () => {
    await makeBoard("one{a / b} / two{c} / three")
    await select("a", "b")
    await page.locator(".selection-menu").getByText("2 items").waitFor()
    // The second round takes the pair back to the column it came from, which is empty by then. The
    // selection has to outlast the first drop for that.
    for (const below of ["three", "one"]) {
      await grab(page, "b")
      await carryBelow(page, below, 100)
      await page.mouse.up()
      expect(await outline.show()).toContain(`${below}{* a / * b}`)
    }
    await outline.press("Escape")
  })

  test("items go to the end of a dashboard's card, and into an empty one", async () => {
    await makeBoard("one{a} / two{b / c}", "dashboard")
    // First b goes below a, then c below b, which leaves one{a / b / c} and an empty two for a to
    // go into.
    for (const name of ["b", "c"]) {
      await grab(page, name)
      await carryBelow(page, name === "b" ? "a" : "b")
      await page.mouse.up()
    }
    await grab(page, "a")
    await carryBelow(page, "two", 100)
    await page.mouse.up()
    expect(await outline.show()).toBe("@ plan{one{b / c} / two{a}}")
  })

  test("a card reaches the end of a long column beyond the window's edge", async () => {
    await makeBoard(`one{a} / two / three / four / far{${list(0, 60)}}`)
    await grab(page, "a")
    await page.mouse.move(990, 400, { steps: 3 })
    const strip = page.locator(".board > .children")
    // Less than one pixel is enough, as scroll positions can be fractions.
    await expect.poll(() => strip.evaluate(box => box.scrollWidth - box.clientWidth - box.scrollLeft)).toBeLessThan(1)
    await page.mouse.move(700, 770, { steps: 3 })
    // A row that isn't drawn gives 0, which isn't true either, so the poll goes on.
    const isInSight = async () =>
      (await nameOf(page, "n59").count()) && (await nameOf(page, "n59").boundingBox())!.y < 720
    await expect.poll(isInSight).toBe(true)
    await carryBelow(page, "n55", 60)
    await page.mouse.up()
    expect(await outline.show()).toContain(`one / two / three / four / far{${list(0, 56)} / a / n56`)
  })
})

test("a long press picks an item up; a finger that moves first, or rests on a note, doesn't", async () => {
  const phone = await openOutline("a{x} / b // note / c", { userAgent: "Mozilla/5.0 (iPhone) Safari/605" })
  const { page } = phone
  const devtools = await phone.devtools()
  await devtools.send("Emulation.setTouchEmulationEnabled", { enabled: true })
  // From here on time passes only as the test lets it, so the long press and the limit on
  // stillness need no real waiting.
  await page.clock.install()
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...touchPoints: { x: number; y: number }[]) =>
    devtools.send("Input.dispatchTouchEvent", { type, touchPoints })
  const press = async (text: string) => {
    const { x, y } = (await page.getByText(text, { exact: true }).boundingBox())!
    await touch("touchStart", { x: x + 5, y: y + 10 })
    return { x: x + 5, y: y + 10 }
  }
  // Half a second is enough for a long press. The copy of the name that follows the finger shows
  // whether it picked the item up.
  const liftsAfterWaiting = async () => {
    await page.clock.runFor(500)
    return (await page.locator(".draggableNameClone").count()) === 1
  }

  const { x, y } = await press("a")
  expect(await liftsAfterWaiting()).toBe(true)
  await touch("touchMove", { x, y: y + 40 })
  await touch("touchEnd")
  expect(await phone.show()).toBe("b // note / a{x} / c")
  await expect.poll(() => leftBehind(page)).toEqual(NOTHING)

  const from = await press("c")
  // Moves before the press has lasted long enough, which makes it a scroll or a swipe and not a
  // drag.
  await touch("touchMove", { x: from.x, y: from.y + 40 })
  expect(await liftsAfterWaiting()).toBe(false)
  await touch("touchEnd")

  await press("c")
  expect(await liftsAfterWaiting()).toBe(true)
  // Touch drags are looked at once a second and cancelled after more than 5 seconds without a move
  // or scrolling. After 7 seconds this one must be gone although the finger is still down.
  await page.clock.runFor(7000)
  expect(await leftBehind(page)).toEqual(NOTHING)
  await touch("touchEnd")

  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  await press("note")
  expect(await liftsAfterWaiting()).toBe(false)
  await phone.close()
})

test("a tablet's mouse drags by the bullet, however long it rests", async () => {
  const tablet = await openOutline("a / b / c", { userAgent: "Mozilla/5.0 (Linux; Android 10; K) Chrome/138.0" })
  await tablet.page.clock.install()
  await grab(tablet.page, "a")
  await carryBelow(tablet.page, "b")
  // The same rest that ends a touch drag: a drag by mouse has no such limit, even where the
  // browser calls itself a mobile one.
  await tablet.page.clock.runFor(7000)
  await tablet.page.mouse.up()
  expect(await tablet.show()).toBe("b / a / c")
  await tablet.close()
})

test("on a phone, a card whose left part is scrolled out of sight goes to the column under the finger", async () => {
  const phone = await openPhone("@ plan{to do{apple / pear} / doing{dog / cat}}", "android")
  await phone.page.evaluate(() => {
    const { item } = document.querySelector<any>(".page .content").editor
    ;(globalThis as any).ioc("slash.commands:board").execute({ items: [item] })
  })
  const { y } = await phone.middleOf(phone.name("apple"))
  await phone.page.locator(".children:has(> .boardColumn)").evaluate(strip => {
    ;(document.activeElement as HTMLElement).blur()
    // Snapping would pull the strip to the edge of a column and undo the 160 pixels set next.
    strip.style.scrollSnapType = "none"
    strip.scrollLeft = 160
    // A scroll event that came after the finger would end its press.
    return new Promise(resolve => strip.addEventListener("scrollend", resolve))
  })
  // With the card's left part scrolled away, its left edge lies far to the left of the finger.
  // Looking for the column at that edge would find the wrong one when the finger is at 240, over
  // the second column.
  const from = { x: 20, y }
  await phone.touch("touchStart", from)
  await phone.page.locator(".draggableNameClone").waitFor()
  await phone.move(from, { x: 240, y })
  await phone.touch("touchEnd")
  expect(await phone.outline.show()).toBe("@ plan{to do{pear} / doing{apple / dog / cat}}")
  await phone.outline.close()
})

test("a drag doesn't bring back the keyboard that a sheet has put away", async () => {
  const phone = await openPhone("a / b / c", "android")
  await phone.edit("b")
  await phone.tap("More")
  const sheet = phone.page.getByRole("menuitem", { name: "Bullets" })
  // A trial tap touches nothing but waits until the entry could be tapped, so the sheet has come
  // to rest before the tap above it closes it.
  await sheet.tap({ trial: true })
  await phone.page.touchscreen.tap(180, 20)
  await sheet.waitFor({ state: "detached" })
  const from = await phone.middleOf(phone.name("a"))
  await phone.touch("touchStart", from)
  await phone.page.locator(".draggableNameClone").waitFor()
  await phone.move(from, { x: from.x, y: from.y + 40 })
  await phone.touch("touchEnd")
  // A caret that had come back to b would show as "|" in this text.
  expect(await phone.outline.show()).toBe("b / a / c")
  await phone.outline.close()
})
