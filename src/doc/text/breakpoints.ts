import { AttributeType, type AttributeValue } from "./attribute-registry"
import type { Span } from "./span-set"

/** A boundary of a span. Opening ones carry the value; closing ones carry false. */
export interface Breakpoint {
  index: number
  attribute: number
  value: AttributeValue | false
}

/** The spans in the order in which they close. */
export function spansOf(breakpoints: readonly Breakpoint[]): Span[] {
  const spans: Span[] = []
  const open = new Map<number, Breakpoint>()
  for (const breakpoint of breakpoints) {
    const { index, attribute, value } = breakpoint
    if (value !== false) {
      open.set(attribute, breakpoint)
      continue
    }
    const opening = open.get(attribute)
    if (!opening) continue
    open.delete(attribute)
    spans.push({ start: opening.index, end: index, attribute, value: opening.value as AttributeValue })
  }
  return spans
}

/**
 * The one list of breakpoints for these spans: sorted by index, then by attribute, without empty spans. Spans of one
 * attribute that meet with equal values become one; links stay as they are, since two neighbours may be two links.
 */
export function breakpointsOf(spans: readonly Span[]): Breakpoint[] {
  const breakpoints: Breakpoint[] = []
  let last: Span | undefined
  const finish = () => {
    if (!last) return
    breakpoints.push({ index: last.start, attribute: last.attribute, value: last.value })
    breakpoints.push({ index: last.end, attribute: last.attribute, value: false })
  }
  for (const span of spans.toSorted((a, b) => a.attribute - b.attribute || a.start - b.start || a.end - b.end)) {
    const isLink = span.attribute === AttributeType.Link
    if (span.start >= span.end && !isLink) continue
    if (last?.attribute === span.attribute && span.start <= last.end) {
      if (!isLink && equalValues(last.value, span.value)) {
        last.end = Math.max(last.end, span.end)
        continue
      }
      last.end = span.start
    }
    finish()
    last = { ...span }
  }
  finish()
  return breakpoints.sort((a, b) => a.index - b.index || a.attribute - b.attribute)
}

export function equalValues(a: AttributeValue, b: AttributeValue): boolean {
  if (a === b) return true
  if (typeof a !== "object" || typeof b !== "object") return false
  const keys = Object.keys(a)
  return keys.length === Object.keys(b).length && keys.every(key => key in b && a[key] === b[key])
}
