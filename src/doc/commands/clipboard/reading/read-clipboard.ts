import { hooks } from "../../../../metal/registries"
import { appendAll } from "../../../../org/platform/append-all"
import { isUrl } from "../../../../org/text/find-urls"
import { isWebAddress } from "../../../../org/util/link-address"
import { selectElements } from "../../../screen/select-elements"
import { parseContentText } from "../../../text/content-text"
import { isPastedItem, type PasteEntries } from "../pasted-item"
import { addMissingWords } from "./add-missing-words"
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
 * formats; words that only the plain text has are added to it. The bin holds it while it is read.
 */
export function readClipboard(bin: HTMLElement, html: string, text: string, forNote = false): PasteEntries {
  try {
    bin.replaceChildren(cleanHtml(html, text))
    const opml = forNote ? undefined : parseOpmlText(text || bin.textContent)
    if (opml) return opml
    const address = text.trim()
    const isAddress = isWebAddress(address) && isUrl(address)
    if (isAddress && bin.textContent.trim()) linkTo(address, bin)
    else if (!addMissingWords(bin, text)) return readPlainText(text)
    hooks("paste:bucket:process", { bucket: bin, $: selectElements }, ({ bucket }) => tidyOfficeContent(bucket))
    const entries = readPasted(bin, forNote, text)
    return isPlainLine(entries, text) ? readPlainText(text) : entries
  } finally {
    // Emptied before the page changes, or the browser would lay out the pasted content, too.
    bin.replaceChildren()
  }
}

/** Some programs give the text of a link as page content, and its address as plain text. */
function linkTo(address: string, content: HTMLElement): void {
  if (content.querySelector("a") || content.textContent.includes(address)) return
  const link = document.createElement("a")
  link.href = address
  content.append(appendAll(link, [...content.childNodes]))
}

/** Page content writes the blanks of a single line in many ways, plain text in one. */
function isPlainLine([line, ...others]: PasteEntries, text: string): boolean {
  if (!line || others.length || !isPastedItem(line) || text.includes("\n")) return false
  if (line.note || line.isComplete || line.name.includes("<")) return false
  return withoutBlanks(parseContentText(line.name).getPlainText()) === withoutBlanks(text)
}

const withoutBlanks = (text: string) => text.replace(/\s/g, "")
