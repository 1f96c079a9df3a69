/*
 * Reckons days from today and writes them as the time elements that an outline's text holds.
 */
import {
  DateComponents,
  dateRangeText,
  defaultDateFormat,
  resultToDateAttributes,
} from "../../doc/text/kinds/date-text"

export function daysFromNow(days: number): Date {
  const now = new Date()
  // Local midnight; days beyond the month roll over: 30 April with 2 gives 2 May.
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + days)
}

/** The stored form of a day, or of a range of days. */
export function dateMarkup(first: Date, last?: Date): string {
  const range = { start: DateComponents.ofDay(first), end: last && DateComponents.ofDay(last) }
  const attributes = Object.entries(resultToDateAttributes(range)).map(([name, value]) => `${name}="${value}"`)
  return `<time ${attributes.join(" ")}>${dateRangeText(range, defaultDateFormat)}</time>`
}
