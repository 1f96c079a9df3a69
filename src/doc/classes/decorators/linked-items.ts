import { findItemByProjectIdGlobally, findProjectIdByTruncatedProjectIdGlobally } from "../../lookups/find-items"
import { AttributeType } from "../../text/attribute-registry"
import { parseContentText } from "../../text/content-text"
import type { LinkValue } from "../../text/kinds/link"
import type { Item } from "../item"

/** The items that a text links to, each once. A link to an item inside a mirror means the item that is shown. */
export function findLinkedItems(markup: string): Item[] {
  if (!mayLinkToItems(markup)) return []
  const items = new Map<string, Item>()
  const links = parseContentText(markup).locateAttribute(AttributeType.Link).spans.allOf(AttributeType.Link)
  for (const { value } of links) {
    const id = findProjectIdByTruncatedProjectIdGlobally(shortIdOf((value as LinkValue).href))
    const item = findItemByProjectIdGlobally(id ?? "")?.toDestination()
    // A mirror can outlive its original.
    if (item?.valid) items.set(item.id, item)
  }
  return [...items.values()]
}

/** Every item is asked when it is created or edited, and hardly any has such a link. */
export function mayLinkToItems(markup = ""): boolean {
  return markup.includes("#/")
}

export function shortIdOf(address: string): string {
  try {
    // Stored links to items have no host.
    return new URL(address, "http://localhost").hash.slice("#/".length)
  } catch {
    return ""
  }
}
