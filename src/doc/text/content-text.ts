import { hooks } from "../../metal/registries"
import { isPlainMarkup } from "../../org/text/plain-text"
import { readElements } from "../rules/read-elements"
import { AttrString } from "./attr-string"
import { AttributeRegistry, AttributeType, type AttributeValue, isAtomic } from "./attribute-registry"
import "./kinds/register-kinds"
import { type Inherited, TextCollector } from "./markup/collect-text"
import { fromElement } from "./markup/read-element"
import { toElement } from "./markup/write-element"
import { toMarkup } from "./markup/write-markup"
import { type OffsetRange, type Span, SpanSet } from "./span-set"

export { escapeMarkupText } from "./markup/escape-text"
export type { OffsetRange } from "./span-set"

declare module "../../metal/keys" {
  interface HookValues {
    /** Whether page content holds formatting of ours. Steps extend the selectors. */
    "content:test": { target: Iterable<Element>; selectors: string }
  }
  interface HookAnswers {
    "content:test": boolean
  }
}

/** Puts the caret into an otherwise empty text where the engine needs a character for it. */
export const ZERO_WIDTH_SPACE = "\u200b"

/** Of the one element that holds a drawn text. */
const CONTAINER_CLASS = "innerContentContainer"

export interface Insertion extends Partial<OffsetRange> {
  text: string
  /** Set off by a blank on each side that has none. */
  shy?: boolean
  attr?: { type: number; data: AttributeValue }
}

/** An item's name or note. New content comes as a new object, except where a member says so. */
export class ContentText {
  private content: AttrString
  /** Names are read by the ten thousand for their text alone, so tags and the like are marked at the first need. */
  private located: boolean

  constructor(
    string: AttrString,
    readonly failedParse = false,
    locate = true,
  ) {
    this.content = string
    this.located = locate
    if (locate) string.locateAllAttributes()
  }

  static fromString(markup: string): ContentText {
    return parseContentText(markup)
  }

  /** Whether page content holds formatting of ours. */
  static test(elements: Iterable<Element>): boolean {
    return hooks(
      "content:test",
      { target: elements, selectors: "a, b, u, i, span.contentMatch" },
      ({ target, selectors }) => [...target].some(element => element.querySelector(selectors) !== null),
    )
  }

  get string(): AttrString {
    if (!this.located) {
      this.located = true
      this.content.locateAllAttributes()
    }
    return this.content
  }

  /** In place. */
  locateAttribute(id: number): this {
    this.string.locateAttribute(id)
    return this
  }

  get spans(): SpanSet {
    return new SpanSet(this.string.getAttributeSpans())
  }

  copy(): ContentText {
    return new ContentText(this.string)
  }

  /** Tags, phone numbers and e-mail addresses count. */
  containsFormatting(): boolean {
    return !this.string.isPlain()
  }

  /** A final line feed adds no empty line. */
  getLines(): ContentText[] {
    const { text } = this.content
    const lines: ContentText[] = []
    for (let start = 0; start < text.length; ) {
      const feed = text.indexOf("\n", start)
      const end = feed < 0 ? text.length : feed
      lines.push(this.substring(start, end))
      start = end + 1
    }
    return lines
  }

  /**
   * Two final line feeds hold an empty last line open. Once that line is filled or gone, the one that is left draws nothing.
   */
  withoutStrayFeed(): ContentText {
    const { text } = this.content
    return /[^\n]\n$|^\n$/.test(text.slice(-2)) ? this.substring(0, text.length - 1) : this
  }

  /** The stored form. */
  getText(): string {
    // Tags and the like have no markup, so in a plain text they needn't be looked for.
    return toMarkup(this.content.isPlain() && !this.content.text.includes("\ufeff") ? this.content : this.string)
  }

  getContentFragment(): Node {
    const fragment = toElement(this.string)
    if (this.isEmpty()) return fragment
    const container = document.createElement("span")
    container.className = CONTAINER_CLASS
    container.append(fragment)
    return container
  }

  getPlainText(): string {
    return this.content.text
  }

  /** The plain text with the names of the people whom it mentions. */
  getShownText(): string {
    const registry = new AttributeRegistry()
    const objects = this.content.getAttributeSpans().filter(span => isAtomic(span.attribute))
    return objects.reduceRight((text, { start, end, attribute, value }) => {
      const shown = registry.byAttribute(attribute).toPlainText(value, text.slice(start, end))
      return text.slice(0, start) + shown + text.slice(end)
    }, this.getPlainText())
  }

