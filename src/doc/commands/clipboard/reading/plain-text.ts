import { escapeMarkupText } from "../../../text/markup/escape-text"
import type { PasteEntries } from "../pasted-item"
import { nestByIndentation } from "./nest-by-indentation"
import { splitLines } from "./pasted-lines"

/** Plain lines; those that are indented stand below the ones before them. */
export function readPlainText(text: string): PasteEntries {
  const lines = splitLines(text).filter(line => line.trim())
  return nestByIndentation(lines.map(line => ({ name: escapeMarkupText(line) })))
}
