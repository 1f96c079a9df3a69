/*
 * Fills a page with 60 groups of 50 leaves, 3060 rows in all, and checks that only a small part of
 * them is in the document while caret, scrolling and selection behave as if all were. The constant
 * with all names in order is the measure: the helper that reads the window compares what it finds
 * with a stretch of it. The page is shared, but the long outline is set anew before each test,
 * with the caret at its start.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

const GROUPS = 60
const LEAVES = 50
/** Every third name takes several lines, so no estimate of a height is right. */
const nameOf = (group: number, leaf: number) => `${group}-${leaf}${leaf % 3 ? "" : " and more".repeat(20)}`
const leavesOf = (group: number) => Array.from({ length: LEAVES }, (_, leaf) => nameOf(group, leaf))
/**
 * Braces hold the children, so this begins with 0{0-0 and more … / 0-1 / 0-2 / and goes on to 1{
 * after fifty leaves.
 */
const long = Array.from({ length: GROUPS }, (_, group) => `${group}{${leavesOf(group).join(" / ")}}`).join(" / ")
/**
 * Names from top to bottom as the page should show them, each group before its leaves: index 0 is
 * "0" and index 51 is "1".
 */
const order = Array.from({ length: GROUPS }, (_, group) => [`${group}`, ...leavesOf(group)]).flat()

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())
beforeEach(async () => {
  await outline.set(`|${long}`)
  // The tests scroll to fixed places far down, which a page that is still short would cut off.
  await expect.poll(() => outline.page.evaluate(() => document.documentElement.scrollHeight)).toBeGreaterThan(60_000)
})

/**
 * The inner callback runs one frame after the outer, so whatever the page does in the first frame
 * is finished by then.
 */
const settled = () =>
  outline.page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))))
const scroll = async (how: "scrollTo" | "scrollBy", y: number) => {
  await outline.page.evaluate(([how, y]) => window[how](0, y), [how, y] as const)
  await settled()
}
/**
 * Counts rows in the document, in sight or not.
 */
const drawn = () => outline.page.locator(".page .project").count()
const caretText = () => outline.page.evaluate(() => document.activeElement?.textContent)

/** The names in the window with their tops, once it is certain that they fill it and that none is missing. */
async function inSight(): Promise<Map<string, number>> {
  await settled()
  const { names, gaps } = await outline.page.evaluate(() => {
    const shown = (selector: string) =>
      [...document.querySelectorAll(selector)].flatMap(element => {
        const { top, bottom } = element.getBoundingClientRect()
        // A row cut by the upper or lower edge counts as in sight.
        return bottom > 0 && top < innerHeight ? [[element.textContent, top] as const] : []
      })
    return { names: shown(".page .children .name"), gaps: shown(".rowGap").length }
  })
  // The names must be an unbroken run of the expected order. A first name that isn't in it gives
  // -1, and then the comparison below fails.
  const first = order.indexOf(names[0]![0])
  expect(names.map(([name]) => name)).toEqual(order.slice(first, first + names.length))
  expect(gaps).toBe(0)
  // Unless the outline ends in the window, the last name must begin below 650 pixels; otherwise
  // the lower part would be empty.
  if (first + names.length < order.length) expect(names.at(-1)![1]).toBeGreaterThan(650)
  return new Map(names)
}

test("the keys to the end and to the top draw only where they land", async () => {
  await outline.press("Control+End")
  expect(await caretText()).toBe(order.at(-1))
  expect([...(await inSight()).keys()]).toContain(order.at(-1))
  expect(await drawn()).toBeLessThan(200)

  await outline.press("Control+Home")
  expect(await caretText()).toBe("0")
  expect([...(await inSight()).keys()]).toContain("0")
  expect(await drawn()).toBeLessThan(200)
})

test("the caret walks up through every row that a jump left out", async () => {
  await outline.press("Control+End")
  // Starts at the last row but one, since the caret is on the last, and goes up 160 rows, past the
  // group names 59, 58 and 57.
  for (const name of order.slice(-161, -1).reverse()) {
    // From the start of a name a single ArrowLeft reaches the row above, however long the name is.
    await outline.page.evaluate(() => getSelection()!.collapse(document.activeElement, 0))
    await outline.press("ArrowLeft")
    expect(await caretText()).toBe(name)
  }
})

test("the scroll bar leads anywhere, and from there the rows move just as far as the page is scrolled", async () => {
  for (const top of [50_000, 20_000, 70_000]) {
    await scroll("scrollTo", top)
    await inSight()
    expect(await drawn()).toBeLessThan(200)
  }
  // Six thousand pixels up, then eight thousand down, so rows are met from both directions.
  for (const step of [...Array(15).fill(-400), ...Array(20).fill(400)]) {
    const before = await inSight()
    await scroll("scrollBy", step)
    // A step of 400 is less than the window's height, so some name is in sight both before and
    // after it.
    const [name, top] = [...(await inSight())].find(([name]) => before.has(name))!
    // Scrolling down by 400 takes a name from, say, 500 to 100. With 0 digits the difference must
    // stay below half a pixel.
    expect(top).toBeCloseTo(before.get(name)! - step, 0)
  }
  // Far more than the page is long; the browser stops at the end.
  await scroll("scrollTo", 1e7)
  expect([...(await inSight()).keys()]).toContain(order.at(-1))
})

