import { diffArrays } from "diff"

/** A part of a text, and the part of the other text that stands in its place. Either may be empty. */
export interface Replacement {
  start: number
  end: number
  textStart: number
  textEnd: number
}

/**
 * Whole words are compared, so that no merge makes a new one out of two halves. Blanks and punctuation belong to the
 * words around them: any two sentences have them in common.
 */
const words =
  /(?:[a-z]+:\/\/|www\.|[#@])[^\s\ue000-\uf8ff]+|[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]|[\p{L}\p{N}\p{M}_]+(?:['’.@-][\p{L}\p{N}\p{M}_]+)*|[^\s\p{P}]/giu
const separator = /[\s\p{P}]/u

/** Nobody may hold up the service by a text, whatever he sends. */
const longestInWords = 100_000
const longestInLines = 400_000
const mostTokens = 30_000
const mostChanges = 400
const mostSteps = 3_000_000

interface Budget {
  changes: number
  steps: number
}

/** From here on lines are compared before words, so that far more can have changed. */
const longInCharacters = 5000

/** What leads from one text to another, in order. What can't be compared in a moment counts as one replacement. */
export function compareTexts(from: string, to: string): Replacement[] {
  const budget = { changes: mostChanges, steps: mostSteps }
  const sizeOf = ({ start, end, textStart, textEnd }: Replacement) => Math.max(end - start, textEnd - textStart)
  const byLines = (change: Replacement) => {
    const size = sizeOf(change)
    return size > longInCharacters && size <= longestInLines ? compareBy(linesOf, from, to, change, budget) : [change]
  }
  const byWords = (change: Replacement) =>
    sizeOf(change) <= longestInWords ? compareBy(wordsOf, from, to, change, budget) : [change]
  return trimmed(from, to, { start: 0, end: from.length, textStart: 0, textEnd: to.length })
    .flatMap(byLines)
    .flatMap(byWords)
    .flatMap(change => wordByWord(from, to, change, budget))
}

/** Without the whole words that both begin and end with. Nothing when that is all. */
function trimmed(from: string, to: string, { start, end, textStart, textEnd }: Replacement): Replacement[] {
  const longest = Math.min(end - start, textEnd - textStart)
  let head = 0
  while (head < longest && from.charCodeAt(start + head) === to.charCodeAt(textStart + head)) head++
  if (head === longest && end - start === textEnd - textStart) return []
  while (head > 0 && !(partsWords(from, start + head) && partsWords(to, textStart + head))) head--
  let tail = 0
  while (tail < longest - head && from.charCodeAt(end - tail - 1) === to.charCodeAt(textEnd - tail - 1)) tail++
  while (tail > 0 && !(partsWords(from, end - tail) && partsWords(to, textEnd - tail))) tail--
  return [{ start: start + head, end: end - tail, textStart: textStart + head, textEnd: textEnd - tail }]
}

const partsWords = (text: string, place: number) =>
  place === 0 || place === text.length || isBlank(text.charCodeAt(place - 1)) || isBlank(text.charCodeAt(place))

/** Of the kinds that people type. */
const isBlank = (code: number) => code === 32 || (code >= 9 && code <= 13) || code === 160 || code === 0x3000

interface Tokens {
  texts: string[]
  starts: number[]
}

function compareBy(
  tokensOf: typeof linesOf,
  from: string,
  to: string,
  change: Replacement,
  budget: Budget,
): Replacement[] {
  const former = tokensOf(from, change.start, change.end)
  const later = former && tokensOf(to, change.textStart, change.textEnd)
  if (!former?.texts.length || !later?.texts.length) return [change]
  const tokens = former.texts.length + later.texts.length
  const maxEditLength = Math.min(budget.changes, Math.floor(budget.steps / tokens))
  const parts = diffArrays(former.texts, later.texts, { maxEditLength })
  const spent =
    parts?.reduce((sum, { added, removed, count }) => sum + (added || removed ? count : 0), 0) ?? maxEditLength
  budget.changes -= spent
  budget.steps -= spent * tokens
  if (!parts) return [change]

  const found: Replacement[] = []
  let { start, textStart } = change
  const compareGap = (end: number, textEnd: number) => {
    if (start === end && textStart === textEnd) return
    const gap = withoutSeparators(from, to, { start, end, textStart, textEnd })
    if (gap.start < gap.end || gap.textStart < gap.textEnd) found.push(gap)
  }
  let token = 0
  let laterToken = 0
  for (const { added, removed, count } of parts) {
    if (added) laterToken += count
    else if (removed) token += count
    else {
      for (let rest = count; rest > 0; rest--, token++, laterToken++) {
        compareGap(former.starts[token]!, later.starts[laterToken]!)
        start = former.starts[token]! + former.texts[token]!.length
        textStart = later.starts[laterToken]! + later.texts[laterToken]!.length
      }
    }
  }
  compareGap(change.end, change.textEnd)
  return found
}

/** Nothing when there are too many. */
function linesOf(text: string, start: number, end: number): Tokens | undefined {
  const tokens: Tokens = { texts: [], starts: [] }
  for (let at = start; at < end; ) {
    const feed = text.indexOf("\n", at)
    const next = feed < 0 || feed >= end ? end : feed + 1
    if (tokens.texts.push(text.slice(at, next)) > mostTokens) return undefined
    tokens.starts.push(at)
    at = next
  }
  return tokens
}

function wordsOf(text: string, start: number, end: number): Tokens | undefined {
  const tokens: Tokens = { texts: [], starts: [] }
  for (const { 0: token, index } of text.slice(start, end).matchAll(words)) {
    if (tokens.texts.push(token) > mostTokens) return undefined
    tokens.starts.push(start + index)
  }
  return tokens
}

/** Without the blanks and the punctuation that both begin and end with. */
function withoutSeparators(from: string, to: string, change: Replacement): Replacement {
  let { start, end, textStart, textEnd } = change
  const isCommon = (place: number, textPlace: number) =>
    start < end && textStart < textEnd && from[place] === to[textPlace] && separator.test(from[place]!)
  while (isCommon(start, textStart)) {
    start++
    textStart++
  }
  while (isCommon(end - 1, textEnd - 1)) {
    end--
    textEnd--
  }
  return { start, end, textStart, textEnd }
}

/**
 * Whoever mends words, or goes on with one that was saved half written, has changed each of them, and added the rest. A
 * sentence written anew stays one change.
 */
function wordByWord(from: string, to: string, change: Replacement, budget: Budget): Replacement[] {
  const found: Replacement[] = []
  let rest = change
  while (rest.start < rest.end && rest.textStart < rest.textEnd && budget.changes-- > 0) {
    const word = firstWord(from.slice(rest.start, rest.end))
    const text = firstWord(to.slice(rest.textStart, rest.textEnd))
    if (!resembles(word, text)) break
    const end = rest.start + word.length
    const textEnd = rest.textStart + text.length
    if (word !== text) found.push({ ...rest, end, textEnd })
    rest = withoutSeparators(from, to, { ...rest, start: end, textStart: textEnd })
  }
  return rest.start < rest.end || rest.textStart < rest.textEnd ? [...found, rest] : found
}

const longestWord = 100
const firstWord = (text: string) => /^\S*/.exec(text)![0]

function resembles(word: string, text: string): boolean {
  if (!word || !text || text.length > longestWord) return false
  if (text.startsWith(word)) return true
  const longest = Math.min(word.length, text.length)
  let same = 0
  while (same < longest && word[same] === text[same]) same++
  let end = 0
  while (end < longest - same && word.at(-1 - end) === text.at(-1 - end)) end++
  return (same + end) * 2 > Math.max(word.length, text.length)
}
