import { GUARD } from "../../../editor/caret"
import type { Item } from "../../classes/item"
import { type ContentText, escapeMarkupText } from "../../text/content-text"
import { COLORED_CLASS } from "../../text/kinds/colour-palette"
import { addressForOthers } from "../location"
import { EXPORT_STYLES, EXPORTED_COLORS } from "./export-styles"

export type ChildrenOf = (item: Item) => Item[]

/**
 * Items as formatted text: the one format of clipboard and export. By the identifiers of those in `identified`, our own
 * paste finds the real items again, with all that the list leaves out.
 */
export function renderItemListHtml(items: Item[], childrenOf: ChildrenOf, identified?: ReadonlySet<Item>): string {
  if (!items.length) return ""
  let html = "<ul>"
  const open = (item: Item, _depth: number, hasChildren: boolean) => {
    html += `<li>${ownHtml(item, identified?.has(item))}${hasChildren ? "<ul>" : "</li>"}`
  }
  const close = () => (html += "</ul></li>")
  for (const item of items) walkItems(item, childrenOf, open, close)
  return `${html}</ul>`
}

export const renderItemHtml = (item: Item, childrenOf: ChildrenOf): string =>
  ownHtml(item) + renderItemListHtml(childrenOf(item), childrenOf)

/** Items as other programs get them. */
export const clipboardHtml = (items: Item[], childrenOf: ChildrenOf, identified: ReadonlySet<Item>): string =>
  withStyles(renderItemListHtml(items, childrenOf, identified))

/** A part of a name or note as other programs get it. */
export const textHtml = (text: ContentText): string =>
  `<span style="white-space: pre-wrap">${withStyles(elementHtml(text))}</span>`

/** Other programs get no style sheet with the clipboard, so the look of an export stands in the elements. */
export function withStyles(html: string): string {
  const styleOf = (...selectors: string[]) =>
    selectors
      .flatMap(selector => Object.entries(EXPORT_STYLES[selector] ?? {}))
      .map(([property, value]) => `${property.replace(/[A-Z]/g, "-$&").toLowerCase()}: ${value}`)
      .join("; ")
  const styles = new Map([
    ["ul", styleOf("ul")],
    ["li", styleOf("li")],
    ['span class="name"', styleOf(".name,.note")],
    ['span class="name done"', styleOf(".name,.note", ".name.done")],
    ['span class="note"', styleOf(".name,.note", ".note")],
  ])
  for (const [name, style] of EXPORTED_COLORS) styles.set(`span class="${COLORED_CLASS} ${name}"`, style)
  // Whole tags at a time: the values of attributes are the user's text.
  return html.replace(
    /<(\w+(?: class="[^"]*")?)((?:[^>"]|"[^"]*")*)>/g,
    (tag, start: string, rest: string, place: number) => {
      const isRoot = place === 0 && (start === "ul" || start === "div")
      const style = isRoot ? styleOf("&", start) : styles.get(start)
      return style ? `<${start}${rest} style="${style}">` : tag
    },
  )
}

/** What is open below an item, backlinks aside. A long page hasn't drawn all of it, nor made what its mirrors show. */
export function copiedChildren(item: Item): Item[] {
  if (!item.isExpanded && !item.isHalfExpanded && !item.isCurrentItem) return []
  item.initChildrenIfNeeded()
  return item.potentiallyVisibleChildren.filter(child => !child.isBacklinkRoot)
}

/** In document order; `close` follows the children of an item that has some. A loop: outlines outgrow the stack. */
export function walkItems(
  top: Item,
  childrenOf: ChildrenOf,
  open: (item: Item, depth: number, hasChildren: boolean) => void,
  close?: (depth: number) => void,
): void {
  const path = [{ items: [top], next: 0 }]
  for (let list = path.at(-1); list; list = path.at(-1)) {
    const item = list.items[list.next++]
    if (item) {
      const items = childrenOf(item)
      open(item, path.length - 1, items.length > 0)
      if (items.length) path.push({ items, next: 0 })
    } else {
      path.pop()
      if (path.length) close?.(path.length - 1)
    }
  }
}

function ownHtml(item: Item, withIdentifier = false): string {
  const id = withIdentifier ? ` data-plid="${item.projectReference.getUniqueIdentifierWithTruncatedProjectIds()}"` : ""
  const name = `<span class="name${item.isCompleted ? " done" : ""}"${id}>${elementHtml(item.nameContentText)}</span>`
  if (!item.noteInPlainText) return name
  return `${name}<br /><span class="note">${elementHtml(withoutFinalBreak(item.noteContentText))}</span>`
}

/** A text area shows the second of two final line feeds only while it is edited. */
function withoutFinalBreak(note: ContentText): ContentText {
  const text = note.getPlainText()
  return text.endsWith("\n\n") ? note.substring(0, text.length - 1) : note
}

function elementHtml(text: ContentText): string {
  // Most names are plain, and a copy may hold tens of thousands.
  if (!text.containsFormatting()) {
    return `<span class="innerContentContainer">${escapeMarkupText(text.getPlainText()) || " "}</span>`
  }
  const holder = document.createElement("div")
  holder.append(text.getContentFragment())
  for (const link of holder.querySelectorAll("a"))
    link.setAttribute("href", addressForOthers(link.getAttribute("href") ?? ""))
  // Other programs don't know what the characters around a date are for.
  return holder.innerHTML.replaceAll(GUARD, "")
}
