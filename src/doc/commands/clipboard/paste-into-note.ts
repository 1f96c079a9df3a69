import type { ContentElement } from "../../screen/rows"
import { AttributeType } from "../../text/attribute-registry"
import { parseContentText } from "../../text/content-text"
import { escapeMarkupText } from "../../text/markup/escape-text"
import { changeOutline } from "../../undo/change-outline"
import { joinAtCaret, placeCaretBehind, show } from "./insert-pasted"
import { allPastedItems, type PasteEntries } from "./pasted-item"

/** A note takes all lines as its own text; several formatted ones each with a line feed. */
export function pasteIntoNote(content: ContentElement, entries: PasteEntries, plainText: string): void {
  const lines = allPastedItems(entries).flatMap(({ name, note }) => (note ? [name, note] : [name]))
  const isFormatted = lines.some(line => line.includes("<"))
  const plain = escapeMarkupText(plainText)
  // It has the blanks and bullets as they were, but not always all lines.
  let place = 0
  const isWhole = lines.every(line => (place = plain.indexOf(line.trim(), place)) >= 0)
  const plainMarkup = isWhole ? plain : lines.join("\n")
  // A single one may go into the middle of a sentence.
  const lineEnd = lines.length > 1 ? "\n" : ""
  const pasted = parseContentText(isFormatted ? lines.map(line => line + lineEnd).join("") : plainMarkup)
  if (!isFormatted) pasted.locateAttribute(AttributeType.Link)

  changeOutline(() => {
    const joined = joinAtCaret(content, pasted)
    if (!joined) return
    show(content, joined.combined)
    placeCaretBehind(content, joined.before, pasted)
  })
}
