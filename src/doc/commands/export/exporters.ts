import { search } from "../../../org/ports/search"
import { getAppState } from "../../../org/state/store"
import type { Item } from "../../classes/item"
import { getVisibleChildItems } from "../../classes/item-visibility"
import { isMirror } from "../../classes/mirrors/is-mirror"
import { walkOriginals } from "../../classes/mirrors/originals-once"
import type { Reference } from "../../classes/reference"
import { shownName, shownNote } from "../../classes/shown-text"
import { parseContentText } from "../../text/content-text"
import { dropForbiddenCharacters, escapeMarkupText, htmlEscapeAttribute } from "../../text/markup/escape-text"
import { type ChildrenOf, renderItemHtml, renderItemListHtml, walkItems } from "../clipboard/item-html"
import { addressForOthers } from "../location"

export const ExportFormat = { GuideJson: 0, Html: 1, Text: 2, Opml: 3 } as const
export type ExportFormat = (typeof ExportFormat)[keyof typeof ExportFormat]

type Exporter = (references: Reference[], ignoreSearch?: boolean) => string

/**
 * Exports include the children of collapsed items, and items that the page hasn't drawn. Backlinks are left out: the
 * user wrote them elsewhere, and whatever reads the text would take them for more items.
 */
export const exporters: Record<ExportFormat, Exporter> = {
  [ExportFormat.Html]: exporter((items, childrenOf) =>
    items.length === 1 ? renderItemHtml(items[0]!, childrenOf) : renderItemListHtml(items, childrenOf),
  ),
  [ExportFormat.Text]: exporter((items, childrenOf) =>
    items.map(item => renderItemText(item, childrenOf, items.length === 1 ? 0 : 1)).join(""),
  ),
  [ExportFormat.Opml]: exporter(renderOpml),
  [ExportFormat.GuideJson]: exporter(renderGuideJson, item => item.children),
}

/** As OPML, but with all that is hidden, such as completed items. */
export const exportWhole = exporter(renderOpml, item => item.children)

function exporter(
  write: (items: Item[], childrenOf: ChildrenOf) => string,
  choose: (item: Item, ignoreSearch?: boolean) => Item[] = getVisibleChildItems,
): Exporter {
  return (references, ignoreSearch) => {
    const items = references.flatMap(reference => reference.getItem() ?? []).filter(isWritten)
    const childrenOf = (item: Item) => choose(item, ignoreSearch).filter(isWritten)
    // In a search only its results are written. Those inside mirrors have been made by the search.
    if (!ignoreSearch && search.isSearchActive()) return write(items, childrenOf)
    return write(items, withoutRepeats(items, childrenOf))
  }
}

const isWritten = (item: Item) => !item.isBacklinkRoot

/** What several mirrors show is written out in one place only: mirrors that lie in each other would have no end. */
function withoutRepeats(items: Item[], childrenOf: ChildrenOf): ChildrenOf {
  const places = new Set<string>()
  walkOriginals(items, item => {
    if (isMirror(item)) places.add(item.id)
    return item.initChildrenIfNeeded().filter(isWritten)
  })
  return item => (isMirror(item) && !places.has(item.id) ? [] : childrenOf(item))
}

/** All that lies below the items, also what is hidden, such as completed items. */
export const allChildren = (items: Item[]): ChildrenOf => withoutRepeats(items, item => item.children.filter(isWritten))

/** At depth 0 the item is a title; all others are entries of a list. */
function renderItemText(top: Item, childrenOf: ChildrenOf, depth: number): string {
  let text = ""
  walkItems(top, childrenOf, (item, below) => {
    const level = depth + below
    const name = `${item.isCompleted ? "[COMPLETE] " : ""}${shownName(item)}\n`
    const note = shownNote(item)
    if (level === 0) {
      text += note ? `${name}\n"${note}"\n\n` : `${name}\n`
      return
    }
    const indent = "  ".repeat(level - Math.max(depth, 1))
    text += `${indent}- ${name}`
    if (note) text += `${indent}  "${note.replaceAll("\n", `\n${indent}  `)}"\n`
  })
  return text
}

function renderOpml(items: Item[], childrenOf: ChildrenOf): string {
  return [
    '<?xml version="1.0"?>',
    '<opml version="2.0">',
    "  <head>",
    "    <ownerEmail>",
    `      ${htmlEscapeAttribute(getAppState().settings.email ?? "")}`,
    "    </ownerEmail>",
    "  </head>",
    "  <body>",
    ...items.map(item => renderItemOpml(item, childrenOf)),
    "  </body>",
    "</opml>",
  ].join("\n")
}

function renderItemOpml(top: Item, childrenOf: ChildrenOf): string {
  const lines: string[] = []
  const indentAt = (depth: number) => "  ".repeat(2 + Math.min(depth, DEEPEST_INDENT))
  walkItems(
    top,
    childrenOf,
    (item, depth, hasChildren) => {
      const complete = item.isCompleted ? '_complete="true" ' : ""
      const { note } = item
      const noted = note && item.noteInPlainText ? ` _note="${opmlValue(note)}"` : ""
      lines.push(
        `${indentAt(depth)}<outline ${complete}text="${opmlValue(item.name)}"${noted}${hasChildren ? ">" : " />"}`,
      )
    },
    depth => lines.push(`${indentAt(depth)}</outline>`),
  )
  return lines.join("\n")
}

/** Blanks that mean nothing would else fill the memory for a chain of many thousand levels. */
const DEEPEST_INDENT = 100

function opmlValue(stored: string): string {
  if (!/[^ !#-%'-;=?-~]/.test(stored)) return stored
  const markup = stored
    .replace(/(?<=<a href=")[^"]*/g, addressForOthers)
    // A mention is stored without the name, which only this account may know.
    .replace(/(<mention [^<>]*>)[^<]*(?=<\/mention>)/g, (mention, tag: string) => {
      return tag + escapeMarkupText(parseContentText(`${mention}</mention>`).getShownText())
    })
  // An ampersand is escaped once, unless it would then be read as the start of a reference.
  const escaped = htmlEscapeAttribute(dropForbiddenCharacters(markup).replace(/&amp;(?![a-z]+;)/g, "&"))
  // Readers would make blanks of these.
  return escaped.replace(/[\t\r\u00a0]/g, character => `&#${character.charCodeAt(0)};`)
}

/** The records of a guide, with hidden children too. Written by hand, since `JSON.stringify` recurses. */
function renderGuideJson(items: Item[], childrenOf: ChildrenOf): string {
  if (!items.length) return "[]"
  let json = "["
  const indentAt = (depth: number) => `\n${"    ".repeat(Math.min(depth, DEEPEST_INDENT))}  `
  let isFirst = true
  const open = (item: Item, depth: number, hasChildren: boolean) => {
    const { name, note, metadata, isExpanded } = item
    const record = { nm: name, no: note || undefined, metadata: metadata.toJSON(), collapsed: !isExpanded || undefined }
    const fields = JSON.stringify(record, null, 2).slice(0, -"\n}".length)
    const text = `\n${fields}${hasChildren ? ',\n  "ch": [' : "\n}"}`
    json += (isFirst ? "" : ",") + text.replaceAll("\n", indentAt(depth))
    isFirst = hasChildren
  }
  const close = (depth: number) => (json += "\n  ]\n}".replaceAll("\n", indentAt(depth)))
  for (const item of items) walkItems(item, childrenOf, open, close)
  return `${json}\n]`
}
