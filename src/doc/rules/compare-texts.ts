import { findFirst } from "../../org/util/find-first"

/** A part of a text, and the part of the other text that stands in its place. Either may be empty. */
export interface Replacement {
  start: number
  end: number
  textStart: number
  textEnd: number
}

const lines = /[^\n]+/g
const unspaced = String.raw`[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Thai}\p{scx=Lao}\p{scx=Khmer}\p{scx=Myanmar}]`
const unspacedCharacter = new RegExp(unspaced, "u")
const letter = `(?:(?!${unspaced})[\\p{L}\\p{N}\\p{M}_])`
const lettersBefore = new RegExp(`(?:${letter}\\p{P}?)*$`, "u")
const lettersAt = new RegExp(`^(?:\\p{P}?${letter})*`, "u")

/** Whether a character is of a script that puts no blanks between its words. */
export const isUnspaced = (character: string): boolean => unspacedCharacter.test(character)

/** Nobody types a longer word. */
const longestWord = 100

/**
 * The letters that end at a place, and those that begin there, with the signs between them: "Ann's", "x.org". Of scripts
 * without blanks there are none.
 */
export const wordBefore = (text: string, end: number): string =>
  lettersBefore.exec(text.slice(Math.max(0, end - longestWord), end))![0]
export const wordAt = (text: string, start = 0): string => lettersAt.exec(text.slice(start, start + longestWord))![0]

export const isInWord = (text: string, at: number): boolean => wordBefore(text, at) !== "" && wordAt(text, at) !== ""

/**
 * Addresses and numbers are one word each. Scripts without blanks go by characters, and so do emoji, flags and inline
 * objects. Blanks and punctuation belong to the words around them: any two sentences have them in common.
 */
const words = new RegExp(
  [
    String.raw`(?:[a-z]+:\/\/|www\.|[#@])[^\s\ue000-\uf8ff]+`,
    String.raw`${unspaced}\p{M}*`,
    String.raw`\p{N}+(?:[:,./]\p{N}+)+`,
    `${letter}+(?:['’@-]${letter}+)*`,
    String.raw`\p{RI}{2}`,
    String.raw`\p{Extended_Pictographic}[\p{M}\p{EMod}]*(?:\u200d\p{Extended_Pictographic}[\p{M}\p{EMod}]*)*`,
    String.raw`[^\s\p{P}]`,
  ].join("|"),
  "giu",
)

/**
 * What leads from one text to another, in order. Lines are compared first, then the words of those that have changed.
 * Where a text only has more than before, each letter is found that was added; a word that has lost some is another.
 */
export function compareTexts(from: string, to: string): Replacement[] {
  // Somebody may have changed nothing but formats.
  if (from === to) return []
  const changes: Replacement[] = []
  const whole = { start: 0, end: from.length, textStart: 0, textEnd: to.length }
  const add = (change: Replacement) => {
    const last = changes.at(-1)
    // Two additions at one place are one.
    if (last?.start === change.end && last.textEnd === change.textStart) last.textEnd = change.textEnd
    else changes.push(withBlankBefore(from, to, change, last))
  }
  let left = mostInWords
  for (const line of differences(lines, from, to, whole)) {
    left -= Math.max(line.end - line.start, line.textEnd - line.textStart)
    if (left < 0) add(additionIn(from, to, line) ?? line)
    else for (const gap of differences(words, from, to, line)) wordsIn(from, to, gap).forEach(add)
  }
  return changes
}

/** Nobody may hold up the service by a text, whatever he sends: so many characters are compared word by word. */
const mostInWords = 100_000
const mostTokens = 50_000

const isNever = (_token: string, _other: string) => false

const textsOf = (from: string, to: string, { start, end, textStart, textEnd }: Replacement) =>
  [from.slice(start, end), to.slice(textStart, textEnd)] as const

