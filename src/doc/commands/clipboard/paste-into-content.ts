import { getCaretInContent } from "../../../editor/caret"
import { editsName, getCurrentlyFocusedContent } from "../../../editor/content"
import { hooks } from "../../../metal/registries"
import { type ContentElement, getProjectReferenceFromElement } from "../../screen/rows"
import { selectElements } from "../../screen/select-elements"
import { dropForbiddenCharacters } from "../../text/markup/escape-text"
import { readCopiedItemReferences } from "./copied-references"
import { hideMirrorNotice } from "./copy-items"
import { insertPastedItems } from "./insert-pasted"
import { getPasteBin } from "./paste-bin"
import { pasteCopiedItems } from "./paste-copied-items"
import { pasteIntoNote } from "./paste-into-note"
import { isPastedItem, type PasteEntries } from "./pasted-item"
import { cleanHtml } from "./reading/clean-html"
import { tidyOfficeContent } from "./reading/office-levels"
import { parseOpmlText } from "./reading/opml"
import { readPlainText } from "./reading/plain-text"
import { readPasted } from "./reading/read-pasted"

declare module "../../../metal/keys" {
  interface HookValues {
    /** Pasted page content is about to be read. Steps tidy it up in place. */
    "paste:bucket:process": { bucket: HTMLElement; $: typeof selectElements }
  }
}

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
  const text = readText(event.clipboardData)
  // A picture alone has nothing that a name could take.
  if (!html && !text) return

  const copied = isName && readCopiedItemReferences(html)
  if (copied) pasteCopiedItems(content, copied, getCaretInContent(content))
  else if (!isReadOnly) {
    const entries = readEntries(html, text, !isName)
    if (isName) insertPastedItems(content, entries)
    else pasteIntoNote(content, entries, text)
  }
}

function readEntries(html: string, text: string, forNote: boolean): PasteEntries {
  const bin = getPasteBin() ?? document.createElement("div")
  try {
    bin.replaceChildren(cleanHtml(html))
    return readBin(bin, text, forNote)
  } finally {
    // Before the page changes, which would lay out all of it.
    bin.replaceChildren()
  }
}

function readBin(bin: HTMLElement, text: string, forNote: boolean): PasteEntries {
  const opml = forNote ? undefined : parseOpmlText(text || (bin.textContent ?? ""))
  if (opml) return opml
  if (!bin.firstChild) return readPlainText(text)
  hooks("paste:bucket:process", { bucket: bin, $: selectElements }, ({ bucket }) => tidyOfficeContent(bucket))
  const entries = readPasted(bin, forNote)
  return isPlainLine(entries, text) ? readPlainText(text) : entries
}

/** Page content writes the blanks around a single word in many ways, plain text in one. */
function isPlainLine([entry, ...others]: PasteEntries, text: string): boolean {
  if (!entry || others.length || !isPastedItem(entry) || !text.trim() || text.includes("\n")) return false
  return !entry.note && !entry.isComplete && !entry.name.includes("<")
}

/** Office programs end the lines within a paragraph by a vertical tab. */
function readText(clipboard: DataTransfer): string {
  return dropForbiddenCharacters(clipboard.getData("text/plain").replace(/\r\n?|\v/g, "\n"))
}
