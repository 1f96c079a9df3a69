import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import { getMainProjectTree } from "../../lookups/open-trees"
import { childrenList, getProject, isGap, isNavigable, type Row } from "./row-contract"

export function getProjectReferenceFromElement(element: Element): Reference {
  return getProjectReferenceFromDomProject(getProject(element))
}

/** The row of the parent item; for a top-level item the row of its tree's root. */
export function getParent(row: Row): Row | null {
  const reference = getProjectReferenceFromDomProject(row)
  const parent = reference.getParent()
  if (parent) return parent.getElement()
  const root = (reference.getProjectTree() ?? getMainProjectTree()).getRootProject()
  return root.projectReference.getElement()
}

export const getPreviousSibling = (row: Row): Row | null => unlessGap(stopFrom(row.previousElementSibling, "up"))

export const getNextSibling = (row: Row): Row | null => unlessGap(stopFrom(row.nextElementSibling, "down"))

/** The row above in reading order; the row itself when there is none, or when it isn't drawn. */
export function getPreviousProject(row: Row, skipDescendants = false): Row {
  const sibling = stopFrom(row.previousElementSibling, "up")
  if (sibling) return unlessGap(skipDescendants ? sibling : deepestLast(sibling)) ?? row
  const parent = getProject(row.parentElement)
  return isNavigable(parent) ? parent : row
}

/** The row below in reading order; the row itself when there is none, or when it isn't drawn. */
export function getNextProject(row: Row, skipChildren = false): Row {
  let next = skipChildren ? null : stopFrom(childrenList(row)?.firstElementChild, "down")
  for (let current: Row | null = row; !next && isNavigable(current); current = getProject(current.parentElement)) {
    next = stopFrom(current.nextElementSibling, "down")
  }
  return unlessGap(next) ?? row
}

/** The row that takes the caret when this one goes away, and whether it stands after it. */
export function getNeighbourProject(row: Row | null | undefined): [row: Row | null, isNext: boolean] {
  if (!row) return [null, false]
  const previous = getPreviousProject(row)
  if (previous !== row) return [previous, false]
  const next = getNextProject(row, true)
  return next === row ? [null, false] : [next, true]
}

function filterProjectsBy(rows: Row[], test: (reference: Reference) => boolean): Row[] {
  return rows.filter(row => test(getProjectReferenceFromDomProject(row)))
}

/** The rows that may be changed; with `treeLevel`, those whose whole tree may be. */
export function filterReadOnlyProjects(rows: Row[], treeLevel = false): Row[] {
  return filterProjectsBy(rows, reference => !(treeLevel ? reference.isInReadOnlyTree() : reference.isReadOnly()))
}

/** The nearest row of a list that the caret can reach, or the gap before it: what lies beyond one is no neighbour. */
function stopFrom(start: Element | null | undefined, direction: "up" | "down"): HTMLElement | null {
  let element = start ?? null
  while (element && !isGap(element) && !isNavigable(element)) {
    element = direction === "up" ? element.previousElementSibling : element.nextElementSibling
  }
  return element as HTMLElement | null
}

const unlessGap = (stop: HTMLElement | null): Row | null => (isGap(stop) ? null : stop)

function deepestLast(row: Row): HTMLElement {
  let current = row
  for (;;) {
    const last = stopFrom(childrenList(current)?.lastElementChild, "up")
    if (!last) return current
    current = last
  }
}
