import type { ReadableElement } from "../../attribute-registry"
import { contentTextFromElement } from "../../content-text"
import { type Inherited, TextCollector } from "../../markup/collect-text"
import { isPastedItem, type PastedItem, type PasteEntries } from "../pasted-item"
import { nestByIndentation } from "./nest-by-indentation"
import { PastedLines } from "./pasted-lines"

const listTags = new Set(["UL", "OL", "LI", "DT"])
const blockTags = new Set(
  (
    "ADDRESS ARTICLE ASIDE BLOCKQUOTE CAPTION CENTER DD DETAILS DIV DL FIELDSET FIGCAPTION FIGURE FOOTER FORM H1 H2 H3 " +
    "H4 H5 H6 HEADER HGROUP HR MAIN MENU NAV P PRE SECTION SUMMARY TABLE TR"
  ).split(" "),
)

interface OpenElement {
  element: Element
  attributes: Inherited
  preservesSpace: boolean
  /** Lies in a block that is no line of its own in formatted text. */
  isNested: boolean
}

/** A list element, or the whole paste. */
interface OpenList {
  element: Element
  entries: PasteEntries
  lines: PastedLines
}

/**
 * Reads page content as lines: a list item's text, with the list inside it below its last line, and all other text line
 * by line. Without lists, leading white space tells what stands below what; a note keeps it, and its empty lines.
 */
export function readPasted(content: Element, forNote = false): PasteEntries {
  const reader = new PasteReader(content, forNote)
  // A loop: pasted documents may be thousands of elements deep.
  let node = content.firstChild
  while (node) {
    const isOpened = reader.enter(node)
    let next = isOpened ? node.firstChild : node.nextSibling
    for (let last: Node | null = isOpened && !next ? node : node.parentNode; !next && last !== content; ) {
      reader.leave()
      next = last!.nextSibling
      last = last!.parentNode
    }
    node = next
  }
  return reader.finish()
}

class PasteReader {
  private readonly open: OpenElement[]
  private readonly lists: [OpenList, ...OpenList[]]
  private readonly collector = new TextCollector()
  private hasLists = false

  constructor(
    private readonly content: Element,
    private readonly forNote: boolean,
  ) {
    this.open = [{ element: content, attributes: {}, preservesSpace: false, isNested: false }]
    this.lists = [{ element: content, entries: [], lines: new PastedLines() }]
  }

  /** True when the node's children are to be read next, and `leave` called after them. */
  enter(node: Node): boolean {
    const { attributes, preservesSpace, element: parent } = this.open.at(-1)!
    const { lines } = this.list
    if (node instanceof Text) {
      // Between cells the source has line breaks that nobody sees.
      if (parent.tagName !== "TR") lines.addText(node.data, attributes, preservesSpace)
      return false
    }
    if (!(node instanceof HTMLElement) || node.style.display === "none") return false
    if (node.tagName === "BR") {
      if (!isOwnText(node.previousElementSibling)) lines.addBreak()
      return false
    }
    if (isOwnText(node)) {
      this.readOwnText(node)
      return false
    }
    this.begin(node)
    return true
  }

  leave(): void {
    const { element } = this.open.pop()!
    if (element === this.list.element) this.closeList()
    else this.border(element)
  }

  finish(): PasteEntries {
    const [{ entries, lines }] = this.lists
    entries.push(...lines.take(this.forNote))
    return this.hasLists || this.forNote ? entries : nestByIndentation(entries as PastedItem[])
  }

  private get list(): OpenList {
    return this.lists.at(-1)!
  }

  private begin(element: HTMLElement): void {
    const parent = this.open.at(-1)!
    if (listTags.has(element.tagName)) {
      this.hasLists = true
      this.list.entries.push(...this.list.lines.take(this.forNote))
      this.lists.push({ element, entries: [], lines: new PastedLines() })
    } else {
      this.border(element)
      if (/^T[DH]$/.test(element.tagName) && element.previousElementSibling) this.list.lines.addText("\t", {}, true)
    }
    const isNested =
      this.lists.length === 1 && (parent.isNested || (isBlock(element) && element.parentElement !== this.content))
    this.open.push({
      element,
      attributes: this.collector.enter(isNested ? element : withPlainFormat(element), parent.attributes),
      preservesSpace: preservesSpace(element) ?? parent.preservesSpace,
      isNested,
    })
  }

  private border(element: HTMLElement | Element): void {
    if (!isBlock(element as HTMLElement)) return
    if (element.tagName === "TR" || element.parentElement === this.content) this.list.lines.endLine()
    else this.list.lines.endBlock()
  }

  private closeList(): void {
    const { element, entries, lines } = this.lists.pop()!
    entries.push(...lines.take(this.forNote))
    const parent = this.list
    if (this.lists.length === 1 || parent.element.tagName === "LI" ? false : element.tagName === "LI") {
      parent.entries.push(...entries)
    }
  }
}
