import { isInWord, resembles } from "./compare-texts"
import { mergeTexts } from "./merge-texts"
import { placeBehind } from "./placed"
import { describeSeen, type SeenText, textBefore } from "./seen-texts"

/** A new item takes the first part of the name of the one below it. */
export interface SplitText {
  projectid: string
  /** What that one keeps. */
  rest: string
  /** The whole name, told by both parts together. */
  seen: SeenText
}

/** In a longer text the words may come twice: anybody can claim to split one, and to look for each word takes time. */
const longest = 10_000

/** Nothing where the whole name is too long. */
export function describeSplit(projectid: string, whole: string, text: string, rest: string): SplitText | undefined {
  const seen = whole.length <= longest && describeSeen(whole, text + rest)
  return seen ? { projectid, rest, seen } : undefined
}

/**
 * The name of the new item, where others may have split the same name meanwhile: what they took out of it stands in the
 * items `above`, and doesn't come twice.
 */
export function firstPart(text: string, { rest, seen }: SplitText, current: string, above: () => string): string {
  const whole = textBefore(text + rest, seen)
  if (whole === current || Math.max(whole.length, current.length) > longest) return text
  const left = withNews(text, rest, whole, current) ?? partBeside(mergeTexts(whole, current, rest), current)
  if (withSingleBlanks(left) === withSingleBlanks(text)) return text
  // The service may never have had the whole name. Then no word may go that stands nowhere else.
  const staying = new Set(wordsAndObjects(`${left} ${above().slice(-longest)}`))
  const missing = wordsAndObjects(text).filter(each => !staying.has(each))
  // Another number is no slip.
  const isThere = (word: string) => /^\p{L}+$/u.test(word) && [...staying].some(other => isMended(word, other))
  return missing.length <= mostMended && missing.every(isThere) ? left : text
}

const withSingleBlanks = (text: string) => text.replace(/\s+/g, " ").trim()

const partBeside = (kept: string, current: string) =>
  current.endsWith(kept) ? current.slice(0, current.length - kept.length) : mergeTexts(kept, "", current)

/**
 * The first part with what others have added to it, if that is all they have changed. What stands right in front of the
 * rest goes with that, unless the two were one word.
 */
function withNews(text: string, rest: string, whole: string, current: string): string | undefined {
  const first = current.slice(0, current.length - rest.length)
  const isBehind =
    first.startsWith(text) && !(isInWord(text + rest, text.length) && /^\s/.test(first.slice(text.length)))
  if (isBehind || first + rest !== current || mergeTexts(whole, current, text) !== first) return undefined
  const words = new Set(wordsAndObjects(first))
  return wordsAndObjects(text).every(word => words.has(word)) ? first : undefined
}

/** A text whose first part now stands in the item above, with all that others have changed there. */
export interface PartedText {
  /** What the user saw. */
  whole: string
  /** What stood there when his change arrived. */
  current: string
  rest: string
}

/** The second part without what others have added to the first one: it would stand in both. */
export function secondPart(text: string, { whole, current, rest }: PartedText): string {
  const [start, kept] = [text.trimStart(), mergeTexts(whole, current, rest).trimStart()]
  const news = kept.endsWith(rest) && kept.slice(0, kept.length - rest.length)
  if (!news || !start.startsWith(news)) return text
  const left = start.slice(news.length)
  return /^\s/.test(rest) ? left : left.trimStart()
}

/** So many words are looked for that others may have mended or gone on with. */
const mostMended = 5

/** "teh" and "the" have the same letters. */
const isMended = (word: string, other: string) =>
  resembles(word, other) || (word.length === other.length && [...word].sort().join() === [...other].sort().join())

/** Also links, since their addresses may stand nowhere else. Other formats are none. */
const wordsAndObjects = (markup: string): string[] =>
  markup.replace(/<(?:\/|(?:b|i|u|span)\b)[^<>]*>/g, "").match(/<[^<>]*>|[^\s<]+/g) ?? []

/** Where new items go: behind the sibling that they were put below, but the first part of a name right above the rest. */
export function placeOfNew<T>(
  { after, split, starting_priority }: { after?: string; split?: SplitText; starting_priority: number },
  siblings: readonly T[],
  idOf: (sibling: T) => string,
): number {
  const rest = split ? siblings.findIndex(sibling => idOf(sibling) === split.projectid) : -1
  return rest >= 0 ? rest : placeBehind(after, starting_priority, siblings, idOf)
}
