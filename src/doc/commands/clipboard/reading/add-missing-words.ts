import { appendAll } from "../../../../org/platform/append-all"
import { lowerCase } from "../../../../org/text/query-words"
import { compareTexts, type Replacement } from "../../../rules/compare-texts"

/** `cleanHtml` leaves such an element, without content, where a form field was. */
export const FIELD_TAG = "data"
const FIELD = "\ufdd0"

/**
 * Puts words that only the plain text has into the page content, where the plain text has them: what was typed into form
 * fields, or the names and times that chat programs write before messages. False when the plain text is to be read
 * instead: the page content has no words, or lacks so many that their places can't be told.
 */
export function addMissingWords(content: Element, plainText: string): boolean {
  const { text: page, places } = readPage(content)
  if (!places.length) return false
  const text = `\n${withoutMarks(content, plainText).trim()}\n`
  const [lowerPage, lowerText] = [lowerCase(page), lowerCase(text)]
  // From the end, so that the places before it stay right.
  for (const change of joinNeighbours(page, compareTexts(lowerPage, lowerText)).reverse()) {
    const { start, end, textStart, textEnd } = withoutCommonEnds(lowerPage, lowerText, change)
    const former = wordsOf(page.slice(start, end))
    const words = wordsOf(text.slice(textStart, textEnd))
    const known = new Set(former)
    const isMissing = (word: string) => !known.has(word)
    // Programs differ in where a word ends.
    if (!words.some(isMissing) || former.join("").includes(words.join(""))) continue
    const given = new Set(words)
    if (former.length && former.every(word => given.has(word))) return false

    let missing = withBlanks(text, textStart, textEnd)
    if (former.length)
      missing = `\n${missing
        .split("\n")
        .filter(line => wordsOf(line).some(isMissing))
        .join("\n")}\n`
    const field = places.find(place => place.start >= start && place.start < end && place.node instanceof Element)
    if (field) appendAll(field.node as Element, asText(missing))
    else insert(content, places, end, missing)
  }
  return true
}

interface Place {
  node: Text | Element
  start: number
}

const block =
  "address, article, aside, blockquote, caption, dd, details, div, dl, dt, figcaption, figure, footer, form, h1, h2, " +
  "h3, h4, h5, h6, header, li, main, nav, ol, p, pre, section, summary, table, td, th, tr, ul"

/** The text that is read, with line feeds between its lines only. */
function readPage(content: Element): { text: string; places: Place[] } {
  const places: Place[] = []
  let text = "\n"
  let line: Element | null = null
  const walker = document.createTreeWalker(content, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  while (walker.nextNode()) {
    const node = walker.currentNode as Text | Element
    if (node instanceof HTMLBRElement) line = node
    const isField = node instanceof Element && node.matches(`${FIELD_TAG}:empty`)
    if (!(node instanceof Text) && !isField) continue
    const shown = isField ? FIELD : node.textContent.replace(/\s/g, " ")
    if (shown.trim()) {
      const parent = node.parentElement!.closest(block)
      if (places.length && parent !== line) text += "\n"
      line = parent
      places.push({ node, start: text.length })
    }
    text += shown
  }
  return { text: `${text}\n`, places }
}

/** Makes one of changes that have no word between them. */
function joinNeighbours(page: string, changes: Replacement[]): Replacement[] {
  const joined: Replacement[] = []
  for (const change of changes) {
    const last = joined.at(-1)
    if (last && !wordsOf(page.slice(last.end, change.start)).length)
      joined[joined.length - 1] = { ...change, start: last.start, textStart: last.textStart }
    else joined.push(change)
  }
  return joined
}

/** Leaves what was added, if the page's own words are all there: "readthe" may have become "read all the". */
function withoutCommonEnds(page: string, text: string, change: Replacement): Replacement {
  let { start, end, textStart, textEnd } = change
  const skip = () => {
    while (start < end && isBlank(page[start]!)) start++
    while (textStart < textEnd && isBlank(text[textStart]!)) textStart++
    while (end > start && isBlank(page[end - 1]!)) end--
    while (textEnd > textStart && isBlank(text[textEnd - 1]!)) textEnd--
    return start < end && textStart < textEnd
  }
  while (skip() && page[start] === text[textStart]) {
    start++
    textStart++
  }
  while (skip() && page[end - 1] === text[textEnd - 1]) {
    end--
    textEnd--
  }
  return start < end ? change : { start, end, textStart, textEnd }
}

const isBlank = (character: string) => /\s/.test(character)

function insert(content: Element, places: Place[], at: number, text: string): void {
  const { node, start } = places.findLast(place => place.start <= at) ?? places[0]!
  const offset = at - start
  const isStart = offset <= 0
  if (!isStart && node instanceof Text && offset < node.length) {
    node.splitText(offset).before(...asText(text))
    return
  }
  const isOwnLine = text.startsWith("\n") && text.endsWith("\n")
  let anchor: Text | Element = node
  while (anchor.parentElement !== content) {
    const parent: Element = anchor.parentElement!
    if (parent[isStart ? "firstChild" : "lastChild"] !== anchor || (!isOwnLine && parent.matches(block))) break
    anchor = parent
  }
  let added = asText(text)
  if (isOwnLine) added = [appendAll(document.createElement("div"), added)]
  if (isStart) anchor.before(...added)
  else anchor.after(...added)
}

function asText(text: string): Node[] {
  const [before, after] = [/^\s/, /\s$/].map(blank => (blank.test(text) ? " " : ""))
  const lines = (before + text.trim() + after).split("\n")
  return lines.flatMap(line => [document.createElement("br"), document.createTextNode(line)]).slice(1)
}

/** Also emoji, which some programs draw as the background of an empty element. */
const wordsOf = (text: string): string[] =>
  lowerCase(text.normalize("NFKC")).match(/[\p{L}\p{N}]+|\p{Emoji_Presentation}/gu) ?? []

function withBlanks(text: string, start: number, end: number): string {
  let [from, to] = [start, end]
  while (isBlank(text[from - 1] ?? "")) from--
  while (isBlank(text[to] ?? "")) to++
  return text.slice(from, to)
}

/** Without the marks of lists, the names of pictures, and the addresses of links that the page content has. */
function withoutMarks(content: Element, text: string): string {
  const links = Array.from(content.querySelectorAll("a"), link => [link.getAttribute("href"), link.href])
  const addresses = new Set(links.flat())
  const isLinked = (address: string) => addresses.has(address) || addresses.has(address.replace(/[).,;]+$/, ""))
  return text
    .replace(/!\[[^[\]\n]*\](?:\([^()\n]*\)|\[[^[\]\n]*\])/g, " ")
    .replace(listMark, "")
    .replace(/\]\([^\s()]*\)|\[(?:cid|image):[^[\]\n]*\]|\[\d+\]/g, " ")
    .replace(/[<(]?\b(\w+:[^\s<>]+)>?/g, (whole, address: string) => (isLinked(address) ? " " : whole))
    .replace(/\s+/g, blanks => (blanks.includes("\n") ? "\n" : " "))
}

/** A bullet, number or box, as programs write it before a line, or a line of Markdown that only opens or ends a block. */
const listMark =
  /^[^\S\n]*(?:```.*|<\/?[a-z]+>\s*$|(?:[^\p{L}\p{N}\p{Sc}\p{Emoji_Presentation}\s]+\s+|o\s+)?(?:\[(?:x|complete)\]\s+|\(?(?:[\p{Nd}.]*\p{Nd}|\p{L}|[ivxlc]+)[.)、](?!\p{N}))?)/gimu
