import { appendAll } from "../../../org/platform/append-all"
import { findTags } from "../../../org/text/find-tags"
import type { AttrString } from "../attr-string"
import { Attribute } from "../attribute-registry"
import { escapeMarkupText } from "../markup/escape-text"
import { markFound } from "./mark-found"

export interface TagValue {
  tag: string
  className?: string
}

/** A "#" or "@" word. It has no markup: it is found again whenever the text is read. */
export class Tag extends Attribute {
  override locateAttribute(string: AttrString) {
    const found = findTags(string.text).map(({ index, tag }) => ({
      start: index,
      end: index + tag.length,
      value: { tag },
    }))
    markFound(string, this.value, found)
  }

  override toElement({ tag, className }: TagValue, children: Node[]) {
    const element = document.createElement("span")
    element.className = className ? `contentTag ${className}` : "contentTag"
    element.title = `Filter ${escapeMarkupText(tag)}`
    element.dataset.val = escapeMarkupText(tag).toLowerCase()
    // A click searches for what it shows, which a browser may have translated.
    element.translate = false
    const sigil = takeSigil(children[0], tag[0]!)
    if (sigil) element.append(sigil)
    const text = document.createElement("span")
    text.className = "contentTagText"
    appendAll(text, children)
    const nub = document.createElement("span")
    nub.className = "contentTagNub"
    element.append(text, nub)
    return element
  }
}

/** Cuts the sigil from the tag's first text, together with a copy of the format around it. */
function takeSigil(first: Node | undefined, sigil: string): Node | undefined {
  const text = first instanceof Text ? first : first?.firstChild
  if (!(text instanceof Text) || !text.data.startsWith(sigil)) return undefined
  text.deleteData(0, sigil.length)
  const node = document.createTextNode(sigil)
  if (text === first) return node
  const format = (first as Element).cloneNode(false) as Element
  format.append(node)
  return format
}