/** What lies between the tokens that both have, and each token that has become another. */
function differences(pattern: RegExp, from: string, to: string, part: Replacement, isChanged = isNever): Replacement[] {
  const former = tokensOf(pattern, from, part.start, part.end)
  const later = tokensOf(pattern, to, part.textStart, part.textEnd)
  const found: Replacement[] = []
  let { start, textStart } = part
  const add = (end: number, textEnd: number) => {
    if (from.slice(start, end) !== to.slice(textStart, textEnd)) found.push({ start, end, textStart, textEnd })
    start = end
    textStart = textEnd
  }
  for (const [place, laterPlace] of pairs(former.texts, later.texts, isChanged)) {
    add(former.starts[place]!, later.starts[laterPlace]!)
    add(start + former.texts[place]!.length, textStart + later.texts[laterPlace]!.length)
  }
  add(part.end, part.textEnd)
  return found
}

/** The words, or only the letters, that have changed between two words that haven't. */
function wordsIn(from: string, to: string, gap: Replacement): Replacement[] {
  const part = withoutSeparators(from, to, gap)
  const change = additionIn(from, to, part) ?? removalIn(from, to, part)
  if (change) return [change]
  const found = differences(words, from, to, part, resembles)
  const changes: Replacement[] = []
  for (let index = 0; index < found.length; index++) {
    // What stands beside a changed word may be half of it.
    for (let count = 3; count > 0; count--) {
      const last = found[index + count - 1]
      if (!last) continue
      const whole = withoutSeparators(from, to, { ...found[index]!, end: last.end, textEnd: last.textEnd })
      const parted = partedWord(from, to, whole)
      if (!parted && count > 1) continue
      changes.push(...(parted ?? changedWord(from, to, whole)))
      index += count - 1
      break
    }
  }
  return changes
}

function changedWord(from: string, to: string, change: Replacement): Replacement[] {
  const mended = additionIn(from, to, change)
  if (mended) return [mended]
  const [former, later] = textsOf(from, to, change)
  // Whoever writes several words in place of one has replaced that, and gone on.
  const [word] = later.match(words) ?? []
  if (!word || !later.startsWith(word) || former.match(words)?.[0] !== former) return [change]
  // "10:15pm" is one word, though it is compared as two.
  if (/^\p{P}?[^\s\p{P}]/u.test(later.slice(word.length))) return [change]
  const rest = { ...change, start: change.end, textStart: change.textStart + word.length }
  return [{ ...change, textEnd: rest.textStart }, ...(word === later ? [] : [rest])]
}

/** A longer text isn't searched for the halves of a word. */
const mostParted = 300

/** What was added around and inside a word whose halves now stand in two: "latwo" has become "in late two". */
function partedWord(from: string, to: string, part: Replacement): Replacement[] | undefined {
  const [word, later] = textsOf(from, to, part)
  if (later.length > mostParted || wordAt(word) !== word || later.includes(word)) return undefined
  const found = Array.from(later.matchAll(words), ({ 0: text, index }) => ({ text, start: index }))
  for (const [index, first] of found.entries()) {
    if (first.text[0] !== word[0]) continue
    for (const last of found.slice(index + 1)) {
      const place = placeParted(word, first.text, last.text)
      if (place === undefined) continue
      const end = last.start + last.text.length
      const add = (at: number, textStart: number, textEnd: number): Replacement[] => {
        const start = part.start + at
        const change = { start, end: start, textStart: part.textStart + textStart, textEnd: part.textStart + textEnd }
        return textStart < textEnd ? [change] : []
      }
      return [
        ...add(0, 0, first.start),
        ...add(place, first.start + place, end - word.length + place),
        ...add(word.length, end, later.length),
      ]
    }
  }
  return undefined
}

/** One half stands there as it was, and the other one has been gone on with. A single letter at the end tells nothing. */
function placeParted(word: string, first: string, last: string): number | undefined {
  let place = word.length - last.length
  if (!word.endsWith(last) || !first.startsWith(word.slice(0, place))) place = first.length
  const isParted = first.startsWith(word.slice(0, place)) && last.endsWith(word.slice(place))
  return isParted && place < word.length - 1 ? place : undefined
}

