import { monotonicNow } from "../../../org/util/monotonic-now"
import type { Reference } from "../../classes/reference"
import { getProjectReferenceFromDomProject } from "../../lookups/find-items"
import {
  childrenList,
  getNextProject,
  getPreviousProject,
  getProject,
  HORIZONTAL_BOX_CLASS,
  type Row,
} from "../../screen/rows"

const NAME_MARGIN = 5
const STEP = 14

/** One row that the pointer has passed. 0 is where the drag began, -1, -2 … stand above it, 1, 2 … below. */
class ElementRange {
  readonly projectReference: Reference
  readonly creationTimestamp = monotonicNow()
  private readonly offset: number

  constructor(
    readonly element: Row,
    readonly elementNumber: number,
    private readonly finder: VerticalRangeFinder,
  ) {
    this.projectReference = getProjectReferenceFromDomProject(element)
    this.offset = pageTop(element) - finder.origin
  }

  /** Rows keep their distance from the first one during a drag, except inside a list that scrolls by itself. */
  getOffset(): number {
    return this.finder.hasBoundaries ? pageTop(this.element) : this.finder.origin + this.offset
  }

  get bottom(): number {
    return this.getOffset() + this.element.offsetHeight
  }

  distanceFromPosition(y: number): number {
    return Math.abs(y - this.getOffset())
  }
}

/** Finds the rows between a place on the page and the row where the drag began. Rows are measured as they are passed. */
export class VerticalRangeFinder {
  readonly ranges: ElementRange[]
  readonly hasBoundaries: boolean
  /** Where the first row stands. It moves when rows above it are drawn for the first time. */
  origin: number

  constructor(
    start: Row,
    readonly boundaryElement: Element = document.documentElement,
  ) {
    this.hasBoundaries = boundaryElement !== document.documentElement
    this.origin = pageTop(start)
    this.ranges = [new ElementRange(start, 0, this)]
  }

  getRangesBetweenPositionAndStartInclusive(y: number): ElementRange[] {
    const start = this.ranges[0]!
    this.origin = pageTop(start.element)
    const name = start.element.querySelector<HTMLElement>(":scope > .name") ?? start.element
    const nameTop = pageTop(name)
    // Close to where the drag began, the pointer still selects text.
    if (y >= nameTop - NAME_MARGIN && y < nameTop + name.offsetHeight + NAME_MARGIN) return []

    let range = this.getRangeForPosition(y)
    const up = y < nameTop
    const { elementNumber: number } = range
    const previous = this.find(number - 1)
    if (up) {
      const margin = (Math.max(number + 3, 0) / 3) * STEP
      if (range.getOffset() - y > margin && previous && previous.bottom > y) range = previous
    } else {
      const margin = (Math.max(4 - number, 0) / 3) * STEP
      if (y - range.getOffset() < margin && previous) range = previous
    }
    const top = Math.min(range.getOffset(), start.getOffset())
    const bottom = Math.max(range.getOffset(), start.getOffset())
    return this.ranges
      .filter(each => each.getOffset() >= top && each.getOffset() <= bottom)
      .sort((a, b) => a.getOffset() - b.getOffset())
  }

  private getRangeForPosition(y: number): ElementRange {
    for (;;) {
      const closest = this.ranges.reduce((best, range) =>
        range.distanceFromPosition(y) < best.distanceFromPosition(y) ? range : best,
      )
      const top = closest.getOffset()
      if (y === top || !this.addNeighbour(closest, y < top ? -1 : 1)) return closest
    }
  }

  private find(number: number): ElementRange | undefined {
    return this.ranges.find(range => range.elementNumber === number)
  }

  /** False when the row above or below is known already, or when there is none. */
  private addNeighbour({ element, elementNumber }: ElementRange, step: -1 | 1): boolean {
    const number = elementNumber + step
    if (this.find(number)) return false
    const row = step < 0 ? rowAbove(element) : rowBelow(element)
    if (row === element || (step < 0 && row.classList.contains("selected"))) return false
    this.ranges.push(new ElementRange(row, number, this))
    return true
  }
}

// A board's columns stand side by side, so a drag from outside passes the board as one row: the way through its columns
// would lead up again at each of them, and end there.

function rowAbove(row: Row): Row {
  const above = getPreviousProject(row)
  const columns = above.closest(`.${HORIZONTAL_BOX_CLASS}`)
  return columns && !columns.contains(row) ? getProject(columns)! : above
}

function rowBelow(row: Row): Row {
  return getNextProject(row, childrenList(row)?.classList.contains(HORIZONTAL_BOX_CLASS))
}

function pageTop(element: Element) {
  return element.getBoundingClientRect().top + window.scrollY
}
