import { decodeEntities, escapeMarkupText } from "../../org/text/plain-text"

/**
 * A name or note with its formats apart from its text. Links, dates and mentions stand in the text as one character
 * each, which an `ObjectTable` gives them, so that nothing can split them.
 */
export interface FormattedText {
  text: string
  /** One after the other, to the end of the text. */
  runs: readonly Run[]
}

interface Run {
  end: number
  /** Start tags, from the outside inwards. */
  formats: Formats
}

type Formats = readonly string[]

const noFormats: Formats = []

/** Gives each different object a character of its own. The same object has the same one in all texts that share this. */
export class ObjectTable {
  readonly #characters = new Map<string, string>()
  readonly #objects: string[] = []
  #elements = 0

  /** The texts hold more objects, or more elements, than can be told apart in a moment. */
  get isFull(): boolean {
    return this.#elements > mostElements || firstObject + this.#objects.length > lastObject + 1
  }

  countElement(): void {
    this.#elements++
  }

  characterOf(markup: string): string {
    let character = this.#characters.get(markup)
    if (character === undefined) {
      const code = firstObject + this.#objects.length
      character = String.fromCharCode(Math.min(code, lastObject))
      this.#characters.set(markup, character)
      this.#objects.push(markup)
    }
    return character
  }

  markupOf(character: string): string {
    return this.#objects[character.charCodeAt(0) - firstObject] ?? character
  }
}

/** Unicode leaves these to private use. Where a text has one of its own, that becomes an object, too. */
const firstObject = 0xe000
const lastObject = 0xf8ff
const mostElements = 5000
const objectCharacter = /[\ue000-\uf8ff]/g

