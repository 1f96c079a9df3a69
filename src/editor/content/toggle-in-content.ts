import { type ContentElement, getProjectReferenceFromElement } from "../../doc/screen/rows"
import type { AttributeValue } from "../../doc/text/attribute-registry"
import { contentTextFromElement } from "../../doc/text/content-text"
import { changeOutline } from "../../doc/undo/change-outline"
import {
  getCaretInContent,
  offsetBefore,
  offsetBehind,
  plainTextIn,
  reverseSelection,
  setCaretInContent,
  toggleFormatFlag,
} from "../caret"
import { isComposing } from "./composition"
import { saveContent } from "./save-content"
import { setContentText } from "./set-content-text"

/** Formats the selected text of a name or note. Without a selection the next letter typed takes the format. */
export function toggleContentAttribute(content: ContentElement, attribute: number, value?: AttributeValue): void {
  if (getProjectReferenceFromElement(content).isReadOnly()) return
  const { start, end } = getCaretInContent(content)
  if (start === end) {
    const inFront = isComposing(content) ? plainTextIn(content).slice(0, start) : undefined
    toggleFormatFlag(attribute, start, value, inFront)
  } else changeOutline(() => toggleInSelection(content, attribute, value))
}

function toggleInSelection(content: ContentElement, attribute: number, value?: AttributeValue) {
  // What was typed is saved by now, which may have drawn it anew.
  const { start, end, reversed } = getCaretInContent(content)
  const text = contentTextFromElement([content]).withoutStrayFeed()
  const plain = text.getPlainText()
  text.toggleAttribute(start, end, attribute, value)
  setContentText(content, text.getText())
  // The new elements may have brought or taken guards.
  const shown = plainTextIn(content)
  setCaretInContent(content, offsetBehind(plain.slice(0, start), shown), offsetBefore(plain.slice(end), shown))
  if (reversed) reverseSelection()
  saveContent(content)
}
