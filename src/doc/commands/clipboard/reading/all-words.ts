import { parseContentText } from "../../../text/content-text"
import { allPastedItems, type PasteEntries } from "../pasted-item"

/**
 * Whether every word of the clipboard's text is in what was read of it. Marks of lists and the addresses of links may be
 * missing: the outline shows them in its own way.
 */
export function hasAllWords(read: string, text: string): boolean {
  const words = wordsOf(read)
  const left = countWords(words)
  const missing = text.split("\n").flatMap(line => takeWords(line, left))
  if (!missing.length) return true

  // Programs differ in where a word ends, as at the border of a box.
  const others = words.filter(word => left.get(word)! > 0).join("")
  let position = 0
  return missing.every(word => {
    const next = others.indexOf(word, position)
    position = next < 0 ? others.indexOf(word) : next
    return position >= 0
  })
}

/** The lines of the clipboard's text with words that weren't read. */
export function linesWithOtherWords(read: string, text: string): string[] {
  const left = countWords(wordsOf(read))
  return text.split("\n").filter(line => takeWords(line, left).length)
}

/** All that the entries show, and where their links lead. */
export function textOf(entries: PasteEntries): string {
  const texts: string[] = []
  for (const { name, note } of allPastedItems(entries)) {
    for (const markup of note ? [name, note] : [name]) {
      texts.push(parseContentText(markup).getShownText())
      if (markup.includes("href="))
        for (const [, target = ""] of markup.matchAll(/href="([^"]*)"/g)) texts.push(`<${target}>`)
    }
  }
  return texts.join("\n")
}

/** Takes a line's words from those that are left, and answers which weren't there. */
function takeWords(line: string, left: Map<string, number>): string[] {
  const add = (words: string[], count: number) => {
    for (const word of words) left.set(word, (left.get(word) ?? 0) + count)
  }
  const take = (words: string[]) => {
    add(words, -1)
    return words.filter(word => left.get(word)! < 0)
  }
  const words = wordsOf(line)
  if (!take(words).length) return []
  add(words, 1)
  return take(wordsOf(line.replace(listMark, "").replace(address, " ")))
}

function countWords(words: string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1)
  return counts
}

/** In capitals, and without ligatures and the like, which plain text may write out. */
const wordsOf = (text: string): string[] =>
  text
    .normalize("NFKC")
    .toUpperCase()
    .match(/[\p{L}\p{N}]+/gu) ?? []

/** A bullet, number or box, as programs write it before a line, or a line of Markdown that only opens or ends a block. */
const listMark =
  /^\s*(?:```\S*|<\/?[a-z]+>\s*$|(?:[^\p{L}\p{N}\s]+\s+|o\s+)?(?:\[x\]\s+|\(?(?:[\p{Nd}.]*\p{Nd}|\p{L}|[ivxlc]+)[.)、](?!\p{N})\s*|(?:\p{Nd}+\.)+\p{Nd}+\s+)?)/iu
/** Also the names of pictures, and the numbers of addresses that stand below the text. */
const address = /<\w+:[^\s>]*>|\(\w+:[^\s)]*\)|\]\([^)]*\)|\[(?:cid|image):[^\]]*\]|\[\d+\]/g
