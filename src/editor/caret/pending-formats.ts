import type { AttributeValue } from "../../doc/text/attribute-registry"

export type FormatFlags = [attributes: Set<number>, values: Map<number, AttributeValue>]

/** Formats chosen at a bare caret. They wait there for the next typed character. */
let attributes = new Set<number>()
let values = new Map<number, AttributeValue>()
let heldAt: number | undefined

export function toggleFormatFlag(attribute: number, offset: number, value?: AttributeValue): void {
  if (offset !== heldAt) {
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

/** Hands the formats held at this offset to the callback; they are gone afterwards in any case. */
export function applyFormatFlags(
  offset: number,
  callback: (attributes: number[], values: Map<number, AttributeValue>) => void,
): void {
  const held = offset === heldAt && attributes.size > 0 ? getFormatFlags() : undefined
  clearFormatFlags()
  heldAt = undefined
  if (held) callback([...held[0]], held[1])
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
