import {
  DATE_FIELDS,
  type DateAttributes,
  DateComponents,
  type DateField,
  type DateRange,
  readDateAttributes,
} from "../text/kinds/date-text"

export const DAY_FIELDS = ["year", "month", "day"] as const

export function dateOnlyComponents(date: DateComponents): DateComponents {
  return new DateComponents({ year: date.get("year"), month: date.get("month"), day: date.get("day") })
}

export function addDays(date: DateComponents, days: number): DateComponents {
  return DateComponents.ofDay(new Date(date.get("year"), date.get("month") - 1, date.get("day") + days))
}

/** From Sunday to Saturday of the week that holds the start. */
export function expandToWeek<Range extends DateRange>(range: Range): Range {
  const weekday = dateOnlyComponents(range.start).date().getDay()
  return { ...range, start: addDays(range.start, -weekday), end: addDays(range.start, 6 - weekday) }
}

export const isSameDay = (a: DateComponents, b: DateComponents): boolean =>
  DAY_FIELDS.every(field => a.get(field) === b.get(field))

export function isDateFieldCertainInRange({ start, end }: DateRange, field: DateField): boolean {
  return end !== undefined && start.isCertain(field) && end.isCertain(field)
}

/** Compares only the fields that the date and both ends know: "March" holds the days of every March. */
export function isWithinDateRange(date: DateComponents, range: DateRange): boolean {
  const fields = DATE_FIELDS.filter(field => date.isCertain(field) && isDateFieldCertainInRange(range, field))
  const compareTo = (other: DateComponents) => {
    const field = fields.find(each => date.get(each) !== other.get(each))
    return field ? date.get(field) - other.get(field) : 0
  }
  return !range.end || (compareTo(range.start) >= 0 && compareTo(range.end) <= 0)
}

/** The dates of a stored name or note. Searches ask this of every item, so the other formats aren't read. */
export function datesInMarkup(markup: string): DateAttributes[] {
  if (!markup.includes("<time")) return []
  return Array.from(markup.matchAll(/<time\b[^<>]*>/g), ([tag]) => {
    const written = new Map(Array.from(tag.matchAll(/\b(\w+)\s*=\s*["']([^"']*)/g), ([, key, value]) => [key, value]))
    return readDateAttributes({ getAttribute: name => written.get(name) ?? null })
  })
}
