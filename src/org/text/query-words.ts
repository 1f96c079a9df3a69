/** What words are made of in jump-to: the page and the index worker must split alike. */
const wordCharacters = String.raw`\p{L}\p{N}#@`

/** Keeps the length: "İ" would become two characters, of which the second ends a word. */
export const lowerCase = (text: string): string => text.replaceAll("İ", "i").toLowerCase()

let lastSplit = { query: "", words: [] as string[] }

/** The words of a jump-to text, in lower case. */
export class QueryWords {
  static readonly wordRegExp = new RegExp(`[${wordCharacters}]+`, "giu")
  /** One group: the start of the text, or the character before a word. Needs the flag "u". */
  static readonly startOfWordRegExpChunk = `(^|[^${wordCharacters}])`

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
