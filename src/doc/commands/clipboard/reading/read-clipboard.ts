import { hooks } from "../../../../metal/registries"
import { isUrl } from "../../../../org/text/find-urls"
import { isWebAddress } from "../../../../org/util/link-address"
import { selectElements } from "../../../screen/select-elements"
import { parseContentText } from "../../../text/content-text"
import { escapeMarkupAttribute } from "../../../text/markup/escape-text"
import { isPastedItem, type PasteEntries } from "../pasted-item"
import { cleanHtml } from "./clean-html"
import { tidyOfficeContent } from "./office-levels"
import { parseOpmlText } from "./opml"
import { readPlainText } from "./plain-text"
import { readPasted } from "./read-pasted"

declare module "../../../../metal/keys" {
  interface HookValues {
    /** Pasted page content is about to be read. Steps tidy it up in place. */
    "paste:bucket:process": { bucket: HTMLElement; $: typeof selectElements }
  }
}

/**
 * Reads what other programs put on the clipboard, as page content, plain text or both. The page content has levels and
 * formats, and all that is written in it arrives. The bin holds it while it is read.
 */
export function readClipboard(bin: HTMLElement, html: string, text: string, forNote = false): PasteEntries {
  try {
    bin.replaceChildren(cleanHtml(html, text))
    const opml = forNote ? undefined : parseOpmlText(text || (bin.textContent ?? ""))
    if (opml) return opml
    hooks("paste:bucket:process", { bucket: bin, $: selectElements }, ({ bucket }) => tidyOfficeContent(bucket))
    const entries = readPasted(bin, forNote, text)
    // A picture or a page of frames has no text of its own.
    return entries.length ? joinWithText(entries, text) : readPlainText(text)
  } finally {
    // Before the page changes, which would lay out all of it.
    bin.replaceChildren()
  }
}

/** Completes a single line without formats by what only the plain text tells. */
function joinWithText(entries: PasteEntries, text: string): PasteEntries {
  const [line, ...others] = entries
  if (!line || others.length || !isPastedItem(line) || line.note || line.isComplete || line.name.includes("<"))
    return entries
  // Page content writes blanks in many ways, plain text in one.
  const isSame = withoutBlanks(parseContentText(line.name).getPlainText()) === withoutBlanks(text)
  if (isSame && !text.includes("\n")) return readPlainText(text)
  // Some programs give the text of a link as page content, and its address as plain text.
  const address = text.trim()
  const isLink = !isSame && isWebAddress(address) && isUrl(address)
  return isLink ? [{ name: `<a href="${escapeMarkupAttribute(address)}">${line.name.trim()}</a>` }] : entries
}

const withoutBlanks = (text: string) => text.replace(/\s/g, "")
