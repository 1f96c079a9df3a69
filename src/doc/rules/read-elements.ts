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

/** A tag or a comment, if there is one, and the text behind it. */
const piece =
  /(?:<(\/?)([A-Za-z][\w.-]*)((?:\s+[A-Za-z_][\w.-]*\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>|<!--[\s\S]*?-->)?([^<]*)/y
const attribute = /([A-Za-z_][\w.-]*)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

/**
 * Reads the markup of a name or note. The page and the service both ask here, so what one of them shows is what the
 * other merges. False when the markup has an error: it then stands for itself, as plain text.
 */
export function readElements<Inside>(markup: string, outside: Inside, reader: ElementReader<Inside>): boolean {
  const allowed = dropForbiddenCharacters(markup).replace(/&(?![a-z]+;)/g, "&amp;")
  const open: { name: string; inside: Inside | undefined }[] = []
  /** Nothing in an element that isn't shown. */
  let inside: Inside | undefined = outside
  for (let at = 0; at < allowed.length; ) {
    piece.lastIndex = at
    const [, isEnd, name = "", attributes, isEmpty, written = ""] = piece.exec(allowed)!
    if (piece.lastIndex === at) return false
    at = piece.lastIndex
    if (isEnd) {
      const element = open.pop()
      if (element?.name !== name || attributes || isEmpty) return false
      inside = element.inside
    } else if (name && !isEmpty) {
      const element = new MarkupElement(name)
      if (attributes && !readAttributes(attributes, element.attributes)) return false
      open.push({ name, inside })
      inside = inside !== undefined && name.toLowerCase() !== "style" ? reader.enter(element, inside) : undefined
    }
    const text = decode(written)
    if (text === undefined) return false
    if (text && inside !== undefined) reader.add(text, inside)
  }
  return !open.length
}

/** The text between the tags, piece by piece; nothing when the markup has an error. */
export function textPieces(markup: string): string[] | undefined {
  const pieces: string[] = []
  return readElements(markup, true, { enter: () => true, add: text => void pieces.push(text) }) ? pieces : undefined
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
