import type { AttributeValue } from "../../doc/text/attribute-registry"
import type { SpanSet } from "../../doc/text/span-set"
import { changeOutline } from "../../doc/undo/change-outline"
import { getCaretInContent, isReversed } from "../caret"
import { toggleContentAttribute } from "../content/toggle-in-content"
import { type SymbolPair, Symbols } from "../nodes"
import { anchorEdge, type CaretEdge, focusEdge } from "./caret-edges"
import type { Editor } from "./editor"
import { type Box, Point } from "./geometry"

type Placeable = Node | { node: Node }

/** Puts the page's caret right beside a node. */
export const placer = {
  before: (place: Placeable): void => collapse(place, "setStartBefore"),
  after: (place: Placeable): void => collapse(place, "setStartAfter"),
}

/**
 * A selection inside one name or note, as plain-text offsets, taken at one moment.
 *
 * `symbol`, `reversed`, `edge` and `range` read the page's selection as it is now: use a caret right after taking it.
 */
export class Caret {
  static readonly put = placer

  constructor(
    readonly editor: Editor,
    readonly start: number,
    readonly end: number,
  ) {}

  /** The caret of the page's selection, when that lies in a name or note. */
  static get current(): Caret | undefined {
    const selection = window.getSelection()
    if (!selection?.rangeCount) return undefined
    const { startContainer } = selection.getRangeAt(0)
    const element = startContainer instanceof Element ? startContainer : startContainer.parentElement
    const content = element?.closest<HTMLElement & { editor?: Editor }>(".content")
    if (!content) return undefined
    const { start, end } = getCaretInContent(content)
    return new Caret(content.editor as Editor, start, end)
  }

  collapsed(): boolean {
    return this.start === this.end
  }

  stretched(): boolean {
    return !this.collapsed()
  }

  shift(by: number): Caret {
    return new Caret(this.editor, this.start + by, this.end + by)
  }

  get symbol(): SymbolPair | undefined {
    return Symbols.around(this)
  }

  get reversed(): boolean | undefined {
    const selection = window.getSelection()
    return selection && !selection.isCollapsed ? isReversed(selection) : undefined
  }

  get edge(): { anchor: CaretEdge; focus: CaretEdge } {
    return { anchor: anchorEdge, focus: focusEdge }
  }

  get range(): Range | undefined {
    const selection = window.getSelection()
    return selection?.rangeCount ? selection.getRangeAt(0) : undefined
  }

  get rect(): DOMRect {
    return this.editor.getSelection(this.start, this.end)!.getBoundingClientRect()
  }

  get position(): Point {
    const { x, y } = this.rect
    return new Point(x, y)
  }

  get center(): Point {
    const { x, y, width } = this.rect
    return new Point(x + width / 2, y)
  }

  get box(): Box {
    return this.editor.spanBox(this)
  }

  get text() {
    const { plainText } = this.editor
    return {
      before: plainText.slice(0, this.start),
      after: plainText.slice(this.start),
      inside: plainText.slice(this.start, this.end),
      active: this.range?.startContainer,
    }
  }

  get put(): typeof placer {
    return placer
  }

  get focus() {
    return {
      at: (offset: number) => this.editor.setCaret(offset),
      before: (node: Node) => this.editor.setCaret(this.editor.rangeOf(node).start),
      after: (node: Node) => this.editor.setCaret(this.editor.rangeOf(node).end),
    }
  }

  /** False when the text that the caret stood in is gone. */
  valid(): boolean {
    try {
      return this.editor.root?.isConnected === true && this.position !== undefined
    } catch {
      return false
    }
  }

  insert(text: string, attribute?: [attribute: number, value: AttributeValue]): void {
    this.editor.replace(this, text, attribute)
    this.focus.at(this.start + text.length)
  }

  /** Formats the selected text, and what is typed next follows it. Without a selection that takes the format. */
  toggle(attribute: number, value?: AttributeValue): void {
    const toggle = () => {
      toggleContentAttribute(this.editor.root, attribute, value)
      this.focus.at(this.editor.caret.end)
    }
    // The caret is set inside the step, so that redo brings it there too.
    if (this.collapsed()) toggle()
    else changeOutline(toggle)
  }

  format(attribute: number, value?: AttributeValue): void {
    this.editor.format(this, [attribute, value ?? true])
    this.focus.at(this.end)
  }

  get spans(): SpanSet {
    return this.editor.spans.touched(this.start, this.end)
  }
}

function collapse(place: Placeable, side: "setStartBefore" | "setStartAfter"): void {
  const node = place instanceof Node ? place : place.node
  if (!node.parentNode) return
  const range = document.createRange()
  range[side](node)
  range.collapse(true)
  const selection = window.getSelection()
  selection?.removeAllRanges()
  selection?.addRange(range)
}
