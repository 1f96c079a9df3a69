import { escapeMarkupText } from "../../../text/markup/escape-text"
import type { PastedItem, PasteEntries } from "../pasted-item"
import { isListLine, nestByIndentation } from "./nest-by-indentation"
import { splitLines } from "./pasted-lines"

/** Plain lines; those that are indented stand below the ones before them. Our own exports come back as they were. */
export function readPlainText(text: string): PasteEntries {
  return readExportedItem(text) ?? nestByIndentation(readLines(joinCells(text)))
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

/** A line, its note in quotes, and then nothing but a list. */
const title = /^(\[COMPLETE\] )?(?!\s*- )([^\n]+)\n\n(?:"(.*?)"\n\n(?=- |$)|(?=- ))/s

/** A single item is exported as a title over the list of its children. */
function readExportedItem(text: string): PasteEntries | undefined {
  const [head, completed, name, note] = title.exec(text) ?? []
  if (!head || !name) return undefined
  const children = readLines(text.slice(head.length))
  if (!children.every(child => isListLine(child.name))) return undefined
  const item = toItem(name, note)
  if (completed) item.isComplete = true
  return children.length ? [item, nestByIndentation(children, true)] : [item]
}

function readLines(text: string): PastedItem[] {
  const lines = splitLines(text)
  const items: PastedItem[] = []
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]!
    if (!line.trim()) continue
    const note = exportedNote(lines, at)
    items.push(toItem(line, note?.join("\n").slice(1, -1)))
    at += note?.length ?? 0
  }
  return items
}

/** The lines of the quoted note below an entry of a list. */
function exportedNote(lines: string[], entry: number): string[] | undefined {
  const indent = /^ *(?=- )/.exec(lines[entry]!)?.[0]
  const margin = `${indent}  `
  if (indent === undefined || !lines[entry + 1]?.startsWith(`${margin}"`)) return undefined
  const note: string[] = []
  for (let line = lines[entry + 1]; line?.startsWith(margin); line = lines[entry + 1 + note.length]) {
    note.push(line.slice(margin.length))
    const following = lines[entry + 1 + note.length]
    const isClosed = line.endsWith('"') && (note.length > 1 || note[0] !== '"')
    if (isClosed && (!following || isListLine(following))) return note
  }
  return undefined
}

const toItem = (name: string, note?: string): PastedItem => ({
  name: escapeMarkupText(name),
  ...(note && { note: escapeMarkupText(note) }),
})
