/*
 * Drives the calendar in a running page and checks what its days do to the query, to new, pasted
 * and dropped items, and to the caret. The tests share the page opened in `beforeAll`, so each
 * starts from what the one before left; many therefore end by pressing the searched day again,
 * which takes it out of the query. `set` and `show` write and read the outline as one line of
 * text, in which `|` is the caret and `@` the open page. The last test replaces the clock and
 * reloads, so a test after it would run in 2030.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { dateMarkup, daysFromNow } from "../../../testing/app/dates"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"
import { formatDate } from "../../text/kinds/date-text"

const today = daysFromNow(0)
/**
 * Days 10 and 11 exist in every month and are in view without leafing.
 */
const [first, second] = [10, 11].map(day => new Date(today.getFullYear(), today.getMonth(), day)) as [Date, Date]

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
  await outline.page.getByRole("button", { name: "left bar" }).first().click()
})
afterAll(() => outline?.close())

/**
 * The label holds the full date, which tells a day from the one with the same number in another
 * month.
 */
const day = (date: Date) => outline.page.locator(".calendar").getByLabel(formatDate(date, "dddd, MMMM D, YYYY"))
const term = (date: Date) => `date:${formatDate(date, "MM/DD/YYYY")}`
/**
 * No query and an empty one both give "", so the tests need not tell them apart.
 */
const query = () => outline.page.evaluate(() => (globalThis as any).PL.currentSearchQuery()?.trim() ?? "")
const names = () => outline.page.locator(".page .project:not(.root) > .name > .content").allInnerTexts()

test("a day shows its items from all over the outline, and what is added there gets the day", async () => {
  // The open page is `here`, but `due` lies under `there`, so the day has to search from the root.
  // `there` is then listed as the parent of what was found.
  await outline.set(`@ here{x} / + there{due // ${dateMarkup(first)}} / other`)
  await day(first).click()
  await expect.poll(names).toEqual(["there", "due"])
  expect(await day(first).getAttribute("aria-pressed")).toBe("true")

  await day(second).click()
  expect(await query()).toBe(term(second))
  await outline.page.getByText("We couldn't find any due items for this date").waitFor()
  await outline.page.getByText("+ Add Item").click()
  await outline.press("'new'")
  // The item goes to the end of the outline, behind `other`, and gets the second day because that
  // day is in the query.
  expect(await outline.show()).toContain(`other / new| // ${dateMarkup(second)}`)
  expect(await outline.page.getByText("We couldn't find").count()).toBe(0)
  await outline.page.getByText("1 matching node.").waitFor()

  await day(second).click()
  expect(await query()).toBe("")
  expect(await outline.page.getByText("+ Add Item").count()).toBe(0)
})

test("a day leaves the rest of the query alone, and a negated day dates nothing", async () => {
  await outline.set("a")
  await outline.page.evaluate(text => (globalThis as any).ioc("search").search(text), `a -${term(first)}`)
  await outline.page.evaluate(() => void (globalThis as any).ioc("item").add())
  // The query does hold a date, but a negated one, so the added item must have none.
  expect(await outline.show()).not.toContain("<time")
  await day(second).click()
  // The pressed day is put behind the rest, and the negated term of the other day stays.
  expect(await query()).toBe(`a -${term(first)} ${term(second)}`)
  await outline.page.evaluate(() => (globalThis as any).PL.clearSearch())
})

test("Backspace takes back an Enter in a day's list, though the new item has the day already", async () => {
  const dated = ` // ${dateMarkup(first)}`
  await outline.set(`buy milk|${dated} / z`)
  await day(first).click()
  await expect.poll(query).toBe(term(first))
  // The row made by Enter is not empty, as it holds the day. Backspace must still remove it, so
  // that `!` lands right behind `milk`.
  await outline.press("Enter Backspace '!'")
  expect(await outline.show()).toBe(`buy milk!|${dated} / z`)
  await outline.press("ArrowLeft Enter")
  expect(await outline.show()).toBe(`buy milk${dated} / |!${dated} / z`)
  // Enter before `!` gave both halves the day. Joined again, they must have it once, not twice.
  await outline.press("Backspace")
  expect(await outline.show()).toBe(`buy milk|!${dated} / z`)
  await day(first).click()
})

