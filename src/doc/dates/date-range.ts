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

/**
 * Compares only the fields that the date and both ends know: "March" holds the days of every March, and "Dec 28 - Jan 3"
 * those of every turn of the year.
 */
export function isWithinDateRange(date: DateComponents, { start, end }: DateRange): boolean {
  if (!end) return true
  const fields = DATE_FIELDS.filter(field => [date, start, end].every(each => each.isCertain(field)))
  const compare = (a: DateComponents, b: DateComponents) => {
    const field = fields.find(each => a.get(each) !== b.get(each))
    return field ? a.get(field) - b.get(field) : 0
  }
  const [isFromStart, isToEnd] = [compare(date, start) >= 0, compare(date, end) <= 0]
  const turns = fields[0] !== "year" && compare(start, end) > 0
  return turns ? isFromStart || isToEnd : isFromStart && isToEnd
}

/** The dates of a stored name or note. Searches ask this of every item, so the other formats aren't read. */
export function datesInMarkup(markup: string): DateAttributes[] {
  if (!markup.includes("<time")) return []
  return Array.from(markup.matchAll(/<time\b[^<>]*>/g), ([tag]) => {
    const written = new Map(Array.from(tag.matchAll(/\b(\w+)\s*=\s*["']([^"']*)/g), ([, key, value]) => [key, value]))
    return readDateAttributes({ getAttribute: name => written.get(name) ?? null })
  })
}
