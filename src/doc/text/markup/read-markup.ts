import { decodeEntities } from "../../../org/text/plain-text"
import { AttrString } from "../attr-string"
import type { ReadableElement } from "../attribute-registry"
import { type Inherited, TextCollector } from "./collect-text"
import { dropForbiddenCharacters } from "./escape-text"
import { fromElement } from "./read-element"

export interface ReadResult {
  string: AttrString
  /** The markup could not be read and stands as plain text instead, so that nothing of it is lost. */
  failed: boolean
}

/** Reads the stored form of a name or note. Text without markup costs next to nothing. */
export function readMarkup(markup: string): ReadResult {
  if (isPlainMarkup(markup)) return { string: new AttrString(markup), failed: false }
  const allowed = dropForbiddenCharacters(markup)
  const prepared = allowed.includes("&") ? allowed.replace(/&(?![a-z]+;)/g, "&amp;") : allowed
  const string = readWritten(prepared) ?? readWithParser(prepared)
  return string ? { string, failed: false } : { string: new AttrString(markup), failed: true }
}

export const isPlainMarkup = (markup: string): boolean => !markup.includes("<") && !markup.includes("&")

const startTag = /<([A-Za-z][\w.-]*)((?:\s+[A-Za-z_][\w.-]*\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>/y
const attribute = /([A-Za-z_][\w.-]*)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

/**
 * Reads text and elements as our writer writes them: many times as fast as the XML parser, and also where there is no
 * page. Answers nothing when there is anything else.
 */
function readWritten(markup: string): AttrString | undefined {
  const collector = new TextCollector()
  const open: { endTag: string; inherited: Inherited; hidden: boolean }[] = []
  let inherited: Inherited = {}
  let hidden = false
  for (let at = 0; at < markup.length; ) {
    const next = markup.indexOf("<", at)
    const tagAt = next < 0 ? markup.length : next
    if (tagAt > at) {
      const run = decode(markup.slice(at, tagAt))
      if (run === undefined) return undefined
      if (!hidden) collector.add(run, inherited)
      at = tagAt
    } else if (markup[at + 1] === "/") {
      const element = open.pop()
      if (!element || !markup.startsWith(element.endTag, at)) return undefined
      at += element.endTag.length
      inherited = element.inherited
      hidden = element.hidden
    } else {
      startTag.lastIndex = at
      const match = startTag.exec(markup)
      if (!match) return undefined
      const [, name = "", attributes, isEmpty] = match
      at = startTag.lastIndex
      if (isEmpty) continue
      const element = new MarkupElement(name)
      if (attributes && !readAttributes(attributes, element.attributes)) return undefined
      open.push({ endTag: `</${name}>`, inherited, hidden })
      inherited = collector.enter(element, inherited)
      hidden ||= name.toLowerCase() === "style"
    }
  }
  return open.length ? undefined : collector.finish()
}

function readAttributes(written: string, into: Record<string, string>): boolean {
  for (const [, name = "", quoted, single] of written.matchAll(attribute)) {
    const value = decode(quoted ?? single ?? "")
    if (value === undefined) return false
    into[name] = value.replace(/[\t\n]/g, " ")
  }
  return true
}

class MarkupElement implements ReadableElement {
  readonly attributes: Record<string, string> = Object.create(null)

  constructor(readonly tagName: string) {}

  getAttribute(name: string): string | null {
    return this.attributes[name] ?? null
  }
}

const decode = (text: string) => decodeEntities(text.includes("\r") ? text.replace(/\r\n?/g, "\n") : text)

function readWithParser(markup: string): AttrString | undefined {
  if (typeof DOMParser === "undefined") return undefined
  const parsed = new DOMParser().parseFromString(`<root>${markup}</root>`, "text/xml")
  const [root, ...others] = parsed.childNodes
  if (!root || others.length || root.nodeName.toLowerCase() !== "root") return undefined
  try {
    return fromElement(root)
  } catch (error) {
    console.debug(error)
    return undefined
  }
}