/** What was taken out of several words, with parts of them, if that is all. */
function removalIn(from: string, to: string, part: Replacement): Replacement | undefined {
  const addition = additionIn(to, from, turned(part))
  const removal = addition && turned(addition)
  if (!removal || !/\s/.test(from.slice(removal.start, removal.end))) return undefined
  const isCut = isInWord(from, removal.start) || isInWord(from, removal.end) || isInWord(to, removal.textStart)
  return isCut ? removal : undefined
}

const turned = ({ start, end, textStart, textEnd }: Replacement): Replacement => ({
  start: textStart,
  end: textEnd,
  textStart: start,
  textEnd: end,
})

/** The letters that were added to a part, if that is all. */
function additionIn(from: string, to: string, part: Replacement): Replacement | undefined {
  const [former, later] = textsOf(from, to, part)
  const longer = later.length - former.length
  let { start: head } = common(former, later)
  // "sala" that became "side sala": the word in front begins with the same letters.
  let least = head
  while (least > 0 && former[least - 1] === later[least - 1 + longer]) least--
  if (isInWord(former, head) && !isInWord(former, least)) head = least
  while (head > 0 && isInsideCharacter(later, head)) head--
  const added = later.slice(head, head + longer)
  const [before, behind] = [former.slice(0, head), former.slice(head)]
  if (longer <= 0 || !later.endsWith(behind)) return undefined
  // A number with another digit is another number.
  if (/\p{N}$/u.test(before) && /^[\p{N}:,./]/u.test(added)) return undefined
  if (/^\p{N}/u.test(behind) && /[\p{N}:,./]$/u.test(added)) return undefined
  const start = part.start + head
  return { start, end: start, textStart: part.textStart + head, textEnd: part.textStart + head + added.length }
}

/** An emoji may be made of several others. */
const isInsideCharacter = (text: string, at: number) =>
  /^[\udc00-\udfff\p{M}\p{EMod}\u200d]/u.test(text.slice(at, at + 2)) || text[at - 1] === "\u200d"

/** Of two blanks around a word it takes along the one before it, whoever adds or deletes it. */
function withBlankBefore(from: string, to: string, change: Replacement, former?: Replacement): Replacement {
  const { start, end, textStart, textEnd } = change
  const isDeletion = textStart === textEnd
  if (!isDeletion && (start < end || !/^\S/.test(from.slice(end, end + 1)))) return change
  const most = start - (former?.end ?? 0)
  const [text, last] = isDeletion ? [from, end - 1] : [to, textEnd - 1]
  let shift = 0
  while (shift < most && from[start - 1 - shift] === text[last - shift] && /\s/.test(text[last - shift]!)) shift++
  return { start: start - shift, end: end - shift, textStart: textStart - shift, textEnd: textEnd - shift }
}

function tokensOf(pattern: RegExp, text: string, start: number, end: number) {
  const part = text.slice(start, end)
  // `match` would make texts of them all, while `split` ends at its limit.
  const isTooMuch = part.length > mostTokens && part.split(pattern, mostTokens + 2).length > mostTokens + 1
  // An object for each match would take far longer.
  const texts: string[] = isTooMuch ? [] : (part.match(pattern) ?? [])
  let at = start
  const starts = texts.map(token => {
    const found = text.indexOf(token, at)
    at = found + token.length
    return found
  })
  return { texts, starts }
}

/** Without the blanks and the punctuation that both begin and end with. */
function withoutSeparators(from: string, to: string, part: Replacement): Replacement {
  const { start, end } = common(...textsOf(from, to, part), character => /[\s\p{P}]/u.test(character))
  return {
    start: part.start + start,
    end: part.end - end,
    textStart: part.textStart + start,
    textEnd: part.textEnd - end,
  }
}

type Pair = [place: number, toPlace: number]

/** Tokens are compared each with each among so few. */
const mostPairs = 2500
const mostRounds = 4

/**
 * The places of the tokens that stand in both lists, in order, and of those that one has made of another. Among many,
 * those that each list holds only once are found first.
 */
