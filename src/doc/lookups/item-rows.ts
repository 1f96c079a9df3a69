import { reportLog } from "../../org/errors/report"
import { shell } from "../../org/ports/shell"
import type { Item } from "../classes/item"

const MAIN = "main"

let nextWithCaret: Item | undefined

/**
 * Draws rows for an item that takes the caret next. It counts as focused already: what only the focused item shows, such
 * as a hint, would else need a second drawing.
 */
export function drawForCaret<T>(item: Item, draw: () => T): T {
  const former = nextWithCaret
  nextWithCaret = item
  try {
    return draw()
  } finally {
    nextWithCaret = former
  }
}

export const takesCaretNext = (item: Item): boolean => nextWithCaret?.id === item.id

/**
 * The tree that an item's row names: a list inside another one is on the page twice, with the same ids. Rows of the main tree
 * name none.
 */
export const treeOnRow = ({ projectTree }: Item): string | undefined =>
  projectTree?.isMainProjectTree === false ? projectTree.treeId : undefined

/** Items of somebody else's list may have the ids of the user's own, and would be drawn, chosen or deleted with those. */
export function rowKey(item: Item): string {
  const tree = treeOnRow(item)
  return tree ? `${tree} ${item.id}` : item.id
}

export const rowSelector = (item: Item): string => selectorOf(item.id, treeOnRow(item))

function selectorOf(projectid: string, treeId = MAIN) {
  const ofTree = treeId === MAIN ? ":not([data-tid])" : `[data-tid="${CSS.escape(treeId)}"]`
  return `.project[projectid="${CSS.escape(projectid)}"]${ofTree}`
}

/** The elements that show an item. */
export function findRows(projectid: string, treeId: string): HTMLElement[] {
  if (!globalThis.document) return []
  shell.drawNow()
  return [...document.querySelectorAll<HTMLElement>(selectorOf(projectid, treeId))]
}

/** Which item a row shows. */
export function readRowIds(row: Element | null | undefined): { projectid: string | null; treeId: string } {
  const projectid = row?.getAttribute("projectid") ?? null
  if (projectid === null) reportLog("Attempted to get project reference from DOM element without projectid")
  return { projectid, treeId: row?.getAttribute("data-tid") ?? MAIN }
}
