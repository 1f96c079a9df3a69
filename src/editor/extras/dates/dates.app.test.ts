/*
 * Drives the offer and the popover in a running page by keys and clicks. All tests share one
 * outline page, and each begins by writing its own content with `set`. The outcome is read back
 * with `show`, where a bar marks the caret, or from the elements on the page. Dates are written as
 * the single letters T, D, E and R, which `withDates` turns into markup in the content set as well
 * as in the content expected.
 */
import type { Locator } from "playwright"
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { dateMarkup, daysFromNow } from "../../../testing/app/dates"
import { pressByVoice } from "../../../testing/app/mouse"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
  // A length of zero is falsy, so this waits until the date search finds at least one token in
  // "now".
  await outline.page.waitForFunction(
    () => (globalThis as any).ioc("date:date-search-query").getDateTokens("now").length,
  )
})
afterAll(() => outline?.close())

/**
 * Months count from zero, so these are Tuesday, January 6 and Friday, January 9. They share a
 * week, on which the search for a week relies.
 */
const [sixth, ninth] = [new Date(2099, 0, 6), new Date(2099, 0, 9)]
const dates = { T: dateMarkup(daysFromNow(1)), D: dateMarkup(sixth), E: dateMarkup(ninth), R: dateMarkup(sixth, ninth) }
/**
 * Only a letter standing alone is replaced: both in "D D x" become markup, while the D in "Dec"
 * stays.
 */
const withDates = (text: string) => text.replace(/\b[TDER]\b/g, sign => dates[sign as keyof typeof dates])

const offer = () => outline.page.locator(".dateAutocomplete")
const offered = (text: string) => offer().getByText(text).first().waitFor()
const show = async () => (await outline.show()).replaceAll("\u00a0", " ")
const query = () => outline.page.evaluate(() => (globalThis as any).PL.currentSearchQuery()?.trim() ?? "")

test("equal dates stay two without the blank between them", async () => {
  await outline.set(withDates("|D D"))
  await outline.press("End ArrowLeft Backspace")
  expect((await show()).replace("|", "")).toBe(withDates("D D"))
  expect(await outline.mistakes()).toEqual([])
})

test("whoever deletes what stands before a date in a note's line writes on in that line", async () => {
  // The two Deletes take the letter and the blank, which leaves the date at the very start of the
  // second line. The x has to appear there, in front of it.
  await outline.set(withDates("a // one\n|b D"))
  await outline.press("Delete Delete 'x'")
  expect(await show()).toBe(`a // one\nx|${dates.D}`)
})

// After its name, a row holds the outline, the keys that bring up the offer, a text to wait for in
// it, the keys that answer it, and the outline expected in the end.
describe("The offer", () => {
  test.each([
    ["Tab takes it", "|", "'call tomorrow'", "set date", "Tab 'x'", "call T x|"],
    ["in a note", "a // b|", "' tomorrow'", "set date", "Tab", "a // b T |"],
    ["in the middle", "|a b", "ArrowRight ' tomorrow'", "set date", "Tab 'x'", "a T x| b"],
    ["right in front of another date", "a |D", "'tomorrow'", "set date", "Tab '.'", "a T.| D"],
    ["behind another date", "|D a", "End ' tomorrow'", "set date", "Tab 'x'", "D a T x|"],
    ["a range from a date on", "|D", "End ' - Jan 9 2099'", "Fri, Jan 9, 2099", "Tab", "R |"],
    [
      "Backspace up to a date opens it again",
      "|D x",
      "End Backspace Backspace",
      "Jan 6",
      "Backspace '8' Tab",
      `${dateMarkup(new Date(2098, 0, 6))} |`,
    ],
    ["a date stays one if nothing but that is done", "|D x", "End Backspace Backspace", "Jan 6", "Enter 'x'", "D / x|"],
    ["Escape leaves Tab to the outline", "a / |", "'tomorrow'", "set date", "Escape Tab", "a{tomorrow|}"],
    ["one undo brings the words back", "|", "'tomorrow'", "set date", "Tab Control+z", "tomorrow|"],
    ["behind bold text", "<b>a|</b>", "' tomorrow'", "set date", "Tab 'x'", "<b>a T</b> x|"],
    ["above another line", "a // |\nb", "'tomorrow'", "set date", "Tab '.'", "a // T.|\nb"],
  ])("%s", async (_name, before, typed, shown, keys, after) => {
    await outline.set(withDates(before))
    await outline.press(typed)
    await offered(shown)
    await outline.press(keys)
    expect(await show()).toBe(withDates(after))
    expect(await offer().count()).toBe(0)
    expect(await outline.mistakes()).toEqual([])
  })

  test("Tab right behind the words takes the date before it shows", async () => {
    // Nothing waits for the offer here. The key handler flushes the delayed recognition on Tab,
    // without which the key could come too early for the date.
    await outline.set("a / |")
    await outline.press("'tomorrow' Tab 'x'")
    expect(await show()).toBe(withDates("a / T x|"))
  })

  test("right behind another date, also when the words have been saved meanwhile", async () => {
    await outline.set(withDates("|D"))
    await outline.press("End 'Jan 6 2099'")
    await offered("set date")
    // Called for its effect on the text, not for its result: Tab must still hit the right words
    // afterwards.
    await show()
    await outline.press("Tab 'x'")
    expect(await show()).toBe(withDates("D D x|"))
  })

  test("typing in front of a date leaves it a date", async () => {
    // The caret ends up at the date's first offset, the case in which `dissolveDateAtCaret` leaves
    // a date alone.
    await outline.set(withDates("a |D"))
    await outline.press("'tomorrow'")
    await offered("set date")
    expect(await show()).toBe(`a tomorrow|${dates.D}`)
  })

  test.each([
    ["the mouse", (control: Locator) => control.click()],
    ["voice control", pressByVoice],
  ])("a day of its month, pressed by %s, takes the place of the words", async (_name, press) => {
    await outline.set("|")
    await outline.press("'go Dec 6 2098'")
    await offered("December 2098")
    await press(offer().getByLabel("Next month"))
    await press(offer().getByLabel("Friday, January 9, 2099"))
    expect(await show()).toBe(withDates("go E |"))
  })

  test("the keyboard reaches the days and the formats, and comes back", async () => {
    await outline.set("|")
    await outline.press("'go Jan 2 2099'")
    await offered("January 2099")
    // Shift+Tab leads from the picked day to the arrow for the next month, Enter turns the page
    // and Tab returns to the days. Escape must then lead back behind the words with nothing
    // inserted.
    await outline.press("Alt+Enter Shift+Tab Enter Tab ArrowRight Escape")
    expect(await show()).toBe("go Jan 2 2099|")
    // The offer follows edits, so the last digit is deleted and typed again to bring it back.
    await outline.press("Backspace '9'")
    await offered("January 2099")
    // One row down is one week on, from January 2 to January 9, which is E.
    await outline.press("Alt+Enter ArrowDown")
    await offered("enter")
    await outline.press("Enter 'x'")
    expect(await show()).toBe(withDates("go E x|"))

    await outline.press("' Jan 2 2099'")
    await offered("January 2099")
    // The picked day is the last stop, so Tab wraps round to the first, the gear.
    await outline.press("Alt+Enter Tab Enter")
    await outline.page.getByRole("heading", { name: "Settings" }).waitFor()
    await outline.press("Escape")
    await outline.page.getByRole("heading", { name: "Settings" }).waitFor({ state: "detached" })
    expect(await show()).toBe(withDates("go E x Jan 2 2099|"))
  })
})

