import type { Editor } from "../../../editor/core/editor"
import { shell } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import { drawForCaret, treeOnRow } from "../../lookups/item-rows"
import type { ContentText } from "../../text/content-text"

/**
 * How the page shows items: every item is an element of class `project` that carries the item's id. This file alone
 * spells the classes, so the rest of the system finds rows without knowing how they are drawn.
 */
export interface Row extends HTMLElement {
  life?: { drawNote(): void; checkHint(): void }
}

export const ROW_SELECTOR = ".project"
/** Stands in a list for rows that aren't drawn. */
export const GAP_CLASS = "rowGap"

export const isGap = (element: Element | null | undefined) => element?.classList.contains(GAP_CLASS) ?? false

/** Lists that scroll by themselves: a board's columns, and the cards of one. */
export const HORIZONTAL_BOX_CLASS = "horizontal-scrollable-container"
export const VERTICAL_BOX_CLASS = "vertical-scrollable-container"
export const BOX_SELECTOR = `.${HORIZONTAL_BOX_CLASS}, .${VERTICAL_BOX_CLASS}`

export const isScrollingBox = (list: Element | null | undefined) => list?.matches(BOX_SELECTOR) ?? false

/** The editable text of a name or a note. Its editor hangs on it. */
export interface ContentElement extends HTMLElement {
  editor?: Editor
  /** The stored text that it showed last, or what was last saved from it: what is typed changes this one. */
  shownText?: ContentText
}

/** The closest row around an element, the element included. */
export function getProject(element: Element | null | undefined): Row | null {
  return element?.closest<Row>(ROW_SELECTOR) ?? null
}

export function nameContent(row: Row | null | undefined): ContentElement | null {
  return contentIn(childOfClass(row, "name"))
}

/** The header of comments stands where other rows have a name, but takes no caret. */
export const COMMENTS_HEADER_CLASS = "commentsHeader"

export const isCommentsHeader = (row: Row | null | undefined) =>
  nameContent(row)?.classList.contains(COMMENTS_HEADER_CLASS) ?? false

export function noteContent(row: Row | null | undefined): ContentElement | null {
  return contentIn(childOfClass(row, "notes"))
}

/** The note, shown for the caret to go there. An empty one has no element until then. */
export function noteToEdit(row: Row): ContentElement | null {
  if (!noteContent(row)) row.life?.drawNote()
  row.classList.add("noted")
  return noteContent(row)
}

export function childrenList(row: Row | null | undefined): HTMLElement | null {
  return childOfClass(row, "children")
}

/** The child rows, whether the caret can reach them or not. */
export function getChildrenOfProjectElement(row: Row | null | undefined): Row[] {
  return [...(childrenList(row)?.children ?? [])].filter(child => child.classList.contains("project")) as Row[]
}

/** The caret can reach the row: it is drawn, and no ancestor shown above the zoomed item nor the nameless root. */
export function isNavigable(row: Element | null | undefined): row is Row {
  if (!row?.classList.contains("project")) return false
  // Classes first: asking whether an element is drawn makes the browser lay out the page.
  if (row.classList.contains("parent") || row.classList.contains("mainTreeRoot")) return false
  return row.getAttribute("projectid") !== "None" && row.getClientRects().length > 0
}

/** The item's row, drawn first when the page is due for drawing. */
export function rowOf(item: Item): Row | null {
  shell.drawNow()
  return item.projectElement
}

/** The same for many items, by one look through the page. What is drawn later doesn't count. */
export function indexRows(): (item: Item) => Row | undefined {
  shell.drawNow()
  const rows = [...document.querySelectorAll<Row>(".project[projectid]")]
  // Should an item have several rows, it is the first one.
  const byId = new Map(rows.reverse().map(row => [`${row.dataset.tid}:${row.getAttribute("projectid")}`, row]))
  return item => {
    const shown = item.toViewable()
    return byId.get(`${treeOnRow(shown)}:${shown.id}`)
  }
}

/** The row that takes the caret. Of a long page only a part is drawn, so it may have to be made first. */
export function rowToEdit(item: Item): Row | null {
  const row = drawForCaret(item, () => {
    const drawn = rowOf(item)
    if (drawn) return drawn
    shell.revealRow(item)
    return rowOf(item)
  })
  row?.life?.checkHint()
  return row
}

function childOfClass(row: Element | null | undefined, name: string): HTMLElement | null {
  for (const child of row?.children ?? []) if (child.classList.contains(name)) return child as HTMLElement
  return null
}

function contentIn(container: HTMLElement | null): ContentElement | null {
  // A component that features put in place of the editable text may wrap its content.
  return childOfClass(container, "content") ?? container?.querySelector<ContentElement>(".content") ?? null
}
