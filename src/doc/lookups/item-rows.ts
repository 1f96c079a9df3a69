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

/** The tree that an item's row names: a list inside another one is on the page twice, with the same ids. */
export const treeOnRow = ({ projectTree }: Item): string | undefined =>
  projectTree?.isMainProjectTree === false ? projectTree.treeId : undefined

export function rowSelector(item: Item): string {
  const treeId = treeOnRow(item)
  const ofTree = treeId === undefined ? ":not([data-tid])" : `[data-tid="${CSS.escape(treeId)}"]`
  return `.project[projectid="${CSS.escape(item.id)}"]${ofTree}`
}

/** The elements that show an item. Rows of a shared tree name their tree, those of the main tree don't. */
export function findRows(projectid: string, treeId: string): HTMLElement[] {
  if (!globalThis.document) return []
  shell.drawNow()
  const rows = document.querySelectorAll<HTMLElement>(`.project[projectid="${CSS.escape(projectid)}"]`)
  return Array.from(rows).filter(row => (row.getAttribute("data-tid") ?? MAIN) === treeId)
}

/** Which item a row shows. */
export function readRowIds(row: Element | null | undefined): { projectid: string | null; treeId: string } {
  const projectid = row?.getAttribute("projectid") ?? null
  if (projectid === null) reportLog("Attempted to get project reference from DOM element without projectid")
  return { projectid, treeId: row?.getAttribute("data-tid") ?? MAIN }
}
