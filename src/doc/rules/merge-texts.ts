import { hasCountlessMarks } from "../../org/text/plain-text"
import { findFirst } from "../../org/util/find-first"
import {
  common,
  compareTexts,
  isInWord,
  isUnspaced,
  type Replacement,
  resembles,
  wordAt,
  wordBefore,
} from "./compare-texts"
import {
  type FormattedText,
  MarkupTable,
  mergeFormats,
  readFormatted,
  type Span,
  spanAt,
  writeFormatted,
} from "./formatted-text"
import { LONGEST_TEXT } from "./longest-text"

/**
 * A name or note, as markup, after a change that its writer made to another text than the one that stands there now.
 *
 * The writer saw `seen` and made `wanted` of it; meanwhile others have made `current`. What either side added stays,
 * between the letters where it was typed, and what either side took away goes. Where both replaced the very same word,
 * that of `wanted` holds, or with `onConflict` "current" the one that stands there.
 *
 * - An edit: `mergeTexts(previous_name, item.name, name)`.
 * - Undoing one: `mergeTexts(name, item.name, previous_name, "current")`. It takes back what the edit did, and leaves
 *   what others have written since.
 *
 * The page and the service both ask it, so its answer depends on nothing but the texts.
 */
export function mergeTexts(seen: string, current: string, wanted: string, onConflict: Holding = "wanted"): string {
  return merge(seen, current, wanted, onConflict).text
}

type Holding = "current" | "wanted"

/** The same, and whether it leaves out words of `current`, because `wanted` has others in their place. */
export function merge(seen: string, current: string, wanted: string, onConflict: Holding = "wanted") {
  if (current === seen) return { text: wanted, losesWords: false }
  if (wanted === seen) return { text: current, losesWords: false }
  // Texts that are too long, or hold too much, can't be merged: one takes the other's place.
  const replaced = { text: onConflict === "wanted" ? wanted : current, losesWords: true }
  // Anybody may tell the service that he saw whatever he likes.
  const isTooMuch = (text: string) =>
    text.length > LONGEST_TEXT || text.split(/[<&\ue000-\uf8ff]/, mostElements).length === mostElements
  if ([seen, current, wanted].some(isTooMuch)) return replaced

  const table = new MarkupTable()
  const read = (markup: string): Side => {
    const { text, spans } = readFormatted(markup, table)
    return { text, spans, shift: 0, end: 0 }
  }
  const merger = new Merger(read(seen), read(current), read(wanted), onConflict, table)
  if (table.isFull) return replaced
  const merged = merger.merge()
  // Each side may have added as many as it may.
  const text = hasCountlessMarks(merged.text) ? undefined : writeFormatted(merged, table, LONGEST_TEXT)
  return text === undefined ? replaced : { text, losesWords: merger.losesWords }
}

const mostElements = 20_000

/** One of the two texts that become one. */
interface Side extends FormattedText {
  /** How far behind its place in the base a kept word stands. */
  shift: number
  /** Where in this text the merged one has got to, if its last piece is from here. */
  end: number
}

interface Change extends Replacement {
  side: Side
  /** It is what somebody has written on behind a word that he has replaced. */
  goesOn?: boolean
}

const textOf = ({ side, textStart, textEnd }: Change) => side.text.slice(textStart, textEnd)

class Merger {
  losesWords = false
  readonly #merged: FormattedText = { text: "", spans: [] }
  #at = 0
  /** The last character, and where its piece was put, in the base. */
  #last = ""
  #lastPlace = 0
  #isFormatted = false

  constructor(
    readonly base: FormattedText,
    readonly theirs: Side,
    readonly ours: Side,
    readonly onConflict: Holding,
    readonly table: MarkupTable,
  ) {}