test("lines that are pasted into a new row of a day's list begin in that row", async () => {
  const dated = ` // ${dateMarkup(first)}`
  await outline.set(`buy|${dated} / z`)
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
  await outline.page.evaluate(() => navigator.clipboard.writeText("milk\neggs"))
  await day(first).click()
  await expect.poll(query).toBe(term(first))
  await outline.press("Enter Control+v '!'")
  // `milk` fills the row that Enter made and `eggs` gets its own. Both have the day, and the caret
  // is behind the last line.
  expect(await outline.show()).toBe(`buy${dated} / milk${dated} / eggs!|${dated} / z`)
  await day(first).click()
})

test("rows that are pasted into a new row of a day's list keep their notes, and only the topmost get the day", async () => {
  const dated = ` // ${dateMarkup(first)}`
  await outline.set(`buy|${dated}`)
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
  const rows = '<outline text="a" _note="n"><outline text="b"/></outline><outline text="c" _note="m"/>'
  await outline.page.evaluate(text => navigator.clipboard.writeText(text), `<opml><body>${rows}</body></opml>`)
  await day(first).click()
  await expect.poll(query).toBe(term(first))
  await outline.press("Enter Control+v")
  // The caret is taken out, as its place does not matter here. `a` and `c` get the day in front of
  // their notes `n` and `m`; `b` is nested and gets none.
  expect((await outline.show()).replace("|", "")).toBe(`buy${dated} / a${dated} n{b} / c${dated} m`)
  await day(first).click()
})

test("Backspace in a day's list joins no row that has another date", async () => {
  const rows = `{x // ${dateMarkup(second)} / |y}`
  const row = (text: RegExp) => outline.page.locator(".page .name > .content", { hasText: text })
  await outline.set(`due ${dateMarkup(first)}${rows} / z`)
  await day(first).click()
  await row(/^due/).click()
  await outline.press("Control+ArrowDown")
  await row(/^y$/).click()
  await outline.press("Home Backspace")
  // `x` has the second day while the first is searched, so `y` must stay a row of its own, with
  // the caret still at its start.
  expect(await outline.show()).toContain(rows)
  await day(first).click()
})

test("new pages, mirrors and comments leave the day to what the user adds to its list", async () => {
  // Waits for the popup before Enter, so that the key takes the offer, and for its end before more
  // is typed.
  const choose = async (typed: string) => {
    await outline.press(typed)
    await outline.page.locator(".popper-container").waitFor()
    await outline.press("Enter")
    await outline.page.locator(".popper-container").waitFor({ state: "detached" })
  }
  await outline.set("target")
  await day(first).click()
  await outline.page.getByText("+ Add Item").click()
  await choose("'new [[page'")
  await choose("End Enter '((targ'")
  await outline.press("End Enter 'old /add com' Enter")
  await outline.page.locator(".comment > .name > .content:focus:empty").waitFor()
  await outline.press("'why?' Home Enter 'and'")
  await day(first).click()
  const dated = await outline.page.evaluate(() => {
    const notes: string[] = []
    const { ioc } = globalThis as any
    // Looks at the whole tree, not just at what the query shows. Mirrors are passed over, so a
    // note is not counted through them.
    ioc("item").root.forEachItemInSubtree((item: any) => {
      if (item.note && !item.isMirror()) notes.push(item.nameInPlainText.trim())
    })
    return notes
  })
  // `target`, `why?` and `and` are not among the dated: neither the mirrored item nor the comments
  // got the day.
  expect(dated).toEqual(["new page", "", "old"])
})

