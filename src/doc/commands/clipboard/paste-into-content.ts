import { getCaretInContent } from "../../../editor/caret"
import { editsName, getCurrentlyFocusedContent } from "../../../editor/content"
import { type ContentElement, getProjectReferenceFromElement } from "../../screen/rows"
import { dropForbiddenCharacters } from "../../text/markup/escape-text"
import { readCopiedItemReferences } from "./copied-references"
import { hideMirrorNotice } from "./copy-items"
import { holdsCutItems, readCutItems } from "./cut-items"
import { insertPastedItems } from "./insert-pasted"
import { getPasteBin } from "./paste-bin"
import { pasteCopiedItems } from "./paste-copied-items"
import { pasteIntoNote } from "./paste-into-note"
import { readClipboard } from "./reading/read-clipboard"

/**
 * Pastes into an item's name or note. The clipboard is read here rather than pasted by the engine, which would drop the
 * levels of lists and load pictures from their servers.
 */
export function pasteIntoContent(content: ContentElement, event: ClipboardEvent): void {
  hideMirrorNotice()
  const reference = getProjectReferenceFromElement(content)
  const isReadOnly = reference.isReadOnly()
  const isName = editsName(content)
  if (isReadOnly && !isName) event.preventDefault()
  if ((isReadOnly && !isName) || getCurrentlyFocusedContent() !== content || !event.clipboardData) return

  event.preventDefault()
  const html = event.clipboardData.getData("text/html")
  // With a page's formulas, the text has them in pieces, and often twice.
  const text = /<math\b/i.test(html) ? "" : readText(event.clipboardData)
  // A picture alone has nothing that a name could take.
  if (!html && !text) return

  const cut = isName ? readCutItems(event.clipboardData) : undefined
  const copied = cut ?? (isName && readCopiedItemReferences(html))
  if (copied && pasteCopiedItems(content, copied, getCaretInContent(content), cut !== undefined)) return
  if (!isReadOnly) {
    const bin = getPasteBin() ?? document.createElement("div")
    const entries = readClipboard(bin, html, text, !isName)
    if (isName) insertPastedItems(content, entries, holdsCutItems(event.clipboardData))
    else pasteIntoNote(content, entries, text)
  }
}

/** Office programs end the lines within a paragraph by a vertical tab. */
function readText(clipboard: DataTransfer): string {
  return dropForbiddenCharacters(clipboard.getData("text/plain").replace(/\r\n?|\v/g, "\n"))
}
