/*
 * Checks how dates are recognised at the caret and in searches, how they are written in each
 * format, and how they compare with ranges and stored markup. The setup fixes the clock at Friday,
 * January 10, 2025, 15:20, so that relative words have one right answer. Settings are read from a
 * variable that the format test replaces. Results are mostly compared as short strings that hold
 * only the known fields.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { initializeAppState, resetAppState } from "../../org/state/store"
import { parseContentText } from "../text/content-text"
import { DateComponents, type DateRange, dateAttributesToResult, resultToDateAttributes } from "../text/kinds/date-text"
import { DocumentSettings } from "../trees/document-settings"
import { findDateAtCaret } from "./date-at-caret"
import { datesInMarkup, isWithinDateRange } from "./date-range"
import { dateFormats, formatDateRange, timeFormats } from "./formats"
import { DATE_PARSE_OPTIONS, loadDateParser, PLDate, parseDates, searchDateParser } from "./parse-dates"

/**
 * Plays the part of the stored settings. While it is empty each read gives undefined and the
 * default formats apply. The reader looks at the variable on every call, so assigning a new object
 * is enough to change the formats.
 */
let chosen: Record<string, string> = {}

beforeAll(async () => {
  // The parser is imported on demand, and until then parseDates returns an empty list, so this has
  // to finish before any test.
  await loadDateParser()
  initializeAppState({ settings: { features: { dynamic_dates: true } } })
  DocumentSettings.i = { read: (path: string) => chosen[path] } as DocumentSettings
  // A Friday.
  vi.useFakeTimers({ now: new Date(2025, 0, 10, 15, 20), toFake: ["Date"] })
})
afterAll(() => {
  vi.useRealTimers()
  resetAppState()
})

/** The known fields of each end. */
function show({ start, end }: DateRange): string {
  const ends = end ? [start, end] : [start]
  // Each end is passed as a start, so both are printed the same way. Unknown fields leave no gap:
  // "3" is a March without year or day, and "2025/1/10/18" has an hour but no minute.
  return ends.map(start => Object.values(resultToDateAttributes({ start })).join("/")).join(" to ")
}

/**
 * The visible text differs from the attributes on purpose. Read as typed month-first numbers,
 * "06/01" would be the 1st of June, so a result of 2025/1/6 shows that the attributes were used.
 */
const monday = '<time startYear="2025" startMonth="1" startDay="6">06/01</time>'

