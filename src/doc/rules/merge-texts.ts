import { compareTexts, type Replacement } from "./compare-texts"
import {
  commonMarkup,
  FormatReader,
  type FormattedText,
  mergeFormats,
  ObjectTable,
  RunWriter,
  readFormatted,
  writeFormatted,
} from "./formatted-text"
import { LONGEST_TEXT } from "./longest-text"

/**
 * A name or note, as markup, after a change that its writer made to another text than the one that stands there now.
 *
 * The writer saw `seen` and made `wanted` of it; meanwhile others have made `current`. What either side added stays,
 * what either side took away goes. Where both replaced the very same words, those of `wanted` hold, or with `onConflict`
 * "current" those that stand there.
 *
 * - An edit: `mergeTexts(previous_name, item.name, name)`.
 * - Undoing one: `mergeTexts(name, item.name, previous_name, "current")`. It takes back what the edit did, and leaves
 *   what others have written since.
 *
 * The page and the service both ask it, so its answer depends on nothing but the texts.
 */
export function mergeTexts(
  seen: string,
  current: string,
  wanted: string,
  onConflict: "current" | "wanted" = "wanted",
): string {
  return tryToMergeTexts(seen, current, wanted, onConflict) ?? (onConflict === "wanted" ? wanted : current)
}

/** Nothing where the texts are too long, or hold too much, to be merged: one of them must then take the other's place. */
export function tryToMergeTexts(
  seen: string,
  current: string,
  wanted: string,
  onConflict: "current" | "wanted" = "wanted",
): string | undefined {
  if (current === seen || current === wanted) return wanted
  if (wanted === seen) return current
  // Anybody may tell the service that he saw whatever he likes.
  if (seen.length > LONGEST_TEXT) return undefined

  const objects = new ObjectTable()
  const { start, end } = commonMarkup([seen, current, wanted])
  const parts = [seen, current, wanted].map(text => text.slice(start, text.length - end))
  const texts = parts.map(part => readFormatted(part, objects)) as Three
  if (objects.isFull) return undefined
  const middle = writeFormatted(mergedText(texts, onConflict === "wanted" ? texts[2] : texts[1]), objects)
  const rest = seen.length - end
  // Before the common end stood a blank or a line feed, in all three texts.
  const gap = end && middle && !/\s$/.test(middle) ? seen[rest - 1] : ""
  let text = seen.slice(0, start) + middle + gap + seen.slice(rest)
  // Of a blank between two words one side has taken the first, the other the second. Or a word has come behind the blank
  // that stood at the end.
  const isMeant = (isThere: (text: string) => boolean) =>
    isThere(current) === isThere(seen) ? isThere(wanted) : isThere(current)
  if (text.endsWith(" ") && !isMeant(each => each.endsWith(" "))) text = text.slice(0, -1)
  if (text.startsWith(" ") && !isMeant(each => each.startsWith(" "))) text = text.slice(1)
  return text.length > LONGEST_TEXT ? undefined : text
}

type Three = [FormattedText, FormattedText, FormattedText]

type Change = Replacement & { from: FormattedText }

function mergedText([base, theirs, ours]: Three, holding: FormattedText): FormattedText {
  const changes = [
    // Both may add at one place. Ours come first: whoever types on finds his words together, not one here, one there.
    ...compareTexts(base.text, ours.text).map((change): Change => ({ ...change, from: ours })),
    ...compareTexts(base.text, theirs.text).map((change): Change => ({ ...change, from: theirs })),
  ].sort((a, b) => a.start - b.start || a.end - b.end)

  const result = new MergedText(base, theirs, ours)
  for (let index = 0; index < changes.length; ) {
    const group = [changes[index++]!]
    const { start } = group[0]!
    let { end } = group[0]!
    while (index < changes.length && (changes[index]!.start < end || isSamePlace(changes[index]!, group[0]!))) {
      end = Math.max(end, changes[index]!.end)
      group.push(changes[index++]!)
    }
    result.keepUntil(start)
    const staying = group.length > 1 ? group.filter(change => stays(change, group, holding)) : group
    for (const change of staying) result.add(change)
    result.skip(group, end)
  }
  result.keepUntil(base.text.length)
  return result.finish()
}

const isSamePlace = (a: Replacement, b: Replacement) => a.start === b.start && a.end === b.end

