import type { Item } from "../../classes/item"
import { mayRead, wouldShowToOthers } from "../../classes/readers"
import { findItemByProjectIdGlobally, findProjectIdByTruncatedProjectIdGlobally } from "../../lookups/find-items"
import { templateNamedIn } from "../../rules/template-button"

interface TemplateLabel {
  /** Plain text: what the button offers, and what a copy is called. */
  title: string
  /** The template that the item names by "#use-template:". Without one the item is its own template. */
  source: Item | undefined
}

export function templateButtonLabel(item: Item): TemplateLabel {
  const name = item.toDestination().nameInPlainText
  const title = name.replace(/#(use-)?template/g, "").trimStart()
  const shortId = templateNamedIn(item.toDestination().name)
  const id = shortId && findProjectIdByTruncatedProjectIdGlobally(shortId)
  const source = (id && findItemByProjectIdGlobally(id)) || undefined
  if (!source) return { title, source }
  const at = title.indexOf(`:${shortId}`)
  return { title: title.slice(0, at).replace(/\s$/, "") + title.slice(at + 1 + shortId!.length), source }
}

/**
 * Others write in shared lists, too, and a button can name any item. What isn't in the list is copied there only if all
 * who have named it on the way, in the button or in mirrors, can read it.
 */
export function mayUse(button: Item, source: Item): boolean {
  const template = source.toDestination()
  const place = button.toSource()
  const way = [place, button.toDestination(), source].filter(item => item !== template)
  // Nobody has chosen the place of a backlink.
  const isNamed = !button.isBacklink && way.every(({ cb }) => mayRead(cb, template))
  return isNamed || !wouldShowToOthers(template, place.parent ?? place)
}
