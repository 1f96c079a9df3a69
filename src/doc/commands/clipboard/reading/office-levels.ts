import { appendAll } from "../../../../org/platform/append-all"
import { withoutBlanks } from "./pasted-lines"

const NBSP = "\u00a0"
const LEVEL_WIDTH = 48

/**
 * Office programs write lists as paragraphs and tell their levels by styles. Here the levels become leading blanks that
 * no page collapses, and the bullets go, which are answered. All else stays where it is: mails mix such paragraphs with
 * text of any kind.
 */
export function tidyOfficeContent(content: Element, forNote = false): void {
  for (const mark of content.querySelectorAll(".EOP"))
    if (!mark.textContent.trim() && !mark.childElementCount) mark.remove()
  for (const mark of content.querySelectorAll(slideBullet)) mark.remove()
  openOnlineLists(content)
  indentOnlineParagraphs(content)
  tidyWordLines(content, forNote)
}

const slideBullet = '[style*="mso-special-format" i][style*="bullet" i]'

/** Online word processors write each line as a list of its own. */
function openOnlineLists(content: Element): void {
  for (const item of content.querySelectorAll(".ListContainerWrapper li[data-aria-level]")) {
    const line = item.querySelector("p") ?? item
    indent(line, levelOf(item.getAttribute("data-aria-level")))
    replaceByBox(item)
  }
  for (const list of content.querySelectorAll(".ListContainerWrapper :is(ul, ol)"))
    if (!list.querySelector("li")) replaceByBox(list)
}

const replaceByBox = (element: Element) =>
  element.replaceWith(appendAll(document.createElement("div"), [...element.childNodes]))

function indentOnlineParagraphs(content: Element): void {
  for (const paragraph of content.querySelectorAll<HTMLElement>(".OutlineElement .Paragraph")) {
    const width = Number.parseInt(paragraph.style.textIndent, 10)
    if (width > 0) paragraph.prepend(NBSP.repeat(Math.floor(width / LEVEL_WIDTH)))
  }
}

const signs = 'o\\:p, [class*="MsoList" i], [style*="mso-list" i]'
const listStyle = /mso-list:.*level(\d+)/i

function tidyWordLines(content: Element, forNote: boolean): void {
  if (!content.querySelector(signs)) return
  // The bullet or number of a line. It may be a picture, of which only the blanks behind it are left.
  const marks = [...content.querySelectorAll('[style*="mso-list" i][style*="ignore" i]')]
  for (const mark of marks) mark.remove()
  const lines = [...content.querySelectorAll("p, h1, h2, h3, h4, h5, h6")]
  const hasHeadingLevels = !forNote && isAllOf(content, lines)
  /** The levels of the headings above the line. */
  const headings: number[] = []
  for (const line of lines) {
    const listLevel = listStyle.exec(line.getAttribute("style") ?? "")?.[1]
    if (listLevel && !marks.length) dropBullet(line)
    // Within a list item or a cell, the element around the line tells its level. One line alone has none.
    if (lines.length === 1 || line.closest("li, td, th")) continue
    const heading = levelOf(levelOfHeading(line))
    while (heading && headings.at(-1)! >= heading) headings.pop()
    indent(line, headings.length + ((!heading && levelOf(listLevel)) || 1))
    if (heading && hasHeadingLevels) headings.push(heading)
  }
}

/** Text of other kinds, such as a table, can't be put below a heading. It would part the lines that are. */
const isAllOf = (content: Element, lines: Element[]) =>
  !content.querySelector("li, table") &&
  withoutBlanks(lines.map(line => line.textContent).join("")) === withoutBlanks(content.textContent)

const levelOfHeading = ({ tagName, className }: Element) =>
  /^H(\d)$/.exec(tagName)?.[1] ?? /MsoHeading(\d+)/.exec(className)?.[1]

/** A sign, a letter of a font for symbols, or a number. A word in its place stays. */
const bullet =
  /^\s*(?:[^\p{L}\p{N}\s]{1,3}\s+|\p{L}[ \t]*\u00a0{2}\s+|\(?(?:[\p{Nd}.]*\p{Nd}|\p{L}|[ivxlc]+)[.)][ \t]*\u00a0\s+)/iu

/** Where no element marks the bullet. */
function dropBullet(line: Element): void {
  let rest = bullet.exec(line.textContent)?.[0].length ?? 0
  const texts = document.createTreeWalker(line, NodeFilter.SHOW_TEXT)
  while (rest > 0 && texts.nextNode()) {
    const text = texts.currentNode as Text
    const count = Math.min(rest, text.length)
    text.deleteData(0, count)
    rest -= count
  }
}

/** The first level is that of the text around a list. */
const indent = (line: Element, level: number) => line.prepend(NBSP.repeat(Math.max(level - 1, 0)))

/** What a paste says of itself may be anything: no list is a hundred levels deep. */
const levelOf = (written: string | null | undefined) => Math.min(Number.parseInt(written ?? "", 10) || 0, 100)