  merge(): FormattedText {
    const { text } = this.base
    this.#isFormatted = [this.base, this.theirs, this.ours].some(({ spans }) => spans.length)
    const [all, theirAll] = [compareTexts(text, this.ours.text), compareTexts(text, this.theirs.text)]
    // An undo that can still take something back elsewhere in the text, as in another line of a note, does so.
    if (this.onConflict === "current" && all.length && all.every(change => isBetweenOthers(change, theirAll))) {
      return this.theirs
    }
    const found = beforeChanges(text, this.ours.text, all, theirAll)
    const theirFound = beforeChanges(text, this.theirs.text, theirAll, all)
    const ours = besideAdditions(text, this.ours, found, this.theirs, theirFound)
    const theirs = besideAdditions(text, this.theirs, theirFound, this.ours, found)
    // Of two additions at one place, ours come first, unless there is a reason.
    const changes = [
      ...withWholeWords(text, this.ours, ours, theirs),
      ...withWholeWords(text, this.theirs, theirs, ours),
    ].sort((a, b) => a.start - b.start || a.end - b.end || rankOf(a) - rankOf(b))

    for (let index = 0; index < changes.length; index++) {
      const change = changes[index]!
      const next = changes[index + 1]
      this.#keepUntil(change.start)
      const isShared = next && next.side !== change.side && next.start === change.start && next.end === change.end
      const staying = isShared ? this.#together(change, next) : [change]
      for (const [place, each] of staying.entries()) this.#add(each, staying[place - 1])
      for (const { side, textEnd, end } of isShared ? [change, next] : [change]) side.shift = textEnd - end
      this.#at = Math.max(this.#at, change.end)
      if (isShared) index++
    }
    this.#keepUntil(text.length)
    return this.#merged
  }

  /** What stays of two changes of the same place. */
  #together(first: Change, second: Change): Change[] {
    const [text, other] = [textOf(first), textOf(second)]
    const held = (first.side === this.ours) === (this.onConflict === "wanted") ? first : second
    // Each blank that was just typed has somebody who goes on behind it.
    if (text === other) return first.start === first.end && !text.trim() ? [first, second] : [held]
    if (!text || !other) return [first, second]
    const former = this.base.text.slice(first.start, first.end)
    if (/[^\s\p{P}]/u.test(former)) {
      // Who has mended a word otherwise has lost none.
      const [lost, kept] = held === first ? [other, text] : [text, other]
      this.losesWords ||= /\s/.test(former + text + other) || !resembles(lost, kept)
      return [held]
    }
    // One has added what the other has added with more.
    if (isBeginning(other, text)) return [first]
    if (isBeginning(text, other)) return [second]

    const half = first.start === first.end && wordBefore(this.base.text, first.start)
    const [word, otherWord] = [wordAt(text), wordAt(other)]
    if (half && word && otherWord) {
      // Both have gone on with the same half word.
      if (word === otherWord) return [first, { ...second, textStart: second.textStart + word.length }]
      if (word.startsWith(otherWord) && other === otherWord) return [first]
      if (otherWord.startsWith(word) && text === word) return [second]
      return [first, { ...second, textStart: second.textStart - half.length }]
    }
    // A third one may have typed a blank before.
    const words = second.textStart + (rankOf(first) ? /^ *(?= \S)|/.exec(other)![0].length : 0)
    return [{ ...second, textEnd: words }, first, { ...second, textStart: words }]
  }

  /** Adds what both sides have left, with the formats that either gave it. */
  #keepUntil(end: number): void {
    const { base, theirs, ours } = this
    const start = this.#at
    if (start >= end) return
    const isAdjacent = theirs.end === start + theirs.shift || ours.end === start + ours.shift
    this.#write(base.text.slice(start, end), start, isAdjacent, offset => {
      const at = start + offset
      const [of, their, our] = [spanAt(base, at), spanAt(theirs, at + theirs.shift), spanAt(ours, at + ours.shift)]
      return {
        end: Math.min(of.end, their.end - theirs.shift, our.end - ours.shift) - start,
        formats: mergeFormats(of.formats, their.formats, our.formats, this.table),
      }
    })
    theirs.end = end + theirs.shift
    ours.end = end + ours.shift
    this.#at = this.#lastPlace = end
  }

  /** Adds what one side has written, maybe behind what the other one has written at the same place. */
  #add(change: Change, former?: Change): void {
    const { side, start, textStart, textEnd } = change
    if (textStart === textEnd) return
    const [around, now] = [start ? spanAt(this.base, start - 1).formats : "", this.#merged.spans.at(-1)?.formats ?? ""]
    const spanOf = (offset: number) => {
      const { end, formats } = spanAt(side, textStart + offset)
      // What was written into a link goes with it when the other side gives that another address.
      return { end: end - textStart, formats: formats && formats === around ? now : formats }
    }
    this.#write(textOf(change), start, side.end === textStart, spanOf, former)
    this.theirs.end = this.ours.end = Number.NaN
    side.end = textEnd
  }

  /** Parts words that nobody has written next to each other, and leaves out a blank that has come to the start of a line. */
  #write(text: string, place: number, isAdjacent: boolean, spanOf: (offset: number) => Span, former?: Change) {
    const last = this.#last
    const between = this.base.text.slice(this.#lastPlace, place) + (former ? textOf(former) + text : "")
    // Whoever has typed a blank at the end of a line goes on behind it.
    const isAtEnd = former && (this.base.text[place] ?? "\n") === "\n"
    let [cut, gap] = [0, ""]
    if (!isAdjacent && !last) cut = Number(/^\s/.test(text))
    else if (!isAdjacent && (last === "\n" || (last !== " " && between.includes("\n")))) {
      cut = Number(text[0] === " ")
      if (last !== "\n" && text[0] !== "\n") gap = "\n"
    } else if (!isAdjacent && !/^[\s.,;:!?)\]]/.test(text) && (isAtEnd || !/\s/.test(last))) {
      if (!isUnspaced(last) && !isUnspaced(text[0]!)) gap = " "
    }
    if (this.#isFormatted) {
      const { spans, text: before } = this.#merged
      const start = before.length + gap.length - cut
      if (gap) spans.push({ end: start + cut, formats: "" })
      for (let offset = cut; offset < text.length; ) {
        const { end, formats } = spanOf(offset)
        offset = Math.min(end, text.length)
        spans.push({ end: start + offset, formats })
      }
    }
    this.#merged.text += gap + text.slice(cut)
    this.#last = text.slice(cut).at(-1) ?? last
    this.#lastPlace = place
  }
}

