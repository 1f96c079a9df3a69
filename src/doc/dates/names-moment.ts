import type { ParsedResult } from "chrono-node"

/**
 * Whether the found words clearly name a day, or a time of a day. The parser also takes "good morning", "9 to 5" and
 * "John 3:16" for dates, and Tab would put one in their place instead of indenting.
 */
export function namesMoment(result: ParsedResult, text: string): boolean {
  const words = result.text.trim()
  const before = text.slice(0, result.index)
  const { start } = result
  if (REPEATED.test(before) || (AFTER_ARTICLE.test(before) && AMONG_OTHERS.test(words))) return false
  if (result.tags().has("result/relativeDate") || PERIOD.test(words)) return FROM_NOW.test(words)
  if (start.isCertain("day")) return !FRACTION.test(words) || isDayAndMonth(words, before)
  if (start.isCertain("weekday")) return !NAMED_DAY.test(before) && !SHORT_WITH_NUMBER.test(words)
  return TODAY.test(words) || isClockTime(words, before)
}

const REPEATED = /(\b(every|each|any|jede[rnms]?|cada|los|chaque|les) |毎週?|每个?)$/i

/** "The last night", "my next week" and "por la mañana", but not "the next Monday". */
const AFTER_ARTICLE = /\b(the|my|your|his|her|its|our|their|la|una|esta|buena) $/i
const AMONG_OTHERS = /^((next|last|past|this) (?!\w+day\b)|mañana)/i

/** Parts of a day and spans of time, of whichever day or length. */
const PERIOD =
  /^(((this|next|last|past) ?)?(day|week|weekend|month|quarter|year)s?|medianoche|la veille|[早上中下午晚凌晨夜半]+)$/i
/** Not "within 2 days", "3 days later" or "the past 5 minutes", which say how long and not when. */
const FROM_NOW = new RegExp(
  [
    // "In a minute" and "in 60 seconds" name no moment either, and French "en" says how long, unlike the Spanish one.
    String.raw`^(in|dans|dentro de|en(?=.*([ao]s?|mes(es)?)$)) (?!the |an? (minute|day)\b|.*\bsec)`,
    String.raw`^il y a |\b(ago|from now)$|[后後]$`,
    "^(this|next|last) (week(end)?|month|quarter|year)$|^la semaine prochaine$|^le mois prochain$",
  ].join("|"),
  "i",
)

const FRACTION = /^\d+\/\d+(-\d+\/\d+)?$/

/** "12/28" and "05/06" are days; "9/10" and "24/7" are one only where a day is expected. */
function isDayAndMonth(words: string, before: string): boolean {
  if (/\b(on|due|until|till|since|am|bis|le|el) $/i.test(before)) return true
  // "Pay by 5/6", but "cut by 1/2".
  if (/\b(by|from) $/i.test(before)) return !/^(1\/[234]|2\/3|3\/4)$/.test(words)
  return words !== "24/7" && (/^0|\/0/.test(words) || words.split(/\D/).some(part => Number(part) > 12))
}

const TODAY = /^this (morning|afternoon|evening)$/i

/** Without a word or sign of time, "14:30" may be a verse, a score or a duration, and "at 20" a price. */
function isClockTime(words: string, before: string): boolean {
  if (/^(noon|midday|midnight)$/i.test(words)) return /\b(at|by|until|till|before) $/i.test(before)
  return CLOCK_TIME.test(words) || /(^|\s)(at|um|à|a las?) \d\d?:\d\d$/i.test(before + words)
}

const CLOCK_TIME =
  /\d ?[ap]\.?m\b|\d (o'clock|uhr|in the (morning|afternoon|evening)|at night)\b|(?<![\d:])(0\d:\d\d|\d\d:00)\b|[午早晚夜晨朝].*[時时点點]|[時时点點][\d半一二三四五]|[后後]$/i

/** "Good Friday" isn't the next Friday. */
const NAMED_DAY = /\b(good|black|easter|cyber|palm|ash) $/i
/** "They wed at 20", "Sun 50". */
const SHORT_WITH_NUMBER = /^\p{L}{3} (at )?\d+$/u
