import dayjs from "dayjs"
import { LruCache } from "../../../org/util/lru-cache"

/**
 * The data of a date in the text: "start" or "end", then Year, Month (1 to 12), Day, Hour or Minute, as far as they are
 * known; end values belong to a range. `snoozeTimestamp` is in milliseconds.
 */
export type DateAttributes = { [Key in DateAttributeName]?: number }
type DateAttributeName = `${"start" | "end"}${"Year" | "Month" | "Day" | "Hour" | "Minute"}` | "snoozeTimestamp"

/** In order of significance. */
export const DATE_FIELDS = ["year", "month", "day", "hour", "minute"] as const
export type DateField = (typeof DATE_FIELDS)[number]
export type DateValues = { [Field in DateField]?: number }

export interface DateRange {
  start: DateComponents
  end?: DateComponents
}

/** A local time as separate fields. Each is known (the text states it) or implied; months count from 1. */
export class DateComponents {
  constructor(
    private readonly known: DateValues,
    private readonly implied: DateValues = {},
  ) {}

  static ofDay(date: Date): DateComponents {
    return new DateComponents({ year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() })
  }

  isCertain(field: DateField): boolean {
    return this.known[field] !== undefined
  }

  /** What neither the text nor its reference time gave is noon on 1 January of this year. */
  get(field: DateField): number {
    return this.known[field] ?? this.implied[field] ?? (field === "year" ? new Date().getFullYear() : defaults[field])
  }

  /** Makes the field known. */
  assign(field: DateField, value = this.get(field)): this {
    this.known[field] = value
    return this
  }

  clone(): DateComponents {
    return new DateComponents({ ...this.known }, this.implied)
  }

  date(): Date {
    return new Date(this.get("year"), this.get("month") - 1, this.get("day"), this.get("hour"), this.get("minute"))
  }
}

const defaults = { month: 1, day: 1, hour: 12, minute: 0 }

const attributeNames = {
  year: { start: "startYear", end: "endYear" },
  month: { start: "startMonth", end: "endMonth" },
  day: { start: "startDay", end: "endDay" },
  hour: { start: "startHour", end: "endHour" },
  minute: { start: "startMinute", end: "endMinute" },
} as const

const dateAttributeNames: DateAttributeName[] = [
  ...DATE_FIELDS.flatMap(field => Object.values(attributeNames[field])),
  "snoozeTimestamp",
]

/** Reads the attributes of a date element. Midnight is 0, which counts. */
export function readDateAttributes(element: { getAttribute(name: string): string | null }): DateAttributes {
  const attributes: DateAttributes = {}
  for (const name of dateAttributeNames) {
    const value = Number.parseInt(element.getAttribute(name) ?? "", 10)
    if (!Number.isNaN(value)) attributes[name] = value
  }
  return attributes
}

/** Whether a stored name or note holds one date and nothing else. */
export const isOnlyDate = (markup: string): boolean => /^<time [^<]*<\/time>$/.test(markup)

/** A single date ends where it starts, or with `copyEnd` false has no end. */
export function dateAttributesToResult(attributes: DateAttributes, copyEnd = true): DateRange {
  const read = (side: "start" | "end") => {
    const known: DateValues = {}
    for (const field of DATE_FIELDS) known[field] = attributes[attributeNames[field][side]]
    return new DateComponents(known)
  }
  const end = read("end")
  return { start: read("start"), end: knowsAnyField(end) ? end : copyEnd ? read("start") : undefined }
}

/** Only known fields are written. */
export function resultToDateAttributes(range: DateRange): DateAttributes {
  const attributes: DateAttributes = {}
  for (const field of DATE_FIELDS) {
    for (const side of ["start", "end"] as const) {
      if (range[side]?.isCertain(field)) attributes[attributeNames[field][side]] = range[side].get(field)
    }
  }
  return attributes
}

export const knowsAnyField = (date: DateComponents): boolean => DATE_FIELDS.some(field => date.isCertain(field))

export type FormatFor = (withTime: boolean) => string

/** The format in which dates are stored. It names the year and can be read again. */
export const defaultDateFormat: FormatFor = withTime => (withTime ? "ddd, MMM D, YYYY [at] h:mma" : "ddd, MMM D, YYYY")

/** Each end shows its time if its hour is known. Without a separator only the start is written. */
export function dateRangeText({ start, end }: DateRange, formatFor: FormatFor, separator = "-"): string {
  const text = (date: DateComponents) => formatDate(date.date(), formatFor(date.isCertain("hour")))
  return end && separator ? `${text(start)} ${separator} ${text(end)}` : text(start)
}

/** Nothing for attributes that name no date. */
export function dateAttributesText(attributes: DateAttributes, formatFor: FormatFor): string | undefined {
  const range = dateAttributesToResult(attributes, false)
  return knowsAnyField(range.start) ? dateRangeText(range, formatFor) : undefined
}

/** A text is written anew by each command that reads it, and its dates take longer than all else in it. */
const written = new LruCache<string>(500)

/** Writes an instant by one of the document's formats. "D[th]" gets the ending that the day has in English. */
export function formatDate(date: Date, format: string): string {
  const key = `${date.getTime()} ${date.getTimezoneOffset()} ${format}`
  let text = written.get(key)
  if (text === null) {
    text = dayjs(date).format(format.replace("D[th]", `D[${ordinalEnding(date.getDate())}]`))
    written.set(key, text)
  }
  return text
}

function ordinalEnding(day: number): string {
  if (day >= 11 && day <= 13) return "th"
  return ["th", "st", "nd", "rd"][day % 10] ?? "th"
}
