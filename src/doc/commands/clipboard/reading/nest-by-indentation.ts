import { isPastedItem, type PastedItem, type PasteEntries } from "../pasted-item"

const TAB = 4
/** Marks that plain texts put before the items of a list, with the box of a task. A line of nothing else is a rule. */
const bullet = /^(?!(?:\*(?:\s\*){2,}|-\s-\s-)\s*$)[-*•◦▪‣]\s+(?:\[( |x|COMPLETE)\]\s+)?/i
/** Beside such lines a dash is a minus: amounts, and the changes of a program text. Telephone numbers don't count. */
const plus = /^\s*(?:\+(?!\d(?:[\s()/.-]*\d){6})|@@ -\d)/

/** Turns indented lines into lists below the lines before them. A single line stays as it is, and so do rows of cells. */
export function nestByIndentation(lines: PastedItem[]): PasteEntries {
  const comments = linesOfComments(lines)
  const pluses = lines.filter(line => plus.test(line.name))
  const indentsOfPluses = new Set(pluses.map(line => indentOf(line.name)))
  // What stands in front of a line belongs to the text there.
  const isWhole = (line: PastedItem) =>
    comments.has(line) || (/^\s*-/.test(line.name) && indentsOfPluses.has(indentOf(line.name)))
  // One dash alone may belong to the text.
  const isList = lines.filter(line => bullet.test(line.name.trimStart()) && !isWhole(line)).length > 1
  if (lines.length < 2 && !isList) return lines
  const top: PasteEntries = []
  const levels = [{ indent: indentOf(lines[0]!.name), entries: top }]
  let cells = 0
  for (const line of lines) {
    const count = line.name.split("\t").length
    // A row whose first cells are empty begins as an indented line does.
    const isNextRow = !isList && count === cells && line.name.startsWith("\t")
    if (!isNextRow) cells = line.name.trimStart().includes("\t") ? count : 0
    const indent = isNextRow ? levels.at(-1)!.indent : indentOf(line.name)
    while (levels.length > 1 && indent < levels.at(-1)!.indent) levels.pop()
    const level = levels.at(-1)!
    const item = isList && !isWhole(line) ? withoutMark(line) : { ...line, name: line.name.trimStart() }
    if (indent > level.indent) {
      const last = level.entries.at(-1)
      const entries = last && !isPastedItem(last) ? last : []
      if (entries !== last) level.entries.push(entries)
      entries.push(item)
      levels.push({ indent, entries })
    } else {
      // A line further out than the first moves the margin.
      level.indent = indent
      level.entries.push(item)
    }
  }
  return top
}

/** The asterisks before their lines look like bullets, but belong to the program. */
function linesOfComments(lines: PastedItem[]): Set<PastedItem> {
  const found = new Set<PastedItem>()
  const follow = (lines: PastedItem[], edge: RegExp) => {
    let isInside = false
    for (const line of lines) {
      isInside = edge.test(line.name) || (isInside && /^\s*\*/.test(line.name))
      if (isInside) found.add(line)
    }
  }
  follow(lines, /^\s*\/\*/)
  // Also from the end, since only the last lines of a comment may have been copied.
  follow(lines.toReversed(), /^\s*\*(.*\*)?\/\s*$/)
  return found
}

function withoutMark(line: PastedItem): PastedItem {
  const text = line.name.trimStart()
  const [mark = "", box = " "] = bullet.exec(text) ?? []
  return { ...line, name: text.slice(mark.length), ...(box !== " " && { isComplete: true }) }
}

function indentOf(text: string): number {
  let indent = 0
  for (const character of text) {
    if (character === "\t") indent += TAB - (indent % TAB)
    else if (/\s/.test(character)) indent++
    else break
  }
  return indent
}