  isEmpty(): boolean {
    return this.content.text.length === 0
  }

  /** Whether nobody sees anything. A mention shows a name, though its stored text is a blank. */
  isBlank(): boolean {
    return !this.content.text.trim() && !this.content.getAttributeSpans().some(span => isAtomic(span.attribute))
  }

  substring(start: number, end?: number): ContentText {
    return new ContentText(this.string.substring(start, end))
  }

  concatenate(other: ContentText): ContentText {
    return new ContentText(this.string.concatenate(other.string))
  }

  insert({ text, start: from = 0, end: to = 0, shy = false, attr }: Insertion): ContentText {
    const current = this.getPlainText()
    const start = Math.min(Math.max(from, 0), current.length)
    const end = Math.min(Math.max(to, start), current.length)
    const prefix = shy && start > 0 && current[start - 1] !== " " ? " " : ""
    const suffix = shy && end < current.length && current[end] !== " " ? " " : ""
    const result = this.insertAtCaret(prefix + text + suffix, { start, end })
    const at = start + prefix.length
    if (attr) result.string.setAttribute(at, at + text.length, attr.type, attr.data)
    return result
  }

  /** The new text takes on the attributes of the character before the caret, or of the first one it replaces. */
  insertAtCaret(text: string, { start, end }: OffsetRange): ContentText {
    const inserted = new AttrString(text)
    const attributes = this.string.getAttributesAt(start === end ? start - 1 : start)
    for (const [key, value] of Object.entries(attributes)) {
      const id = Number(key)
      // A date is written anew from its data: text that became its end would be lost.
      const isObject = isAtomic(id) && id !== AttributeType.Link
      if (isObject && this.string.getAttributesAt(end)[id] !== value) continue
      inserted.setAttribute(0, text.length, id, value)
    }
    return this.replaceRange(inserted, { start, end })
  }

  insertPlainAtCaret(text: string, range: OffsetRange): ContentText {
    return this.replaceRange(new AttrString(text), range)
  }

  /** Removes the object's text with it. */
  removeAttributedStringAt(index: number, id: number): ContentText {
    const span = this.spanForAttributeAt(index, id)
    return span ? this.insertAtCaret("", span) : this
  }

  /** In place. */
  toggleAttribute(start: number, end: number, id: number, value?: AttributeValue): void {
    this.string.toggleAttribute(start, end, id, value)
  }

  hasAttributeAt(index: number, id: number): boolean {
    return this.spanForAttributeAt(index, id) !== null
  }

  spanForAttributeAt(index: number, id: number): Span | null {
    return this.string.getSpanForAttributeAt(index, id)
  }

  /** The whole text has it. */
  hasAttribute(id: number, value?: AttributeValue): boolean {
    return this.string.hasAttribute(0, this.content.text.length, id, value)
  }

  private replaceRange(text: AttrString, { start, end }: OffsetRange): ContentText {
    const before = this.string.substring(0, start)
    return new ContentText(before.concatenate(text).concatenate(this.string.substring(end)))
  }
}

/** Reads a stored name or note. One that cannot be read shows as it is stored, with `failedParse` set. */
export function parseContentText(markup: string): ContentText {
  if (isPlainMarkup(markup)) return new ContentText(new AttrString(markup), false, false)
  const collector = new TextCollector()
  const isRead = readElements<Inherited>(markup, {}, collector)
  return new ContentText(isRead ? collector.finish() : new AttrString(markup), !isRead, false)
}

/** Reads the first of the elements: an item row's editable content. */
export function contentTextFromElement(elements: ArrayLike<Node>): ContentText {
  const content = elements[0]
  if (!content) return new ContentText(new AttrString(""))
  const plain = plainTextShownIn(content)
  return new ContentText(plain === undefined ? fromElement(content) : new AttrString(plain))
}

/** The text of an editable content that shows no format. Nearly all don't, and each letter reads its text anew. */
export function plainTextShownIn({ nodeName, firstChild, lastChild }: Node): string | undefined {
  if (nodeName !== "DIV" || !firstChild || firstChild !== lastChild) return undefined
  const { className, attributes, firstChild: text, lastChild: last } = firstChild as Element
  const isContainer = className === CONTAINER_CLASS && attributes.length === 1
  return isContainer && text && text === last && text.nodeType === Node.TEXT_NODE ? (text as Text).data : undefined
}