const tag = /<(\/?)([A-Za-z][\w.-]*)(?:\s+[A-Za-z_][\w.-]*\s*=\s*(?:"[^"<]*"|'[^'<]*'))*\s*(\/?)>/y
/** In the order in which they lie in each other. */
const formatTags = ["b", "i", "u", "span"]

/** Markup that nobody could have written here is read as the page shows it, which is as plain text. */
export function readFormatted(markup: string, objects: ObjectTable): FormattedText {
  if (/[<&]/.test(markup)) {
    const read = readElements(markup, objects)
    if (read) return read
  }
  const text = markup.replace(objectCharacter, character => objects.characterOf(character))
  return { text, runs: [{ end: text.length, formats: noFormats }] }
}

function readElements(markup: string, objects: ObjectTable): FormattedText | undefined {
  const written = new RunWriter()
  const open: { name: string; formats: Formats }[] = []
  let formats = noFormats
  /** Where the outermost object that is being read began, and how many elements were open there. */
  let object: { start: number; depth: number } | undefined
  for (let at = 0; at < markup.length; ) {
    const next = markup.indexOf("<", at)
    const tagAt = next < 0 ? markup.length : next
    if (tagAt > at) {
      const text = decodeEntities(markup.slice(at, tagAt))
      if (text === undefined) return undefined
      if (!object) {
        written.add(
          text.replace(objectCharacter, character => objects.characterOf(character)),
          formats,
        )
      }
      at = tagAt
      continue
    }
    tag.lastIndex = at
    const match = tag.exec(markup)
    if (!match) return undefined
    const [whole, isEnd, name = "", isEmpty] = match
    if (isEnd) {
      const element = open.pop()
      if (element?.name !== name) return undefined
      formats = element.formats
      if (object?.depth === open.length) {
        written.add(objects.characterOf(markup.slice(object.start, tag.lastIndex)), formats)
        object = undefined
      }
    } else if (!isEmpty) {
      objects.countElement()
      if (objects.isFull) return undefined
      const kind = name.toLowerCase()
      if (!object && !formatTags.includes(kind)) object = { start: at, depth: open.length }
      open.push({ name, formats })
      // The inner one of two colours is seen.
      if (!object) formats = [...formats.filter(outer => kindOf(outer) !== kind), whole]
    }
    at = tag.lastIndex
  }
  return open.length ? undefined : written.finish()
}

/** Joins pieces of text. */
export class RunWriter {
  readonly #texts: string[] = []
  readonly #runs: Run[] = []
  #length = 0

  add(text: string, formats: Formats): void {
    if (!text) return
    this.#texts.push(text)
    this.#length += text.length
    const last = this.#runs.at(-1)
    if (last && isSame(last.formats, formats)) last.end = this.#length
    else this.#runs.push({ end: this.#length, formats })
  }

  finish(): FormattedText {
    return { text: this.#texts.join(""), runs: this.#runs }
  }
}

const isSame = (a: Formats, b: Formats) =>
  a === b || (a.length === b.length && a.every((tag, place) => tag === b[place]))

/** The formats of a text, asked from its start to its end. */
export class FormatReader {
  #run = 0

  constructor(readonly source: FormattedText) {}

  /** The formats that begin or go on at a place, and where the next ones begin. */
  at(place: number): { formats: Formats; end: number } {
    const { runs } = this.source
    if (place < (runs[this.#run - 1]?.end ?? 0)) this.#run = 0
    while (this.#run < runs.length && runs[this.#run]!.end <= place) this.#run++
    return runs[this.#run] ?? { formats: noFormats, end: Number.POSITIVE_INFINITY }
  }
}

/** What two sides have made of a word's formats: each format that one of them added or took away. */
export function mergeFormats(base: Formats, theirs: Formats, ours: Formats): Formats {
  if (isSame(theirs, base) || isSame(theirs, ours)) return ours
  if (isSame(ours, base)) return theirs
  const merged = ours.filter(tag => theirs.includes(tag) || !base.includes(tag))
  // A word has one colour.
  const isColoured = merged.some(isColour)
  const added = theirs.filter(tag => !base.includes(tag) && !merged.includes(tag) && !(isColoured && isColour(tag)))
  return [...merged, ...added].sort((a, b) => orderOf(a) - orderOf(b))
}

const kindOf = (tag: string) => /\w+/.exec(tag)![0].toLowerCase()
const isColour = (tag: string) => kindOf(tag) === "span"
const orderOf = (tag: string) => formatTags.indexOf(kindOf(tag))

export function writeFormatted({ text, runs }: FormattedText, objects: ObjectTable): string {
  const written: string[] = []
  let open: Formats = noFormats
  let start = 0
  const change = (formats: Formats) => {
    let kept = 0
    while (kept < open.length && open[kept] === formats[kept]) kept++
    for (const tag of open.slice(kept).reverse()) written.push(`</${/\w+/.exec(tag)![0]}>`)
    written.push(...formats.slice(kept))
    open = formats
  }
  for (const { end, formats } of runs) {
    change(formats)
    const run = escapeMarkupText(text.slice(start, end))
    written.push(run.replace(objectCharacter, character => objects.markupOf(character)))
    start = end
  }
  change(noFormats)
  return written.join("")
}

/** How much all texts have in common at their start and their end: whole words, and no part of an element. */
export function commonMarkup(texts: readonly string[]): { start: number; end: number } {
  const [first = "", ...others] = texts
  const longest = Math.min(...texts.map(({ length }) => length))
  let start = 0
  while (start < longest && others.every(text => text.charCodeAt(start) === first.charCodeAt(start))) start++
  start = safeStart(first, start)
  let end = 0
  const isCommon = (text: string) => text.charCodeAt(text.length - 1 - end) === first.charCodeAt(first.length - 1 - end)
  while (end < longest - start && others.every(isCommon)) end++
  return { start, end: first.length - safeEnd(first, first.length - end) }
}

/** Behind the last blank before the limit that lies in no element. */
function safeStart(markup: string, limit: number): number {
  let safe = 0
  let depth = 0
  for (let at = 0; at < limit; ) {
    const tagStart = markup.indexOf("<", at)
    const textEnd = tagStart < 0 ? limit : Math.min(tagStart, limit)
    const text = depth ? "" : markup.slice(at, textEnd)
    const blank = Math.max(text.lastIndexOf(" "), text.lastIndexOf("\n"))
    if (blank >= 0) safe = at + blank + 1
    const tagEnd = textEnd < limit ? markup.indexOf(">", tagStart) : -1
    if (tagEnd < 0) break
    depth += markup[tagStart + 1] === "/" ? -1 : Number(markup[tagEnd - 1] !== "/")
    at = tagEnd + 1
  }
  return safe
}

/** Behind the first blank after the limit that lies in no element. */
function safeEnd(markup: string, limit: number): number {
  let safe = markup.length
  let depth = 0
  for (let at = markup.length; at > limit; ) {
    const tagEnd = markup.lastIndexOf(">", at - 1)
    const textStart = Math.max(tagEnd + 1, limit)
    const blank = depth ? -1 : markup.slice(textStart, at).search(/[ \n]/)
    if (blank >= 0) safe = textStart + blank + 1
    const tagStart = textStart > limit ? markup.lastIndexOf("<", tagEnd) : -1
    if (tagStart < limit) break
    depth += markup[tagStart + 1] === "/" ? 1 : -Number(markup[tagEnd - 1] !== "/")
    at = tagStart
  }
  return safe
}