/**
 * Whether others have retyped both the start and the end of what a change replaces, or more: its own words would stand
 * between theirs.
 */
function isBetweenOthers({ start, end, textStart, textEnd }: Replacement, others: Replacement[]): boolean {
  if (start === end || textStart === textEnd) return false
  const first = others[findFirst(others.length, at => others[at]!.end > start)]
  const last = others[findFirst(others.length, at => others[at]!.end >= end)]
  if (!first || !last || first.start > start || last.start >= end) return false
  // Who has replaced the very same words is told apart later.
  if (first.start === start && first.end === end) return false
  return first.textStart < first.textEnd && last.textStart < last.textEnd
}

/**
 * What goes on with the word before comes first, then a blank that was just typed, then the rest, and last new lines. Those
 * above a line come before what was added to its start.
 */
function rankOf(change: Change): number {
  const { side, textStart, goesOn } = change
  const text = textOf(change)
  if (text.startsWith("\n")) return 3
  if (!text.trim()) return 1
  if (goesOn || (wordAt(text) && wordBefore(side.text, textStart))) return 0
  return text.endsWith("\n") && (side.text[textStart - 1] ?? "\n") === "\n" ? 0 : 2
}

/** Whether a text begins with the same words, of which one at least is more than the start of another. */
const isBeginning = (words: string, text: string) =>
  text.startsWith(words) && /^\p{P}?\s/u.test(text.slice(words.length)) && /[\p{L}\p{N}]{3}/u.test(words)

/**
 * The changes of one side. What it has added in the middle of what the other one has changed was added in front of that, if
 * it can be: who makes "milk and tea and eggs" of "milk and eggs" may have written "and tea", or "tea and". But nobody adds a
 * word inside another.
 */
const beforeChanges = (base: string, text: string, changes: Replacement[], others: Replacement[]): Replacement[] =>
  changes.map((change, index) => {
    const { start, end, textStart, textEnd } = change
    const place = others[findFirst(others.length, at => others[at]!.end > start)]?.start ?? start
    if (start < end || place >= start || isInWord(base, place)) return change
    if ((changes[index - 1]?.end ?? 0) > place) return change
    const shift = start - place
    if (base.slice(place, start) !== text.slice(textEnd - shift, textEnd)) return change
    return { start: place, end: place, textStart: textStart - shift, textEnd: textEnd - shift }
  })