test("after a long way the far rows go, and nothing in sight moves", async () => {
  await outline.page.getByText("0-1", { exact: true }).click()
  // In one go: a pause on the way would be a rest.
  const before = await outline.page.evaluate(async () => {
    while (document.querySelectorAll(".project").length < 1700) {
      scrollBy(0, 1500)
      await new Promise(requestAnimationFrame)
    }
    // The name in the middle of the window is measured in the same call as the scrolling, before
    // the rest that lets far rows go.
    const name = document.elementFromPoint(innerWidth / 2, 400)!.closest(".name")!
    return { name: name.textContent, top: name.getBoundingClientRect().top }
  })
  await expect.poll(drawn).toBeLessThan(200)
  expect((await inSight()).get(before.name)).toBe(before.top)
  // The row with the caret is far above by now, yet must have kept its place in the document and
  // the focus.
  expect(await caretText()).toBe("0-1")
})

test("the row with the caret takes keys while it is far out of sight", async () => {
  await scroll("scrollTo", 40_000)
  // The name must end in a digit other than 0, which rules out groups and the long names. Leaf 0
  // is a long one, so the row above is a leaf of the same group.
  const name = [...(await inSight()).keys()].find(each => /-\d*[1-9]$/.test(each))!
  const above = order[order.indexOf(name) - 1]!
  await outline.page.getByText(name, { exact: true }).click()
  await outline.press("Home")
  await scroll("scrollTo", 0)
  // The first Backspace removes the x; the second, at the start of the name, joins the row to the
  // one above.
  await outline.press("'x' Backspace Backspace")
  expect(await outline.show()).toContain(`${above}|${name}`)
})

test("of thousands of pasted lines only the last are drawn", async () => {
  await outline.context.grantPermissions(["clipboard-write"])
  await outline.set("a / |")
  const lines = Array.from({ length: 8000 }, (_, index) => `line ${index}`).join("\n")
  await outline.page.evaluate(text => navigator.clipboard.writeText(text), lines)
  await outline.press("Control+v")
  await expect.poll(caretText).toBe("line 7999")
  await settled()
  expect(await drawn()).toBeLessThan(200)
})

test("counting the rows anew leaves the page as long as it was", async () => {
  const height = () => outline.page.evaluate(() => document.documentElement.scrollHeight)
  await outline.press("Control+End")
  await settled()
  const before = await height()
  // The labels only name the two presses, of which the second undoes the first. Only growth is
  // limited, with 3000 pixels of leeway.
  for (const _toggle of ["hide completed", "show them"]) {
    await outline.press("Control+o")
    await settled()
    await expect.poll(height).toBeLessThan(before + 3000)
  }
})

test("a shift click selects across what was never drawn", async () => {
  await outline.page.getByText("0-1", { exact: true }).click()
  await scroll("scrollTo", 40_000)
  // Takes the last short leaf among the first eight names in sight.
  const name = [...(await inSight()).keys()].findLast((each, place) => place < 8 && /-\d+$/.test(each))!
  await outline.page.getByText(name, { exact: true }).click({ modifiers: ["Shift"] })
  await outline.press("Control+b")
  const shown = await outline.show()
  expect(shown).toContain("<b>0-1</b>")
  // Group 10 lies between the two clicks, in the stretch that the jump passed over.
  expect(shown).toContain("<b>10-1</b>")
  expect(shown).toContain(`<b>${name}</b>`)
  expect(shown).not.toContain(`<b>${GROUPS - 1}-1</b>`)
})

// The ways out are functions because the outline isn't open yet when this table is built.
test.each([
  ["back", () => outline.page.goBack()],
  ["zooming out", () => outline.press("Alt+ArrowLeft")],
])("%s returns to the very place after a jump", async (_name, leave) => {
  await scroll("scrollTo", 40_000)
  // Goes up until a group name, the kind without a hyphen, stands well inside the window. Clicking
  // a bullet out of sight would scroll the page and spoil the comparison.
  while (![...(await inSight())].some(([name, top]) => !name.includes("-") && top > 100 && top < 700)) {
    await scroll("scrollBy", -300)
  }
  const before = await inSight()
  const group = [...before.keys()].find(name => !name.includes("-"))!
  await outline.page.locator(`[projectid="${await outline.id(group)}"] > .name > .bullet`).click()
  await outline.page.waitForSelector(".project.root:not(.mainTreeRoot) .content:focus")
  await leave()
  await outline.page.waitForSelector(".page:not(.zooming) .mainTreeRoot .content:focus")
  // The same names must be back at the very same tops.
  expect(await inSight()).toEqual(before)
})
