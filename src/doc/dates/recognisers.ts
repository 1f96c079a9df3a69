import type { ParsedComponents, ParsedResult, ParsingContext, ParsingOption, ParsingResult } from "chrono-node"
import { Chrono, createConfiguration } from "chrono-node/de"
import { casual, GB } from "chrono-node/en"
import { casual as casualSpanish } from "chrono-node/es"
import { casual as casualFrench } from "chrono-node/fr"
import { casual as japanese } from "chrono-node/ja"
import { casual as chinese } from "chrono-node/zh"
import { DATE_FIELDS, DateComponents, type DateValues } from "../text/kinds/date-text"
import { DAY_FIELDS } from "./date-range"
import { isDayFirst } from "./formats"
import { namesMoment } from "./names-moment"
import type { DateKind, DateResult } from "./parse-dates"

// In "the day after tomorrow" the parser finds only "tomorrow", and would offer that.
const englishDays = { "(the )?day after tomorrow": 2, "(the )?day before yesterday": -2 }
const monthFirst = withDayWords(casual, englishDays)
const dayFirst = withDayWords(GB, englishDays)
const spanish = withDayWords(casualSpanish, { "pasado mañana": 2, "antes de ayer|anteayer": -2 })
const french = withDayWords(casualFrench, { "après[- ]demain": 2, "avant[- ]hier": -2 })
// Without the casual rules, whose words for parts of the day would also be found in "guten Abend".
const germanDays = { heute: 0, morgen: 1, übermorgen: 2, gestern: -1, vorgestern: -2 }
const german = withDayWords(new Chrono(createConfiguration(false)), germanDays)

for (const language of [monthFirst, dayFirst, german, spanish, french, japanese, chinese]) {
  // A date is stored without a time zone, so "PST" is no part of it, nor is "get" in "5pm get milk", which names one, too.
  const refiners = language.refiners.filter(refiner => !("timezoneOverrides" in refiner))
  language.refiners = [{ refine: readHours }, ...refiners, { refine: endAfterStart }]
}

/**
 * Finds the dates of six languages, in text order. Each language reads the text by itself: with their rules mixed,
 * "things to do tomorrow" would hold a German Thursday ("Do") and lose that word to the date.
 */
export function recognise(
  text: string,
  reference: Date,
  options: ParsingOption,
  accepts: (result: ParsedResult, text: string) => boolean = () => true,
): DateResult[] {
  const readable = text
    .replace(dashBetweenDays, "–")
    .replace(signInZone, " ")
    .replace(twelveInRange, word => TWELVES[word.toLowerCase()]!)
    .replace(articleBehindWeekday, blanks => " ".repeat(blanks.length))
    .replace(weekBeforeDay, "$2 $1")
  const read = (language: Chrono, words = readable) =>
    language
      .parse(words, reference, options)
      .filter(takesNoDayForYear)
      .map(result => readAgain(result, language, reference, options))
      .map(result => Object.assign(result, { text: text.slice(result.index, endOf(result)) }))
  const english = isDayFirst() ? read(dayFirst) : read(monthFirst, readable.replace(dottedDay, "$2.$1"))
  let found = english.filter(isNoDuration)
  const others = [...read(german), ...read(spanish).filter(isNoDuration), ...read(french)].filter(isUnlikeEnglish)
  if (CJK.test(text)) for (const language of [japanese, chinese]) for (const date of read(language)) others.push(date)
  for (const other of others) {
    if (isInOtherWeek(other, text)) continue
    const rivals = found.filter(each => each.index < endOf(other) && other.index < endOf(each))
    const lead = CJK.test(other.text) ? 0 : SHORT
    if (rivals.every(rival => other.text.length > rival.text.length + lead)) {
      found = [...found.filter(each => !rivals.includes(each)), other]
    }
  }
  return found
    .filter(result => accepts(result, text))
    .sort((a, b) => a.index - b.index)
    .map(toDateResult)
}

/** Only what clearly is a date: it is offered while somebody writes sentences. */
export const recogniseInSentence = (text: string, reference: Date, options: ParsingOption): DateResult[] =>
  recognise(text, reference, options, namesMoment)

