import { compareTexts, isUnspaced, type Replacement, resembles, wordAt, wordBefore } from "./compare-texts"
import { type FormattedText, MarkupTable, mergeFormats, readFormatted, writeFormatted } from "./formatted-text"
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

/** Whether a merge leaves out words of `current`, because `wanted` has others in their place. */
export function losesWords(seen: string, current: string, wanted: string): boolean {
  return merge(seen, current, wanted, "wanted").losesWords
}

function merge(seen: string, current: string, wanted: string, onConflict: Holding) {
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
    const { text, formats } = readFormatted(markup, table)
    return { text, formats, shift: 0, end: 0 }
  }
  const merger = new Merger(read(seen), read(current), read(wanted), onConflict, table)
  if (table.isFull) return replaced
  const text = writeFormatted(merger.merge(), table, LONGEST_TEXT)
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
  readonly #merged: FormattedText = { text: "", formats: [] }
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
    this.#isFormatted = [this.base, this.theirs, this.ours].some(({ formats }) => formats.length)
    const ours = compareTexts(text, this.ours.text)
    const theirs = compareTexts(text, this.theirs.text)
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
    if (/[^\s\p{P}]/u.test(this.base.text.slice(first.start, first.end))) {
      // Who has mended a word otherwise has lost none.
      this.losesWords ||= /\s/.test(text + other) || !resembles(text, other)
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
      const [their, our] = [formatsOf(theirs, at + theirs.shift), formatsOf(ours, at + ours.shift)]
      return mergeFormats(formatsOf(base, at), their, our, this.table)
    })
    theirs.end = end + theirs.shift
    ours.end = end + ours.shift
    this.#at = this.#lastPlace = end
  }

  /** Adds what one side has written, maybe behind what the other one has written at the same place. */
  #add(change: Change, former?: Change): void {
    const { side, start, textStart, textEnd } = change
    if (textStart === textEnd) return
    const [around, now] = [formatsOf(this.base, start - 1), this.#merged.formats.at(-1) ?? ""]
    const formatsAt = (offset: number) => {
      const formats = formatsOf(side, textStart + offset)
      // What was written into a link goes with it when the other side gives that another address.
      return formats && formats === around ? now : formats
    }
    this.#write(textOf(change), start, side.end === textStart, formatsAt, former)
    this.theirs.end = this.ours.end = Number.NaN
    side.end = textEnd
  }

  /** Parts words that nobody has written next to each other, and leaves out a blank that has come to the start of a line. */
  #write(text: string, place: number, isAdjacent: boolean, formatsAt: (offset: number) => string, former?: Change) {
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
    this.#merged.text += gap + text.slice(cut)
    if (this.#isFormatted) {
      if (gap) this.#merged.formats.push("")
      for (let offset = cut; offset < text.length; offset++) this.#merged.formats.push(formatsAt(offset))
    }
    this.#last = text.slice(cut).at(-1) ?? last
    this.#lastPlace = place
  }
}

const formatsOf = ({ formats }: FormattedText, place: number) => formats[place] ?? ""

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
  text.startsWith(words) && /\s/.test(text[words.length]!) && /[\p{L}\p{N}]{3}/u.test(words)

/**
 * The changes of one side. Where it has added letters to a word that the other one has deleted or replaced, it has
 * replaced the word, too: half of it would be left.
 */
function withWholeWords(base: string, side: Side, changes: Replacement[], others: Replacement[]): Change[] {
  let place = 0
  return changes.flatMap(({ start, end, textStart, textEnd }, index): Change[] => {
    const former = changes[index - 1]
    const change = { side, start, end, textStart, textEnd, goesOn: former?.textEnd === textStart }
    while (place < others.length && others[place]!.end < start) place++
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