// The "|" is the caret, the brackets stand where the date was found, "!" means the find is
// certain, and null means that nothing may be found. Days that have passed move forward: "Jan 5"
// becomes 2026, while "Jan 10" is today. "Friday 9am" is the 17th because 9am is over, but
// "Freitag 22-2 Uhr" still starts today. An end that would come before its start falls on the next
// day, so "Friday 10am to 2am" ends on the 18th.
test.each([
  ["call tomorrow|", "call [2025/1/11]"],
  ["now|", "[2025/1/10/15/20]"],
  ["Jan 5|", "[2026/1/5]"],
  ["on Monday 3pm|", "[2025/1/13/15/0]"],
  ["Jan 5 2025 at 12am|", "[2025/1/5/0/0]!"],
  ["today or tomo|rrow then", "today or [2025/1/11] then"],
  ["Jan 5 2025 to |", "[2025/1/5 to 2025/1/6]"],
  ["Jan 5 2025-|", "[2025/1/5 to 2025/1/6]"],
  ["Jan 5 2025 to Jan| 7 2025", "[2025/1/5 to 2025/1/7]!"],
  [`go ${monday} - Jan 9 2025|`, "go [2025/1/6 to 2025/1/9]!"],
  [`go ${monday} at 5pm|`, "go [2025/1/6/17/0]!"],
  [`${monday} and today|`, "06/01 and [2025/1/10]"],
  ["things to do tomorrow|", "things to do [2025/1/11]"],
  ["à demain|", "à [2025/1/11]"],
  ["5. März 2025|", "[2025/3/5]!"],
  ["mañana|", "[2025/1/11]"],
  ["2025年3月5日|", "[2025/3/5]!"],
  ["明天|", "[2025/1/11]!"],
  ["5.3.2025|", "[2025/3/5]!"],
  ["05.03.25|", "[2025/3/5]!"],
  ["05.03.25-07.03.25|", "[2025/3/5 to 2025/3/7]!"],
  ["invoice 01.02.2025 due 2/3/2025|", "invoice 01.02.2025 due [2025/2/3]!"],
  ["5.3.2025 14:00|", "[2025/3/5/14/0]!"],
  ["5.3.2025 um 14 Uhr|", "[2025/3/5/14/0]!"],
  ["the day after tomorrow|", "[2025/1/12]"],
  ["in 2 weeks|", "[2025/1/24]!"],
  ["Jan 10|", "[2025/1/10]"],
  ["last Monday|", "[2025/1/6]"],
  ["Friday 9am|", "[2025/1/17/9/0]"],
  ["next Friday|", "[2025/1/17]"],
  ["meet next week on Monday 3pm|", "meet [2025/1/13/15/0]"],
  ["this morning|", "[2025/1/10]"],
  ["tomorrow 5pm| get milk", "[2025/1/11/17/0] get milk"],
  ["tomorrow 5pm| PST", "[2025/1/11/17/0] PST"],
  ["tomorrow 5pm| GMT+9", "[2025/1/11/17/0] GMT+9"],
  ["Friday 10am to 2am|", "[2025/1/17/10/0 to 2025/1/18/2/0]"],
  ["Jan 5 10pm to 2am|", "[2026/1/5/22/0 to 2026/1/6/2/0]"],
  ["tomorrow 9pm to midnight|", "[2025/1/11/21/0 to 2025/1/12/0/0]"],
  ["tomorrow 9 to 5|", "[2025/1/11/9/0 to 2025/1/11/17/0]"],
  ["tomorrow 11:30 to 1pm|", "[2025/1/11/11/30 to 2025/1/11/13/0]"],
  ["call 11-1pm|", "call [2025/1/11/11/0 to 2025/1/11/13/0]"],
  ["call 10-12pm|", "call [2025/1/11/10/0 to 2025/1/11/12/0]"],
  ["Monday 19:00-7:00|", "[2025/1/13/19/0 to 2025/1/14/7/0]"],
  ["Monday 9.00-11.00|", "[2025/1/13/9/0 to 2025/1/13/11/0]"],
  ["Monday 10:00-0:00|", "[2025/1/13/10/0 to 2025/1/14/0/0]"],
  ["Monday 0:00-12:00|", "[2025/1/13/0/0 to 2025/1/13/12/0]"],
  ["Monday 12:00-02:00|", "[2025/1/13/12/0 to 2025/1/14/2/0]"],
  ["Monday 10am to noon|", "[2025/1/13/10/0 to 2025/1/13/12/0]"],
  ["Monday noon to 2pm|", "[2025/1/13/12/0 to 2025/1/13/14/0]"],
  ["Monday midday-2pm|", "[2025/1/13/12/0 to 2025/1/13/14/0]"],
  ["12/28 midnight to noon|", "[2025/12/28/0/0 to 2025/12/28/12/0]"],
  ["Monday midnight to 11pm|", "[2025/1/13/0/0 to 2025/1/13/23/0]"],
  ["in 2 days 9 to 5|", "[2025/1/12/9/0 to 2025/1/12/17/0]!"],
  ["tonight 10 to 2|", "[2025/1/10/22/0 to 2025/1/11/2/0]"],
  ["10 to 2 tonight|", "[2025/1/10/22/0 to 2025/1/11/2/0]"],
  ["tonight 9pm to 12|", "[2025/1/10/21/0 to 2025/1/11/0/0]"],
  ["call 555.123.4567 on 2/3|", "call 555.123.4567 on [2025/2/3]"],
  ["server 10.0.0.15 until 3/5/2025|", "server 10.0.0.15 until [2025/3/5]!"],
  ["Freitag 22-2 Uhr|", "[2025/1/10/22/0 to 2025/1/11/2/0]"],
  ["vendredi 22h30-2h|", "[2025/1/10/22/30 to 2025/1/11/2/0]"],
  ["pasado mañana|", "[2025/1/12]"],
  ["bis morgen|", "bis [2025/1/11]"],
  ["Zahnarzt am Dienstag|", "Zahnarzt [2025/1/14]"],
  ["letzten Montag|", "[2025/1/6]"],
  ["next week|", "[2025/1/17]!"],
  ["renew next year|", "renew [2026/1/10]"],
  ["pay this month|", "pay [2025/1/1]"],
  ["call at 5pm|", "call [2025/1/10/17/0]"],
  ["lunch at noon|", "lunch at [2025/1/11/12/0]"],
  ["party 12/28|", "party [2025/12/28]"],
  ["party on 1/5|", "party on [2026/1/5]"],
  ["pay by 5/6|", "pay by [2025/5/6]"],
  ["away 12/28-12/31|", "away [2025/12/28 to 2025/12/31]"],
  [`${"long ".repeat(100)}today|`, `${"long ".repeat(100)}[2025/1/10]`],
  ...[
    "Mon|",
    "may|",
    "#today|",
    "today |",
    "buy a 10|",
    "do 5pm|",
    "today\n|",
    "plan the day|",
    "walk 20 minutes|",
    "2 horas|",
    "May -| call Ann",
    "2 days before| the exam",
    "el viernes| pasado",
    "来週の金曜日|",
    "Guten Morgen|",
    "Say good morning|",
    "Enjoy the last day|",
    "Do it next day|",
    "Working 9 to 5|",
    "Read John 3:16|",
    "Heat to 180, stop at 20|",
    "Café cada mañana|",
    "快一点|",
    "Rated 9/10|",
    "Take 1/2|",
    "Cut it by 1/2|",
    "Friday the 13| guests arrive",
    "Take 1/2-3/4| of it",
    "Yoga every Monday|",
    "Black Friday|",
    "They wed at 20|",
    "Call Aunt June|",
    "Gone in 60 seconds|",
    "3 days later|",
    "Midnight Oil|",
    "server 10.2.30.15|",
    "Feb 29|",
    "Feb 27 - Feb 29|",
    `${monday}|`,
  ].map(text => [text, null]),
] as [string, string | null][])("the date at the caret in %j", (written, expected) => {
  const content = parseContentText(written.replace("|", ""))
  // The caret is measured in plain text, where tags take no room. Its index in the written markup
  // would be too large after a date element.
  const caret = parseContentText(written).getPlainText().indexOf("|")
  const found = findDateAtCaret(content, { start: caret, end: caret })
  const text = content.getPlainText()
  const date = found && `[${show(dateAttributesToResult(found.attributes, false))}]${found.isCertain ? "!" : ""}`
  // The found range also counts in plain text. For "call tomorrow|" the caret is at 13 and the
  // range runs from 5 to 13, which gives "call [2025/1/11]". Text before and after the range has
  // to survive as it was.
  expect(found ? text.slice(0, found.range.start) + date + text.slice(found.range.end) : null).toBe(expected)
})

