import {
  applyFormatFlags,
  getCaretInContent,
  meetTextAhead,
  nodeListsEqual,
  offsetBehind,
  plainTextIn,
  setCaretInContent,
  textNodesIn,
} from "../../../../editor/caret"
import { letLinksFollowText, saveContentDebounced, saveEditingContent } from "../../../../editor/content"
import { Editor } from "../../../../editor/core/editor"
import { Responders } from "../../../../editor/signals"
import { hooks } from "../../../../metal/registries"
import { guides } from "../../../../org/ports/guides"
import { search } from "../../../../org/ports/search"
import type { Item } from "../../../classes/item"
import { LONGEST_TEXT } from "../../../rules/longest-text"
import type { ContentElement } from "../../../screen/rows"
import { AttributeType, type AttributeValue } from "../../../text/attribute-registry"
import { type ContentText, plainTextShownIn } from "../../../text/content-text"
import { locateLinks } from "../../../text/kinds/link"
import { isChangedElsewhereNow } from "../../../undo/from-elsewhere"

/**
 * What one input costs: the element is read once, its item marked as unsaved and one timer started. It is drawn again
 * only when what was typed changes how the text looks.
 */
export function processEdit(editor: Editor, inserted: string | null): void {
  const { root } = editor
  saveContentDebounced(root)
  keepLines(root)
  let text = editor.contentText.withoutStrayFeed()
  const caret = inserted ? getCaretInContent(root).end : undefined
  // Android's keyboards also compose words that are there already, with the caret in front of them.
  const typed = inserted && text.getPlainText().endsWith(inserted, caret) ? inserted : null
  if (typed && caret !== undefined) formatTyped(text, typed, caret)
  const change = typed ? meetTextAhead(root, typed, caret!) : undefined
  if (change) text = text.insertAtCaret(change.text, change)
  letLinksFollowText(root, text, caret)
  // An address is complete once a blank follows it.
  if (typed === " ") findOwnLinks(editor.item, text, caret! - 1)
  showContent(editor, text)
  // Equal signs on both sides of the caret leave it open where it belongs.
  if (change) setCaretInContent(root, offsetBehind(text.getPlainText().slice(0, change.caret), plainTextIn(root)))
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

const BLOCKS = "div, p, li, td, th, pre, blockquote, h1, h2, h3, h4, h5, h6"

/**
 * Text expanders and dictation insert lines as blocks, and the engine holds an emptied last line open by a `<br>`. Neither
 * is stored: without line feeds, the lines would run together.
 */
function keepLines(root: ContentElement) {
  if (!root.querySelector(`br, ${BLOCKS}`)) return
  for (const lineBreak of root.querySelectorAll("br")) lineBreak.replaceWith("\n")
  const blockOf = (text: Text) => text.parentElement!.closest(BLOCKS)!
  let last: Text | undefined
  for (const text of textNodesIn(root)) {
    const block = blockOf(text)
    if (last && block !== blockOf(last) && !last.data.endsWith("\n")) {
      if (block.contains(last)) blockOf(last).after("\n")
      else block.before("\n")
    }
    if (text.data) last = text
  }
}

function formatTyped(text: ContentText, typed: string, end: number) {
  const start = end - typed.length
  // The engine lets letters behind a date run into it. They would be lost once the date is written anew.
  const date = text.spanForAttributeAt(end, AttributeType.Date)
  if (date?.end === end && date.start < start) text.string.removeAttribute(start, end, AttributeType.Date)
  // The letter typed where a format was chosen takes it.
  const format = (attributes: number[], values: Map<number, AttributeValue>, from: number) => {
    for (const attribute of attributes) text.toggleAttribute(from, end, attribute, values.get(attribute))
  }
  applyFormatFlags(start, format, typed)
}
