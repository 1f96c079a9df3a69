/*
 * Holds the formats a user can choose for dates and times, and writes dates in the chosen ones.
 * The choice is read from the document's settings at each use, so a change applies to the next
 * date that is written. With the feature off, the stored choice is ignored and the default format
 * is used.
 */
import { isFeatureOn } from "../features/feature"
import {
  type DateComponents,
  type DateRange,
  dateRangeText,
  defaultDateFormat,
  type FormatFor,
} from "../text/kinds/date-text"
import { DocumentSettings } from "../trees/document-settings"

/** The formats of dates or of times. The choice belongs to the document, so it reaches every device. */
export class DateFormatKind {
  constructor(
    readonly key: "date" | "time",
    readonly all: readonly [string, ...string[]],
  ) {}

  get default(): string {
    return this.all[0]
  }

  get current(): string {
    // The setting may be missing, empty or no string at all, and the first format is then used. A
    // stored format that isn't in the list still applies, but no option is shown as active.
    const stored: unknown = DocumentSettings.i.read(`${this.key}Format`)
    return typeof stored === "string" && stored ? stored : this.default
  }

  update(format: string): void {
    DocumentSettings.i.write(`${this.key}Format`, format)
  }

  isActive(format: string): boolean {
    return format === this.current
  }
}

/**
 * The order matters: the first format is the default.
 */
export const dateFormats = new DateFormatKind("date", [
  defaultDateFormat(false),
  "dddd, MMMM D[th]",
  "dddd [the] D[th] [of] MMMM",
  "D[th] [of] MMMM",
  "MMMM D[th], YYYY",
  "MM/DD/YYYY",
  "DD/MM/YYYY",
])

export const timeFormats = new DateFormatKind("time", ["h:mma", "HH:mm"])

/**
 * Square brackets keep "on" as a word. With "HH:mm" and "MM/DD/YYYY" the result is "HH:mm [on]
 * MM/DD/YYYY".
 */
export const currentDateFormat: FormatFor = withTime =>
  withTime ? `${timeFormats.current} [on] ${dateFormats.current}` : dateFormats.current

/**
 * Also decides how typed numbers are read, through isDayFirst: with "DD/MM/YYYY" chosen, "05/01"
 * is the 5th of January.
 */
const userFormat: FormatFor = withTime =>
  isFeatureOn("dynamic_dates") ? currentDateFormat(withTime) : defaultDateFormat(withTime)

/** Whether "05/01" is the 5th of January: numbers are read as the user's format writes them. */
export const isDayFirst = (): boolean => /\bDD?\W+MM?\b/.test(userFormat(false))

export const formatDateComponents = (start: DateComponents): string => dateRangeText({ start }, userFormat)

export const formatDateRange = (range: DateRange, separator = "-"): string =>
  dateRangeText(range, userFormat, separator)

/**
 * Ignores the user's choice, so the text is the same whatever format is set.
 */
export const formatDateRangeDefault = (range: DateRange, separator = "-"): string =>
  dateRangeText(range, defaultDateFormat, separator)
