import { escapeMarkupAttribute, escapeMarkupText } from "../../org/text/plain-text"
import { findFirst } from "../../org/util/find-first"
import { common } from "./compare-texts"
import { type ElementReader, readElements } from "./read-elements"

/**
 * A name or note with its formats apart from its text. Dates and mentions stand in the text as one character each, so
 * that nothing can split them.
 */
export interface FormattedText {
  text: string
  /** The parts of the text, up to its end. Plain text has none. */
  spans: Span[]
}

/** A part of a text whose characters all have the same formats. */
export interface Span {
  end: number
  /** The start tags around it, from the outside inwards, as one character each. */
  formats: string
}

const plain: Span = { end: Number.POSITIVE_INFINITY, formats: "" }

/** The part in which a character lies. */
export const spanAt = ({ spans }: FormattedText, place: number): Span =>
  spans.length ? (spans[findFirst(spans.length, index => spans[index]!.end > place)] ?? plain) : plain

/** Gives each tag and each object a character, the same in all texts that share this. */
export class MarkupTable {
  readonly #characters = new Map<string, string>()
  readonly #markups = new Map<string, string>()

  /** The texts hold more than there are characters. */
  get isFull(): boolean {
    return firstCharacter + this.#characters.size > lastCharacter + 1
  }

  /** An object is known by its meaning: of two that mean the same, the later one's markup is written. */
  characterOf(meaning: string, markup = meaning): string {
    const next = Math.min(firstCharacter + this.#characters.size, lastCharacter)
    const character = this.#characters.get(meaning) ?? String.fromCharCode(next)
    this.#characters.set(meaning, character)
    this.#markups.set(character, markup)
    return character
  }

  markupOf = (character: string): string => this.#markups.get(character)!

  elementOf = (tag: string): string => /\w+/.exec(this.markupOf(tag))![0]

  sorted(tags: string[]): string {
    const order = (tag: string) => formatElements.indexOf(this.elementOf(tag))
    return tags.sort((a, b) => order(a) - order(b)).join("")
  }
}

/** Unicode leaves these to private use. Where a text has one of its own, that becomes an object, too. */
const firstCharacter = 0xe000
const lastCharacter = 0xf8ff
const ownCharacter = /[\ue000-\uf8ff]/g

/** In the order in which they lie in each other. */
const formatElements = ["b", "i", "u", "a", "span"]

interface Inside {
  formats: string
  object?: { name: string; tag: string; meaning: string | undefined; isRead: boolean }
}

export function readFormatted(markup: string, table: MarkupTable): FormattedText {
  const read: FormattedText = { text: "", spans: [] }
  const reader: ElementReader<Inside> = {
    enter({ tagName, attributes }, inside) {
      const name = tagName.toLowerCase()
      if (inside.object) return inside
      if (name === "time" || name === "mention") {
        const written = Object.entries(attributes).map(([key, value]) => `${key}="${escapeMarkupAttribute(value)}"`)
        const meaning = name === "mention" ? `mention ${attributes.id}` : undefined
        return { ...inside, object: { name, tag: `<${name} ${written.join(" ")}>`, meaning, isRead: false } }
      }
      const tag = formatTag(name, attributes)
      if (!tag) return inside
      // The inner one of two colours is seen.
      const outer = [...inside.formats].filter(each => table.elementOf(each) !== name)
      return { formats: table.sorted([...outer, table.characterOf(tag)]) }
    },
    add(text, { formats, object }) {
      // The page writes a date's text anew.
      if (object?.isRead) return
      if (object) object.isRead = true
      const markup = object && `${object.tag}${escapeMarkupText(text)}</${object.name}>`
      const added = markup ? table.characterOf(object.meaning ?? markup, markup) : withOwnCharacters(text, table)
      read.text += added
      read.spans.push({ end: read.text.length, formats })
    },
  }
  if (/[<&]/.test(markup) && readElements(markup, { formats: "" }, reader)) return read
  return { text: withOwnCharacters(markup, table), spans: [] }
}

const withOwnCharacters = (text: string, table: MarkupTable) =>
  text.replace(ownCharacter, character => table.characterOf(character))

/** Nothing for an element of which the page shows the text alone. */
function formatTag(name: string, { href = "", class: names }: Readonly<Record<string, string>>): string | undefined {
  if (name === "a") return /^(mailto|tel):/.test(href) ? undefined : `<a href="${escapeMarkupAttribute(href)}">`
  if (name === "span") return names && `<span class="${escapeMarkupAttribute(names)}">`
  return formatElements.includes(name) ? `<${name}>` : undefined
}

/** What two sides have made of a character's formats: each format that one of them added or took away. */
export function mergeFormats(base: string, theirs: string, ours: string, table: MarkupTable): string {
  if (theirs === base || theirs === ours) return ours
  if (ours === base) return theirs
  const merged = [...ours].filter(tag => theirs.includes(tag) || !base.includes(tag))
  // A word has one colour, and one link.
  const isFree = (tag: string) => !merged.some(other => table.elementOf(other) === table.elementOf(tag))
  return table.sorted([...merged, ...[...theirs].filter(tag => !base.includes(tag) && isFree(tag))])
}

/** Nothing when the markup would get longer than that. */
export function writeFormatted({ text, spans }: FormattedText, table: MarkupTable, longest: number) {
  let written = ""
  let open = ""
  let start = 0
  for (const { end, formats } of [...spans, { end: text.length, formats: "" }]) {
    const { start: kept } = common(open, formats)
    for (const tag of [...open.slice(kept)].reverse()) written += `</${table.elementOf(tag)}>`
    written += [...formats.slice(kept)].map(table.markupOf).join("")
    written += escapeMarkupText(text.slice(start, end)).replace(ownCharacter, table.markupOf)
    if (written.length > longest) return undefined
    open = formats
    start = end
  }
  return written
}
