import type { DOMAttributes, RefObject, SyntheticEvent } from "react"
import { clearFormatFlags } from "../../../../editor/caret"
import {
  editsName,
  isComposing,
  noteCaretBeforeEdit,
  saveContent,
  saveContentDebounced,
  setComposing,
} from "../../../../editor/content"
import { Editor } from "../../../../editor/core/editor"
import { EditorInputEvent } from "../../../../editor/core/editor-input-event"
import { closeDateAutocomplete, closeTagAutocomplete, Responders } from "../../../../editor/signals"
import { hooks, ioc } from "../../../../metal/registries"
import { announce } from "../../../../org/kit/menus/announce"
import type { Item } from "../../../classes/item"
import { isMirrorRoot } from "../../../classes/mirrors/is-mirror"
import { labelOf } from "../../../classes/shown-text"
import { handleContentCopy, handleContentCut, pasteIntoContent } from "../../../commands/clipboard"
import { notifyContentFocused } from "../../../commands/selection"
import { readItemType } from "../../../layouts"
import type { ContentElement } from "../../../screen/rows"
import { AttributeType } from "../../../text/attribute-registry"
import { runInOperationBatch } from "../../../undo/batches"
import type { ItemContentEditableProps } from "./content-editable"
import { findOwnLinks, processEdit, showContent } from "./edit-step"
import { handleKeyDown } from "./key-step"
import { dropForeignText, holdLastLine } from "./native-edits"
import { CaretTracker, HoverTracker } from "./trackers"

export type TextElement = ContentElement & HTMLDivElement & { editedText?: EditedText }

/** One name or note for as long as it stands in the page. React leaves what is inside its element alone. */
export class EditedText {
  readonly element: RefObject<TextElement | null> = { current: null }
  readonly editor: Editor
  readonly caret: CaretTracker
  readonly hover: HoverTracker
  isDropping = false
  /** While features read what was typed, only the element has it: drawing the row now would replace it. */
  isReading = false
  onChange: (() => void) | undefined

  constructor(public props: ItemContentEditableProps) {
    this.editor = new Editor(() => this.element.current!, props.plugins)
    this.caret = new CaretTracker(this.editor)
    this.hover = new HoverTracker(this.editor)
  }

  /** The element shows an item from now on. Answers what ends that. */
  enter(): () => void {
    const { item, getContentText } = this.props
    const root = this.element.current!
    root.editor = this.editor
    root.editedText = this
    getContentText(item).locateAttribute(AttributeType.Link!)
    return () => {
      // A row can leave the page while it is edited, and then no blur tells of it.
      if (item.unsaved) saveContent(root)
      this.caret.blur()
      root.editor = undefined
      root.shownText = undefined
    }
  }

  isEmpty(): boolean {
    const { item, getContentText } = this.props
    const root = this.element.current
    return root ? root.textContent.trim() === "" : getContentText(item).isEmpty()
  }

  /**
   * Tells a screen reader what else the row shows. Only the focused text has it: in every row it would cost a long page
   * dear.
   */
  describeState(): void {
    const root = this.element.current!
    const { item } = this.props
    const state = stateOf(item, editsName(root))
    const above = item.isCurrentItem ? null : item.previousVisibleItem
    const hasMoved = described?.id === item.id && described.above !== above?.id
    described = { id: item.id, above: above?.id }
    if (above && hasMoved) announce(`below ${labelOf(above)}, ${state}`)
    else if (root.ariaDescription && root.ariaDescription !== state) announce(`${labelOf(item)}, ${state}`)
    root.ariaDescription = state
  }

  showStored(): void {
    const { item, getContentText } = this.props
    if (this.element.current === document.activeElement) this.describeState()
    // What the user is typing is never replaced by the stored text.
    if (isComposing(this.editor.root) || this.isDropping || this.isReading || item.unsaved) return
    const text = getContentText(item)
    // `shownText` is only what the user has seen: saving compares with it, so that others' words stay.
    if (showContent(this.editor, text)) this.editor.root.shownText = text
    this.onChange?.()
  }

  /** The last word that was typed may be an address, which no blank has finished. */
  showLinks(caret: number): void {
    const { item, getContentText } = this.props
    const text = getContentText(item)
    if (!/\S[.:]\S/.test(text.getPlainText())) return
    findOwnLinks(item, text, caret)
    this.showStored()
  }

  processInput(typed: string | null): void {
    const { item, getContentText } = this.props
    if (isComposing() && !item.isReadOnly()) saveContentDebounced(this.editor.root)
    if (isComposing() || this.isDropping) return
    // An input method can't be held back.
    if (item.isReadOnly()) {
      showContent(this.editor, getContentText(item))
    } else {
      this.editor._enhance()
      processEdit(this.editor, typed)
    }
    this.onChange?.()
  }
}