/**
 * The changes of one side, told by what the other one has added to the same words. Who writes in front of a word leaves a
 * blank between, and what he mends there isn't the word behind it.
 */
function besideAdditions(base: string, side: Side, changes: Replacement[], other: Side, others: Replacement[]) {
  const told = [...changes]
  for (const addition of others) {
    const { start: place } = addition
    const [head, tail, added] = [wordBefore(base, place), wordAt(base, place), textOf({ ...addition, side: other })]
    const [goesOn, leadsOn] = [head && wordAt(added), tail && wordBefore(added, added.length)]
    if (place < addition.end || !(goesOn || leadsOn || (head && tail))) continue

    const [word, start, end] = [head + tail, place - head.length, place + tail.length]
    const index = findFirst(told.length, at => told[at]!.end >= start)
    const count = findFirst(told.length, at => told[at]!.start > end) - index
    const [first, last] = [told[index], told[index + count - 1]]
    // A number with another digit is another number.
    if (!first || !last || first.start < start || last.end > end || /\p{N}/u.test(word)) continue
    const [textStart, textEnd] = [first.textStart - first.start + start, last.textEnd - last.end + end]
    const later = side.text.slice(textStart, textEnd)
    const isParted = /\s/.test(added + later)
    let kept = { start: head.length, end: tail.length }
    if (later.length > word.length && later.startsWith(head) && later.endsWith(tail)) {
      // It may have been added at the same place.
      if (!isParted || !isInWord(base, first.start)) continue
    } else {
      if (told.slice(index, index + count).every(change => change.start === change.end)) continue
      kept = common(word, later)
      if (!isParted && kept.start + kept.end < later.length) continue
      const isBefore = goesOn ? end - kept.end < place : end - kept.end <= place
      // Whoever has taken all away behind the place leaves nothing that the letters could lead on to.
      const isBehind = leadsOn && later !== head ? start + kept.start > place : start + kept.start >= place
      if (!isBefore && !isBehind) continue
    }
    told.splice(index, count, {
      start: start + kept.start,
      end: end - kept.end,
      textStart: textStart + kept.start,
      textEnd: textEnd - kept.end,
    })
  }
  return told
}

/**
 * The changes of one side. Where it has added letters to a word that the other one has deleted or replaced, it has
 * replaced the word, too: half of it would be left. Where it has made one word of the halves of two, and the other one has
 * written there, it has replaced both: the halves would come apart.
 */
function withWholeWords(base: string, side: Side, changes: Replacement[], others: Replacement[]): Change[] {
  let place = 0
  return changes.flatMap(({ start, end, textStart, textEnd }, index): Change[] => {
    const former = changes[index - 1]
    const change = { side, start, end, textStart, textEnd, goesOn: former?.textEnd === textStart }
    while (place < others.length && others[place]!.end < start) place++
    if (textStart === textEnd && /\s/.test(base.slice(start, end)) && isInWord(base, start) && isInWord(base, end)) {
      const [half, rest] = [wordBefore(base, start).length, wordAt(base, end).length]
      const [from, to] = [start - half, end + rest]
      const next = others[findFirst(others.length, at => others[at]!.end > from)]
      const isAlone = (former?.end ?? 0) <= from && (changes[index + 1]?.start ?? to) >= to
      const isWhole = next && next.start < to && !isInWord(base, next.start) && !isInWord(base, next.end)
      if (isAlone && isWhole)
        return [{ ...change, start: from, end: to, textStart: textStart - half, textEnd: textEnd + rest }]
    }
    const other = others[place]
    if (start < end || !other || other.start === other.end || other.start > start) return [change]
    const head = wordBefore(base.slice(other.start, start), start - other.start)
    const tail = wordAt(base.slice(start, other.end))
    const added = tail ? textEnd - textStart : wordAt(side.text.slice(textStart, textEnd)).length
    if (!head || !added || side.text.slice(textStart - head.length, textStart) !== head) return [change]
    const [behind, wordEnd] = [start + tail.length, textStart + added + tail.length]
    const word = { side, start: start - head.length, end: behind, textStart: textStart - head.length, textEnd: wordEnd }
    return wordEnd < textEnd ? [word, { side, start: behind, end: behind, textStart: wordEnd, textEnd }] : [word]
  })
}