function pairs(from: string[], to: string[], isChanged: typeof resembles, round = 0): Pair[] {
  // `common` takes texts alone: if it took lists, too, it would read each character several times slower.
  let start = 0
  while (start < from.length && from[start] === to[start]) start++
  let end = 0
  while (end < Math.min(from.length, to.length) - start && from.at(-1 - end) === to.at(-1 - end)) end++
  const [rest, toRest] = [from.slice(start, from.length - end), to.slice(start, to.length - end)]
  const found: Pair[] = Array.from({ length: start }, (_, place) => [place, place])
  const add = (place: number, toPlace: number) => found.push([start + place, start + toPlace])
  if (rest.length * toRest.length <= mostPairs) {
    for (const pair of bestPairs(rest, toRest, isChanged)) add(...pair)
  } else if (round < mostRounds) {
    let [place, toPlace] = [0, 0]
    const singles = singlesInBoth(rest, toRest)
    // Without any, another round would find none either.
    if (singles.length) singles.push([rest.length, toRest.length])
    for (const [next, toNext] of singles) {
      const between = pairs(rest.slice(place, next), toRest.slice(toPlace, toNext), isChanged, round + 1)
      for (const [one, other] of between) add(place + one, toPlace + other)
      ;[place, toPlace] = [next, toNext]
    }
  }
  for (let place = 0; place < end; place++) add(rest.length + place, toRest.length + place)
  return found
}

/** Pairs one behind the other. */
interface Chain {
  pair: Pair
  rest: Chain | undefined
  worth: number
}

function pairsOf(chain: Chain | undefined): Pair[] {
  const found: Pair[] = []
  for (let link = chain; link; link = link.rest) found.push(link.pair)
  return found
}

/** As many tokens that each list holds only once as stand in the same order in both. */
function singlesInBoth(from: string[], to: string[]): Pair[] {
  const placesOfSingles = (tokens: string[]) => {
    const places = new Map<string, number>()
    for (const [place, token] of tokens.entries()) places.set(token, places.has(token) ? -1 : place)
    return places
  }
  const toPlaces = placesOfSingles(to)
  /** The best chains of each length, from their ends: those that end first. */
  const chains: Chain[] = []
  for (const [token, place] of placesOfSingles(from)) {
    const toPlace = toPlaces.get(token) ?? -1
    if (place < 0 || toPlace < 0) continue
    const length = findFirst(chains.length, at => chains[at]!.pair[1] >= toPlace)
    chains[length] = { pair: [place, toPlace], rest: chains[length - 1], worth: length + 1 }
  }
  return pairsOf(chains.at(-1)).reverse()
}

function bestPairs(from: string[], to: string[], isChanged: typeof resembles): Pair[] {
  /** The best chains that begin at each token of `to`, or behind it. */
  let best: (Chain | undefined)[] = new Array(to.length + 1).fill(undefined)
  for (let place = from.length - 1; place >= 0; place--) {
    const former = best
    best = [...former]
    for (let toPlace = to.length - 1; toPlace >= 0; toPlace--) {
      const [token, other, rest] = [from[place]!, to[toPlace]!, former[toPlace + 1]]
      if (worthOf(best[toPlace + 1]) >= worthOf(best[toPlace])) best[toPlace] = best[toPlace + 1]
      const gain = token === other ? 3 : isChanged(token, other) ? 1 : 0
      const worth = gain + worthOf(rest)
      if (gain && worth >= worthOf(best[toPlace])) best[toPlace] = { pair: [place, toPlace], rest, worth }
    }
  }
  return pairsOf(best[0])
}

const worthOf = (chain: Chain | undefined) => chain?.worth ?? 0

/** Whether somebody may have gone on with a word or a line, or mended it. */
export function resembles(token: string, other: string): boolean {
  const { start, end } = common(token, other)
  return start === token.length || (start + end) * 2 > Math.max(token.length, other.length)
}

/** How many characters two texts have in common at their start, and how many of the rest at their end. */
export function common(text: string, other: string, counts = (_character: string) => true) {
  const longest = Math.min(text.length, other.length)
  const isCommon = (place: number, otherPlace: number) => text[place] === other[otherPlace] && counts(text[place]!)
  let start = 0
  while (start < longest && isCommon(start, start)) start++
  let end = 0
  while (end < longest - start && isCommon(text.length - 1 - end, other.length - 1 - end)) end++
  return { start, end }
}
