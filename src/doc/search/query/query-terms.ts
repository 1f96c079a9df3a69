import { escapeRegExp } from "../../../org/text/query-words"

export const RELATIVE_DATE_WORDS = [
  "today",
  "tomorrow",
  "yesterday",
  "this week",
  "next week",
  "last week",
  "this month",
  "next month",
  "last month",
]

/** Label → term. */
export const CHANGED_SHORTCUTS = { "1 hour": "changed:1h", "1 day": "changed:1d", "1 week": "changed:7d" }
export const CHANGED_BY_SHORTCUTS = { me: "changed-by:me", others: "changed-by:others" }

/** A query keeps at most one term of each. */
const EXCLUSIVE_TERM_GROUPS = [
  Object.values(CHANGED_SHORTCUTS),
  Object.values(CHANGED_BY_SHORTCUTS),
  RELATIVE_DATE_WORDS,
]

export interface EditedQuery {
  text: string
  caret: number
}

/** The whole word around the caret. Right after a blank, and at the start, there is none. */
export function getWordAtCaret(query: string, caret: number): { text: string; index: number } {
  // Japanese keyboards have a blank of their own.
  const text = query.replace(/\s/g, " ")
  if (caret === 0 || text[caret - 1] === " ") return { text: "", index: caret }
  const index = text.lastIndexOf(" ", caret - 1) + 1
  const end = text.indexOf(" ", caret)
  return { text: text.slice(index, end < 0 ? undefined : end), index }
}

/** Puts a term in the place of the one at the caret. */
export function insertQueryTerm(text: string, term: string, caret: number, withoutSpace = false): EditedQuery {
  const { text: old, index } = findTermAtCaret(text, caret)
  const inserted = withoutSpace ? term : `${term} `
  return { text: replaceAt(text, index, old.length, inserted), caret: index + inserted.length }
}

/** Takes a term out of the query, or puts it in at the caret and takes out those that it excludes. */
export function toggleQueryTerm(text: string, term: string, caret: number, withoutSpace = false): EditedQuery {
  const group = EXCLUSIVE_TERM_GROUPS.find(terms => terms.includes(term.toLowerCase())) ?? [term]
  const cleaned = group.reduce((query, each) => removeAllQueryTerms(query.text, each, query.caret), { text, caret })
  return containsQueryTerm(text, term) ? cleaned : insertQueryTerm(cleaned.text, term, cleaned.caret, withoutSpace)
}

/** As a whole word, in any case. */
export function containsQueryTerm(text: string, term: string): boolean {
  return indexOfTerm(text, term) >= 0
}

export function removeQueryTerm(text: string, term: string, caret: number): EditedQuery {
  const start = indexOfTerm(text, term)
  if (start < 0) throw new Error("no item to remove in the search query")
  return {
    text: replaceAt(text, start, term.length, ""),
    caret: caret > start + term.length ? caret - term.length - 1 : Math.min(caret, start),
  }
}

export function removeAllQueryTerms(text: string, term: string, caret = 0): EditedQuery {
  let query = { text, caret }
  while (containsQueryTerm(query.text, term)) query = removeQueryTerm(query.text, term, query.caret)
  return query
}

function indexOfTerm(text: string, term: string): number {
  return term ? text.search(new RegExp(`(?<!\\S)${escapeRegExp(term)}(?!\\S)`, "i")) : -1
}

/** The word at the caret, or the date phrase that begins with it. */
function findTermAtCaret(text: string, caret: number): { text: string; index: number } {
  const word = getWordAtCaret(text, caret)
  if (!RELATIVE_DATE_WORDS.some(phrase => phrase.startsWith(`${word.text} `))) return word
  const phrase = `${word.text} ${new RegExp(`${word.text}\\s(\\S+)`, "i").exec(text)?.[1]}`
  return RELATIVE_DATE_WORDS.includes(phrase) ? { text: phrase, index: word.index } : word
}

/** One blank after the replaced characters goes with them. */
function replaceAt(text: string, start: number, length: number, replacement: string): string {
  return text.slice(0, start) + replacement + text.slice(start + length).replace(/^\s/, "")
}
