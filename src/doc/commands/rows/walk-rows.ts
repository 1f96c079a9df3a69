import type { Reference } from "../../classes/reference"
import { getMainProjectTree, getProjectReferenceFromDomProject } from "../../trees/lookups"
import { getChildrenOfProjectElement, getProject, isNavigable, type Row } from "./row-contract"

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

export function getPreviousSibling(row: Row): Row | null {
  let sibling = row.previousElementSibling
  while (sibling && !isNavigable(sibling)) sibling = sibling.previousElementSibling
  return sibling as Row | null
}

export function getNextSibling(row: Row): Row | null {
  let sibling = row.nextElementSibling
  while (sibling && !isNavigable(sibling)) sibling = sibling.nextElementSibling
  return sibling as Row | null
}

/** The row above in reading order; the row itself when there is none. */
export function getPreviousProject(row: Row, skipDescendants = false): Row {
  const sibling = getPreviousSibling(row)
  if (sibling) return skipDescendants ? sibling : deepestLast(sibling)
  const parent = getProject(row.parentElement)
  return isNavigable(parent) ? parent : row
}

/** The row below in reading order; the row itself when there is none. */
export function getNextProject(row: Row, skipChildren = false): Row {
  const child = skipChildren ? undefined : getChildrenOfProjectElement(row).find(isNavigable)
  if (child) return child
  let current: Row | null = row
  while (isNavigable(current)) {
    const sibling = getNextSibling(current)
    if (sibling) return sibling
    current = getProject(current.parentElement)
  }
  return row
}

/** The row that takes the caret when this one goes away, and whether it stands after it. */
export function getNeighbourProject(row: Row | null | undefined): [row: Row | null, isNext: boolean] {
  if (!row) return [null, false]
  const previous = getPreviousProject(row)
  if (previous !== row) return [previous, false]
  const next = getNextProject(row, true)
  return next === row ? [null, false] : [next, true]
}

export function filterProjectsBy(rows: Row[], test: (reference: Reference) => boolean): Row[] {
  return rows.filter(row => test(getProjectReferenceFromDomProject(row)))
}

/** The rows that may be changed; with `treeLevel`, those whose whole tree may be. */
export function filterReadOnlyProjects(rows: Row[], treeLevel = false): Row[] {
  return filterProjectsBy(rows, reference => !(treeLevel ? reference.isInReadOnlyTree() : reference.isReadOnly()))
}

function deepestLast(row: Row): Row {
  let current = row
  for (;;) {
    const last = getChildrenOfProjectElement(current).findLast(isNavigable)
    if (!last) return current
    current = last
  }
}
