import type { Item } from "../../classes/item"
import { mayRead, wouldShowToOthers } from "../../classes/readers"
import { templateUsedBy } from "../../classes/templates"
import { templateNamedIn } from "../../rules/template-button"

interface TemplateLabel {
  /** Plain text: what the button offers, and what a copy is called. */
  title: string
  /** The template that the item names by "#use-template:". Without one the item is its own template. */
  source: Item | undefined
}

export function templateButtonLabel(item: Item): TemplateLabel {
  const button = item.toDestination()
  const title = button.nameInPlainText.replace(/#(use-)?template/g, "").trimStart()
  const source = templateUsedBy(button)
  if (!source) return { title, source }
  const id = `:${templateNamedIn(button.name)}`
  const at = title.indexOf(id)
  return { title: title.slice(0, at).replace(/\s$/, "") + title.slice(at + id.length), source }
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
