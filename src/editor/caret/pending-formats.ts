import type { AttributeValue } from "../../doc/text/attribute-registry"

export type FormatFlags = [attributes: Set<number>, values: Map<number, AttributeValue>]

/** Formats chosen at a bare caret. They wait there for the next typed character. */
let attributes = new Set<number>()
let values = new Map<number, AttributeValue>()
let heldAt: number | undefined
/** They were chosen in or behind a word that an input method was still composing: it counts as typed only once it is done. */
let isInWord = false
/** What was chosen further up in that word, or in front of it. */
let earlier: { offset: number; flags: FormatFlags }[] = []

export function toggleFormatFlag(attribute: number, offset: number, value?: AttributeValue, isComposing = false): void {
  isInWord = isComposing
  if (offset !== heldAt) {
    if (!isComposing) earlier = []
    else if (heldAt !== undefined) earlier.push({ offset: heldAt, flags: getFormatFlags() })
    clearFormatFlags()
    heldAt = offset
  }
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
 * Hands the formats held at this offset to the callback; they are gone afterwards in any case. Of a composed word that ends
 * at `end`, only what came after the choice takes them, or else what is typed next.
 */
export function applyFormatFlags(
  offset: number,
  callback: (attributes: number[], values: Map<number, AttributeValue>, start: number) => void,
  end = offset,
): void {
  for (const { offset: from, flags } of earlier)
    if (from >= offset && from < end) callback([...flags[0]], flags[1], from)
  earlier = []
  const start = isInWord && heldAt !== undefined && heldAt > offset && heldAt <= end ? heldAt : offset
  isInWord = false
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
