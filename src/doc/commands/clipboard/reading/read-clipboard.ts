import { hooks } from "../../../../metal/registries"
import { appendAll } from "../../../../org/platform/append-all"
import { isUrl } from "../../../../org/text/find-urls"
import { isWebAddress } from "../../../../org/util/link-address"
import { selectElements } from "../../../screen/select-elements"
import { parseContentText } from "../../../text/content-text"
import { allPastedItems, isPastedItem, type PastedItem, type PasteEntries } from "../pasted-item"
import { cleanHtml } from "./clean-html"
import { tidyOfficeContent } from "./office-levels"
import { parseOpmlText } from "./opml"
import { withoutBlanks } from "./pasted-lines"
import { readPlainText } from "./plain-text"
import { readPasted } from "./read-pasted"

declare module "../../../../metal/keys" {
  interface HookValues {
    /** Pasted page content is about to be read. Steps tidy it up in place. */
    "paste:bucket:process": { bucket: HTMLElement; $: typeof selectElements }
  }
}

/**
 * Reads what other programs put on the clipboard: the page content, which has levels and formats, or the plain text if
 * that has no words. The bin holds it while it is read.
 */
export function readClipboard(bin: HTMLElement, html: string, text: string, forNote = false): PasteEntries {
  try {
    bin.replaceChildren(cleanHtml(html))
    const opml = forNote ? undefined : parseOpmlText(text || bin.textContent)
    if (opml) return opml
    if (!bin.textContent.trim()) {
      const entries = readPlainText(text)
      const [first] = entries
      // Dictation begins with the blank that sets it off. In front of every line, it would be a margin.
      if (first && isPastedItem(first) && /^ \S.*\n+\S/.test(text)) first.name = ` ${first.name.trimStart()}`
      return entries
    }
    const address = text.trim()
    if (isWebAddress(address) && isUrl(address)) linkTo(address, bin)
    hooks("paste:bucket:process", { bucket: bin, $: selectElements }, ({ bucket }) =>
      tidyOfficeContent(bucket, forNote),
    )
    const entries = readPasted(bin, forNote, text)
    // Browsers copy some blanks as no-break ones. A search for the phrase wouldn't find them.
    for (const item of allPastedItems(entries)) item.name = item.name.replaceAll("\u00a0", " ")
    const [line] = entries
    if (!line || !isPastedItem(line) || entries.length > 1 || !isSameLine(line, text)) return entries
    return line.name.includes("<") ? [withBlankOf(text, line)] : readPlainText(text)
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
function isSameLine(line: PastedItem, text: string): boolean {
  if (line.note || line.isComplete || text.includes("\n")) return false
  return withoutBlanks(parseContentText(line.name).getPlainText()) === withoutBlanks(text)
}

/** A word that is copied with the blank beside it keeps that, to be set off where it is pasted. More blanks are a margin. */
function withBlankOf(text: string, line: PastedItem): PastedItem {
  const name = parseContentText(line.name).getPlainText()
  const before = /^ \S/.test(text) && !/^\s/.test(name) ? " " : ""
  const after = /\S $/.test(text) && !/\s$/.test(name) ? " " : ""
  return { ...line, name: before + line.name + after }
}
