import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromUniqueIdentifierWithTruncatedProjectIds } from "../../trees/lookups"

/** The items that a pasted list was copied from, if it is one of ours and this outline still knows all of them. */
export function readCopiedItemReferences(content: Element): Reference[] | undefined {
  const [first] = content.children
  if (first?.matches("ul")) {
    const names = [...first.children].filter(child => child.matches("li")).map(onlyName)
    return names.length ? allReferences(names) : undefined
  }
  return first?.matches(".name") ? allReferences([onlyName(content)]) : undefined
}

function onlyName(parent: Element): Element | undefined {
  const names = [...parent.children].filter(child => child.matches(".name"))
  return names.length === 1 ? names[0] : undefined
}

function allReferences(names: (Element | undefined)[]): Reference[] | undefined {
  const references: Reference[] = []
  for (const name of names) {
    const id = name?.getAttribute("data-plid")
    const reference = id ? getProjectReferenceFromUniqueIdentifierWithTruncatedProjectIds(id) : null
    if (!reference?.getExistingOrDeletedItem()) return undefined
    references.push(reference)
  }
  return references
}
