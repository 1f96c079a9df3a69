import { escapeMarkupText } from "../../../text/markup/escape-text"
import type { PasteEntries } from "../pasted-item"
import { nestByIndentation } from "./nest-by-indentation"
import { splitLines } from "./pasted-lines"

/** Plain lines; those that are indented stand below the ones before them. */
export function readPlainText(text: string): PasteEntries {
  const lines = splitLines(joinCells(text.replaceAll("\u00a0", " ")))
  const shown = lines.filter(line => line.trim())
  const items = shown.map(line => ({ name: escapeMarkupText(line) }))
  // A title over the list of its children, as a single item is exported.
  const isTitled = lines[1] === "" && shown.length > 2 && shown.every((line, at) => /^(- | {2})/.test(line) === at > 0)
  return isTitled ? [items[0]!, nestByIndentation(items.slice(1))] : nestByIndentation(items)
}

/** Spreadsheets put a cell of several lines in quotes. Those around several cells are inches, or the like. */
function joinCells(text: string): string {
  if (!text.includes("\t") || !text.includes('"')) return text
  return text.replace(
    /(^|[\t\n])"((?:[^"\t]|"")*)"(?=([\t\n]|$))/g,
    (whole, before: string, cell: string, after: string) =>
      cell.includes("\n") && (before === "\t" || after === "\t")
        ? before + cell.replace(/\s*\n\s*/g, " ").replaceAll('""', '"')
        : whole,
  )
}
