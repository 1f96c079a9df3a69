/*
 * Turns the attribute spans of a text into one readable string for tests, finding each attribute's
 * name by its number in `AttributeType`.
 */
import type { AttrString } from "../doc/text/attr-string"
import { AttributeType } from "../doc/text/attribute-registry"

/** "Bold 0-3, Link 4-9" */
export function showSpans(string: AttrString): string {
  const nameOf = (id: number) => Object.keys(AttributeType).find(name => AttributeType[name] === id)
  return string
    .getAttributeSpans()
    .map(({ attribute, start, end }) => `${nameOf(attribute)} ${start}-${end}`)
    .join(", ")
}
