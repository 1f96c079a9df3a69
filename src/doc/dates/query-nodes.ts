/*
 * Search nodes that pick items by the dates in their name and note. One family parses words into a
 * range and accepts a date that overlaps it; the other compares the start and the end of a date
 * with a single moment. Both read an item through `hasDate` and differ only in the test they hand
 * to it. The strict classes come from two factories, which take the operator's text and a
 * comparison, so a new operator needs no class written by hand.
 */
import { LruCache } from "../../org/util/lru-cache"
import type { Item } from "../classes/item"
import { isFeatureOn } from "../features/feature"
import { type AutocompleteOption, searchAutocompleteOption } from "../search/query/autocomplete"
import { type MatchResult, MetaMatchNode, type SearchQueryNodeClass, TimeComparisonNode } from "../search/query/nodes"
import type { AttrString } from "../text/attr-string"
import { AttributeType } from "../text/attribute-registry"
import type { OffsetRange } from "../text/content-text"
import { DATE_FIELDS, type DateAttributes, type DateRange, dateAttributesToResult } from "../text/kinds/date-text"
import { datesInMarkup, isDateFieldCertainInRange, isWithinDateRange } from "./date-range"
import { DATE_PARSE_OPTIONS, followsTagOrMentionSign, parseAllDates, searchDateParser } from "./parse-dates"

/** "today", "next week", "March 5 2025": the precision of the words decides what is compared. */
export class DateWordsQueryNode extends MetaMatchNode {
  static override readonly searchHelperMenu = "dates"
  static override readonly alsoMatchesAsWords: boolean = true
  /**
   * Undefined when the parser finds no date in the words. The node then matches no item.
   */
  readonly searchDateRange: Required<DateRange> | undefined

  constructor(words: string) {
    super()
    // Only the first date found counts, and relative words are resolved once, against the moment
    // the node is made. A date without an end becomes a range that ends where it starts, with a
    // clone so that the two ends are separate objects.
    const [result] = searchDateParser.parse(words, new Date(), DATE_PARSE_OPTIONS)
    this.searchDateRange = result && { start: result.start, end: result.end ?? result.start.clone() }
  }

  static override isAvailable(): boolean {
    return isFeatureOn("dates")
  }

  static getDateTokens(text: string): string[] {
    if (!isFeatureOn("dates")) return []
    return parseAllDates(text).flatMap(result => (followsTagOrMentionSign(result, text) ? [] : result.text))
  }

  /**
   * Claims the date at the very start of `rest`. From "-next week milk" the sign is set aside,
   * "next week" is recognised and followed by a blank, and "-next week" is returned. A date
   * further on is left for a later call.
   */
  static override parseToken(rest: string): string | undefined {
    // Only near the query's end: a pasted page of text would ask the parser at each of its thousands of words.
    if (rest.length > LONGEST_QUERY) return undefined
    const sign = rest.startsWith("-") ? "-" : ""
    const text = rest.slice(sign.length)
    const [first] = DateWordsQueryNode.getDateTokens(text.slice(0, LONGEST_DATE))
    // Whole words only: "sun-dried" isn't Sunday without "dried".
    if (!first || !text.startsWith(first) || /\S/.test(text.charAt(first.length))) return undefined
    // Kept without the sign and in lower case, since `matchesToken` looks up the token just as it
    // gets it.
    dateTokens.set(first.toLowerCase(), true)
    return sign + first
  }

  static override matchesToken(token: string): boolean {
    return dateTokens.get(token) !== null
  }

  override clues(): string[] {
    return []
  }

  /**
   * Asks only whether there is a date tag at all, so a text search in the markup does, without
   * parsing it or looking at the range.
   */
  override hasSearchTypeValue(item: Item): boolean {
    return item.name.includes("<time") || item.note.includes("<time")
  }

  /**
   * The `!` relies on the check for undefined in the last line, which comes before the test is
   * ever run.
   */
  override matches(item: Item): MatchResult {
    const searched = this.searchDateRange
    const overlapsSearched = (date: DateAttributes) => overlaps(searched!, dateAttributesToResult(date))
    return this._generateMetaMatchResult(searched !== undefined && hasDate(item, overlapsSearched))
  }
}

const LONGEST_QUERY = 200
const LONGEST_DATE = 100
/** The tokens that `parseToken` has claimed. The parser asks about each of them right afterwards. */
const dateTokens = new LruCache<true>(LONGEST_QUERY)

/** `date:"next week"`. The query language doesn't offer it tokens; it is there for features that build queries. */
export class QuotedDateQueryNode extends DateWordsQueryNode {
  static override readonly alsoMatchesAsWords = false

  /**
   * The pattern is greedy: the words reach from the first quote to the last and may contain line
   * breaks or further quotes.
   */
  constructor(value: string) {
    const words = /"(.*)"/s.exec(value)?.[1]
    if (words === undefined) console.log("failed to parse date operator")
    super(words ?? "")
  }

  static override parseToken(rest: string): string | undefined {
    return /^date:".*"/s.exec(rest)?.[0]
  }

