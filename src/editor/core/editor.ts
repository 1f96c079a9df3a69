import { useState } from "react"
import type { Item } from "../../doc/classes/item"
import { type ContentElement, getProjectReferenceFromElement } from "../../doc/screen/rows"
import type { AttributeValue } from "../../doc/text/attribute-registry"
import { type ContentText, contentTextFromElement } from "../../doc/text/content-text"
import type { SpanSet } from "../../doc/text/span-set"
import { hooks } from "../../metal/registries"
import {
  type CaretCoordinates,
  caretInChangedText,
  getCaretCoordinates,
  getCaretInContent,
  plainTextIn,
  rangeForOffsets,
  reverseSelection,
  setCaretInContent,
} from "../caret"
import { blurFocusedContentOrInput, getCurrentlyFocusedContent } from "../content/focused-content"
import { saveContent, saveContentDebounced } from "../content/save-content"
import { setContentText } from "../content/set-content-text"
import { DomSpans } from "../nodes"
import { Responders } from "../signals/responders"
import { Caret } from "./caret"
import { Box, OffsetRange } from "./geometry"

/** What a row adds to its editor. */
export interface EditorPlugin {
  /** After every processed input. */
  enhanceInput?(editor: Editor): void
  /** Replaces a node that is about to be shown; nothing keeps it. */
  transformHTML?(node: Node): Node | undefined
}

type Attribute = [attribute: number, value: AttributeValue]

/**
 * One editable name or note. It keeps no text of its own: the element is read on every access, so read `contentText`
 * once where several views of it are needed.
 */
export class Editor {
  constructor(
    private readonly getRoot: () => ContentElement,
    private readonly plugins: EditorPlugin[] = [],
  ) {}

  static focused(action: (editor: Editor) => void): void {
    const editor = Editor.focusedInstance
    if (editor) action(editor)
  }

  static get focusedInstance(): Editor | undefined {
    return getCurrentlyFocusedContent()?.editor
  }

  static fromNode(node: Node): Editor | null {
    const element = node instanceof Element ? node : node.parentElement
    return element?.closest<ContentElement>(".content")?.editor ?? null
  }

  /** Inside a component: the caret of the text being edited, as it moves. */
  static useFocusedCaret(): Caret | undefined {
    const [caret, setCaret] = useState<Caret | undefined>(() => Editor.focusedInstance?.caret)
    Responders.use(() => ({ respondToCaretMove: ({ editor }) => setCaret(editor.caret) }))
    return caret
  }

  get root(): ContentElement {
    return this.getRoot()
  }

  get readonly(): boolean {
    return getProjectReferenceFromElement(this.root).isReadOnly()
  }

  get writable(): boolean {
    return !this.readonly
  }

  get contentText(): ContentText {
    return contentTextFromElement([this.root])
  }

  get plainText(): string {
    return this.contentText.getPlainText()
  }

  get spans(): SpanSet {
    return this.contentText.spans
  }

  get caret(): Caret {
    const { start, end } = getCaretInContent(this.root)
    return new Caret(this, start, end)
  }

  get focused(): boolean {
    const { activeElement } = document
    return activeElement !== null && activeElement === this.root && (window.getSelection()?.rangeCount ?? 0) > 0
  }

  get blurred(): boolean {
    return !this.focused
  }

  get textBeforeCaret(): string {
    return this.plainText.slice(0, this.caret.start)
  }

  get textAfterCaret(): string {
    return this.plainText.slice(this.caret.start)
  }

  get item(): Item | undefined {
    return getProjectReferenceFromElement(this.root).getItem()
  }

  refresh(): this {
    this.setContentWithCursor(this.contentText.getContentFragment())
    return this
  }

  focusAt(position: number | "END"): void {
    this.setCaret(position === "END" ? this.plainText.length : position)
  }

  blur(): void {
    if (this.focused) blurFocusedContentOrInput()
  }

  setCaret(offset: number): void {
    setCaretInContent(this.root, offset)
  }

  updateContentText(transform: (text: ContentText) => ContentText, after?: () => void): ContentText {
    const text = transform(this.contentText)
    setContentText(this.root, text.getText())
    after?.()
    return text
  }

  update(transform: (text: ContentText) => ContentText): ContentText {
    return this.updateContentText(transform, () => this.save())
  }

  updateDebounced(transform: (text: ContentText) => ContentText): ContentText {
    return this.updateContentText(transform, () => this.saveDebounced())
  }

  save(): void {
    saveContent(this.root)
  }

  saveDebounced(): void {
    saveContentDebounced(this.root)
  }

  /** Puts text in place of a range and answers where it stands. The caret stays to the caller. */
  replace(range: { start: number; end: number }, text: string, attribute?: Attribute): OffsetRange {
    const inserted = new OffsetRange(range.start, range.start + text.length)
    this.update(content => {
      const next = content.insertAtCaret(text, range)
      if (attribute) next.string.setAttribute(inserted.start, inserted.end, ...attribute)
      return next
    })
    return inserted
  }

  format({ start, end }: { start: number; end: number }, [attribute, value]: Attribute): void {
    this.update(text => {
      text.string.setAttribute(start, end, attribute, value)
      return text
    })
  }

  /** Makes sure that a blank stands at the offset, and puts the caret beside it. */
  space(at: number): void {
    if (this.has(" ", { at })) {
      this.setCaret(at)
      return
    }
    this.update(text => text.insertPlainAtCaret(" ", { start: at, end: at }))
    this.setCaret(at + 1)
  }

  has(text: string, { at }: { at: number }): boolean {
    return this.plainText.startsWith(text, at)
  }

  getSelection(start = this.caret.start, end = start || this.caret.end): Range | null {
    return rangeForOffsets(this.root, start, end)
  }

  offsetFor(offset: number): CaretCoordinates {
    return getCaretCoordinates(this.root, offset)
  }

  /** The plain-text offsets of a node of the element. */
  rangeOf(node: Node): OffsetRange {
    const { start, end } = DomSpans.range(node)
    return new OffsetRange(start, end)
  }

  spanBox({ start, end }: { start: number; end: number }): Box {
    const from = this.offsetFor(start)
    const to = this.offsetFor(end)
    return new Box(from.left, from.top - window.scrollY, to.top + to.height - from.top, to.left - from.left)
  }

  /**
   * Shows a node in place of the element's content and keeps the caret where it is. False when a feature keeps the element
   * as it is.
   */
  setContentWithCursor(node: Node): boolean {
    let isShown = false
    hooks("editor:render", { html: node, editor: this }, ({ html }) => {
      const selection = window.getSelection()
      if (!selection) return
      isShown = true
      const { root } = this
      const caret = this.focused ? getCaretInContent(root) : undefined
      const before = caret && plainTextIn(root)
      root.replaceChildren(this._transform((plugin, value) => plugin.transformHTML?.(value), html))
      if (!caret) return
      // Guards come and go beside inline objects.
      const now = plainTextIn(root)
      const { start, end } = caretInChangedText(caret, before!, now)
      setCaretInContent(root, start, end, null, true)
      if (caret.reversed) reverseSelection()
      hooks("editor:caret-move", { editor: this, sel: selection }, undefined)
    })
    return isShown
  }

  _transform<V>(step: (plugin: EditorPlugin, value: V) => V | undefined, value: V): V {
    return this.plugins.reduce((current, plugin) => step(plugin, current) || current, value)
  }

  _enhance(): void {
    for (const plugin of this.plugins) plugin.enhanceInput?.(this)
  }
}
