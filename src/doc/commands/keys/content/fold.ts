/*
 * Folds and unfolds the outline from the keyboard. In an ordinary row a key acts on that row's
 * item; in the selected row, unless it is a board's column, it acts on the whole page. There the
 * one-level keys gather the items of a single level from the item tree, and setExpanded marks them
 * all before it redraws once.
 */
import { ioc } from "../../../../metal/registries"
import { shell } from "../../../../org/ports/shell"
import type { Item } from "../../../classes/item"
import { hasVisibleChildren } from "../../../classes/item-visibility"
import { walkOriginals } from "../../../classes/mirrors/originals-once"
import type { Row } from "../../../screen/rows"
import { shouldShowCompletedProjects } from "../../completion"
import { clickExpandButton, collapseAllDescendantsOfProject, expandAllDescendantsOfProject } from "../../expansion"
import { inContent } from "./content-key"

const isWholePage = (row: Row) => row.classList.contains("selected") && !row.classList.contains("boardColumn")

/** What can still be opened on the page. A mirror of what stands there anyway would only show the same again. */
function closedBelow(top: Item): Item[] {
  const closed: Item[] = []
  walkOriginals([top], item => {
    item.initChildrenIfNeeded()
    // The page's own item is entered even if it is marked as closed. The walk stops at any other
    // closed item, so what lies inside that one isn't listed through it.
    if (item === top || item.isVisuallyExpanded) return item.potentiallyVisibleChildren
    if (hasVisibleChildren(item)) closed.push(item)
    return []
  })
  return closed
}

function highestClosed(top: Item): Item[] {
  const closed = closedBelow(top).map(item => ({ item, level: item.level }))
  // Closed items at levels 3, 2 and 2 give 2, so the two at level 2 open. With nothing closed the
  // result is empty.
  const highest = closed.reduce((least, { level }) => Math.min(least, level), Number.POSITIVE_INFINITY)
  return closed.filter(({ level }) => level === highest).map(({ item }) => item)
}

/** Of a long page only a part has rows, so the items tell. */
function deepestOpen(top: Item): Item[] {
  const openIn = (items: Item[]) =>
    items.flatMap(item => item.potentiallyVisibleChildren).filter(item => item.isVisuallyExpanded)
  let deepest: Item[] = []
  // Goes down one generation at a time and keeps the last that isn't empty. If an open A holds an
  // open B with nothing open in it, this press closes B and the next one A.
  for (let open = openIn([top]); open.length; open = openIn(open)) deepest = open
  return deepest
}

function setExpanded(items: Item[], expanded: boolean) {
  for (const item of items) item.isExpanded = expanded
  void shell.rerenderApp()
}

/** Closes the row, or the deepest open level of the page. */
export const foldOneLevel = inContent(({ event, row, item }) => {
  event.preventDefault()
  if (!item) return
  if (isWholePage(row)) setExpanded(deepestOpen(item), false)
  else if (item.isExpanded && !row.classList.contains("task")) void ioc("ui:item:collapse")(item).performWithAnimation()
})

/** Opens the row, or the highest closed level of the page. */
export const unfoldOneLevel = inContent(({ event, row, item }) => {
  event.preventDefault()
  if (!item) return
  if (isWholePage(row)) {
    setExpanded(highestClosed(item), true)
    return
  }
  const halfOpen = `halfOpenSearchMatchAncestorWhenCompleted${shouldShowCompletedProjects() ? "Visible" : "Hidden"}`
  // A row with the half-open class is expanded even when its item is already marked as expanded.
  if (!row.classList.contains("task") && (!item.isExpanded || row.classList.contains(halfOpen))) {
    void ioc("ui:item:expand")(item).performWithAnimation()
  }
})

export const toggleFolding = inContent(({ event, row, item }) => {
  event.preventDefault()
  if (!item) return
  // A partly open page is opened in full first; it closes only when nothing on it is left to open.
  if (!isWholePage(row)) void clickExpandButton(row, true, true)
  else if (closedBelow(item).length) expandAllDescendantsOfProject(row)
  else collapseAllDescendantsOfProject(row)
})
