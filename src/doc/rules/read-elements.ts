import { decodeEntities, dropForbiddenCharacters } from "../../org/text/plain-text"

/** An element of stored markup. */
export class MarkupElement {
  readonly attributes: Record<string, string> = Object.create(null)

  constructor(readonly tagName: string) {}

  getAttribute(name: string): string | null {
    return this.attributes[name] ?? null
  }
}

/** Takes what stands in markup, with what holds inside the elements around it. */
export interface ElementReader<Inside> {
  enter(element: MarkupElement, inside: Inside): Inside
  add(text: string, inside: Inside): void
}

const startTag = /<([A-Za-z][\w.-]*)((?:\s+[A-Za-z_][\w.-]*\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>/y
const endTag = /<\/([A-Za-z][\w.-]*)\s*>/y
const attribute = /([A-Za-z_][\w.-]*)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

/**
 * Reads the markup of a name or note. The page and the service both ask here, so what one of them shows is what the
 * other merges. False when the markup has an error: it then stands for itself, as plain text.
 */
export function readElements<Inside>(markup: string, outside: Inside, reader: ElementReader<Inside>): boolean {
  const allowed = dropForbiddenCharacters(markup).replace(/&(?![a-z]+;)/g, "&amp;")
  const open: { name: string; inside: Inside; isHidden: boolean }[] = []
  let inside = outside
  let isHidden = false
  for (let at = 0; at < allowed.length; ) {
    const next = allowed.indexOf("<", at)
    const tagAt = next < 0 ? allowed.length : next
    if (tagAt > at) {
      const text = decode(allowed.slice(at, tagAt))
      if (text === undefined) return false
      if (!isHidden) reader.add(text, inside)
      at = tagAt
      continue
    }
    if (allowed.startsWith("<!--", at)) {
      const end = allowed.indexOf("-->", at + 4)
      if (end < 0) return false
      at = end + 3
      continue
    }
    const isEnd = allowed[at + 1] === "/"
    const tag = isEnd ? endTag : startTag
    tag.lastIndex = at
    const match = tag.exec(allowed)
    if (!match) return false
    at = tag.lastIndex
    const [, name = "", attributes, isEmpty] = match
    if (isEnd) {
      const element = open.pop()
      if (element?.name !== name) return false
      ;({ inside, isHidden } = element)
    } else if (!isEmpty) {
      const element = new MarkupElement(name)
      if (attributes && !readAttributes(attributes, element.attributes)) return false
      open.push({ name, inside, isHidden })
      inside = reader.enter(element, inside)
      isHidden ||= name.toLowerCase() === "style"
    }
  }
  return !open.length
}

function readAttributes(written: string, into: Record<string, string>): boolean {
  for (const [, name = "", quoted, single] of written.matchAll(attribute)) {
    const value = decode(quoted ?? single ?? "")
    if (value === undefined) return false
    into[name] = value.replace(/[\t\n]/g, " ")
  }
  return true
}

const decode = (text: string) => decodeEntities(text.includes("\r") ? text.replace(/\r\n?/g, "\n") : text)
