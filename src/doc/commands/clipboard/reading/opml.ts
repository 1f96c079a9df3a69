import { isScriptAddress, isWebAddress } from "../../../../org/util/link-address"
import { parseContentText } from "../../../text/content-text"
import { escapeMarkupAttribute, escapeMarkupText } from "../../../text/markup/escape-text"
import type { PastedItem, PasteEntries } from "../pasted-item"

/** Nothing when the text is no readable OPML document. */
export function parseOpmlText(text: string): PasteEntries | undefined {
  if (!text.trimStart().startsWith("<") || !text.includes("<opml")) return undefined
  const source = text.replaceAll("\u00a0", " ").trim()
  const parsed = new DOMParser().parseFromString(source, "text/xml")
  if (parsed.querySelector("parsererror")) return readLeniently(source)
  const opml = onlyChild(parsed, "opml")
  const body = opml && onlyChild(opml, "body")
  return body && readOutlines(body)
}

const start = /^(<[?!][^>]*>\s*)*<opml\b/
const tag = /<outline\b((?:"[^"]*"|'[^']*'|[^"'>])*)>/g

/**
 * Many programs write a bare "&", a "<" or a prefix of their own into their files. Web pages may hold all of these, but
 * know no elements that close themselves: without their ends, the feeds of a list would lie in each other.
 */
function readLeniently(source: string): PasteEntries | undefined {
  if (!start.test(source)) return undefined
  const html = source.replace(tag, (whole, attributes: string) =>
    attributes.endsWith("/") ? `<outline${attributes.slice(0, -1)}></outline>` : whole,
  )
  const first = new DOMParser().parseFromString(html, "text/html").querySelector("outline")
  return first?.parentElement ? readOutlines(first.parentElement) : undefined
}

function onlyChild(parent: ParentNode, name: string): Element | undefined {
  const found = [...parent.children].filter(child => child.tagName === name)
  return found.length === 1 ? found[0] : undefined
}

/** A loop: an exported outline may be thousands of levels deep. */
function readOutlines(body: Element): PasteEntries {
  const top: PasteEntries = []
  const waiting = [{ element: body, entries: top }]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    for (const element of next.element.children) {
      if (element.localName !== "outline") continue
      next.entries.push(readOutline(element))
      if (!element.querySelector(":scope > outline")) continue
      const entries: PasteEntries = []
      next.entries.push(entries)
      waiting.push({ element, entries })
    }
  }
  return top
}

function readOutline(element: Element): PastedItem {
  const text = element.getAttribute("text") || element.getAttribute("title")
  const note = element.getAttribute("_note")
  const url = element.getAttribute("type")?.toLowerCase() === "link" && element.getAttribute("url")
  const feed = element.getAttribute("htmlUrl") || element.getAttribute("xmlUrl") || ""
  const item: PastedItem = { name: text ? toMarkup(text) : "", isExact: true }
  if (url) item.name += escapeMarkupText(` <${url}>`)
  else if (isWebAddress(feed))
    item.name = `<a href="${escapeMarkupAttribute(feed)}">${item.name || escapeMarkupText(feed)}</a>`
  if (note) item.note = toMarkup(note)
  if (element.getAttribute("_complete") === "true") item.isComplete = true
  return item
}

/** Tags that no name holds, as in "Press <Enter/>". */
const foreignTag = /<\/?(?!(a|b|em|i|mention|span|strong|time|u)\b)[a-z][^<>]*>|<[^<>]*\/>/i

/** Our own exports hold markup, those of other programs plain text or what a browser makes of rich text. */
function toMarkup(value: string): string {
  const text = foreignTag.test(value)
    ? undefined
    : parseContentText(asWrittenHere(value).replace(mentions, asKnownHere))
  return !text || text.failedParse ? escapeMarkupText(value) : text.getText()
}

/** One with a quotation mark that doesn't close is none: a browser would drop the words behind it. */
const link = /<a\b((?:[^<>"']|"[^"<]*"|'[^'<]*')*)>([^<]*(?:<(?!\/?a\b)[^<]*)*)<\/a\s*>/gi
const linkAddress = /\shref\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"']+))/i
/** Our own exports hold no such one: of other references, such as "&#10;", they escape nothing. */
const entity = /&(?!(?:amp|lt|gt|quot|apos);)[a-z]+;/g
/** Apart from all words, or in quotation marks, an entity is what somebody has written about. */
const entityInWords = /[^\s"'`]&[a-z]+;|&[a-z]+;[^\s"'`]|^&nbsp;$/

/** Links and entities of web pages as our markup has them. */
function asWrittenHere(value: string): string {
  const isHtml = /<[a-z]/i.test(value) || entityInWords.test(value)
  return (isHtml ? value.replace(entity, decodeEntity) : value).replace(
    link,
    (_, attributes: string, words: string) => {
      const [, double, single, bare] = linkAddress.exec(attributes) ?? []
      const address = double ?? single ?? bare ?? ""
      if (!address || isScriptAddress(address)) return words
      // Names have no such links: mail addresses and phone numbers are found in their text.
      const [, contact] = /^(?:mailto|tel):([^?]*)/i.exec(address) ?? []
      if (contact === undefined) return `<a href="${address.replaceAll('"', "&quot;")}">${words}</a>`
      return words.includes(contact) ? words : `${words} &lt;${contact}&gt;`
    },
  )
}

function decodeEntity(written: string): string {
  const field = document.createElement("textarea")
  field.innerHTML = written
  return field.value === written ? written : escapeMarkupText(field.value.replace("\u00a0", " "))
}

const mentions = /<mention\s[^<>]*>([^<]*)<\/mention>/g

/** Another account may not know the person. On another server the number may be somebody else's. */
function asKnownHere(mention: string, name: string): string {
  const isKnown = parseContentText(mention).getShownText() === parseContentText(name).getPlainText()
  // Earlier exports have a blank for the name.
  return isKnown || !name.trim() ? mention : name
}