  /**
   * Needs no cache, unlike the inherited method, as the prefix marks the token. The date has to
   * open the words: "next week" passes, "call next week" doesn't, because its date begins at index
   * 5.
   */
  static override matchesToken(token: string): boolean {
    const words = /^date:"(.*)"/s.exec(token)?.[1]
    return words !== undefined && parseAllDates(words)[0]?.index === 0
  }
}

/**
 * Compares the dates in an item's text with one moment. A date counts from the midnight that begins its day, unless the
 * value names a time and the date has one too.
 */
abstract class StrictDateQueryNode extends TimeComparisonNode {
  static override readonly searchHelperMenu = "dates"
  /**
   * An "@" in the value marks a time. A number never has one, so the operators built on the
   * current time compare whole days.
   */
  private readonly namesTime: boolean

  constructor(value: string | number) {
    super(value)
    this.namesTime = String(value).includes("@")
  }

  static override isAvailable(): boolean {
    return isFeatureOn("dates")
  }

  static override get autocompleteOptions(): AutocompleteOption[] {
    return this.strictAutocompleteValues.map(value => searchAutocompleteOption(this.pattern, value, "calendar-alt"))
  }

  protected abstract timestampMatches(instant: number): boolean

  override clues(): string[] {
    return []
  }

  override matches(item: Item): MatchResult {
    return this._generateMetaMatchResult(hasDate(item, this.attributeValueMatches))
  }

  /**
   * Uses the same test as `matches`, so the ranges belong to just those dates that can make the
   * item a result.
   */
  override getMatchingRanges(string: AttrString): OffsetRange[] {
    return string
      .getAttributeSpans()
      .filter(span => span.attribute === AttributeType.Date && this.attributeValueMatches(span.value as DateAttributes))
  }

  /**
   * An arrow function in a field, because `hasDate` receives it detached and it still needs
   * `this`.
   */
  private readonly attributeValueMatches = (attributes: DateAttributes): boolean => {
    if (this.hasInvalidValue) return false
    const midnight = { startHour: 0, startMinute: 0 }
    // The later spread wins. With a time in the value, midnight only fills in what the date lacks,
    // so 14:30 stays; without one, 14:30 becomes 0:00. Only the fields of the start are set, those
    // of an end stay as stored.
    const counted = this.namesTime ? { ...midnight, ...attributes } : { ...attributes, ...midnight }
    const { start, end = start } = dateAttributesToResult(counted, false)
    // Either end is enough. A date from 3 to 7 March is found by "before 5 March" through its
    // start and by "after 5 March" through its end, but not by exactly 5 March, though that day
    // lies inside.
    return this.timestampMatches(start.date().getTime()) || this.timestampMatches(end.date().getTime())
  }
}

type Comparator = (instant: number, moment: number) => boolean
/**
 * Both comparisons are strict: a date at the very moment is neither before nor after it.
 */
const isBefore: Comparator = (instant, moment) => instant < moment
const isAfter: Comparator = (instant, moment) => instant > moment

export const ExactDateQueryNode = strictDateOperator("date:", (instant, moment) => instant === moment)
export const DateBeforeQueryNode = strictDateOperator("date-before:", isBefore)
export const DateAfterQueryNode = strictDateOperator("date-after:", isAfter)
export const PastDateQueryNode = relativeToNow("past", isBefore)
export const FutureDateQueryNode = relativeToNow("future", isAfter)

/**
 * Each call makes a class of its own, so `instanceof ExactDateQueryNode` doesn't hold for the
 * nodes of the other operators.
 */
function strictDateOperator(pattern: string, compare: Comparator) {
  return class extends StrictDateQueryNode {
    static override readonly pattern: string = pattern

    protected timestampMatches(instant: number): boolean {
      return compare(instant, this.timestamp)
    }
  }
}

/**
 * "Now" is the time when the node is made and doesn't move on afterwards. As dates count from
 * midnight, one for 18:00 today is already past at 15:00.
 */
function relativeToNow(word: string, compare: Comparator): SearchQueryNodeClass {
  return class extends strictDateOperator(`date:${word}`, compare) {
    constructor() {
      super(Date.now())
    }

    static override matchesToken(token: string): boolean {
      return token === this.pattern
    }

    /**
     * Offers the word as a value of "date:", where the inherited getter would list values to
     * follow the whole pattern.
     */
    static override get autocompleteOptions(): AutocompleteOption[] {
      return [searchAutocompleteOption("date:", word, "calendar-alt")]
    }
  }
}

function hasDate({ name, note }: Item, test: (date: DateAttributes) => boolean): boolean {
  return datesInMarkup(name).some(test) || datesInMarkup(note).some(test)
}

/**
 * Both directions are needed. If `a` is all of March and `b` is 10 to 12 March, neither end of `a`
 * lies in `b`, but those of `b` lie in `a`.
 */
function overlaps(a: DateRange, b: DateRange): boolean {
  const reachesInto = ({ start, end = start }: DateRange, other: DateRange) =>
    isWithinDateRange(start, other) || isWithinDateRange(end, other)
  // Without a field in common every date would lie within every range.
  const isComparable = DATE_FIELDS.some(
    field => isDateFieldCertainInRange(a, field) && isDateFieldCertainInRange(b, field),
  )
  return isComparable && (reachesInto(a, b) || reachesInto(b, a))
}
