import type { ReadableElement } from "../../../text/attribute-registry"
import { ContentText, contentTextFromElement } from "../../../text/content-text"
import { type Inherited, TextCollector } from "../../../text/markup/collect-text"
import { isPastedItem, type PastedItem, type PasteEntries } from "../pasted-item"
import { nestByIndentation } from "./nest-by-indentation"
import { PastedLines } from "./pasted-lines"
import { PlainTextCursor } from "./plain-text-cursor"

/**
 * Reads page content as lines: a list item's text, with the list inside it below its last line, and all other text line
 * by line. Outside lists, leading white space tells what stands below what; a note keeps it, and its empty lines.
 *
 * The plain text beside it tells where words end that only the layout parts: who copies a part of a page doesn't always
 * get the element that did so.
 */
export function readPasted(content: Element, forNote = false, plainText = ""): PasteEntries {
  const reader = new PasteReader(content, forNote, new PlainTextCursor(plainText))
  // A loop: pasted documents may be thousands of elements deep.
  let node: Node | null = content.firstChild
  while (node && node !== content) {
    if (reader.enter(node)) {
      if (node.firstChild) {
        node = node.firstChild
        continue
      }
      reader.leave()
    }
    while (!node.nextSibling && node.parentNode !== content) {
      node = node.parentNode!
      reader.leave()
    }
    node = node.nextSibling
  }
  return reader.finish()
}

interface OpenElement {
  element: HTMLElement | undefined
  attributes: Inherited
  preservesSpace: boolean
  isInCell: boolean
  isInEmptyCell: boolean
  /** Borders of blocks are blanks there: a row is one line, whatever its cells hold. */
  isOneLine: boolean
}

/** A list element, or the whole paste. */
interface OpenList {
  element: HTMLElement | undefined
  entries: PasteEntries
  lines: PastedLines
}

class PasteReader {
  private readonly collector = new TextCollector()
  private readonly open: OpenElement[] = [
    {
      element: undefined,
      attributes: {},
      preservesSpace: false,
      isInCell: false,
      isInEmptyCell: false,
      isOneLine: false,
    },
  ]
  private readonly lists: OpenList[] = [{ element: undefined, entries: [], lines: new PastedLines() }]
  private readonly isFormatted: boolean
  /** A border has been passed since the last text of a row. */
  private isApart = false

  constructor(
    content: Element,
    private readonly forNote: boolean,
    private readonly plainText: PlainTextCursor,
  ) {
    // Features name the elements of their formats in the hook "content:test".
    this.isFormatted = ContentText.test([content]) || content.querySelector("strong, em, time") !== null
  }

  /** True when the node's children are to be read next, and `leave` called after them. */
  enter(node: Node): boolean {
    if (node instanceof Text) {
      this.readText(node.data)
      return false
    }
    if (!(node instanceof HTMLElement)) return false
    if (isOwnText(node)) {
      this.readOwnText(node)
      return false
    }
    if (node.tagName === "BR") {
      if (this.open.at(-1)!.isOneLine) this.isApart = true
      else if (!isOwnText(node.previousElementSibling)) this.list.lines.addBreak()
      return false
    }
    this.begin(node)
    return true
  }

  private readText(text: string): void {
    const { element, attributes, preservesSpace, isInCell, isInEmptyCell } = this.open.at(-1)!
    const { lines } = this.list
    // Between cells the source has line breaks that nobody sees.
    if (element?.tagName === "TR" && !text.trim()) return
    if (text.trim()) {
      if (this.plainText.pass(text) || this.isApart) lines.endWord(text)
      this.isApart = false
    }
    // A row that begins with an empty cell isn't indented, nor is one by a stray blank or the source's line breaks.
    const isIndented = preservesSpace && !isInEmptyCell && (text.trim() || !/^ $|\n/.test(text))
    const isMargin = isInCell && !lines.isOpen && !isIndented
    lines.addText(isMargin ? text.trimStart() : text, attributes, preservesSpace)
  }

  leave(): void {
    const { element } = this.open.pop()!
    if (element === this.list.element) this.endList()
    else this.markBorder(element!)
  }

  finish(): PasteEntries {
    this.takeLines()
    return this.list.entries
  }

  private get list(): OpenList {
    return this.lists.at(-1)!
  }

  private takeLines(): void {
    const { entries, lines } = this.list
    const items: PastedItem[] = lines.take(this.forNote).map(name => ({ name }))
    const isOutsideLists = this.lists.length === 1 && !this.forNote
    for (const entry of isOutsideLists ? nestByIndentation(items) : items) entries.push(entry)
  }

  private begin(element: HTMLElement): void {
    const parent = this.open.at(-1)!
    const isList = listTags.has(element.tagName)
    if (isList) {
      this.takeLines()
      this.lists.push({ element, entries: [], lines: new PastedLines() })
    } else {
      this.markBorder(element)
      if (isCell(element)) this.list.lines.endCell()
    }
    this.open.push({
      element,
      attributes: this.isFormatted ? this.collector.enter(asPlainFormat(element), parent.attributes) : {},
      preservesSpace: preservesSpace(element) ?? parent.preservesSpace,
      isInCell: parent.isInCell || isCell(element),
      isInEmptyCell: isCell(element) ? !element.textContent.trim() : parent.isInEmptyCell,
      isOneLine: (parent.isOneLine && !isList) || isRowOfData(element) || isRowOfBoxes(element, this.lists.length > 1),
    })
  }

