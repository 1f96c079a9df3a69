import type { Chrono, ParsedComponents, ParsedResult, ParsingOption } from "chrono-node"
import { strict as german } from "chrono-node/de"
import { casual } from "chrono-node/en"
import { casual as spanish } from "chrono-node/es"
import { casual as french } from "chrono-node/fr"
import { casual as japanese } from "chrono-node/ja"
import { casual as chinese } from "chrono-node/zh"
import { DATE_FIELDS, DateComponents, type DateValues } from "../text/kinds/date-text"
import type { DateKind, DateResult } from "./parse-dates"

const english = casual.clone()
// The parser knows only the "tomorrow" in it, and would offer that.
english.parsers.push({
  pattern: () => /\b(?:the\s+)?day\s+(after\s+tomorrow|before\s+yesterday)\b/i,
  extract(context, match) {
    const day = new Date(context.refDate)
    day.setDate(day.getDate() + (/^after/i.test(match[1]!) ? 2 : -2))
    return context
      .createParsingComponents({ year: day.getFullYear(), month: day.getMonth() + 1, day: day.getDate() })
      .addTag("casualReference/tomorrow")
  },
})

/**
 * Finds the dates of six languages, in text order. Each language reads the text by itself: with their rules mixed,
 * "things to do tomorrow" would hold a German Thursday ("Do") and lose that word to the date.
 */
export function recognise(text: string, reference: Date, options: ParsingOption): DateResult[] {
  const read = (language: Chrono) => language.parse(text, reference, options)
  let found = read(english)
    .filter(isNoDuration)
    .map(result => {
      // Dating forward would push "this week" into the next one.
      const [undated] = /^this\s*week(end)?$/i.test(result.text) ? english.parse(result.text, reference) : []
      return undated ? Object.assign(result, { start: undated.start }) : result
    })
  const others = [...read(german), ...read(spanish).filter(isNoDuration), ...read(french)].filter(isUnlikeEnglish)
  if (CJK.test(text)) others.push(...[japanese, chinese].flatMap(read))
  for (const other of others) {
    const rivals = found.filter(each => each.index < endOf(other) && other.index < endOf(each))
    const lead = CJK.test(other.text) ? 0 : SHORT
    if (rivals.every(rival => DOTTED.test(rival.text) || other.text.length > rival.text.length + lead)) {
      found = [...found.filter(each => !rivals.includes(each)), other]
    }
  }
  return found.sort((a, b) => a.index - b.index).map(toDateResult)
}

/** The browser compiles a pattern at its first uses, which for all of them would hold up a frame or several. */
export function* warmUp(): Generator<void> {
  for (const language of [english, german, spanish, french]) {
    for (const parser of language.parsers) {
      const single = language.clone()
      single.parsers = [parser]
      // Texts beyond Latin-1 run another compiled form.
      for (const text of ["5 may", "on 5 may", "on 5 may →"]) single.parse(text)
      yield
    }
  }
}

const CJK = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/u
const SHORT = 3
/** Who writes dates with dots puts the day first. */
const DOTTED = /^\d+\.\d+\.\d+$/
const endOf = ({ index, text }: ParsedResult) => index + text.length

/** Dating forward also takes "20 minutes" and "the day" for dates, and Tab would put one in place of the words. */
function isNoDuration(result: ParsedResult): boolean {
  return !result.tags().has("result/relativeDate") || POINT_IN_TIME.test(result.text)
}

const POINT_IN_TIME =
  /^((in|within|next|last|past|this|after|en|dentro)\b|[-+])|\b(ago|before|earlier|later|after|now|forward|out)$/i

/** Abbreviations ("so", "do") and bare hours ("a 10") of the other languages are everyday English. */
function isUnlikeEnglish({ text, start }: ParsedResult): boolean {
  const namesDay = start.isCertain("day") || start.isCertain("month") || start.isCertain("weekday")
  return namesDay && text.trim().length > SHORT && !/^\W*(so|do|mar)\b/i.test(text)
}

function toDateResult(result: ParsedResult): DateResult {
  const { index, text, start, end } = result
  const blanks = text.length - text.trimStart().length
  return {
    text: text.trim(),
    index: index + blanks,
    kinds: kindsOf(result),
    start: toComponents(start),
    end: end ? toComponents(end) : undefined,
  }
}

/** The parser doesn't name its rules, so they are told by what they made. */
function kindsOf(result: ParsedResult): Set<DateKind> {
  const tags = [...result.tags()]
  const kinds = new Set<DateKind>()
  if (tags.some(tag => tag.startsWith("casualReference/"))) kinds.add("CasualDateParser")
  if (/^(this|next|last|past)\s*(week|month|quarter|year)$/i.test(result.text)) kinds.add("RelativeDateFormatParser")
  if (result.start.isCertain("weekday") && !result.start.isCertain("day")) kinds.add("WeekdayParser")
  if (tags.includes("result/relativeDateAndTime")) kinds.add("DeadlineFormatParser")
  return kinds
}

function toComponents(parsed: ParsedComponents): DateComponents {
  // "5pm EST" is stored as the local time that it is.
  const local = parsed.isCertain("timezoneOffset") ? localValues(parsed.date()) : undefined
  const known: DateValues = {}
  const implied: DateValues = {}
  for (const field of DATE_FIELDS) {
    const values = parsed.isCertain(field) ? known : implied
    values[field] = local?.[field] ?? parsed.get(field) ?? undefined
  }
  return new DateComponents(known, implied)
}

const localValues = (date: Date): DateValues => ({
  year: date.getFullYear(),
  month: date.getMonth() + 1,
  day: date.getDate(),
  hour: date.getHours(),
  minute: date.getMinutes(),
})
