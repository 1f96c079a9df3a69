import type { AttributeValue } from "./attribute-registry"

/** Plain-text offsets in UTF-16 units; the end is exclusive. */
export interface OffsetRange {
  start: number
  end: number
}

export interface Span extends OffsetRange {
  attribute: number
  value: AttributeValue
}

/** A read-only view of spans. */
export class SpanSet {
  constructor(readonly all: readonly Span[]) {}

  /** Both ends count: a caret right after a span is at it. */
  at(offset: number): SpanSet {
    return new SpanSet(this.all.filter(span => span.start <= offset && offset <= span.end))
  }

  touched(start: number, end: number): SpanSet {
    return new SpanSet(
      this.all.filter(
        span =>
          (start <= span.start && span.start < end) ||
          (start < span.end && span.end <= end) ||
          (span.start <= start && start < span.end) ||
          (span.start < end && end <= span.end),
      ),
    )
  }

  allOf(id: number): Span[] {
    return this.all.filter(span => span.attribute === id)
  }

  firstOf(id: number): Span | undefined {
    return this.all.find(span => span.attribute === id)
  }
}
