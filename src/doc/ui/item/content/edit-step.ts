import { applyFormatFlags, getCaretInContent, nodeListsEqual } from "../../../../editor/caret"
import { saveContentDebounced } from "../../../../editor/content"
import { Editor } from "../../../../editor/core/editor"
import { Responders } from "../../../../editor/signals"
import { guides } from "../../../../org/ports/guides"
import type { ContentElement } from "../../../screen/rows"
import { AttributeType } from "../../../text/attribute-registry"
import type { ContentText } from "../../../text/content-text"

/**
 * What one input costs: the element is read once, its item marked as unsaved and one timer started. It is drawn again
 * only when what was typed changes how the text looks.
 */
export function processEdit(editor: Editor, typed: string | null): void {
  const { root } = editor
  saveContentDebounced(root)
  const text = editor.contentText
  if (typed) formatTyped(text, typed, getCaretInContent(root).end)
  // An address is complete once a blank follows it.
  if (typed === " ") text.locateAttribute(AttributeType.Link!)
  showContent(editor, text)
  if (Responders.responders.length) Responders.send({ signal: "Edit", editor: new Editor(() => root) })
  guides.fireTrackerEvent("edit")
}

/** Draws the text, unless the element shows just that already. */
export function showContent(editor: Editor, text: ContentText): void {
  const fragment = text.getContentFragment()
  if (!showsAlready(editor.root, fragment)) editor.setContentWithCursor(fragment)
}

function showsAlready(root: ContentElement, fragment: Node) {
  return nodeListsEqual(root.childNodes, fragment instanceof DocumentFragment ? fragment.childNodes : [fragment])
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
