import { escapeMarkupText } from "../../../text/markup/escape-text"
import type { PastedItem, PasteEntries } from "../pasted-item"
import { isListLine, nestByIndentation } from "./nest-by-indentation"
import { splitLines } from "./pasted-lines"

/** An invisible character by which our exports are known, where they would else look like other texts. */
export const EXPORT_MARK = "\u2063"
const marks = new RegExp(`(?:^|(?<="))${EXPORT_MARK}`, "g")
/** Tells the exports of older versions, which have no invisible mark. */
const completed = /^(?: *- )?\[COMPLETE\] /m

/** Formulas may hold the same character elsewhere. */
export const withoutExportMarks = (text: string): string => text.replace(marks, "")

/** Plain lines; those that are indented stand below the ones before them. Our own exports come back as they were. */
export function readPlainText(text: string): PasteEntries {
  // In other texts, quotation marks belong to the words.
  const unmarked = withoutExportMarks(text)
  const isExport = unmarked !== text || completed.test(text)
  const lines = splitLines(isExport ? unmarked : text.replaceAll("\u00a0", " "))
  const notes = findNotes(lines, isExport)
  const item = readExportedItem(lines, notes, isExport)
  if (item) return item
  if (notes.onlyListFrom(0)) return nestByIndentation(readLines(lines, notes))
  const joined = splitLines(joinCells(lines.join("\n")))
  return nestByIndentation(readLines(joined, findNotes(joined, isExport)))
}

/**
 * Without the mark, a title over a single entry reads like a letter that is signed with a dash, and a title that begins
 * with a dash like an entry.
 */
export const markExport = (text: string): string =>
  /^(?:- .*\n\n|.+\n\n- .*\n$)/.test(text) ? EXPORT_MARK + text : text

/** A blank behind a line's last quotation mark tells that the note goes on, where an entry of a list seems to follow. */
export const quoteNote = (note: string): string => `"${EXPORT_MARK}${note.replace(innerEnd, "$& ")}"`

const unquoteNote = (lines: string[]) =>
  lines
    .join("\n")
    .slice(1, -1)
    .replace(innerEnd, end => end.replace(" ", ""))

const innerEnd = /" *(?=\n[^\S\n]*(?:\n|[-*•◦▪‣]\s))/g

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

/** Notes in an exported list. */
interface Notes {
  /** By the line of its entry, the last line of a note. */
  ends: number[]
  /** Whether nothing but a list stands from this line on. */
  onlyListFrom(line: number): boolean
}

/**
 * From the end, since the line that closes a note may look like one inside it: it is the first one after which all the
 * rest is a list again.
 */
function findNotes(lines: string[], isExport: boolean): Notes {
  const ends: number[] = []
  const isList: boolean[] = []
  const onlyListFrom = (line: number) => line >= lines.length || isList[line]!
  const indents = lines.map(line => line.search(/[^ ]|$/))
  for (let entry = lines.length - 1; entry >= 0; entry--) {
    const line = lines[entry]!
    const margin = indents[entry]! + 2
    if (
      isExport &&
      line.startsWith("- ", margin - 2) &&
      indents[entry + 1] === margin &&
      lines[entry + 1]![margin] === '"'
    ) {
      for (let end = entry + 1; indents[end]! >= margin; end++) {
        const following = lines[end + 1]
        if (!closesNote(lines, end, entry + 1) || (following && !isListLine(following))) continue
        ends[entry] ??= end
        if (!onlyListFrom(end + 1)) continue
        ends[entry] = end
        break
      }
    }
    isList[entry] = (!line.trim() || isListLine(line)) && onlyListFrom((ends[entry] ?? entry) + 1)
  }
  return { ends, onlyListFrom }
}

/** The quotation mark that opens the note may stand alone in its line. */
const closesNote = (lines: string[], line: number, first: number) =>
  lines[line]!.endsWith('"') && (line > first || lines[line]!.trimStart() !== '"')

/**
 * A single item is exported as a title over its note in quotes and the list of its children. Other texts also have titles
 * over lists.
 */
function readExportedItem(lines: string[], notes: Notes, isExport: boolean): PasteEntries | undefined {
  const [head, completed, name] = /^(\[COMPLETE\] )?(?!\s*$)(.+)/.exec(lines[0] ?? "") ?? []
  if (!head || !name || lines[1] !== "" || (!isExport && /^\s*- /.test(name))) return undefined
  if (!isExport && lines.slice(2).filter(line => line.trim()).length < 2) return undefined
  const isListAt = (line: number) => (lines[line]?.startsWith("- ") ?? true) && notes.onlyListFrom(line)
  let list = 2
  if (isExport && lines[2]?.startsWith('"')) {
    const end = lines.findIndex(
      (_, at) => at > 1 && closesNote(lines, at, 2) && lines[at + 1] === "" && isListAt(at + 2),
    )
    if (end < 0) return undefined
    list = end + 2
  } else if (!isListAt(2) || (!completed && lines.length === 2)) return undefined
  const item = toItem(name, list > 2 ? unquoteNote(lines.slice(2, list - 1)) : undefined)
  if (completed) item.isComplete = true
  const children = readLines(lines, notes, list)
  return children.length ? [item, nestByIndentation(children, true)] : [item]
}

function readLines(lines: string[], { ends }: Notes, from = 0): PastedItem[] {
  const items: PastedItem[] = []
  for (let at = from; at < lines.length; at++) {
    const line = lines[at]!
    if (!line.trim()) continue
    const end = ends[at] ?? at
    const margin = line.search(/[^ ]/) + 2
    const note = lines.slice(at + 1, end + 1).map(line => line.slice(margin))
    items.push(toItem(line, note.length ? unquoteNote(note) : undefined))
    at = end
  }
  return items
}

const toItem = (name: string, note?: string): PastedItem => ({
  name: escapeMarkupText(name),
  ...(note && { note: escapeMarkupText(note) }),
})
