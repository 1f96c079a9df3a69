import type { AttributeValue } from "../../doc/text/attribute-registry"

export type FormatFlags = [attributes: Set<number>, values: Map<number, AttributeValue>]

/** Formats chosen at a bare caret. They wait there for the next typed character. */
let attributes = new Set<number>()
let values = new Map<number, AttributeValue>()
let heldAt: number | undefined
/**
 * The text in front of them, if they were chosen in or behind a word that an input method was still composing: it counts as
 * typed only once it is done.
 */
let composed: string | undefined
/** What was chosen further up in that word, or in front of it. */
let earlier: { offset: number; composed: string | undefined; flags: FormatFlags }[] = []

export function toggleFormatFlag(attribute: number, offset: number, value?: AttributeValue, inFront?: string): void {
  if (offset !== heldAt) {
    if (inFront === undefined) earlier = []
    else if (heldAt !== undefined) earlier.push({ offset: heldAt, composed, flags: getFormatFlags() })
    clearFormatFlags()
    heldAt = offset
  }
  composed = inFront
  // Red is 0: only an absent value means "any".
  const isSame = value === undefined || !values.has(attribute) || values.get(attribute) === value
  if (attributes.has(attribute) && isSame) {
    attributes.delete(attribute)
    values.delete(attribute)
    return
  }
  attributes.add(attribute)
  if (value !== undefined) values.set(attribute, value)
}

/**
 * Hands the formats held where something was typed to the callback; they are gone afterwards in any case. Of a composed
 * word only what came after the choice takes them, or else what is typed next.
 */
export function applyFormatFlags(
  offset: number,
  callback: (attributes: number[], values: Map<number, AttributeValue>, start: number) => void,
  typed = "",
): void {
  const end = offset + typed.length
  // The keyboard may have corrected the word: what was chosen behind it stays there.
  const follow = (place: number, inFront: string | undefined) =>
    inFront === undefined || typed.startsWith(inFront.slice(offset)) ? place : offset + typed.trimEnd().length
  for (const choice of earlier) {
    const from = follow(choice.offset, choice.composed)
    if (from >= offset && from < end) callback([...choice.flags[0]], choice.flags[1], from)
  }
  earlier = []
  if (heldAt !== undefined) heldAt = follow(heldAt, composed)
  const start = composed !== undefined && heldAt !== undefined && heldAt > offset && heldAt <= end ? heldAt : offset
  composed = undefined
  if (start > offset && start === end) return
  const held = start === heldAt && attributes.size > 0 ? getFormatFlags() : undefined
  clearFormatFlags()
  heldAt = undefined
  if (held) callback([...held[0]], held[1], start)
}

export function clearFormatFlags(): void {
  attributes = new Set()
  values = new Map()
}

export const getFormatFlags = (): FormatFlags => [new Set(attributes), new Map(values)]

export function setFormatFlags(flags: FormatFlags): void {
  attributes = flags[0]
  values = flags[1]
}
