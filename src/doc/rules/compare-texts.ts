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

/**
 * Addresses and numbers are one word each. Scripts without blanks go by characters, and so do emoji, flags and inline
 * objects. Blanks and punctuation belong to the words around them: any two sentences have them in common.
 */
const words = new RegExp(
  [
    String.raw`(?:[a-z]+:\/\/|www\.|[#@])[^\s\ue000-\uf8ff]+`,
    String.raw`${unspaced}\p{M}*`,
    String.raw`\p{N}+(?:[:,./]\p{N}+)+`,
    String.raw`[\p{L}\p{N}\p{M}_]+(?:['’@-][\p{L}\p{N}\p{M}_]+)*`,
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
  const changes: Replacement[] = []
  const whole = { start: 0, end: from.length, textStart: 0, textEnd: to.length }
  const add = (change: Replacement) => changes.push(withBlankBefore(from, to, change, changes.at(-1)))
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

type Resemblance = (token: string, other: string) => boolean
const never: Resemblance = () => false

/** What lies between the tokens that both have, and each token that has become another. */
function differences(pattern: RegExp, from: string, to: string, part: Replacement, isChanged = never): Replacement[] {
  const former = tokensOf(pattern, from.slice(part.start, part.end))
  const later = tokensOf(pattern, to.slice(part.textStart, part.textEnd))
  const found: Replacement[] = []
  let { start, textStart } = part
  const add = (end: number, textEnd: number) => {
    if (from.slice(start, end) !== to.slice(textStart, textEnd)) found.push({ start, end, textStart, textEnd })
    start = end
    textStart = textEnd
  }
  for (const [place, laterPlace] of pairs(former.texts, later.texts, isChanged)) {
    const [token, laterToken] = [former.texts[place]!, later.texts[laterPlace]!]
    add(part.start + former.starts[place]!, part.textStart + later.starts[laterPlace]!)
    if (token !== laterToken) add(start + token.length, textStart + laterToken.length)
    start = part.start + former.starts[place]! + token.length
    textStart = part.textStart + later.starts[laterPlace]! + laterToken.length
  }
  add(part.end, part.textEnd)
  return found
}

/** The words, or only the letters, that have changed between two words that haven't. */
function wordsIn(from: string, to: string, gap: Replacement): Replacement[] {
  const part = withoutSeparators(from, to, gap)
  const addition = additionIn(from, to, part)
  if (addition) return [addition]
  return differences(words, from, to, part, resembles).flatMap(each => {
    const change = withoutSeparators(from, to, each)
    const [former, later] = [from.slice(change.start, change.end), to.slice(change.textStart, change.textEnd)]
    const mended = additionIn(from, to, change)
    if (mended) return [mended]
    // Whoever writes several words in place of one has replaced that, and gone on.
    const [word] = later.match(words) ?? []
    if (!word || !later.startsWith(word) || former.match(words)?.[0] !== former) return [change]
    const rest = { ...change, start: change.end, textStart: change.textStart + word.length }
    return [{ ...change, textEnd: rest.textStart }, ...(word === later ? [] : [rest])]
  })
}

/** The letters that were added to a part, if that is all. */
function additionIn(from: string, to: string, part: Replacement): Replacement | undefined {
  const former = from.slice(part.start, part.end)
  const later = to.slice(part.textStart, part.textEnd)
  let { start: head } = common(former, later)
  // "sala" that became "side sala": the word in front begins with the same letters.
  const least = Math.min(head, former.length - commonEnd(former, later))
  const isBetweenWords = (at: number) => !wordBefore(former, at) || !wordAt(former, at)
  if (!isBetweenWords(head) && isBetweenWords(least)) head = least
  while (head > 0 && isInsideCharacter(later, head)) head--
  const added = later.slice(head, head + later.length - former.length)
  const [before, behind] = [former.slice(0, head), former.slice(head)]
  if (later.length <= former.length || !later.endsWith(behind)) return undefined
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

function tokensOf(pattern: RegExp, text: string) {
  // An object for each match would take far longer.
  const found: string[] = text.match(pattern) ?? []
  const texts = found.length > mostTokens ? [] : found
  let end = 0
  const starts = texts.map(token => {
    const start = text.indexOf(token, end)
    end = start + token.length
    return start
  })
  return { texts, starts }
}

/** Without the blanks and the punctuation that both begin and end with. */
function withoutSeparators(from: string, to: string, { start, end, textStart, textEnd }: Replacement): Replacement {
  const longest = Math.min(end - start, textEnd - textStart)
  const isCommon = (place: number, textPlace: number) =>
    from[place] === to[textPlace] && /[\s\p{P}]/u.test(from[place]!)
  let head = 0
  while (head < longest && isCommon(start + head, textStart + head)) head++
  let tail = 0
  while (tail < longest - head && isCommon(end - 1 - tail, textEnd - 1 - tail)) tail++
  return { start: start + head, end: end - tail, textStart: textStart + head, textEnd: textEnd - tail }
}

type Pair = [place: number, toPlace: number]

/** Tokens are compared each with each among so few. */
const mostPairs = 2500
const mostRounds = 4

/**
 * The places of the tokens that stand in both lists, in order, and of those that one has made of another. Among many,
 * those that each list holds only once are found first.
 */
function pairs(from: string[], to: string[], isChanged: Resemblance, round = 0): Pair[] {
  let start = 0
  while (start < from.length && from[start] === to[start]) start++
  let end = 0
  while (end < Math.min(from.length, to.length) - start && from.at(-1 - end) === to.at(-1 - end)) end++
  const [rest, toRest] = [from.slice(start, from.length - end), to.slice(start, to.length - end)]
  const between: Pair[] = []
  if (rest.length * toRest.length <= mostPairs) between.push(...bestPairs(rest, toRest, isChanged))
  else if (round < mostRounds) {
    let [place, toPlace] = [0, 0]
    for (const [next, toNext] of [...singlesInBoth(rest, toRest), [rest.length, toRest.length] as Pair]) {
      const inner = pairs(rest.slice(place, next), toRest.slice(toPlace, toNext), isChanged, round + 1)
      for (const [one, other] of inner) between.push([place + one, toPlace + other])
      if (next < rest.length) between.push([next, toNext])
      ;[place, toPlace] = [next + 1, toNext + 1]
    }
  }
  return [
    ...Array.from({ length: start }, (_, place): Pair => [place, place]),
    ...between.map(([place, toPlace]): Pair => [start + place, start + toPlace]),
    ...Array.from({ length: end }, (_, place): Pair => [from.length - end + place, to.length - end + place]),
  ]
}

/** As many tokens that each list holds only once as stand in the same order in both. */
function singlesInBoth(from: string[], to: string[]): Pair[] {
  const [places, toPlaces] = [from, to].map(tokens => {
    const found = new Map<string, number>()
    for (const [place, token] of tokens.entries()) found.set(token, found.has(token) ? -1 : place)
    return found
  }) as [Map<string, number>, Map<string, number>]
  type Row = { pair: Pair; before: Row | undefined }
  /** The best rows of each length: those that end first. */
  const rows: Row[] = []
  for (const [token, place] of places) {
    const toPlace = toPlaces.get(token) ?? -1
    if (place < 0 || toPlace < 0) continue
    let [low, high] = [0, rows.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (rows[middle]!.pair[1] < toPlace) low = middle + 1
      else high = middle
    }
    rows[low] = { pair: [place, toPlace], before: rows[low - 1] }
  }
  const found: Pair[] = []
  for (let row = rows.at(-1); row; row = row.before) found.push(row.pair)
  return found.reverse()
}

function bestPairs(from: string[], to: string[], isChanged: Resemblance): Pair[] {
  const width = to.length + 1
  const worth = new Uint32Array((from.length + 1) * width)
  const worthOf = (token: string, other: string) => (token === other ? 3 : isChanged(token, other) ? 1 : 0)
  for (let place = from.length - 1; place >= 0; place--) {
    for (let toPlace = to.length - 1; toPlace >= 0; toPlace--) {
      const at = place * width + toPlace
      const pair = worthOf(from[place]!, to[toPlace]!)
      worth[at] = Math.max(worth[at + 1]!, worth[at + width]!, pair && pair + worth[at + width + 1]!)
    }
  }
  const found: Pair[] = []
  for (let place = 0, toPlace = 0; place < from.length && toPlace < to.length; ) {
    const at = place * width + toPlace
    const pair = worthOf(from[place]!, to[toPlace]!)
    if (pair && worth[at] === pair + worth[at + width + 1]!) found.push([place++, toPlace++])
    else if (worth[at] === worth[at + 1]) toPlace++
    else place++
  }
  return found
}

/** Whether somebody may have gone on with a word or a line, or mended it. */
export function resembles(token: string, other: string): boolean {
  const { start, end } = common(token, other)
  return start === token.length || (start + end) * 2 > Math.max(token.length, other.length)
}

/** How many characters two texts have in common at their start, and how many of the rest at their end. */
function common(text: string, other: string): { start: number; end: number } {
  const longest = Math.min(text.length, other.length)
  let start = 0
  while (start < longest && text[start] === other[start]) start++
  return { start, end: commonEnd(text, other, longest - start) }
}

function commonEnd(text: string, other: string, longest = Math.min(text.length, other.length)): number {
  let end = 0
  while (end < longest && text[text.length - 1 - end] === other[other.length - 1 - end]) end++
  return end
}
