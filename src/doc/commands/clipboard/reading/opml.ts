import { parseContentText } from "../../../text/content-text"
import { escapeMarkupText } from "../../../text/markup/escape-text"
import type { PastedItem, PasteEntries } from "../pasted-item"

/** Nothing when the text is no readable OPML document. */
export function parseOpmlText(text: string): PasteEntries | undefined {
  if (!text.trimStart().startsWith("<") || !text.includes("<opml")) return undefined
  const parsed = new DOMParser().parseFromString(text.replaceAll("\u00a0", " ").trim(), "text/xml")
  if (parsed.querySelector("parsererror")) return undefined
  const opml = onlyChild(parsed, "opml")
  const body = opml && onlyChild(opml, "body")
  return body && readOutlines(body)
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
      if (element.tagName !== "outline") continue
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
  const text = element.getAttribute("text") ?? element.getAttribute("title")
  const note = element.getAttribute("_note")
  const url = element.getAttribute("type")?.toLowerCase() === "link" && element.getAttribute("url")
  const item: PastedItem = { name: text ? toMarkup(text) : "", isExact: true }
  if (url) item.name += escapeMarkupText(` <${url}>`)
  if (note) item.note = toMarkup(note)
  if (element.getAttribute("_complete") === "true") item.isComplete = true
  return item
}

/** Our own exports hold markup, those of other programs plain text. */
function toMarkup(value: string): string {
  const text = parseContentText(value)
  return text.failedParse ? escapeMarkupText(value) : text.getText()
}
