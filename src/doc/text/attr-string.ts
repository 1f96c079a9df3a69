/*
 * Keeps a text together with a sorted list of breakpoints that say where each attribute opens and
 * closes. An edit unfolds the list into spans, changes those and has breakpointsOf build a new
 * list, which sorts, merges and drops empty spans again. Queries read either the spans or the
 * opening breakpoints. Cutting and joining give new strings, but the value records in their spans
 * stay shared with the old ones.
 */
import {
  AttributeType,
  type AttributeValue,
  exclusiveGroupsOf,
  foundTypes,
  isAtomic,
  registeredKinds,
} from "./attribute-registry"
import { type Breakpoint, breakpointsOf, equalValues, spansOf } from "./breakpoints"
import type { Span } from "./span-set"

/** Names of 100,000 items are mostly plain: they share one list. Every change makes a new one. */
const noBreakpoints: Breakpoint[] = []

/** A text with its inline formats and inline objects. Offsets count UTF-16 units, as the page's selection does. */
export class AttrString {
  /**
   * Bold on 2-5 is held as true at index 2 and false at index 5. Spans of one attribute never
   * overlap here.
   */
  breakpoints: readonly Breakpoint[]

  constructor(
    public text: string,
    spans?: readonly Span[],
  ) {
    this.breakpoints = spans?.length ? breakpointsOf(spans) : noBreakpoints
  }

  /** Marks tags, phone numbers and e-mail addresses. */
  locateAllAttributes(): void {
    // An edit may have taken the "#" off a tag.
    const found = foundTypes()
    if (this.containsAttribute(({ attribute }) => found.includes(attribute))) {
      this.extractAttributes(0, this.text.length, found)
    }
    // Kinds run in the order of registration, so an object set later through setAttribute
    // displaces an earlier one that it touches.
    for (const kind of registeredKinds()) if (!kind.customizedLocation) kind.locateAttribute(this)
  }

  /**
   * Also runs a kind with customizedLocation, which locateAllAttributes passes over. Earlier marks
   * are not cleared first, and an unknown id does nothing.
   */
  locateAttribute(id: number): void {
    registeredKinds()
      .find(kind => kind.matches(id))
      ?.locateAttribute(this)
  }

  isPlain(): boolean {
    return this.breakpoints.length === 0
  }

  substring(start: number, end = this.text.length): AttrString {
    // A span that only touches the cut is left out. Cutting 5-10 turns a span 3-8 into 0-3.
    const spans = this.getAttributeSpans()
      .filter(span => span.end > start && span.start < end)
      .map(span => ({ ...span, start: Math.max(span.start, start) - start, end: Math.min(span.end, end) - start }))
    return new AttrString(this.text.slice(start, end), spans)
  }

  concatenate(other: AttrString): AttrString {
    const own = this.getAttributeSpans()
    const others = other.getAttributeSpans()
    const text = this.text + (datesWouldMerge(own, this.text.length, others) ? " " : "")
    // Measured after the blank that may have been added, so the other string's spans move along
    // with its text. The result can thus be one unit longer than both texts together.
    const shift = text.length
    const shifted = others.map(span => ({ ...span, start: span.start + shift, end: span.end + shift }))
    return new AttrString(text + other.text, [...own, ...shifted])
  }

  /** Id → value for the character at the offset. */
  getAttributesAt(offset: number): Record<number, AttributeValue> {
    const found: Record<number, AttributeValue> = {}
    for (const { index, attribute, value } of this.breakpoints) {
      if (index > offset) break
      // Where two spans of an attribute meet, the closing breakpoint stands before the opening
      // one, so deleting first cannot lose the new value.
      if (value === false) delete found[attribute]
      else found[attribute] = value
    }
    return found
  }

  /**
   * The predicate sees closing breakpoints too, so the answer can contain false.
   */
  getValuesBy(predicate: (breakpoint: Breakpoint) => boolean): (AttributeValue | false)[] {
    return this.breakpoints.filter(predicate).map(breakpoint => breakpoint.value)
  }

  getValuesByAttribute(id: number): AttributeValue[] {
    return this.openings(breakpoint => breakpoint.attribute === id).map(
      breakpoint => breakpoint.value as AttributeValue,
    )
  }

  /**
   * Ordered by where they end: with bold 0-8 and italic 2-4, italic comes first. The span objects
   * are new, their values are not.
   */
  getAttributeSpans(): Span[] {
    return spansOf(this.breakpoints)
  }

  /** Both ends count. Between two neighbours it is the one that ends there, as a caret belongs to what it follows. */
  getSpanForAttributeAt(offset: number, id: number): Span | null {
    return (
      this.getAttributeSpans().find(span => span.attribute === id && span.start <= offset && offset <= span.end) ?? null
    )
  }

  /** The attribute covers the whole range; for a bare caret: the character before it. */
  hasAttribute(start: number, end: number, id: number, value?: AttributeValue): boolean {
    // How far the range is covered so far. A caret at 5 starts from 4 and needs a span that
    // reaches 5; a caret at 0 starts from -1 and is never covered.
    let covered = start === end ? start - 1 : start
    for (const span of this.getAttributeSpans()) {
      // Records are compared by identity, so an equal copy does not match.
      if (span.attribute !== id || (value !== undefined && span.value !== value)) continue
      // Spans of one attribute come in text order, so a gap cannot be filled by a later one.
      if (span.start > covered) return false
      if (span.end > covered) covered = span.end
      if (covered >= end) return true
    }
    return false
  }

