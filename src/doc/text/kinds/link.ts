import { appendAll } from "../../../org/platform/append-all"
import { findUrls } from "../../../org/text/find-urls"
import { isScriptAddress } from "../../../org/util/link-address"
import type { AttrString } from "../attr-string"
import { Attribute, AttributeType, type ReadableElement } from "../attribute-registry"
import { escapeMarkupAttribute } from "../markup/escape-text"
import { markFound } from "./mark-found"

export interface LinkValue {
  href: string
}

/** Phone numbers and e-mail addresses are found in the text again, so their links are read as text. */
const readAsText = /^(mailto|tel):/

export class Link extends Attribute {
  /** While a word is being typed it may still become an address, so callers say when. */
  override readonly customizedLocation = true

  override locateAttribute(string: AttrString) {
    locateLinks(string)
  }

  override matchesElement(element: ReadableElement) {
    return element.tagName.toLowerCase() === "a" && !readAsText.test(element.getAttribute("href") ?? "")
  }

  override dataByElement(element: ReadableElement): [number, LinkValue] {
    return [this.value, { href: element.getAttribute("href") ?? "" }]
  }

  override toElement({ href }: LinkValue, children: Node[]) {
    if (isScriptAddress(href)) return document.createDocumentFragment()
    const element = contentLink(href, children)
    if (isAddressOf(element.textContent, href)) drawnAsAddress.add(element)
    return element
  }

  override toMarkup({ href }: LinkValue, children: string[]) {
    return `<a href="${escapeMarkupAttribute(href)}">${children.join("")}</a>`
  }
}

/** `isWanted`: others may be typing half an address. */
export function locateLinks(
  string: AttrString,
  isWanted: (address: string, end: number) => boolean = () => true,
): void {
  const found = findUrls(string.text)
    .filter(({ start, end }) => isWanted(string.text.slice(start, end), end))
    .map(({ start, end, data }) => ({ start, end, value: data }))
  markFound(string, AttributeType.Link!, found, [AttributeType.Tag!, AttributeType.PhoneNumber!])
}

const drawnAsAddress = new WeakSet<Element>()

/** Whether the link's text was its address when it was drawn, whatever has been typed into it since. */
export const wasDrawnAsAddress = (link: Element): boolean => drawnAsAddress.has(link)

/** People leave out the scheme and the final slash. */
export function isAddressOf(text: string, href: string): boolean {
  return ["", "http://", "https://"].some(scheme => href === scheme + text || href === `${scheme}${text}/`)
}

export function contentLink(href: string, children: Node[]): HTMLAnchorElement {
  const element = document.createElement("a")
  element.className = "contentLink"
  element.target = "_blank"
  element.rel = "noreferrer"
  element.href = href
  return appendAll(element, children)
}
