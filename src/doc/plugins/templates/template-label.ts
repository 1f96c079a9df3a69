import type { Item } from "../../classes/item"
import { findItemByProjectIdGlobally, findProjectIdByTruncatedProjectIdGlobally } from "../../trees/lookups"

export interface TemplateLabel {
  /** Plain text: what the button offers, and what a copy is called. */
  title: string
  /** The template that the item names by "#use-template:". Without one the item is its own template. */
  source: Item | undefined
}

export function templateButtonLabel(item: Item): TemplateLabel {
  const name = item.toDestination().nameInPlainText
  const title = name.replace(/#(use-)?template/g, "").trimStart()
  const shortId = /#use-template:(\S*)/.exec(name)?.[1]
  const id = shortId && findProjectIdByTruncatedProjectIdGlobally(shortId)
  const source = (id && findItemByProjectIdGlobally(id)) || undefined
  if (!source) return { title, source }
  const at = title.indexOf(`:${shortId}`)
  return { title: title.slice(0, at).replace(/\s$/, "") + title.slice(at + 1 + shortId!.length), source }
}
