import { AttributeType } from "../../doc/text/attribute-registry"
import type { ContentText } from "../../doc/text/content-text"
import { isAddressOf, type LinkValue, wasDrawnAsAddress } from "../../doc/text/kinds/link"
import { findUrls } from "../../org/text/find-urls"

/**
 * Keeps links whose text was their address pointing where their text says: a corrected address must not lead to the
 * mistake. `text` is what the element is about to show, and is changed in place.
 *
 * Browsers put what is typed at the edge of a link outside it. `typedUpTo` is where that ends.
 */
export function letLinksFollowText(content: Element, text: ContentText, typedUpTo?: number): void {
  const links = content.getElementsByTagName("a")
  if (!links.length) return
  const anchors = [...links]
  const addresses = new Set(anchors.filter(wasDrawnAsAddress).map(anchor => anchor.getAttribute("href")))
  if (!addresses.size) return
  const labels = new Set(anchors.filter(anchor => !wasDrawnAsAddress(anchor)).map(anchor => anchor.textContent))
  const link = AttributeType.Link!
  const plain = text.getPlainText()

  for (const { attribute, value, start, end } of text.string.getAttributeSpans()) {
    if (attribute !== link) continue
    const { href } = value as LinkValue
    const shown = plain.slice(start, end)
    if (!addresses.has(href) || labels.has(shown)) continue
    const isUnchanged = isAddressOf(shown, href)
    const [from, to] = wordAround(plain, start, end)
    if (isUnchanged && (typedUpTo === undefined || typedUpTo <= from || typedUpTo > to)) continue

    const found = findUrls(plain.slice(from, to))
      .map(url => ({ ...url, start: from + url.start, end: from + url.end }))
      .filter(url => url.start < end && url.end > start)
    // A letter beside an address is a correction only when it makes a longer address.
    if (isUnchanged && !found.some(url => url.end - url.start > end - start)) continue
    text.string.removeAttribute(start, end, link)
    for (const url of found) {
      const address = plain.slice(url.start, url.end)
      const staysSecure = href.startsWith("https://") && address !== url.data.href
      text.string.setAttribute(url.start, url.end, link, staysSecure ? { href: `https://${address}` } : url.data)
    }
  }
}

/** Only visible ASCII signs join an address: languages without blanks go straight on after it. */
function wordAround(text: string, start: number, end: number): [from: number, to: number] {
  const joins = (place: number) => /[!-~]/.test(text[place] ?? "")
  let [from, to] = [start, end]
  while (joins(from - 1)) from--
  while (joins(to)) to++
  return [from, to]
}
