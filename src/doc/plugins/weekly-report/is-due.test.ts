import { expect, test } from "vitest"
import { isReportDue } from "./is-due"

/** Noon on a day of March 2024, whose 4th and 11th are Mondays. */
const noon = (day: number) => new Date(2024, 2, day, 12)

// biome-ignore format: a table
test.each([
  { name: "from Friday to Monday",           shown: 1, now: 4,  due: true },
  { name: "from Saturday to Monday",         shown: 2, now: 4,  due: false },
  { name: "from Saturday to Friday",         shown: 2, now: 8,  due: false },
  { name: "from Saturday to Saturday",       shown: 2, now: 9,  due: true },
  { name: "another machine showed it since", shown: 2, now: 9,  due: false, known: noon(7).toISOString() },
  { name: "never shown here",                          now: 9,  due: true },
  { name: "the service's date is none",      shown: 2, now: 9,  due: true,  known: "" },
  { name: "no date at all",                            now: 9,  due: false, known: "" },
  { name: "signed up three days ago",                  now: 11, due: false, cohort: noon(8).toISOString() },
  { name: "signed up four days ago",                   now: 11, due: true,  cohort: noon(7).toISOString() },
  { name: "the date of signing up is none",            now: 11, due: false, cohort: "" },
])("$name: due is $due", ({ shown, now, due, known = "2024-01-01", cohort = "2023-01-01" }) => {
  const lastShown = shown ? String(+noon(shown)) : null
  expect(isReportDue({ cohort, lastKnown: known, lastShown }, +noon(now))).toBe(due)
})