/** Runs each pattern once, in steps. The browser compiles them at first use, which all at once would hold up frames. */
export function* warmUp(): Generator<void> {
  for (const language of [isDayFirst() ? dayFirst : monthFirst, german, spanish, french]) {
    for (const parser of language.parsers) {
      const single = language.clone()
      single.parsers = [parser]
      // Texts beyond Latin-1 run another compiled form.
      for (const text of ["5 may", "on 5 may", "on 5 may →"]) single.parse(text)
      yield
    }
  }
}

/** The parser would take what follows the dash in "12/28-12/31" for a year, and in "05.03.25-07.03.25" for a time zone. */
const dashBetweenDays = /(?<=\d[/.]\d{1,4})-(?=\d{1,2}[/.]\d)/g
/** It would count "5pm GMT+2" as local time. */
const signInZone = /(?<=gmt|utc)[+-]/gi

/** Each as long as its word, so that all dates stay where they were. */
const TWELVES: Record<string, string> = { midnight: "12:00 am", midday: "12  pm", noon: "12pm" }
const TWELVE = `(${Object.keys(TWELVES).join("|")})`
const TO = " ?(to|until|till|-|–) ?"
/** It would count "9pm to midnight" from the midnight before, and "Monday noon to 2pm" from last Monday. */
const twelveInRange = new RegExp(
  String.raw`(?<=(\d ?([ap]m)?|${TWELVE})${TO})${TWELVE}\b|\b${TWELVE}(?=${TO}(\d|${TWELVE}))`,
  "gi",
)
/** Who writes dates with dots puts the day first, also where "2/3" is the 3rd of February. */
const dottedDay = /(?<![\w.])(\d\d?)\.(\d\d?)(?=\.(\d\d|\d{4})(?!\.?\d))/g
/** It also stops at the article in "Tuesday the 5th of January". */
const articleBehindWeekday = /(?<=day) the (?=\d+(st|nd|rd|th)\b)/gi
/** It would take the "Friday" in "next week Friday" for the next one. */
const weekBeforeDay = /\b(next week) ((?:on )?(?:mon|tues|wednes|thurs|fri|satur|sun)day)\b/gi

const CJK = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/u
const SHORT = 3
const endOf = ({ index, text }: ParsedResult) => index + text.length

/** In a year that has no such day, the parser takes "Feb 29" for February 2029. */
function takesNoDayForYear(result: ParsedResult): boolean {
  const isMonth = (date?: ParsedComponents | null) => date?.isCertain("year") && !date.isCertain("day")
  const endsInDay = /\p{L}\.? (29|3[01])\b/u.test(result.text) && !result.tags().has("result/relativeDate")
  return !(endsInDay && (isMonth(result.start) || isMonth(result.end)))
}

/** The parser mistakes the half of the day in "9 to 5" and "tonight 10-12pm". As yet, no number is part of a date. */
function readHours(context: ParsingContext, results: ParsingResult[]): ParsingResult[] {
  for (const { start, end, text } of results) {
    const [, from = 0, to = 0] = /(\d+)(?:[:.h]\d+)*\D*[^\d:.h](\d+)(?!.*a)/i.exec(text)?.map(Number) ?? []
    if (!end?.isCertain("hour") || (to >= from && to !== 12) || to === (from || 12)) continue
    if (/[ap]m.*[ap]m/i.test(text)) continue
    const isLate = from < 12 && /(night|evening),? \||\| tonight/i.test(context.text.replace(text, "|"))
    const first = start.isCertain("meridiem") ? start.get("hour")! : isLate ? from + 12 : from
    // "19:00-7:00" and "10:00-02:00" are written by a clock of 24 hours.
    const last = from > 12 || /\d.*[^\d:.h]0/.test(text) ? to : (first + ((to - first + 24) % 12)) % 24
    start.assign("hour", first).assign("meridiem", first < 12 ? 0 : 1)
    end.assign("hour", last).assign("meridiem", last < 12 ? 0 : 1)
    for (const field of DAY_FIELDS) end.imply(field, start.get(field)!)
  }
  return results
}

/** Dated forward, "Friday 10pm to 2am" would end before it begins. */
function endAfterStart(_: unknown, results: ParsingResult[]): ParsingResult[] {
  for (const { start, end } of results) {
    while (end?.isCertain("hour") && end.date() < start.date()) end.addDurationAsImplied({ day: 1 })
  }
  return results
}

