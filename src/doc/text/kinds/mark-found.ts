import type { AttrString } from "../attr-string"
import { type AttributeValue, foundTypes, isAtomic } from "../attribute-registry"

/**
 * Marks an object found in plain text, unless it meets one that the user made: setting an atomic attribute removes its
 * atomic neighbours, so a tag written right before a date would cost the date.
 */
export function markFound(
  string: AttrString,
  id: number,
  start: number,
  end: number,
  value: AttributeValue,
  replaceable = foundTypes(),
): void {
  const meetsStored = string
    .getAttributeSpans()
    .some(
      span =>
        isAtomic(span.attribute) && !replaceable.includes(span.attribute) && span.start <= end && start <= span.end,
    )
  if (!meetsStored) string.setAttribute(start, end, id, value)
}
