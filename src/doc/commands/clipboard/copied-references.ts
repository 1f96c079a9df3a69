import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromUniqueIdentifierWithTruncatedProjectIds } from "../../lookups/find-items"

const IDENTIFIER = "data-plid"

/** The items that a pasted list was copied from, if it is one of ours and this outline still knows all of them. */
export function readCopiedItemReferences(html: string): Reference[] | undefined {
  if (!html.includes(IDENTIFIER)) return undefined
  // It never enters the page, so it needn't be cleaned. That would take most of the time of a large paste.
  const content = new DOMParser().parseFromString(html, "text/html").body
  const [first] = content.children
  if (first?.matches("ul")) {
    const names = copiedNames(first)
    return names.length ? allReferences(names) : undefined
  }
  return first?.matches(".name") ? allReferences([onlyName(content)]) : undefined
}

/** Rows that only led to search results have no identifier: the names are those in the lists below them. */
function copiedNames(list: Element): (Element | undefined)[] {
  return [...list.querySelectorAll(":scope > li")].flatMap(line => {
    const name = onlyName(line)
    const below = name?.hasAttribute(IDENTIFIER) ? null : line.querySelector(":scope > ul")
    return below ? copiedNames(below) : [name]
  })
}

function onlyName(parent: Element): Element | undefined {
  const names = [...parent.children].filter(child => child.matches(".name"))
  return names.length === 1 ? names[0] : undefined
}

function allReferences(names: (Element | undefined)[]): Reference[] | undefined {
  const references: Reference[] = []
  for (const name of names) {
    const id = name?.getAttribute(IDENTIFIER)
    const reference = id ? getProjectReferenceFromUniqueIdentifierWithTruncatedProjectIds(id) : null
    if (!reference?.getExistingOrDeletedItem()) return undefined
    references.push(reference)
  }
  return references
}
