import { hooks } from "../../../metal/registries"
import { search } from "../../../org/ports/search"
import { AttributeType } from "../attribute-registry"
import { breakpointsOf } from "../breakpoints"

/** Marks what the running search matches while a text is drawn; the string is as before afterwards. */
export function highlightSearch(): void {
  hooks.middleware("attr-string:to-element", (value, next) => {
    const { string } = value
    const ranges = search.isSearchActive() ? search.getActiveSearchQuery()?.getMatchingRanges(string) : undefined
    if (!ranges?.length) return next(value)

    const { breakpoints } = string
    const spans = string.getAttributeSpans()
    // A chip is drawn from its data: split by a match it would show twice, and be saved twice after an edit.
    const chips = spans.filter(
      ({ attribute }) => attribute === AttributeType.Date || attribute === AttributeType.Mention,
    )
    const chipAround = (offset: number) => chips.find(chip => chip.start < offset && offset < chip.end)
    const matches = ranges.map(({ start, end }) => ({
      start: chipAround(start)?.start ?? start,
      end: chipAround(end)?.end ?? end,
      attribute: AttributeType.SearchMatch,
      value: true as const,
    }))
    string.breakpoints = breakpointsOf([...spans, ...matches])
    try {
      return next(value)
    } finally {
      string.breakpoints = breakpoints
    }
  })
}
