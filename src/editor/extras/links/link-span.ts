import type { Item } from "../../../doc/classes/item"
import type { Reference } from "../../../doc/classes/reference"
import { shownName } from "../../../doc/classes/shown-text"
import { addressToStore } from "../../../doc/commands/location"
import { getProjectReferenceFromElement, nameContent, noteToEdit } from "../../../doc/screen/rows"
import { AttributeType } from "../../../doc/text/attribute-registry"
import type { LinkValue } from "../../../doc/text/kinds/link"
import type { OffsetRange, SpanSet } from "../../../doc/text/span-set"
import { changeOutline } from "../../../doc/undo/change-outline"
import { passBlank, plainTextIn } from "../../caret"
import { editsName } from "../../content"
import { type Box, type Caret, Editor, type Point } from "../../core"
import { DomSpans } from "../../nodes"
import { Hyperlink } from "./hyperlink"

/** A caret, or a node under the pointer, with the spans there. */
export interface SpansHolder {
  editor: Editor
  spans: SpanSet
}

/** A link in a name or note, or the text that is about to become one. */
export class LinkSpan {
  /** As it was when the span was taken. */
  readonly text: string

  private readonly item: Reference
  private readonly isInName: boolean

  constructor(
    private readonly span: OffsetRange & { value: LinkValue },
    private drawn: Editor,
  ) {
    this.text = plainTextIn(drawn.root).slice(span.start, span.end)
    this.item = getProjectReferenceFromElement(drawn.root)
    this.isInName = editsName(drawn.root)
  }

  /** The row is drawn anew when another device has moved the item. */
  get editor(): Editor {
    if (!this.drawn.root?.isConnected) {
      const row = this.item.getElement()
      this.drawn = (row && (this.isInName ? nameContent(row) : noteToEdit(row)))?.editor ?? this.drawn
    }
    return this.drawn
  }

  static targetedIn({ spans }: SpansHolder): boolean {
    return spans.firstOf(AttributeType.Link) !== undefined
  }

  static missedIn(holder: SpansHolder): boolean {
    return !LinkSpan.targetedIn(holder)
  }

  static from({ editor, spans }: SpansHolder): LinkSpan {
    const part = spans.firstOf(AttributeType.Link)
    if (!part) throw new Error(`Provided spans holder doesn't contain a span of type ${AttributeType.Link}.`)
    // A format that covers some of a link may split its element.
    const links = editor.spans.allOf(AttributeType.Link)
    const { start, end, value } = links.find(link => link.start <= part.start && part.end <= link.end) ?? part
    return new LinkSpan({ start, end, value: value as LinkValue }, editor)
  }

  static fromNode(node: Node, action: (span: LinkSpan) => void): void {
    const editor = Editor.fromNode(node)
    const holder = editor && { editor, spans: DomSpans.spans(node) }
    if (holder && LinkSpan.targetedIn(holder)) action(LinkSpan.from(holder))
  }

  static fromCaret({ editor, start, end }: Caret, value: LinkValue): LinkSpan {
    return new LinkSpan({ start, end, value }, editor)
  }

  get href(): string {
    return this.span.value.href
  }

  get link(): Hyperlink {
    return new Hyperlink(this.href)
  }

  get box(): Box {
    return this.editor.spanBox(this.range ?? this.span)
  }

  get position(): Point {
    return this.box.bottom.left
  }

  valid(): boolean {
    return this.range !== undefined
  }

  focus(): void {
    const { range } = this
    if (range) this.editor.setCaret(range.end)
  }

  /** Blanks at the ends of the old text stay, outside the link: they part it from the words beside it. */
  update({ text, value }: { text: string; value: LinkValue }): void {
    const { range, editor } = this
    if (!range) return
    const old = this.text.trim() || this.text
    const start = range.start + this.text.indexOf(old)
    const words = { start, end: start + old.length }
    // Undo brings the caret back to where it is now: inside the link, letters typed there would change that.
    passBlank(editor.root, range.end)
    // The caret is set inside the step, so that redo brings it there too.
    changeOutline(() => {
      // Replacing unchanged text would level the formats inside it.
      if (text === old) editor.format(words, [AttributeType.Link, value])
      else editor.replace(words, text, [AttributeType.Link, value])
      passBlank(editor.root, start + text.length)
    })
  }

  /** The text stays. */
  destroy(): void {
    const { range, editor } = this
    if (!range) return
    changeOutline(() => {
      editor.update(text => {
        text.string.removeAttribute(range.start, range.end, AttributeType.Link)
        return text
      })
      editor.setCaret(range.end)
    })
  }

  /** Where the text stands now: another device may have edited the item since the span was taken. */
  private get range(): OffsetRange | undefined {
    const { root } = this.editor
    if (!root?.isConnected) return undefined
    const all = plainTextIn(root)
    if (all.startsWith(this.text, this.span.start)) return this.span
    const start = all.indexOf(this.text)
    return start >= 0 && start === all.lastIndexOf(this.text) ? { start, end: start + this.text.length } : undefined
  }
}

/** Replaces a range by an item's name as a link, and saves. */
export function insertLinkTo(item: Item, address: string, editor: Editor, range: OffsetRange): OffsetRange {
  // A link without text would not exist.
  const name = shownName(item).replaceAll("\ufeff", "") || (item.isMainDocumentRoot ? "Home" : "Untitled")
  return editor.replace(range, name, [AttributeType.Link, { href: addressToStore(address) }])
}