/** Whether the words of a change stay where others have changed the same. */
function stays(change: Change, group: Change[], holding: FormattedText): boolean {
  const text = textOf(change)
  if (!text) return false
  return group.every(other => {
    if (other.from === change.from) return true
    const otherText = textOf(other)
    // The same words, written twice.
    if (holdsWords(otherText, text)) return holdsWords(text, otherText) && change.from === holding
    const isReplacedByBoth = isSamePlace(change, other) && change.start < change.end && otherText.trim() !== ""
    return !isReplacedByBoth || change.from === holding || holdsWords(text, otherText)
  })
}

const textOf = ({ from, textStart, textEnd }: Change) => from.text.slice(textStart, textEnd)

/** Nobody writes a longer text twice, and looking for many words in it would take time. */
const longestRepeated = 10_000

function holdsWords(text: string, words: string): boolean {
  if (text.length > longestRepeated) return text === words
  const part = words.trim()
  if (!part) return text.startsWith(words)
  const at = text.indexOf(part)
  const end = at + part.length
  return at >= 0 && (at === 0 || /\s/.test(text[at - 1]!)) && (end === text.length || /\s/.test(text[end]!))
}

/** Where a piece of the merged text stood in the sides that have it. */
type Places = Map<FormattedText, { start: number; end: number }>

class MergedText {
  readonly #writer = new RunWriter()
  readonly #readers: Record<"base" | "theirs" | "ours", FormatReader>
  /** How far behind its place in the base a kept word stands. */
  readonly #shifts = new Map<FormattedText, number>()
  #at = 0
  #last: { text: string; places: Places } | undefined

  constructor(
    readonly base: FormattedText,
    readonly theirs: FormattedText,
    readonly ours: FormattedText,
  ) {
    this.#readers = { base: new FormatReader(base), theirs: new FormatReader(theirs), ours: new FormatReader(ours) }
  }

  /** Adds what both sides have left, with the formats that either gave it. */
  keepUntil(end: number): void {
    const { base, theirs, ours, theirShift, ourShift } = this
    const start = this.#at
    if (start >= end) return
    this.#at = end
    const skipped = this.#join(
      base.text.slice(start, end),
      new Map([
        [theirs, { start: start + theirShift, end: end + theirShift }],
        [ours, { start: start + ourShift, end: end + ourShift }],
      ]),
    )
    for (let at = start + skipped; at < end; ) {
      const former = this.#readers.base.at(at)
      const their = this.#readers.theirs.at(at + theirShift)
      const our = this.#readers.ours.at(at + ourShift)
      const next = Math.min(end, former.end, their.end - theirShift, our.end - ourShift)
      this.#writer.add(base.text.slice(at, next), mergeFormats(former.formats, their.formats, our.formats))
      at = next
    }
  }

  /** Adds what one side has written. */
  add({ from, textStart, textEnd }: Change): void {
    if (textStart === textEnd) return
    const places = new Map([[from, { start: textStart, end: textEnd }]])
    const reader = from === this.ours ? this.#readers.ours : this.#readers.theirs
    for (let at = textStart + this.#join(from.text.slice(textStart, textEnd), places); at < textEnd; ) {
      const { formats, end } = reader.at(at)
      const next = Math.min(end, textEnd)
      this.#writer.add(from.text.slice(at, next), formats)
      at = next
    }
  }

  /** Goes on behind what has been replaced. */
  skip(changes: readonly Change[], end: number): void {
    for (const { from, textEnd, end } of changes) this.#shifts.set(from, textEnd - end)
    this.#at = Math.max(this.#at, end)
  }

  finish(): FormattedText {
    return this.#writer.finish()
  }

  private get theirShift() {
    return this.#shifts.get(this.theirs) ?? 0
  }

  private get ourShift() {
    return this.#shifts.get(this.ours) ?? 0
  }

  /**
   * Parts words that nobody has written next to each other, and answers how much of the text to leave out: two blanks
   * become one.
   */
  #join(text: string, places: Places): number {
    const last = this.#last
    this.#last = { text, places }
    if (!last) return 0
    for (const [side, { start }] of places) if (last.places.get(side)?.end === start) return 0
    const before = last.text.at(-1)!
    if (before === " " && text[0] === " ") return 1
    if (!/\s/.test(before) && !/^[\s.,;:!?)\]]/.test(text)) this.#writer.add(" ", [])
    return 0
  }
}
