import { appendAll } from "../../../../org/platform/append-all"

const NBSP = "\u00a0"
const LEVEL_WIDTH = 48

/**
 * Office programs write lists as paragraphs and tell their levels by styles. Here the levels become leading blanks that
 * no page collapses, and the bullets go.
 */
export function tidyOfficeContent(content: Element): void {
  for (const mark of content.querySelectorAll(".EOP")) mark.remove()
  if (replaceOnlineList(content)) return
  indentOnlineParagraphs(content)
  if (isFromWordProcessor(content)) indentWordLines(content)
}

/** Answers false when there is none. Whatever else was pasted beside the list goes. */
function replaceOnlineList(content: Element): boolean {
  const paragraphs = [...content.querySelectorAll(".ListContainerWrapper li[data-aria-level]")].flatMap(item => {
    const line = [...item.querySelectorAll("p")].find(each => each.querySelector("span span"))
    if (!line) return []
    const paragraph = document.createElement("p")
    paragraph.append(NBSP.repeat(levelOf(item.getAttribute("data-aria-level"))))
    return [appendAll(paragraph, [...line.childNodes])]
  })
  if (paragraphs.length) replaceChildren(content, paragraphs)
  return paragraphs.length > 0
}

function replaceChildren(content: Element, children: Element[]): void {
  content.replaceChildren()
  appendAll(content, children)
}

function indentOnlineParagraphs(content: Element): void {
  for (const paragraph of content.querySelectorAll<HTMLElement>(".OutlineElement .Paragraph")) {
    const indent = Number.parseInt(paragraph.style.textIndent, 10)
    if (indent > 0) paragraph.prepend(NBSP.repeat(Math.floor(indent / LEVEL_WIDTH)))
  }
}

const wordLines = "p, h1, h2, h3, h4, h5, h6"
const listStyle = /mso-list:.*level(\d+)/i

function isFromWordProcessor(content: Element): boolean {
  const signs = 'o\\:p, [class*="MsoList" i], [style*="mso-list" i]'
  return content.querySelector(signs) !== null && content.querySelector("li") === null
}

function indentWordLines(content: Element): void {
  const lines = [...content.querySelectorAll(wordLines)]
  for (const line of lines) {
    const listLevel = listStyle.exec(line.getAttribute("style") ?? "")?.[1]
    if (listLevel) dropBullet(line)
    const level = listLevel ?? /^H(\d)$/.exec(line.tagName)?.[1] ?? /MsoHeading(\d+)/.exec(line.className)?.[1] ?? "1"
    line.prepend(NBSP.repeat(Math.max(levelOf(level) - 1, 0)))
  }
  if (lines.length) replaceChildren(content, lines)
}

/** The bullet or number is the line's first word. */
function dropBullet(line: Element): void {
  let rest = /^\s*\S+\s*/.exec(line.textContent ?? "")?.[0].length ?? 0
  const texts = document.createTreeWalker(line, NodeFilter.SHOW_TEXT)
  while (rest > 0 && texts.nextNode()) {
    const text = texts.currentNode as Text
    const count = Math.min(rest, text.length)
    text.deleteData(0, count)
    rest -= count
  }
}

/** What a paste says of itself may be anything: no list is a hundred levels deep. */
const levelOf = (written: string | null) => Math.min(Number.parseInt(written ?? "", 10) || 0, 100)