  /** Touching counts. */
  hasAttributeIntersecting(start: number, end: number, id: number): boolean {
    return this.getAttributeSpans().some(span => span.attribute === id && span.start <= end && start <= span.end)
  }

  getFirstAttributeInRangeBy(
    start: number,
    end: number,
    predicate: (breakpoint: Breakpoint) => boolean,
  ): Breakpoint | undefined {
    return this.openings(predicate).find(({ index }) => start <= index && index <= end)
  }

  getLastAttributeInRangeBy(
    start: number,
    end: number,
    predicate: (breakpoint: Breakpoint) => boolean,
  ): Breakpoint | undefined {
    return this.openings(predicate).findLast(({ index }) => start <= index && index <= end)
  }

  getNextAtomicAttributeFrom(offset: number): Breakpoint | undefined {
    return this.getFirstAttributeInRangeBy(offset, this.text.length, ({ attribute }) => isAtomic(attribute))
  }

  /**
   * Looks at where objects start, not where they end. For a tag on 3-8, offset 5 finds it here but
   * not in getNextAtomicAttributeFrom; offset 3 finds it in both.
   */
  getPreviousAtomicAttributeFrom(offset: number): Breakpoint | undefined {
    return this.getLastAttributeInRangeBy(0, offset, ({ attribute }) => isAtomic(attribute))
  }

  containsAttribute(predicate: (attribute: { attribute: number; value: AttributeValue | false }) => boolean): boolean {
    return this.breakpoints.some(({ attribute, value }) => predicate({ attribute, value }))
  }

  /**
   * Answers a position in the breakpoints list, not a text offset, or -1.
   */
  closingBreakpointIndex({ index, attribute }: Breakpoint): number {
    return this.breakpoints.findIndex(
      other => other.attribute === attribute && other.value === false && other.index > index,
    )
  }

  /** Takes the attributes off the range; what lies outside keeps them. */
  extractAttributes(start: number, end: number, ids: readonly number[]): void {
    this.setSpans(cutOut(this.getAttributeSpans(), start, end, ids))
  }

  setAttribute(start: number, end: number, id: number, value: AttributeValue = true): void {
    let spans = this.getAttributeSpans()
    // A group includes the id itself, so an older colour also gives way inside the range only and
    // keeps its ends.
    for (const group of exclusiveGroupsOf(id)) spans = cutOut(spans, start, end, group)
    // Inline objects go whole, and touching is enough: a date on 5-8 removes a tag on 0-5 but
    // leaves one on 0-4.
    if (isAtomic(id)) spans = spans.filter(span => !isAtomic(span.attribute) || span.end < start || end < span.start)
    this.setSpans([...spans, { start, end, attribute: id, value }])
  }

  removeAttribute(start: number, end: number, id: number): void {
    this.extractAttributes(start, end, [id])
  }

  toggleAttribute(start: number, end: number, id: number, value: AttributeValue = true): void {
    if (isAtomic(id)) throw new Error("Can’t toggle an atomic attribute")
    // A range covered only in part is set as a whole; the next toggle clears it. A bare caret
    // changes nothing either way.
    if (this.hasAttribute(start, end, id, value)) this.removeAttribute(start, end, id)
    else this.setAttribute(start, end, id, value)
  }

  /** Changes the records in place: every string that shares them sees it. */
  removeAttributeDataByKeys(id: number, keys: readonly string[]): void {
    for (const value of this.getValuesByAttribute(id)) {
      if (typeof value === "object") for (const key of keys) delete value[key]
    }
    // Records that differed only in the deleted keys are equal now, so touching spans may have to
    // merge.
    this.setSpans(this.getAttributeSpans())
  }

  /** Changes the record in place: every string that shares it sees it. */
  setValuesToAttributeAt(id: number, offset: number, values: Record<string, unknown>): void {
    const span = this.getSpanForAttributeAt(offset, id)
    if (!span) return
    // Needs a record as value: what is assigned to true or a number would be lost.
    Object.assign(span.value as object, values)
    this.setAttribute(span.start, span.end, id, span.value)
  }

  private openings(predicate: (breakpoint: Breakpoint) => boolean): Breakpoint[] {
    // Compares with false because 0 is a valid value, as for a colour.
    return this.breakpoints.filter(breakpoint => breakpoint.value !== false && predicate(breakpoint))
  }

  private setSpans(spans: readonly Span[]): void {
    this.breakpoints = spans.length ? breakpointsOf(spans) : noBreakpoints
  }
}

/** Equal dates that touch would be read as one. The two halves of a date share their data. */
function datesWouldMerge(before: readonly Span[], end: number, after: readonly Span[]): boolean {
  const last = before.findLast(span => span.end === end && span.attribute === AttributeType.Date)
  const first = last && after.find(span => span.start === 0 && span.attribute === AttributeType.Date)
  // Halves cut from one date hold the same record and may join again without a blank. Only
  // separate records with equal content need one.
  return first !== undefined && first.value !== last!.value && equalValues(first.value, last!.value)
}

function cutOut(spans: readonly Span[], start: number, end: number, ids: readonly number[]): Span[] {
  return spans.flatMap(span => {
    // Without the check for an empty range, a caret at 4 would split a link 0-8 into two links,
    // which breakpointsOf does not rejoin.
    if (!ids.includes(span.attribute) || span.end <= start || end <= span.start || start === end) return [span]
    // Cutting 6-10 out of 0-8 gives 0-6 and 10-8; the filter drops the second, reversed piece.
    return [
      { ...span, end: start },
      { ...span, start: end },
    ].filter(rest => rest.start < rest.end)
  })
}