  private markBorder(element: HTMLElement): void {
    if (!isBlock(element)) return
    if (this.open.at(-1)!.isOneLine) this.isApart = true
    else this.list.lines.endLine()
  }

  private endList(): void {
    this.takeLines()
    const { element, entries } = this.lists.pop()!
    const target = this.list.entries
    const last = target.at(-1)
    const isTop = this.lists.length === 1 && !isOwnText(element!.previousElementSibling)
    // A loop: more arguments than the stack holds can't be spread.
    if (isTop || element!.tagName === "LI") for (const entry of entries) target.push(entry)
    else if (last && !isPastedItem(last)) for (const entry of entries) last.push(entry)
    else target.push(entries)
  }

  /** Items of ours that this outline doesn't know come back with their notes and marks. */
  private readOwnText(element: HTMLElement): void {
    this.takeLines()
    const { entries } = this.list
    for (const lineBreak of element.querySelectorAll("br")) lineBreak.replaceWith("\n")
    const inner = element.firstElementChild!
    // Other programs may have added words behind it, or blanks around.
    const isAlone = inner.textContent.trim() === element.textContent.trim()
    const text = contentTextFromElement([isAlone ? inner : element]).getText()
    const item = entries.at(-1)
    if (element.classList.contains("name"))
      entries.push({ name: text, ...(element.classList.contains("done") && { isComplete: true }) })
    else if (item && isPastedItem(item)) item.note = item.note ? `${item.note}\n${text}` : text
    else entries.push({ name: text })
  }
}

const listTags = new Set(["UL", "OL", "LI", "DT"])
const blockTags = new Set(
  (
    "ADDRESS ARTICLE ASIDE BLOCKQUOTE CAPTION CENTER DD DETAILS DIALOG DIV DL FIELDSET FIGCAPTION FIGURE FOOTER FORM " +
    "H1 H2 H3 H4 H5 H6 HEADER HGROUP HR LEGEND MAIN MENU NAV P PRE SEARCH SECTION SUMMARY TABLE TR"
  ).split(" "),
)

const isCell = ({ tagName }: Element) => tagName === "TD" || tagName === "TH"

const block = `:is(${[...blockTags].join(", ")})`
const severalLines = `table, ul, ol, li, dt, pre, br ~ br, ${block} + ${block}`

/** Pages and mails also use tables to place whole texts beside each other, or one in the middle. */
function isRowOfData(element: HTMLElement): boolean {
  if (element.tagName !== "TR" || element.querySelector(severalLines)) return false
  return [...element.children].filter(cell => cell.textContent.trim()).length > 1
}

/** Entries of lists are often written as boxes side by side, such as an amount and its name. So are sentences with links. */
function isRowOfBoxes(element: HTMLElement, isInList: boolean): boolean {
  if (!isSideBySide(element) || [...element.children].some(hasSeveralLines)) return false
  const siblings = [element.previousElementSibling, element.nextElementSibling]
  const isLikeRow = (sibling: Element | null) =>
    sibling?.tagName === element.tagName &&
    sibling.childElementCount === element.childElementCount &&
    isSideBySide(sibling as HTMLElement)
  return (
    isInList ||
    element.style.display.startsWith("inline") ||
    siblings.some(isLikeRow) ||
    [...element.childNodes].some(node => node instanceof Text && node.data.trim())
  )
}

/** Lists inside are read by themselves. */
const hasSeveralLines = (box: Element) =>
  box.tagName === "TABLE" || (!listTags.has(box.tagName) && box.querySelector(severalLines) !== null)

/** Whether what an element holds stands in one row. */
function isSideBySide({ style, childNodes }: HTMLElement): boolean {
  const { display } = style
  if (display.endsWith("flex")) return !`${style.flexDirection} ${style.flexFlow}`.includes("column")
  if (!display.endsWith("grid")) return false
  return childNodes.length <= style.gridTemplateColumns.replace(/\(.*?\)/g, "").split(" ").length
}

const isBlock = (element: HTMLElement) =>
  blockTags.has(element.tagName) ||
  /^(block|flex|grid)$/.test(element.style.display) ||
  // What stands side by side there has no blanks between.
  /(flex|grid)$/.test(element.parentElement?.style.display ?? "")

/** A name or note as our own copies hold it. Other pages use the same class names for other things. */
const isOwnText = (element: Element | null): boolean =>
  element?.matches("span.name, span.note") === true &&
  element.firstElementChild?.className.includes("innerContentContainer") === true

function preservesSpace({ tagName, style }: HTMLElement): boolean | undefined {
  const value = style.whiteSpace || style.getPropertyValue("white-space-collapse")
  return value ? /^(pre|break-spaces)/.test(value) : tagName === "PRE" || undefined
}

/** Web pages write their bold and italic words by other elements than names do. */
function asPlainFormat(element: HTMLElement): ReadableElement {
  const tagName = { STRONG: "B", EM: "I" }[element.tagName]
  return tagName ? { tagName, getAttribute: () => null } : element
}