// Searches need spans where the caret needs one day: "next week" is the 17th at the caret, but
// here Sunday the 12th to Saturday the 18th. "in 3 hours" keeps the hour and drops the minute, "in
// 10 minutes" keeps both, and "march" stays open so that it can match any year.
test.each([
  ["next week", "2025/1/12 to 2025/1/18"],
  ["this week", "2025/1/5 to 2025/1/11"],
  ["last week", "2024/12/29 to 2025/1/4"],
  ["in 2 weeks", "2025/1/24 to 2025/1/24"],
  ["in 3 hours", "2025/1/10/18 to 2025/1/10/18"],
  ["in 10 minutes", "2025/1/10/15/30 to 2025/1/10/15/30"],
  ["mon", "2025/1/13 to 2025/1/13"],
  ["monday to friday", "2025/1/13 to 2025/1/17"],
  ["march", "3"],
  ["next month", "2025/2"],
  ["mon, jan 6, 2025 - fri, jan 10, 2025", "2025/1/6 to 2025/1/10"],
])("a search for %s compares %s", (words, expected) => {
  expect(searchDateParser.parse(words, new Date(), DATE_PARSE_OPTIONS).map(show)).toEqual([expected])
})

// With the usual clock at 15:20, "11-1pm" means tomorrow. At 8:00 both hours are still ahead, so
// the range has to stay on the 10th.
test("in the morning, hours around noon are on the same day", () => {
  const now = new Date()
  vi.setSystemTime(new Date(2025, 0, 10, 8))
  const found = findDateAtCaret(parseContentText("11-1pm"), { start: 6, end: 6 })
  // The clock is put back before the check, so a failure here can't change the time for the tests
  // that follow.
  vi.setSystemTime(now)
  expect(show(dateAttributesToResult(found!.attributes, false))).toBe("2025/1/10/11/0 to 2025/1/10/13/0")
})

