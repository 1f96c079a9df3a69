/*
 * Runs searches in an outline opened in a browser page and checks which rows match when the query
 * or the items hold dates. All tests share the one page from the setup, and its address already
 * holds the first query. The order of the tests therefore matters: the table of queries needs
 * dates switched on, and a later test toggles that switch.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { dateMarkup, daysFromNow } from "../../testing/app/dates"
import { type OutlinePage, openOutline } from "../../testing/app/outline-page"

const january = (day: number) => new Date(2020, 0, day)
/**
 * The first word of each item is the name by which the expected results refer to it. "range" is
 * nested in "closed", so a match there shows that children are searched on their own.
 */
const items = [
  `fifth ${dateMarkup(january(5))}`,
  `sixth // ${dateMarkup(january(6))}`,
  'timed <time startYear="2020" startMonth="1" startDay="6" startHour="15" startMinute="30">then</time>',
  `+ closed{range ${dateMarkup(january(6), january(8))}}`,
  `present ${dateMarkup(daysFromNow(0))}`,
  `far <b>${dateMarkup(new Date(2099, 2, 4))}</b>`,
  "cream for the sun-dried / word today / tagged #today",
].join(" / ")

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline(items, { url: "/#?q=jan%205%202020" })
})
afterAll(() => outline?.close())

/** The first word of each row that matches. */
const found = () =>
  outline.page.evaluate(() => {
    // While a search is running the answer is undefined, which equals no expected string, so the
    // poll keeps asking instead of judging half-drawn rows.
    if ((globalThis as any).ioc("search:ui:state").isSearchInProgress) return undefined
    const names = document.querySelectorAll(".page .project.matches:not(.root) > .name > .content")
    return [...names].map(name => /\w+/.exec(name.textContent)![0]).join(" ")
  })

const search = (query: string) => outline.page.evaluate(query => (globalThis as any).ioc("search").search(query), query)

test("a page that opens with date words finds their items", async () => {
  await expect.poll(found).toBe("fifth")
})

const now = new Date()

test.each([
  ["date:01/06/2020", "sixth timed range"],
  ["date:1/5/2020", "fifth"],
  [`date:${now.getMonth() + 1}/${now.getDate()}`, "present"],
  ["date:13/06/2020", ""],
  ["date-before:01/06/2020", "fifth"],
  ["date:01/06/2020@15:30", "timed"],
  ["date-before:01/06/2020@00:01", "fifth sixth range"],
  ["date-after:01/06/2020", "range present far"],
  ["date:past", "fifth sixth timed range present"],
  ["date:future", "far"],
  ["date:futures", ""],
  ["-date:past", "closed far cream word tagged"],
  ["today", "present word tagged"],
  ["#today", "tagged"],
  ["-today", "fifth sixth timed range far"],
  ["this week", "present"],
  ["jan 7 2020", "range"],
  ["January 2020 -range", "fifth sixth timed"],
  ["Sun, Jan 5, 2020 - Mon, Jan 6, 2020", "fifth sixth timed range"],
  ["jan 6 2020 at 3:30pm timed", "timed"],
  ["jan 6 2020 at 4:30pm timed", ""],
  ["4 mars 2099 OR fifth", "fifth far"],
  ["sun cream", "cream"],
  ["sun-dried", "cream"],
])("%s finds %j", async (query, expected) => {
  // No item holds this word, so the rows of the previous query are cleared first. Otherwise a case
  // that expects the same rows as the one before could pass without a new search.
  await search("nothing")
  await search(query)
  await expect.poll(found).toBe(expected)
})

test("a date that matches is marked in a note too", async () => {
  await search("date:01/06/2020 sixth")
  await expect.poll(() => outline.page.locator(".notes.fullMatch .contentMatch").count()).toBe(1)
})

test("with the switch off, dates are ordinary words", async () => {
  await outline.page.evaluate(() => (globalThis as any).feature("dates").toggle())
  // Only items with the written word "today" are left. "present" drops out, as its date is today's
  // but its text doesn't say so.
  await search("today OR date:past")
  await expect.poll(found).toBe("word tagged")
})

test("typing around a date that matches stores what was typed and nothing else", async () => {
  await outline.set(`a ${dateMarkup(january(5))} b`)
  await search("jan 5 2020")
  await expect.poll(found).toBe("a")
  await outline.page.locator(".page .project.matches:not(.root) > .name > .content").click()
  // "cd" goes after "b" and "ef" before "a", so "a … b" becomes "efa … bcd" with the date element
  // unchanged between them.
  await outline.press("End 'cd' Home 'ef'")
  expect(await outline.served()).toBe(`efa ${dateMarkup(january(5))} bcd`)
})