test("whoever looks at a day or a month writes on where he was", async () => {
  await outline.set("a / b|c")
  await outline.page.locator(".calendar").getByLabel("Next month").click()
  await outline.press("' x'")
  await outline.page.locator(".calendar").getByLabel("Previous month").click()
  await day(first).click()
  await expect.poll(query).toBe(term(first))
  await day(first).click()
  await outline.press("' y'")
  // Both texts stand behind `b`, so neither leafing through months nor searching a day and leaving
  // it has moved the caret.
  expect([await query(), await outline.show()]).toEqual(["", "a / b x y|c"])

  // A day shows the whole outline. Back leads to the page from which he came.
  const page = `page{b| // ${dateMarkup(first)}}`
  await outline.set(`a / @ ${page}`)
  await day(first).click()
  await expect.poll(query).toBe(term(first))
  await outline.page.goBack()
  await expect.poll(() => outline.show()).toBe(`a / @ ${page}`)
  await day(first).click()
  await outline.press("'x'")
  await day(first).click()
  // The expected text has no `@`: leaving a day by its button stays at the whole outline, unlike
  // going back in the browser.
  expect([await query(), await outline.show()]).toEqual(["", `a / ${page.replace("|", "x|")}`])
})

test.each([
  ["date", "' tomorrow'", ".dateAutocomplete"],
  ["tag", "' #'", ".autocompleteList .menuItem"],
])("what is offered for a %s goes with the row that a day hides", async (_name, typed, offer) => {
  // `b` has no date, so the day hides the row in which the offer was opened.
  await outline.set("a #tag / b|")
  await outline.press(typed)
  await outline.page.locator(offer).first().waitFor()
  await day(first).click()
  await expect.poll(query).toBe(term(first))
  await expect.poll(() => outline.page.locator(offer).count()).toBe(0)
  await day(first).click()
})

test("items that are dropped on a day get it, in place of one that begins their note, in one step", async () => {
  await outline.set(`|a // note / b // ${dateMarkup(second)} / c`)
  await outline.press("Shift+ArrowDown Shift+ArrowDown Shift+ArrowDown")
  const { mouse } = outline.page
  await outline.page.locator(".page .project:not(.root) > .name > .bullet").first().hover()
  await mouse.down()
  const { x, y } = (await day(first).boundingBox())!
  await mouse.move(x + 10, y + 10, { steps: 8 })
  // A hovered day is drawn at half opacity, so this waits until the day has noticed the drag
  // before the button is let go.
  await expect.poll(() => day(first).evaluate(button => getComputedStyle(button).opacity)).toBe("0.5")
  await mouse.up()
  // In `a` the day goes before `note`, in `b` it replaces the second day, and `c` is left alone. A
  // single Control+z below must undo both changes.
  await expect.poll(() => outline.show()).toContain(`a // ${dateMarkup(first)} note / * b // ${dateMarkup(first)} / c`)
  await outline.press("Control+z")
  expect(await outline.show()).toContain(`a // note / * b // ${dateMarkup(second)} / c`)
})

test("the keyboard reaches any day", async () => {
  // Choosing a year leads back to the days with the focus on one of them. From there three
  // Shift+Tab pass the next button and the year to reach the month.
  const year = today.getFullYear()
  await outline.page
    .locator(".calendar")
    .getByRole("button", { name: String(year), exact: true })
    .focus()
  // The second year of the decade, then its February.
  await outline.press("Enter ArrowRight Enter Shift+Tab Shift+Tab Shift+Tab Enter ArrowRight Enter ArrowDown Enter")
  // For 2025 this is 2025 - 5 + 1 = 2021. Month 1 is February, and ArrowDown goes from the 1st to
  // the 8th, one week on.
  expect(await query()).toBe(term(new Date(year - (year % 10) + 1, 1, 8)))
})

test("a page that stays open marks the new day, and shows the new month", async () => {
  const { page } = outline
  const marked = page.locator(".calendar [aria-current=date]")
  // Month 5 is June, so the clock stands one minute before midnight. The reload makes the calendar
  // set its timer by this clock.
  await page.clock.install({ time: new Date(2030, 5, 30, 23, 59) })
  await page.reload()
  await expect.poll(() => marked.getAttribute("aria-label")).toContain("June 30")
  // 90 seconds end 30 seconds after midnight, so the timer has fired without any touch of the
  // page.
  await page.clock.runFor(90_000)
  await expect.poll(() => marked.getAttribute("aria-label")).toContain("July 1")
  await expect.poll(() => page.getByRole("button", { name: "July", exact: true }).count()).toBe(1)
})
