import { hooks } from "../../../metal/registries"
import { search } from "../../../org/ports/search"
import { AttributeType } from "../attribute-registry"

/** Marks what the running search matches while a text is drawn; the string is as before afterwards. */
export function highlightSearch(): void {
  hooks.middleware("attr-string:to-element", (value, next) => {
    const { string } = value
    const ranges = search.isSearchActive() ? search.getActiveSearchQuery()?.getMatchingRanges(string) : undefined
    if (!ranges?.length) return next(value)

    const { breakpoints } = string
    for (const { start, end } of ranges) string.setAttribute(start, end, AttributeType.SearchMatch)
    try {
      return next(value)
    } finally {
      string.breakpoints = breakpoints
    }
  })
}