/** What had the focus last, and what was above it. Readers don't tell by themselves that a row has moved. */
let described: { id: string; above: string | undefined } | undefined

function stateOf(item: Item, isName: boolean): string {
  const type = readItemType(item)
  const kind = type !== "bullets" && ioc.maybe(`item-type-picker:${type}`)?.label.toLowerCase()
  const mirror = isMirrorRoot(item) && "mirror"
  const list = item.children.length > 0 && !item.isCurrentItem && (item.isVisuallyExpanded ? "expanded" : "collapsed")
  const note = isName && item.hasNote && "with a note"
  const facts = [`level ${item.level}`, kind, mirror, item.isCompleted && "completed", list, note]
  const words = facts.filter(fact => typeof fact === "string")
  return hooks("item:description", { item, words }, words).join(", ")
}

const on =
  <E extends Event | SyntheticEvent<TextElement>>(handle: (text: EditedText, event: E) => void) =>
  (event: E) =>
    handle((event.currentTarget as TextElement).editedText!, event)

/** What a letter fires. A text hears these by itself: React would wrap each one, and look for handlers up to the page. */
const typingEvents: Record<string, (event: any) => void> = {
  keydown: on<KeyboardEvent>(({ editor, caret }, event) => {
    // A search that was waiting for the key has taken the row off the page.
    if (!editor.root) return
    // On a busy machine the browser tells where the last letter has put the caret only after the key that leaves the text.
    caret.handleEvent()
    hooks("editor:key-down", { editor, event }, () => handleKeyDown(editor, event))
  }),
  keyup: on<KeyboardEvent>(({ editor }, event) => hooks("editor:key-up", { editor, event }, undefined)),
  input: on<InputEvent>((text, event) => {
    text.onChange?.()
    const typed = event.inputType?.startsWith("insert") ? event.data : null
    text.isReading = true
    try {
      hooks("editor:input", new EditorInputEvent(text.editor, event), () => text.processInput(typed))
    } finally {
      text.isReading = false
    }
  }),
  compositionstart: on<CompositionEvent>(({ editor }, event) =>
    hooks("editor:compositionstart", { editor, event }, () => {
      noteCaretBeforeEdit(editor.root)
      holdLastLine(editor.root, window.getSelection()?.getRangeAt(0))
      setComposing(editor.root)
    }),
  ),
  compositionend: on<CompositionEvent>((text, event) =>
    hooks("editor:compositionend", { editor: text.editor, event }, () => {
      setComposing(null)
      text.processInput(event.data)
    }),
  ),
}

/** The same functions for all texts, which find theirs by its element. */
export const textEvents: DOMAttributes<TextElement> = {
  onFocus: on((text, event) => {
    const { props, caret } = text
    // Only now, since a long page draws a thousand texts. Those that are there already aren't added again.
    for (const type in typingEvents) event.currentTarget.addEventListener(type, typingEvents[type]!)
    text.describeState()
    props.onFocus?.(event)
    caret.focus()
    notifyContentFocused(event.currentTarget)
  }),
  onBlur: on((text, event) => {
    const { props, editor, caret } = text
    event.currentTarget.ariaDescription = null
    setComposing(null)
    hooks("editor:blur", { editor, event }, () => {
      props.onBlur?.(event)
      const place = caret.blur()
      Responders.send({ signal: "Blur" })
      closeDateAutocomplete()
      saveContent(event.currentTarget)
      text.showLinks(place)
      clearFormatFlags()
      closeTagAutocomplete()
    })
  }),
  onClick: () => closeTagAutocomplete(),
  onCut: on(({ props }, event) => {
    if (props.item.isReadOnly()) event.preventDefault()
    else handleContentCut(event.currentTarget, event.nativeEvent)
  }),
  onCopy: on((_, event) => handleContentCopy(event.currentTarget, event.nativeEvent)),
  onPaste: on(({ editor }, event) =>
    hooks("editor:paste", { editor, event }, () => pasteIntoContent(event.currentTarget, event.nativeEvent)),
  ),
  onDrop: on((text, event) => {
    // The engine would already have taken the words out of the text that they come from.
    if (text.props.item.isReadOnly()) {
      event.preventDefault()
      return
    }
    if (dropForeignText(event.currentTarget, event.nativeEvent)) return
    // The engine moves the text after this event, and its input follows in the same task.
    text.isDropping = true
    // What leaves another item's text and what arrives here are one step: undone alone, either would lose the words.
    void runInOperationBatch(async () => {
      await new Promise(resolve => setTimeout(resolve))
      text.isDropping = false
      if (!text.element.current) return
      text.processInput(null)
      saveContent(text.element.current)
    })
  }),
  onMouseDown: on(({ caret }, event) => caret.press(event)),
  onMouseMove: on(({ hover }, event) => hover.move(event)),
  onMouseLeave: on(({ hover }) => hover.leave()),
}
