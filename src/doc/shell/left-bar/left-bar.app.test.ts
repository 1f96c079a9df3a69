/*
 * Drives the left bar in a real browser and checks what a user would notice: the edges of bar and
 * page, the rows with their depth, the outline and the focus. The tests share one outline page and
 * run in order. The first leaves the bar pinned at 200 px, and the later ones on that page need it
 * open; each of them sets the outline it works on.
 */
import type { Page } from "playwright"
import { afterAll, beforeAll, expect, test } from "vitest"
import { grab, nameOf } from "../../../testing/app/mouse"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
let page: Page
beforeAll(async () => {
  outline = await openOutline("a")
  page = outline.page
})
// If opening failed there is nothing to close, and the first error stays the only one.
afterAll(() => outline?.close())

const button = (name: string) => page.getByRole("button", { name, exact: true })
const section = (name: string) => page.locator(".leftBar section").filter({ has: button(name) })
const row = (name: string, within = "Home") =>
  section(within)
    .getByRole("treeitem")
    .filter({ has: page.getByText(name, { exact: true }) })
/**
 * Puts a section's rows on one line, with a dash for each level below the first: an open a with
 * the child b reads "a -b". ARIA levels count from 1, hence the subtraction.
 */
const rows = (within = "Home") =>
  section(within)
    .getByRole("treeitem")
    .evaluateAll(all => all.map(row => "-".repeat(Number(row.ariaLevel) - 1) + row.textContent!.trim()).join(" "))
const expand = (name: string, within?: string) => row(name, within).locator(".leftBarArrow").click()
const barEdge = () => page.locator(".leftBar").evaluate(bar => bar.getBoundingClientRect().right)
const pageEdge = () => page.locator(".pageContainer").evaluate(container => container.getBoundingClientRect().left)
const edges = async () => [await barEdge(), await pageEdge()]

test("the bar is a drawer under the pointer; pinned it pushes the page, and keeps a usable width over a restart", async () => {
  await button("Open the left bar").hover()
  await expect.poll(edges).toEqual([296, 0])
  // Goes in small steps from the button into the drawer: `leaveToggle` closes it after 200 ms
  // unless the pointer is inside by then.
  await page.mouse.move(30, 200, { steps: 30 })
  await row("a").hover()
  await page.mouse.move(600, 400)
  await expect.poll(edges).toEqual([0, 0])

  await button("Open the left bar").press("Enter")
  await expect.poll(edges).toEqual([296, 296])
  await outline.press("Tab")
  // The pin button, which has the focus after opening by key, stands before the scroller, so one
  // Tab must lead into it.
  expect(await page.locator(".leftBar .scroller :focus").count()).toBe(1)
  const pull = async (to: number) => {
    await page.mouse.move(await barEdge(), 400)
    await page.mouse.down()
    await page.mouse.move(to, 400)
    await page.mouse.up()
  }
  // Pulling from 296 to 0 asks for a width of 0, which is raised to the least width, 160.
  await pull(0)
  await expect.poll(edges).toEqual([160, 160])
  await pull(200)
  // Folds the section, which has to outlast the reload just as the width does.
  await button("Home").click()
  await outline.reload()
  await expect.poll(edges).toEqual([200, 200])
  expect(await rows()).toBe("")
  await button("Home").click()
  expect(await rows()).toBe("a")
})

test("back from a page of the bar leads to where the caret was last", async () => {
  // Braces hold an item's children, slashes part siblings, "|" is the caret and "@" marks the open
  // page.
  await outline.set("a{b} / c|d")
  // In one task: a moment later the page would have noted the new place by itself.
  await row("a").evaluate((row: HTMLElement) => {
    getSelection()!.modify("move", "forward", "character")
    row.click()
  })
  await expect.poll(() => outline.show()).toContain("@ a{")
  await page.goBack()
  // The caret is behind the d, where it was moved just before the click, and not where `set` had
  // put it.
  await expect.poll(() => outline.show()).toBe("a{b} / cd|")
})

test("in a narrow window the header's buttons stay beside a wide bar and a search box with readable menus", async () => {
  const size = page.viewportSize()!
  await outline.set("@ a{b}")
  await page.setViewportSize({ width: 540, height: 800 })
  await page.click("#srch-input")
  await expect.poll(() => page.locator(".searchBox").evaluate(box => box.clientWidth)).toBeGreaterThan(180)
  await page.keyboard.press("Escape")
  await page.mouse.move(0, 700)
  const menuEdge = () => page.locator(".gearMenu").evaluate(menu => menu.getBoundingClientRect().right)
  // Seven steps of 16 px would make 312, but a pinned bar must leave 240 of the 540 px, so it ends
  // at 300.
  for (let width = 200; width < 300; width += 16) await page.locator(".leftBarEdge").press("ArrowRight")
  for (const width of [620, 560, 500]) {
    await page.setViewportSize({ width, height: 800 })
    await expect.poll(menuEdge).toBeLessThanOrEqual(width)
    // A trial click checks that the button can be hit, without pressing it.
    await page.locator(".header .homeButton").click({ trial: true })
  }
  await page.setViewportSize(size)
  // Seven steps back from 300 give 188, close to the width at the start, for the tests that
  // follow.
  for (let width = 300; width > 200; width -= 16) await page.locator(".leftBarEdge").press("ArrowLeft")
})

