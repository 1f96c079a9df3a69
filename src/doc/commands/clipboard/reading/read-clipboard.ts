import { hooks } from "../../../../metal/registries"
import { selectElements } from "../../../screen/select-elements"
import { isPastedItem, type PasteEntries } from "../pasted-item"
import { hasAllWords, linesWithOtherWords, textOf } from "./all-words"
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
 * formats, but the plain text tells whether all words arrive. The bin holds the page content while it is read.
 */
export function readClipboard(bin: HTMLElement, html: string, text: string, forNote = false): PasteEntries {
  try {
    bin.replaceChildren(cleanHtml(html, text))
    const opml = forNote ? undefined : parseOpmlText(text || (bin.textContent ?? ""))
    if (opml) return opml
    if (!bin.firstChild) return readPlainText(text)
    const entries = readAllWords(bin, html, text, forNote)
    return isPlainLine(entries, text) ? readPlainText(text) : entries
  } finally {
    // Before the page changes, which would lay out all of it.
    bin.replaceChildren()
  }
}

/** The best reading of those that have all words: of the tidied content, of the content as it stands, of the plain text. */
function readAllWords(bin: HTMLElement, html: string, text: string, forNote: boolean): PasteEntries {
  // The text of a copied link is only an address, often another one than the link's own.
  const hasText = text.trim() !== "" && !(/^\s*https?:\/\/\S+\s*$/i.test(text) && bin.querySelector("a"))
  const words = hasText ? text : textOf(readPasted(bin, forNote))
  let marks = ""
  hooks("paste:bucket:process", { bucket: bin, $: selectElements }, ({ bucket }) => {
    marks = tidyOfficeContent(bucket)
  })
  const tidied = readPasted(bin, forNote)
  if (hasAllWords(`${textOf(tidied)}\n${marks}`, words)) return tidied

  bin.replaceChildren(cleanHtml(html, text))
  const untouched = readPasted(bin, forNote)
  const read = textOf(untouched)
  if (!hasText || hasAllWords(read, text)) return untouched
  const plain = readPlainText(text)
  if (hasAllWords(text, read)) return plain
  // Each has words that the other hasn't.
  return [...untouched, ...readPlainText(linesWithOtherWords(read, text).join("\n"))]
}

/** Page content writes the blanks around a single word in many ways, plain text in one. */
function isPlainLine([entry, ...others]: PasteEntries, text: string): boolean {
  if (!entry || others.length || !isPastedItem(entry) || !text.trim() || text.includes("\n")) return false
  return !entry.note && !entry.isComplete && !entry.name.includes("<")
}