/** Corrects dates that the parser moves too far forward. */
function readAgain(result: ParsedResult, language: Chrono, reference: Date, options: ParsingOption): ParsedResult {
  const isMoved = options.forwardDate && !result.start.isCertain("year")
  const [undated] = isMoved ? language.parse(result.text, reference) : []
  if (!undated || mayMoveForward(undated, reference)) return result
  return Object.assign(result, { start: undated.start, end: undated.end })
}

/** "Last Friday" and "this morning" aren't to come, and 30 December isn't over in its afternoon. */
function mayMoveForward({ text, start, end }: ParsedResult, reference: Date): boolean {
  if (/^this\s*(week|weekend|morning|afternoon|evening|quarter)\b/i.test(text)) return false
  if (start.isCertain("weekday") && !start.isCertain("day")) return !/\b(last|past|dernier|letzte[mn])\b/i.test(text)
  return (
    !start.isCertain("day") ||
    (end ?? start).date() < new Date(reference.getFullYear(), reference.getMonth(), reference.getDate())
  )
}

/** Dating forward also takes "20 minutes" and "the day" for dates. "2 days before" is followed by what it counts from. */
function isNoDuration(result: ParsedResult): boolean {
  return !result.tags().has("result/relativeDate") || POINT_IN_TIME.test(result.text)
}

const POINT_IN_TIME =
  /^((in|within|next|last|past|this|after|en|dentro)\b|[-+])|\b(ago|earlier|later|now|forward|out)$/i

/** The parser passes over the words that say which week's Friday is meant in "viernes pasado" and "来週の金曜日". */
function isInOtherWeek(result: ParsedResult, text: string): boolean {
  return /^ pasado\b/i.test(text.slice(endOf(result))) || /[来先翌]週の$/.test(text.slice(0, result.index))
}

/** Abbreviations ("so", "do") and bare hours ("a 10") of the other languages are everyday English. */
function isUnlikeEnglish({ text, start }: ParsedResult): boolean {
  const isWeekday = start.isCertain("weekday") && /\p{L}{5}/u.test(text)
  const namesDay = start.isCertain("day") || start.isCertain("month") || isWeekday
  return namesDay && text.trim().length > SHORT && !/^\W*(so|do|mar)\b/i.test(text)
}

function toDateResult(result: ParsedResult): DateResult {
  const { index, text, start, end } = result
  const blanks = text.length - text.trimStart().length
  return {
    // In "May - call Ann" the parser takes the dash for a part of the date.
    text: text.trim().replace(/\s*-$/, ""),
    index: index + blanks,
    kinds: kindsOf(result),
    start: toComponents(start, isTooFar(result) ? lastDayBefore(start) : undefined),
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

/** For a month after 31 January the parser counts 31 days from the end of January, and comes to March. */
function isTooFar(result: ParsedResult): boolean {
  const { start, refDate } = result
  return !start.isCertain("day") && start.get("day")! < refDate.getDate() && result.tags().has("result/relativeDate")
}

const lastDayBefore = (date: ParsedComponents) => new Date(date.get("year")!, date.get("month")! - 1, 0, 12)

/** "2025-01-12T10:00Z" is stored as the local time that it is. */
function toComponents(
  parsed: ParsedComponents,
  date = parsed.isCertain("timezoneOffset") ? parsed.date() : undefined,
): DateComponents {
  const local = date && localValues(date)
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

/** Adds words that name a day by its distance from today. */
function withDayWords(language: Chrono, words: Record<string, number>): Chrono {
  const extended = language.clone()
  for (const [word, distance] of Object.entries(words)) {
    const pattern = new RegExp(`(?<!\\p{L})(${word})(?!\\p{L})`, "iu")
    extended.parsers.push({
      pattern: () => pattern,
      extract(context, match) {
        if (isGermanMorning(context.text, match)) return null
        const day = new Date(context.refDate)
        day.setDate(day.getDate() + distance)
        return context
          .createParsingComponents({ year: day.getFullYear(), month: day.getMonth() + 1, day: day.getDate() })
          .addTag("casualReference/tomorrow")
      },
    })
  }
  return extended
}

/** "Guten Morgen" and "heute morgen" name no day of their own. */
function isGermanMorning(text: string, { 0: word, index = 0 }: RegExpMatchArray): boolean {
  return (
    /^morgen$/i.test(word) &&
    ((word === "Morgen" && index > 0) || /\b(heute|gestern|guten|am) $/i.test(text.slice(0, index)))
  )
}
