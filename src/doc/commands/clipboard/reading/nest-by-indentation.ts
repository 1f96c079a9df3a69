import { isPastedItem, type PastedItem, type PasteEntries } from "../pasted-item"

const TAB = 4
/** Marks that plain texts put before the items of a list. */
const bullet = /^[-*•◦▪‣]\s+/

/** Turns indented lines into lists below the lines before them. A single line stays as it is. */
export function nestByIndentation(lines: PastedItem[]): PasteEntries {
  if (lines.length < 2) return lines
  const texts = lines.map(({ name }) => name.trimStart())
  const isBulleted = texts.every(text => bullet.test(text))
  const top: PasteEntries = []
  const levels = [{ indent: indentOf(lines[0]!.name), entries: top }]
  for (const [place, line] of lines.entries()) {
    const indent = indentOf(line.name)
    while (levels.length > 1 && indent < levels.at(-1)!.indent) levels.pop()
    const level = levels.at(-1)!
    const item = { ...line, name: isBulleted ? texts[place]!.replace(bullet, "") : texts[place]! }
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

function indentOf(text: string): number {
  let indent = 0
  for (const character of text) {
    if (character === "\t") indent += TAB - (indent % TAB)
    else if (/\s/.test(character)) indent++
    else break
  }
  return indent
}