describe("The popover", () => {
  const rows = () => outline.page.locator(".dateHelperPopover .menuItem").allInnerTexts()
  const choose = async (place: number, row: string) => {
    // The place counts from zero among the dates on the page at that moment, so it shifts once a
    // search hides some.
    await outline.page.locator(".page time").nth(place).click()
    await outline.page.getByRole("menuitem", { name: row }).click()
  }

  test("is used by the keyboard alone", async () => {
    await outline.set(withDates("|a D b R c"))
    await outline.press("End Alt+Enter")
    await expect.poll(rows).toEqual(["Search this date range", "Remove Date range"])
    await outline.press("Escape")
    await expect.poll(rows).toEqual([])
    await outline.press("Alt+Enter")
    await expect.poll(rows).not.toEqual([])
    // The first row is selected on opening by keyboard, so ArrowUp wraps round to the last one,
    // the removal.
    await outline.press("ArrowUp Enter")
    expect(await show()).toBe(withDates("a D b | c"))
  })

  test.each([
    ["a // one\nD / z|", "a // one\nx| / z"],
    ["a // D / z|", "a // x| / z"],
  ])("leaves the caret in the line or note that held nothing else: %s", async (before, after) => {
    await outline.set(withDates(before))
    await choose(0, "Remove Date")
    // The typed letter shows where the caret was left: in the emptied second line, or in the
    // emptied note.
    await outline.press("'x'")
    expect(await show()).toBe(after)
  })

  test("searches in a form that doesn't depend on the user's format", async () => {
    await outline.set(withDates("a D / b E / c T"))
    await outline.page.evaluate(() => (globalThis as any).ioc("settings:dialog")())
    await outline.page.getByLabel(/^Date format:/).click()
    await outline.page.getByRole("menuitem").last().click()
    await outline.page.evaluate(() => (globalThis as any).PL.hideDialog())
    const shown = async () => (await outline.page.locator(".page time").allInnerTexts()).join().replaceAll("\ufeff", "")
    // The third date is tomorrow's and differs from day to day, so the pattern ends before it.
    await expect.poll(shown).toMatch(/^06\/01\/2099,09\/01\/2099,/)

    await choose(0, "Search this week")
    await expect.poll(shown).toBe("06/01/2099,09/01/2099")
    await choose(1, "Search this day")
    await expect.poll(shown).toBe("09/01/2099")
    expect(await query()).toBe("Fri, Jan 9, 2099")
    // Choosing the same search a second time takes its term away again.
    await choose(0, "Search this day")
    await expect.poll(query).toBe("")
  })
})
