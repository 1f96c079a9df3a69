import { isUrl } from "../../org/text/find-urls"
import { isFeatureOn } from "../features/feature"
import { findItemByProjectIdGlobally, findProjectIdByTruncatedProjectIdGlobally } from "../lookups/find-items"
import { templateNamedIn } from "../rules/template-button"
import type { Item } from "./item"
import { mayRead, wouldShowToOthers } from "./readers"

/** The name marks the item as a template, or as a button that uses one. */
export function isTemplate(item: Item): boolean {
  return isFeatureOn("templates") && /(^|\s)(#template(?=\s|$)|#use-template:)/.test(item.name)
}

/** Some template marker of the name is plain text rather than part of a link. */
export function hasTemplateTagOutsideLinks(item: Item): boolean {
  const { name } = item
  const marks = positions(/#(use-)?template/g, name)
  const ends = positions(/\/a>/g, name)
  const links = positions(/<a/g, name).map((start, index) => [start, ends[index] ?? -1] as const)
  const inLinks = marks.filter(mark => links.some(([start, end]) => start < mark && mark < end))
  const urls = name.split(" ").filter(word => /#(use-)?template/.test(word) && isUrl(word))
  return inLinks.length + urls.length < marks.length
}

const positions = (pattern: RegExp, text: string): number[] => [...text.matchAll(pattern)].map(match => match.index)

/** The template that the item names by "#use-template:". */
export function templateUsedBy({ name }: Item): Item | undefined {
  const shortId = templateNamedIn(name)
  const id = shortId && findProjectIdByTruncatedProjectIdGlobally(shortId)
  return (id && findItemByProjectIdGlobally(id)) || undefined
}

/**
 * Somebody has named a template here that he can't read, and that isn't in this list. Whoever takes the text over into
 * another item would have made that button himself, and copy the template for him.
 */
export function isForgedButton(item: Item): boolean {
  const shown = item.toDestination()
  const template = templateUsedBy(shown)
  return (
    !!template && !mayRead(shown.cb ?? shown.ownerId, template.toDestination()) && wouldShowToOthers(template, shown)
  )
}
