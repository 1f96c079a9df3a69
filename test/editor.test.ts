/*
 * Drives one browser page, opened once for all cases, through keys or through calls on the focused
 * editor. Each case sets an outline in a compact notation, acts on it, and compares the notation
 * read back. In it, / parts items, // begins a note, | is the caret and [ the other end of a
 * selection. Since the page is shared, a case must begin with set, or it would start from what the
 * last one left.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

// The other exports stay real; only featuresOn is replaced, so that both date features are on in
// this test run.
vi.mock("../src/service/account/features", async original => ({
  ...(await original<object>()),
  featuresOn: () => ({ dates: true, dynamic_dates: true }),
}))

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

/**
 * The text of each date must agree with its attributes, weekday included, because results are
 * compared as whole strings.
 */
const dates = {
  D: '<time startYear="2025" startMonth="1" startDay="6">Mon, Jan 6, 2025</time>',
  E: '<time startYear="2025" startMonth="2" startDay="7">Fri, Feb 7, 2025</time>',
}
/**
 * Each capital D or E in a case becomes a date, so neither letter can serve as plain text there.
 * The keys don't pass through here, which leaves Delete, End and Enter intact.
 */
const withDates = (text: string) => text.replace(/[DE]/g, sign => dates[sign as keyof typeof dates])

describe("Around a date", () => {
  // The columns are title, outline before, keys, outline after. In the first case ArrowRight goes
  // from before the date to behind it, and the x lands between the date and b.
  test.each([
    ["the caret passes it with one press", "z / |Db", "ArrowRight 'x'", "z / Dx|b"],
    ["… and the end of the text with the next", "|D / b", "ArrowRight ArrowRight 'x'", "D / x|b"],
    ["… and back", "z / |Db", "End ArrowLeft ArrowLeft ArrowLeft 'x'", "zx| / Db"],
    ["Delete takes all of it", "|Db", "Delete 'x'", "x|b"],
    ["Backspace takes all of it", "|aD", "End Backspace 'x'", "ax|"],
    ["Backspace inside a format leaves nothing of it", "|a <b>D</b> c", "End ArrowLeft ArrowLeft Backspace", "a | c"],
    ["neighbours go one by one", "|DE", "Delete 'x'", "x|E"],
    ["Shift selects it whole", "|aD", "End Shift+ArrowLeft 'x'", "ax|"],
    ["letters behind it stay text", "|D", "End ' at noon'", "D at noon|"],
    ["bold letters too", "|D", "End Control+b 'x'", "D<b>x|</b>"],
    ["a line break in a note too", "a // |Db", "ArrowRight Enter 'x'", "a // D\nx|b"],
    ["Enter splits the item there", "|Db", "ArrowRight Enter", "D / |b"],
    ["… and Backspace joins it there", "D / |bc", "Backspace 'x'", "Dx|bc"],
    ["letters before one that begins a line stay in that line", "a // x\n|D", "'y'", "a // x\ny|D"],
    ["Backspace takes the line break before it", "a // x\n|D", "Backspace", "a // x|D"],
    [
      "formats add up over a selection",
      "a|Dbc",
      "Shift+End Shift+ArrowLeft Control+b Control+i",
      "a[<b><i>Db|</i></b>c",
    ],
    ["a letter typed right after a paste follows it", "|Db", "Shift+ArrowRight Control+c Home Control+v 'x'", "Dx| Db"],
  ])("%s", async (_name, before, keys, after) => {
    await outline.set(withDates(before))
    await outline.press(keys)
    expect(await outline.show()).toBe(withDates(after))
    expect(await outline.mistakes()).toEqual([])
  })

  test("a word composed beside it stays text", async () => {
    await outline.set(withDates("|D"))
    await outline.press("End")
    // Only the final word may remain; the two interim texts must leave nothing beside the date.
    await outline.compose(["に", "にほ"], "日本")
    expect(await outline.show()).toBe(withDates("D日本|"))
  })
})

describe("Features edit through the editor", () => {
  test.each([
    ["editor.space(2)", "ab|c", "ab |c"],
    ["editor.space(2)", "ab| c", "ab| c"],
    ["editor.replace({ start: 1, end: 2 }, 'xyz')", "a<b>bc|</b>d", "|a<b>xyzc</b>d"],
    ["editor.focusAt('END')", "|abc", "abc|"],
    ["editor.refresh()", "a|b[c", "a|b[c"],
    ["editor.caret.insert('x', [0, true])", "ab|", "ab<b>x|</b>"],
    ["editor.caret.toggle(0)", "a[bc|d", "a<b>bc|</b>d"],
    // Red is 0.
    ["editor.caret.format(9, 0)", "a[bc|d", 'a<span class="colored c-red">bc|</span>d'],
  ])("%s in %s", async (code, before, after) => {
    await outline.set(before)
    // The code travels as an argument because a function sent to the page can't reach variables of
    // the test.
    await outline.page.evaluate(code => {
      Function("editor", code)((document.activeElement as any).editor)
    }, code)
    // Polled, since a change may be shown only after the call has returned.
    await expect.poll(() => outline.show()).toBe(after)
    expect(await outline.mistakes()).toEqual([])
  })
})
