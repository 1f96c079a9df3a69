/*
 * Checks that a date is drawn in the user's format but stored in the default one. The tests parse
 * markup or format days directly, on app state set up beforehand. State and container are both
 * reset afterwards, so a format registered by one test can't reach the next.
 */
import { afterEach, beforeEach, expect, test } from "vitest"
import { container } from "../../../metal/registries"
import { initializeAppState, resetAppState } from "../../../org/state/store"
import { parseContentText } from "../content-text"
import { formatDate } from "./date-text"

beforeEach(() => void initializeAppState({ settings: { features: { dynamic_dates: true } } }))
afterEach(() => {
  resetAppState()
  container.reset()
})

const date = '<time startYear="2025" startMonth="1" startDay="6" startHour="15" startMinute="5">old</time>'

test("shows a date in the user's format and stores it in the default one", () => {
  // Only drawing asks for this format: `toMarkup` takes `defaultDateFormat` directly.
  container.resolver("dates:format", () => ({ current: () => "DD/MM/YYYY HH:mm", default: () => "" }))
  const content = parseContentText(date)
  const element = document.createElement("div")
  element.append(content.getContentFragment())
  expect(element.textContent).toBe("06/01/2025 15:05")
  expect(element.querySelector("time")!.getAttribute("startYear")).toBe("2025")
  expect(content.getText()).toBe(date.replace("old", "Mon, Jan 6, 2025 at 3:05pm"))
})

test("a date without components keeps its text", () => {
  // With no attributes to join, `toMarkup` still writes the blank after the tag name, hence the
  // odd spelling.
  expect(parseContentText("<time >some day</time>").getText()).toBe("<time >some day</time>")
})

test("writes ranges, and days with the right ending", () => {
  const range = '<time startYear="2025" endYear="2025" startMonth="1" endMonth="1" startDay="6" endDay="10">x</time>'
  expect(parseContentText(range).getText()).toContain(">Mon, Jan 6, 2025 - Fri, Jan 10, 2025<")
  // Months count from 0, so 2 is March. 11 to 13 take "th" despite their last digits.
  const days = [1, 2, 3, 4, 11, 12, 13, 21, 30].map(day => formatDate(new Date(2025, 2, day), "D[th] [of] MMMM"))
  expect(days.map(day => day.replace(" of March", "")).join(" ")).toBe("1st 2nd 3rd 4th 11th 12th 13th 21st 30th")
})