// Pairs each of the 7 date formats with both time formats, which makes 14 cases. The property
// names are the very keys under which the settings are read, so a pair can be used as the settings
// directly.
test.each(dateFormats.all.flatMap(dateFormat => timeFormats.all.map(timeFormat => ({ dateFormat, timeFormat }))))(
  "reads what it writes as $dateFormat and $timeFormat",
  formats => {
    chosen = formats
    // Without an hour the minute is undefined too, and the date has no time. With one, the minute
    // is 30. The days lie in January 2026, the next January 5 to 7 after the fixed clock, so
    // formats that leave out the year still read back as the same dates.
    const at = (day: number, hour?: number) =>
      new DateComponents({ year: 2026, month: 1, day, hour, minute: hour && 30 })
    for (const range of [{ start: at(5) }, { start: at(5), end: at(7) }, { start: at(5, 15), end: at(7, 9) }]) {
      const written = formatDateRange(range)
      const texts = [
        parseDates(`call ${written} maybe`),
        searchDateParser.parse(written, new Date(), DATE_PARSE_OPTIONS),
      ]
      // Both ways of reading are tried: typed in a sentence, and alone as a search term. Anything
      // in "others" would mean that one written range was split into several dates.
      for (const [found, ...others] of texts) {
        const dates = [found?.start, found?.end].map(date => date?.date())
        // The found text must equal what was written, so neither "call" nor "maybe" is taken in
        // and no part is left out. A range without an end has to come back without one.
        expect([found?.text, ...dates, others]).toEqual([written, range.start.date(), range.end?.date(), []])
      }
    }
    // Brings back the default formats for the tests that follow.
    chosen = {}
  },
)

// These references lie on edges. Late on Saturday it is still the week that ends that day. There
// is no February 31, and a plain Date would roll it over to March 3, so stepping by a month from
// the 31st must still land in February.
test.each([
  ["this week", new Date(2025, 0, 11, 23), "2025/1/5 to 2025/1/11"],
  ["next month", new Date(2025, 0, 31), "2025/2"],
  ["last month", new Date(2025, 2, 31), "2025/2"],
])("%s on %s", (words, reference, expected) => {
  expect(searchDateParser.parse(words, reference, DATE_PARSE_OPTIONS).map(show)).toEqual([expected])
})

// "Dec 28 - Jan 3" has no certain year, so only month and day are compared and the range wraps
// around the new year: January 2 lies before its end and is inside, January 4 is neither after the
// start nor before the end. 11pm on the last day counts as inside, since the ends know no hour.
test.each([
  ["Dec 5 2024", "Dec 20 2023 - Jan 1 2025", true],
  ["Jan 2 2025", "Dec 29 2024 - Jan 4 2025", true],
  ["Jan 5 2025", "Dec 29 2024 - Jan 4 2025", false],
  ["Dec 28 2024", "Dec 29 2024 - Jan 4 2025", false],
  ["Jan 4 2025 at 11pm", "Dec 29 2024 - Jan 4 2025", true],
  ["Jan 2 2025", "Dec 28 - Jan 3", true],
  ["Jan 4 2025", "Dec 28 - Jan 3", false],
])("%s within %s: %s", (date, range, expected) => {
  expect(isWithinDateRange(parseDates(date)[0]!.start, parseDates(range)[0]!)).toBe(expected)
})

test("writes the element of a day, and finds it in stored text", () => {
  const { markup } = PLDate.fromString("Today")
  expect(markup).toBe('<time startYear="2025" startMonth="1" startDay="10">Fri, Jan 10, 2025</time>')
  // The escaped "&lt;time" is text that a user typed and not an element, so only the real one is
  // found. Attribute values come back as numbers.
  expect(datesInMarkup(`&lt;time startDay="1"&gt; <b>${markup}</b>`)).toEqual([
    { startYear: 2025, startMonth: 1, startDay: 10 },
  ])
})
