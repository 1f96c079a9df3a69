import type { AttrString } from "../attr-string"
import { type AttributeValue, foundTypes, isAtomic } from "../attribute-registry"
import { breakpointsOf } from "../breakpoints"
import type { OffsetRange } from "../span-set"

interface FoundObject extends OffsetRange {
  value: AttributeValue
}

/**
 * Marks the objects found in plain text, in their order, unless they meet one that the user made: an atomic attribute
 * takes the place of its atomic neighbours, so a tag written right before a date would cost the date.
 *
 * All at once: long notes hold thousands of tags and addresses, and are read again with every letter.
 */
export function markFound(
  string: AttrString,
  id: number,
  found: readonly FoundObject[],
  replaceable: readonly number[] = foundTypes(),
): void {
  if (!found.length) return
  const spans = string.getAttributeSpans()
  const objects = spans.filter(span => isAtomic(span.attribute))
  const marked = apartFrom(
    found,
    objects.filter(span => !replaceable.includes(span.attribute)),
  )
  if (!marked.length) return
  string.breakpoints = breakpointsOf([
    ...spans.filter(span => !isAtomic(span.attribute)),
    ...apartFrom(objects, marked),
    ...marked.map(({ start, end, value }) => ({ start, end, value, attribute: id })),
  ])
}

/** Those of the ranges, which stand in the order of their ends, that neither overlap nor touch any of the others. */
function apartFrom<R extends OffsetRange>(ranges: readonly R[], others: readonly OffsetRange[]): R[] {
  const byStart = others.toSorted((a, b) => a.start - b.start)
  let next = 0
  let reach = -1
  return ranges.filter(({ start, end }) => {
    for (let other = byStart[next]; other && other.start <= end; other = byStart[++next]) {
      reach = Math.max(reach, other.end)
    }
    return reach < start
  })
}
