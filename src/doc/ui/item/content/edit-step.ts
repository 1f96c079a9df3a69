import { applyFormatFlags, getCaretInContent, nodeListsEqual } from "../../../../editor/caret"
import { letLinksFollowText, saveContentDebounced, saveEditingContent } from "../../../../editor/content"
import { Editor } from "../../../../editor/core/editor"
import { Responders } from "../../../../editor/signals"
import { hooks } from "../../../../metal/registries"
import { guides } from "../../../../org/ports/guides"
import { search } from "../../../../org/ports/search"
import type { Item } from "../../../classes/item"
import { LONGEST_TEXT } from "../../../rules/longest-text"
import type { ContentElement } from "../../../screen/rows"
import { AttributeType } from "../../../text/attribute-registry"
import { type ContentText, plainTextShownIn } from "../../../text/content-text"
import { locateLinks } from "../../../text/kinds/link"
import { isChangedElsewhereNow } from "../../../undo/from-elsewhere"

/**
 * What one input costs: the element is read once, its item marked as unsaved and one timer started. It is drawn again
 * only when what was typed changes how the text looks.
 */
export function processEdit(editor: Editor, typed: string | null): void {
  const { root } = editor
  saveContentDebounced(root)
  let text = editor.contentText
  const caret = typed ? getCaretInContent(root).end : undefined
  if (typed && caret !== undefined) {
    text = withoutOpenLine(text, caret - typed.length, caret)
    formatTyped(text, typed, caret)
  }
  letLinksFollowText(root, text, caret)
  // An address is complete once a blank follows it.
  if (typed === " ") findOwnLinks(editor.item, text, caret! - 1)
  showContent(editor, text)
  if (Responders.responders.length) Responders.send({ signal: "Edit", editor: new Editor(() => root) })
  hooks("editor:edited", { element: root, text }, undefined)
  guides.fireTrackerEvent("edit")
  // Saving divides a text that is too long. It is saved at once: a command that used the whole text before would leave
  // its end there twice. In a microtask, since no row is drawn while it is being read.
  if (isTooLong(text)) queueMicrotask(() => saveEditingContent(true))
}

/** In a text that others may be writing in, only what stands right before the caret is the user's own. */
export function findOwnLinks(item: Item | undefined, { string }: ContentText, caret: number): void {
  const isOwn = (_address: string, end: number) => end <= caret && !/\s/.test(string.text.slice(end, caret))
  locateLinks(string, item && isChangedElsewhereNow(item) ? isOwn : undefined)
}

/** Only a long text is written as markup to be measured. */
const isTooLong = (text: ContentText) =>
  text.getPlainText().length > LONGEST_TEXT / 2 && text.getText().length > LONGEST_TEXT

/** Draws the text, unless the element shows just that already. False when a feature holds it back, such as an open menu. */
export function showContent(editor: Editor, text: ContentText): boolean {
  if (showsPlainText(editor.root, text)) return true
  const fragment = text.getContentFragment()
  return showsAlready(editor.root, fragment) || editor.setContentWithCursor(fragment)
}

/** Drawing a plain text anew, only to compare, would take longer than all else here. */
const showsPlainText = (root: ContentElement, text: ContentText) =>
  plainTextShownIn(root) === text.getPlainText() && text.string.isPlain() && !search.isSearchActive()

function showsAlready(root: ContentElement, fragment: Node) {
  return nodeListsEqual(root.childNodes, fragment instanceof DocumentFragment ? fragment.childNodes : [fragment])
}

/** A second final line feed holds a note's empty last line open. Chromium drops it when that line is typed in, Firefox doesn't. */
function withoutOpenLine(text: ContentText, start: number, end: number): ContentText {
  const plain = text.getPlainText()
  return end === plain.length - 1 && plain[end] === "\n" && plain[start - 1] === "\n" ? text.substring(0, end) : text
}

function formatTyped(text: ContentText, typed: string, end: number) {
  const start = end - typed.length
  // The engine lets letters behind a date run into it. They would be lost once the date is written anew.
  const date = text.spanForAttributeAt(end, AttributeType.Date)
  if (date?.end === end && date.start < start) text.string.removeAttribute(start, end, AttributeType.Date)
  // The letter typed where a format was chosen takes it.
  applyFormatFlags(start, (attributes, values) => {
    for (const attribute of attributes) text.toggleAttribute(start, end, attribute, values.get(attribute))
  })
}
