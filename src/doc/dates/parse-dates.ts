import { whenIdle } from "../../org/util/when-idle"
import {
  DateComponents,
  type DateRange,
  dateRangeText,
  defaultDateFormat,
  knowsAnyField,
} from "../text/kinds/date-text"
import { DAY_FIELDS, dateOnlyComponents, expandToWeek } from "./date-range"

/** A date or range that was found in a text. */
export interface DateResult extends DateRange {
  text: string
  index: number
  kinds: ReadonlySet<DateKind>
}

/** "tomorrow", "next week", "Friday", "in 3 hours". */
export type DateKind = "CasualDateParser" | "RelativeDateFormatParser" | "WeekdayParser" | "DeadlineFormatParser"

/** "Jan 5" and "Friday" mean the next such day. */
export const DATE_PARSE_OPTIONS = { forwardDate: true }

let recognisers: typeof import("./recognisers") | undefined

/** The parser is no part of the start. Until it is loaded, no text holds a date. */
export async function loadDateParser(): Promise<void> {
  recognisers ??= await import("./recognisers")
}

export async function warmUpDateParser(): Promise<void> {
  for (const _ of recognisers?.warmUp() ?? []) await whenIdle()
}

/** The dates of typed text. Short words such as "Mon" or "may" are too often something else; "明天" and "1/5" are whole. */
export function parseDates(text: string, reference = new Date()): DateResult[] {
  const found = recognisers?.recogniseInSentence(text, reference, DATE_PARSE_OPTIONS) ?? []
  return found.filter(result => result.text.length > 3 || /^now$|^\d\/\d$|^\p{sc=Han}{2}/iu.test(result.text))
}

export function parseAllDates(text: string, reference = new Date(), options = {}): DateResult[] {
  return recognisers?.recognise(text, reference, options) ?? []
}

/** Reads search terms: their known fields are what is compared, so "Friday" has to become one day. */
export const searchDateParser = {
  parse(text: string, reference: Date, options: typeof DATE_PARSE_OPTIONS): DateResult[] {
    return parseAllDates(text, reference, options).map(reshapeForSearch)
  },
}

export function followsTagOrMentionSign({ index }: DateResult, text: string): boolean {
  return text[index - 1] === "#" || text[index - 1] === "@"
}

/** A date element for words such as "Today". */
export class PLDate {
  private constructor(private readonly result: DateRange | undefined) {}

  static ofDay(date: Date): PLDate {
    return new PLDate({ start: DateComponents.ofDay(date) })
  }

  static fromString(text: string): PLDate {
    return new PLDate(parseDates(text)[0])
  }

  get markup(): string {
    if (!this.result) throw new Error("The text holds no date")
    const start = dateOnlyComponents(this.result.start)
    const [year, month, day] = DAY_FIELDS.map(field => start.get(field))
    const text = dateRangeText({ start }, defaultDateFormat)
    return `<time startYear="${year}" startMonth="${month}" startDay="${day}">${text}</time>`
  }
}

function reshapeForSearch(result: DateResult): DateResult {
  const { kinds, start } = result
  const text = result.text.toLowerCase()
  if (text.includes("week")) return kinds.has("RelativeDateFormatParser") ? expandToWeek(result) : wholeDays(result)
  if (kinds.has("DeadlineFormatParser")) {
    const moment = dateOnlyComponents(start).assign("hour", start.get("hour"))
    return wholeDays({ ...result, start: text.includes("min") ? moment.assign("minute", start.get("minute")) : moment })
  }
  return kinds.has("WeekdayParser") || !knowsAnyField(start) ? wholeDays(result) : result
}

/** "Friday" is one day, "Monday to Friday" five. */
function wholeDays(result: DateResult): DateResult {
  const start = withKnownDay(result.start)
  return { ...result, start, end: result.end ? withKnownDay(result.end) : start.clone() }
}

export function withKnownDay(date: DateComponents): DateComponents {
  return DAY_FIELDS.reduce((known, field) => known.assign(field), date.clone())
}
