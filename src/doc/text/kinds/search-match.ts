import { hooks } from "../../../metal/registries"
import { appendAll } from "../../../org/platform/append-all"
import { search } from "../../../org/ports/search"
import { Attribute, AttributeType } from "../attribute-registry"
import { breakpointsOf } from "../breakpoints"

/** What the running search found. It is set while a text is drawn and never stored. */
export class SearchMatch extends Attribute {
  override toElement(_value: true, children: Node[]) {
    const element = document.createElement("span")
    element.className = "contentMatch"
    return appendAll(element, children)
  }
}

/** Marks what the running search matches while a text is drawn; the string is as before afterwards. */
export function highlightSearch(): void {
  hooks.middleware("attr-string:to-element", (value, next) => {
    const { string } = value
    const ranges = search.isSearchActive() ? search.getActiveSearchQuery()?.getMatchingRanges(string) : undefined
    if (!ranges?.length) return next(value)

    const { breakpoints } = string
    const attribute = AttributeType.SearchMatch
    const matches = ranges.map(({ start, end }) => ({ start, end, attribute, value: true as const }))
    string.breakpoints = breakpointsOf([...string.getAttributeSpans(), ...matches])
    try {
      return next(value)
    } finally {
      string.breakpoints = breakpoints
    }
  })
}
