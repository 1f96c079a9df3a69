import { type ContentElement, getProjectReferenceFromElement } from "../../doc/screen/rows"
import type { AttributeValue } from "../../doc/text/attribute-registry"
import { contentTextFromElement } from "../../doc/text/content-text"
import { getCaretInContent, setCaretInContent, toggleFormatFlag } from "../caret"
import { saveContentDebounced } from "./save-content"
import { setContentText } from "./set-content-text"

/** Formats the selected text of a name or note. Without a selection the next letter typed takes the format. */
export function toggleContentAttribute(content: ContentElement, attribute: number, value?: AttributeValue): void {
  if (getProjectReferenceFromElement(content).isReadOnly()) return
  const { start, end } = getCaretInContent(content)
  if (start === end) {
    toggleFormatFlag(attribute, start, value)
    return
  }
  const text = contentTextFromElement([content])
  text.toggleAttribute(start, end, attribute, value)
  setContentText(content, text.getText())
  saveContentDebounced(content)
  setCaretInContent(content, start, end)
}
