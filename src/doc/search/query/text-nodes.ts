import { foldDiacritics, lettersOf } from "../../../org/text/fold-diacritics"
import { escapeRegExp, UNSPACED } from "../../../org/text/query-words"
import type { Item } from "../../classes/item"
import type { AttrString } from "../../text/attr-string"
import type { OffsetRange } from "../../text/content-text"
import { type MatchResult, NO_MATCH, SearchQueryNode } from "./nodes"

// Shared, since an expression with these classes takes a millisecond to compile, and a query may have thousands of words.
const boundary = (letter: string) => new RegExp(`(?<!${letter})|(?!${letter})`, "uy")
const WORD_BOUNDARY = boundary(String.raw`(?![${UNSPACED}])[\p{L}\p{Nd}]`)
/** In every script: "#会議" isn't "#会議室". */
const TAG_BOUNDARY = boundary(String.raw`[\p{L}\p{Nd}]`)

/** The browser refuses very long expressions. What follows so many characters is compared without one. */
const HEAD = /^.{0,200}/su

const holdsAt = (boundary: RegExp | undefined, text: string, offset: number) => {
  if (!boundary) return true
  boundary.lastIndex = offset
  return boundary.test(text)
}

/** Finds a folded, lower-case text in names and notes, whatever their case and accents. */
export class TextualMatchNode extends SearchQueryNode {
  private readonly head: RegExp
  private readonly tail: string

  constructor(
    private readonly text: string,
    private readonly start?: RegExp,
    private readonly end?: RegExp,
  ) {
    super()
    const head = HEAD.exec(text)![0]
    this.head = new RegExp(escapeRegExp(head), "giu")
    this.tail = text.slice(head.length)
  }

  override matches(item: Item): MatchResult {
    const nameMatches = this.find(foldDiacritics(item.nameInPlainText)) >= 0
    const noteMatches = this.find(foldDiacritics(item.noteInPlainText)) >= 0
    return this._generateTextualMatchResult(nameMatches || noteMatches, nameMatches, noteMatches)
  }

  override getMatchingRanges({ text }: AttrString): OffsetRange[] {
    const folded = foldDiacritics(text)
    const { length } = this.text
    const ranges: OffsetRange[] = []
    for (let start = this.find(folded); start >= 0; start = this.find(folded, start + length)) {
      ranges.push({ start, end: start + length })
    }
    return folded.length === text.length || !ranges.length ? ranges : unfoldRanges(ranges, text)
  }

  override clues(): string[] {
    // In any case the old long "ſ" equals "s", which only expressions with the flag "u" know.
    return [this.text.replaceAll("ſ", "s")]
  }

  protected _generateTextualMatchResult(matches: boolean, nameMatches: boolean, noteMatches: boolean): MatchResult {
    return matches ? { matches, nameMatches, noteMatches, metaMatches: false } : NO_MATCH
  }

  private find(folded: string, from = 0): number {
    const { head, tail, text } = this
    if (!text || folded.length < text.length) return -1
    head.lastIndex = from
    while (head.test(folded)) {
      const end = head.lastIndex + tail.length
      const start = end - text.length
      const isFound =
        holdsAt(this.start, folded, start) &&
        holdsAt(this.end, folded, end) &&
        (!tail || folded.slice(head.lastIndex, end).toLowerCase() === tail)
      if (isFound) return start
      head.lastIndex = start + (folded.codePointAt(start)! > 0xffff ? 2 : 1)
    }
    return -1
  }
}

/** A word. While it is still being typed it is a prefix, and finds longer words too. */
export class TermNode extends TextualMatchNode {
  constructor(
    readonly term: string,
    isPrefix = false,
  ) {
    super(term, WORD_BOUNDARY, isPrefix ? undefined : /^[#@]/.test(term) ? TAG_BOUNDARY : WORD_BOUNDARY)
  }
}

/** A text that is found anywhere, also inside words. */
export class QuotedStringNode extends TextualMatchNode {
  constructor(token: string) {
    super(token.slice(1, -1))
  }

  static override parseToken(rest: string): string | undefined {
    return /^-?"[^"]*"(?=\s|$)/.exec(rest)?.[0]
  }

  static override matchesToken(token: string): boolean {
    return /^"[^"]*"$/.test(token)
  }
}

/** Where ranges of the folded text lie in the text itself, in which accents may be characters of their own. */
function unfoldRanges(ranges: OffsetRange[], text: string): OffsetRange[] {
  const letters: OffsetRange[] = []
  let end = 0
  for (const letter of lettersOf(text)) {
    const range = { start: end, end: (end += letter.length) }
    for (let count = foldDiacritics(letter).length; count > 0; count--) letters.push(range)
  }
  return ranges.map(({ start, end }) => ({
    start: letters[start]?.start ?? text.length,
    end: letters[end - 1]?.end ?? text.length,
  }))
}
