/**
 * Thai, Lao, Burmese, Khmer, Chinese, Japanese and Korean set no blanks between words, or none before endings: a word
 * may begin and end at each character. Ranges, since an expression with the names of scripts takes ten times as long to
 * compile.
 */
export const UNSPACED = String.raw`\u0e00-\u0eff\u1000-\u109f\u1100-\u11ff\u1780-\u17ff\u2e80-\u9fff\uac00-\ud7ff\uf900-\ufaff\uff66-\uffdc\u{20000}-\u{3ffff}`

/** What words are made of in jump-to. */
const wordCharacters = String.raw`\p{L}\p{N}#@`

/** Keeps the length: "İ" would become two characters, of which the second ends a word. */
export const lowerCase = (text: string): string => text.replaceAll("İ", "i").toLowerCase()

let lastSplit = { query: "", words: [] as string[] }

/** The words of a jump-to text, in lower case. */
export class QueryWords {
  /** Vowels and accents may be marks on a letter. */
  static readonly wordRegExp = new RegExp(`[${wordCharacters}][${wordCharacters}\\p{M}]*`, "giu")
  /** What the index worker files a text under: words, and each character at which one may begin. */
  static readonly indexedRegExp = new RegExp(`(?:(?![${UNSPACED}])[${wordCharacters}])+|[${wordCharacters}]`, "giu")
  /** One group: the start of the text, or the character before a word, if there must be one. Needs the flag "u". */
  static readonly startOfWordRegExpChunk = `(^|(?=[${UNSPACED}])|[^${wordCharacters}]|[${UNSPACED}])`

  readonly query: string

  constructor(query: string) {
    this.query = lowerCase(query)
  }

  /** The answer is shared between calls with the same text. */
  splitIntoWords(): readonly string[] {
    const { query } = this
    if (lastSplit.query !== query) lastSplit = { query, words: query.match(QueryWords.wordRegExp) ?? [] }
    return lastSplit.words
  }

  /** One expression for each word, which finds it where it begins a word. Group 2 is the word. */
  splitIntoRegexps(): RegExp[] {
    return this.splitIntoWords().map(
      word => new RegExp(`${QueryWords.startOfWordRegExpChunk}(${escapeRegExp(word)})`, "giu"),
    )
  }
}

/** A pattern that matches just this text, with the flag "u" or without. */
export function escapeRegExp(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&")
}
