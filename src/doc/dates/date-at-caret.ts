import { AttributeType, isAtomic } from "../text/attribute-registry"
import type { ContentText, OffsetRange } from "../text/content-text"
import {
  type DateAttributes,
  type DateComponents,
  type DateRange,
  dateAttributesToResult,
  resultToDateAttributes,
} from "../text/kinds/date-text"
import { addDays, DAY_FIELDS } from "./date-range"
import { formatDateRange, formatDateRangeDefault } from "./formats"
import { type DateResult, followsTagOrMentionSign, parseDates, withKnownDay } from "./parse-dates"

export interface DateCaretMatch {
  /** Year, month and day are stated outright. */
  isCertain: boolean
  attributes: DateAttributes
  /** In the default format. */
  text: string
  /** In the user's format. */
  formattedText: string
  originalText: string
  /** What the date element is to replace. */
  range: OffsetRange
}

/** The date or range that is being typed at the caret. A range may begin with a date element, which also takes a time. */
export function findDateAtCaret(content: ContentText, caret: OffsetRange): DateCaretMatch | undefined {
  const stretch = stretchAt(content, caret)
  if (!stretch) return undefined
  const { text, shift, lead } = stretch
  const [from, to] = [caret.start - shift, caret.end - shift]

  for (const result of parseDates(text)) {
    if (followsTagOrMentionSign(result, text)) continue
    const resultEnd = result.index + result.text.length
    const end = Math.max(to, resultEnd)
    const open = result.end ? undefined : /^(?: +(to) | *(-)) ?$/.exec(text.slice(resultEnd, end))
    if (!open && !(from === to && result.index <= from && from <= resultEnd)) continue
    const separator = open ? (open[1] ?? "-") : result.end ? separatorIn(result.text) : ""
    if (separator === undefined) continue
    const isInLead = lead !== undefined && result.index < lead.length
    if (isInLead && !separator && resultEnd <= lead.length) continue

    const typed = { start: result.start, end: open ? addDays(result.start, 1) : result.end }
    const dates: DateRange = { start: asStored(typed.start), end: typed.end && asStored(typed.end) }
    return {
      isCertain: !open && isStatedOutright(result),
      attributes: resultToDateAttributes(dates),
      text: formatDateRangeDefault(dates, separator),
      formattedText: formatDateRange(dates, separator),
      originalText: result.text,
      range: { start: isInLead ? lead.start : result.index + shift, end: end + shift },
    }
  }
  return undefined
}

/** No date is longer, and a note may have many pages. */
const REACH = 100

interface Stretch {
  text: string
  /** Added to an offset in `text`, it gives the offset in the content. */
  shift: number
  /** The date element that `text` begins with: its place in the content, its length in `text`. */
  lead?: { start: number; length: number }
}

/** The plain text around the caret, up to the nearest inline objects. */
function stretchAt(content: ContentText, caret: OffsetRange): Stretch | undefined {
  const plain = content.getPlainText()
  const objects = content.string.getAttributeSpans().filter(span => isAtomic(span.attribute))
  if (objects.some(span => span.start < caret.end && caret.start < span.end)) return undefined
  const before = objects.findLast(span => span.end <= caret.start)
  const after = objects.find(span => span.start >= caret.end)

  const lineStart = caret.start && plain.lastIndexOf("\n", caret.start - 1) + 1
  const wordStart = caret.start > REACH ? plain.lastIndexOf(" ", caret.start - REACH) + 1 : 0
  const start = Math.max(before?.end ?? 0, lineStart, wordStart, caret.start - 2 * REACH)
  const lineEnd = plain.indexOf("\n", caret.end)
  const end = Math.min(after?.start ?? plain.length, lineEnd < 0 ? plain.length : lineEnd, caret.end + REACH)
  // The guards beside a chip keep their place, so that offsets hold.
  const text = plain.slice(start, end).replace(/[\ufeff\u00a0]/g, " ")

  const isAfterDate = before?.attribute === AttributeType.Date && before.end === start
  const date =
    isAfterDate &&
    /^ *(-|to |at |\d+(:|[ap]m))/.test(text) &&
    dateAttributesToResult(before.value as DateAttributes, false)
  if (!before || !date || date.end) return { text, shift: start }
  // Not as it is shown: the user's format may lack the year, or put the day before the month.
  const written = formatDateRangeDefault(date)
  return { text: written + text, shift: start - written.length, lead: { start: before.start, length: written.length } }
}

const separatorIn = (text: string) => / to /.exec(text)?.[0].trim() ?? /-/.exec(text)?.[0]

/** "Friday" is stored as the day that it means now, and "5pm" as 17:00. */
function asStored(date: DateComponents): DateComponents {
  const stored = withKnownDay(date)
  return stored.isCertain("hour") ? stored.assign("minute") : stored
}

function isStatedOutright({ kinds, start, end = start }: DateResult): boolean {
  return !kinds.has("CasualDateParser") && DAY_FIELDS.every(field => start.isCertain(field) && end.isCertain(field))
}