test("each tree has its own expansions; rows lead to their pages, also by keys", async () => {
  await outline.set("@ + a{b{c} / ✓ done} / d")
  await button("Star").click()
  await expand("a")
  await expand("b")
  await expand("a", "Starred")
  // Opening b under Home leaves b under Starred closed, so c shows in one list only.
  expect([await rows("Starred"), await rows()]).toEqual(["a -b -done", "a -b --c -done d"])
  await button("Show completed").click()
  await expect.poll(rows).toBe("a -b --c d")
  await button("Show completed").click()

  await row("a").press("ArrowDown")
  // The arrow down has moved the focus to b. The left arrow folds it, which takes c out of the
  // list, and Enter opens its page.
  await outline.press("ArrowLeft Enter")
  expect(await rows()).toBe("a -b -done d")
  expect(await outline.show()).toMatch(/^\+ a\{@ b\{\|?c\}/)
  // The open page has a row in both lists, and both are selected.
  expect(await page.getByRole("treeitem", { selected: true }).allTextContents()).toEqual(["b", "b"])
  await row("a", "Starred").hover()
  await button("Remove star").click()
  await section("Starred").waitFor({ state: "detached" })
})

test("the second click of a double click spares the star that comes under the pointer", async () => {
  await outline.set("@ a / b")
  await button("Star").click()
  await row("b").click()
  await button("Star").click()
  await expect.poll(() => rows("Starred")).toBe("a b")
  await row("a", "Starred").hover()
  // With a's row gone, b's row moves up under the resting pointer.
  await button("Remove star").click()
  await row("b", "Starred").getByRole("button", { name: "Remove star" }).waitFor()
  // Pressed without moving the mouse, as the second half of a double click, right on b's own
  // button.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  // Nothing should change, so there is no event to wait for; the pause gives a wrong removal time
  // to show.
  await outline.pause(100)
  expect(await rows("Starred")).toBe("b")
})

test("new pages are made under an empty one and at the end, and take the caret", async () => {
  await outline.set("a / b")
  await expand("a")
  // This "New node" is the tree row under the empty page a; the one clicked further down is the
  // button after the list.
  await section("Home").getByRole("treeitem", { name: "New node" }).click()
  await page.waitForSelector(".root > .name > .content:focus")
  await outline.press("'x'")
  await button("New node").click()
  await page.waitForSelector(".root > .name > .content:empty:focus")
  await outline.press("'y'")
  expect(await outline.show()).toBe("+ a{x} / b / @ y|")
  expect(await rows()).toBe("a -x b y")
  // The undos take back y and its page and return to the page x, so the next letter makes "xz".
  await outline.press("Control+z Control+z 'z'")
  expect(await outline.show()).toBe("+ a{@ xz|} / b")
})

test("the second click of a double click doesn't meet the new page's row, and the caret is in its title", async () => {
  await outline.set("a / b")
  // Measured before the click, because the new row pushes the button down and takes its old place.
  const { x, y, height } = (await button("New node").boundingBox())!
  await page.mouse.click(x + 99, y + height / 2)
  await section("Home").getByRole("treeitem", { name: "Untitled" }).waitFor()
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  await page.waitForFunction(() => !document.getAnimations().length)
  await page.waitForSelector(".root > .name > .content:focus")
})

// biome-ignore format: a table
test.each([
  { name: "before a row",              over: "a", x: 30, y: 8,  after: "m / a{x} / b / @ p" },
  { name: "after it",                  over: "a", x: 10, y: 24, after: "a{x} / m / b / @ p" },
  { name: "into it",                   over: "a", x: 30, y: 24, after: "a{m / x} / b / @ p" },
  { name: "into the one above",        over: "b", x: 30, y: 8,  after: "a{m / x} / b / @ p" },
  { name: "nowhere once it is left",   over: "b", x: 10, y: 8,  after: "a{x} / b / @ p{m}", leaves: true },
])("an item of the page is dropped in the bar $name", async ({ over, x, y, after, leaves }) => {
  await outline.set("a{x} / b / @ p{m}")
  await grab(page, "m")
  // The offsets count from the corner of the row's name. Near the top (8) means before the row,
  // near the bottom (24) after it, and further right means a level deeper: over a, 10 and 24 drop
  // behind a, 30 and 24 inside it.
  const name = (await row(over).locator(".leftBarName").boundingBox())!
  await page.mouse.move(name.x + x, name.y + y, { steps: 3 })
  // The place last found over b must be forgotten on leaving the bar, or the release out here
  // would still drop there.
  if (leaves) await page.mouse.move(600, 700)
  await page.mouse.up()
  expect(await outline.show()).toBe(after)
})

test("a row of the bar is dragged within it and onto the page, but not into itself", async () => {
  await outline.set("a{x} / b / @ p{m / n}")
  // The pointer first moves 60 px within the pressed row, so that a drag is under way before `to`
  // picks the target.
  const carry = async (name: string, to: () => Promise<unknown>) => {
    await row(name).hover({ position: { x: 100, y: 16 } })
    await page.mouse.down()
    await row(name).hover({ position: { x: 40, y: 16 } })
    await to()
    await page.mouse.up()
  }
  await expand("a")
  await carry("a", async () => {
    // Over b there is a valid place; over x, a child of the dragged a, it must be given up rather
    // than kept.
    await row("b").hover({ position: { x: 40, y: 24 } })
    await row("x").hover({ position: { x: 100, y: 24 } })
  })
  expect(await outline.show()).toBe("a{x} / b / @ p{m / n}")
  // The press that opens a Mac's menu has no release.
  await page.keyboard.down("Control")
  await carry("b", () => row("x").hover({ position: { x: 50, y: 8 } }))
  await page.keyboard.up("Control")
  expect(await outline.show()).toBe("a{x} / b / @ p{m / n}")
  await carry("b", () => row("x").hover({ position: { x: 50, y: 8 } }))
  await carry("x", async () => {
    const { x, y } = (await nameOf(page, "n").locator(".bullet").boundingBox())!
    await page.mouse.move(x + 9, y + 9, { steps: 3 })
  })
  expect(await outline.show()).toBe("a{b} / @ p{m / x / n}")
})

test("of thousands of pages only a screenful and some more are rendered, and hidden ones don't count", async () => {
  // The first 500 are completed, so hiding those makes n500 the top row.
  await outline.set(Array.from({ length: 3000 }, (_, index) => `${index < 500 ? "✓ " : ""}n${index}`).join(" / "))
  await button("Show completed").click()
  await row("n500").waitFor()
  const count = () => section("Home").getByRole("treeitem").count()
  const first = await count()
  // The list renders the rows that fit, at 32 px each, and 100 more: 800 px of room would give 25
  // + 100 = 125.
  expect(first).toBeGreaterThan(100)
  expect(first).toBeLessThan(170)
  await row("n500").hover()
  await page.mouse.wheel(0, 3000)
  // 3000 px are about 94 rows, well over the 40 by which the limit must change before the list is
  // built again.
  await expect.poll(count).toBeGreaterThan(first + 40)
})

test("on a touch screen the bar covers the page until a row, a tap beside it, a swipe or a searched day closes it", async () => {
  const phone = await openOutline("a{b}", { userAgent: "Mozilla/5.0 (iPhone) Safari/605" })
  // The helpers read this variable at each call, so from here on they act on the phone's page.
  page = phone.page
  const devtools = await phone.devtools()
  await devtools.send("Emulation.setTouchEmulationEnabled", { enabled: true })
  // The first place starts the touch and the others move it, all at one height, so the swipe is
  // purely horizontal.
  const swipe = async (...places: number[]) => {
    for (const [index, x] of places.entries()) {
      await devtools.send("Input.dispatchTouchEvent", {
        type: index ? "touchMove" : "touchStart",
        touchPoints: [{ x, y: 500 }],
      })
    }
    await devtools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] })
  }
  const ways = [
    () => row("a").click(),
    () => page.mouse.click(600, 400),
    () => swipe(280, 240, 100),
    () => page.locator(".calendar [aria-pressed]").first().click(),
  ]
  for (const close of ways) {
    await button("Open the left bar").click()
    await expect.poll(edges).toEqual([296, 0])
    // It turns back, so the bar does too.
    await swipe(280, 100, 140)
    await expect.poll(edges).toEqual([296, 0])
    await close()
    await expect.poll(edges).toEqual([0, 0])
  }
  await button("Open the left bar").click()
  await button("Jump to …").click()
  await page.waitForSelector("[role=dialog] input:focus")
  // `afterAll` closes only the shared outline.
  await phone.close()
})
