import { BOARD_COLUMN_GAP } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { isInsideBoardUnderCurrentItem } from "../../classes/boards"
import type { Item } from "../../classes/item"
import type { Reference } from "../../classes/reference"
import { nextOutside } from "../../commands/selection"
import {
  childrenList,
  getProject,
  isGap,
  nameContent,
  noteContent,
  type Row,
  VERTICAL_BOX_CLASS,
} from "../../screen/rows"
import { itemOf } from "../window/reveal-row"
import type { Drag } from "./drag"
import type { DraggedItems } from "./dragged-items"
import type { Point } from "./drop-targets"

/** A place in the outline, and the line that shows it. */
export interface DropPlace {
  newParent: Reference
  newPriority: number
  /** From the top of the page. */
  top: number
  /** From the window's edge. */
  left: number
  width: number
  /** Only the line between a board's columns has one. */
  height?: number
}

type DropSearch = Pick<Drag, "dragged" | "grabbed" | "isColumn" | "pointer">

const { mobileLayout } = platformFlags
export const LINE_THICKNESS = 4
const INDENT_STEP = mobileLayout ? 28 : 36
const INDENT_IN_CARD = 21
/** Right of this, measured from a row's edge, the drop goes into the row. */
const DEPTH_THRESHOLD = 0.7 * INDENT_STEP
const PAGE_MARGIN = 6
const COLUMN_REACH = 30
const BELOW_BOARD = 18
/** Rows have air between them: these places around the probe point are tried in turn. */
// biome-ignore format: one line of offsets
const PROBES = [[0, 0], [0, -15], [0, 15], [-15, 0], [30, 0], [-15, -15], [-15, 15], [30, -15], [30, 15]] as const

/** The probe point is over a dragged block whose beginning isn't drawn. */
export const OVER_DRAGGED = "over dragged"

const is = (row: Element | null | undefined, className: string) => row?.classList.contains(className) ?? false
const parentRow = (row: Row) => getProject(row.parentElement)
const isColumn = (row: Row | null | undefined) => is(row, "boardColumn")
const isCard = (row: Row) => isColumn(parentRow(row))
/** What is dropped below its name goes inside, and isn't indented there. */
const isTitle = (row: Row) => is(row, "root") || isColumn(row)

/**
 * Where the rows around a point would put what is dragged; nothing where there are no rows. Whether it may go there is
 * for the caller to ask.
 */
export function findDropPosition(search: DropSearch, point: Point): DropPlace | typeof OVER_DRAGGED | undefined {
  const page = document.querySelector(mobileLayout ? ".project.selected" : ".pageContainer")?.getBoundingClientRect()
  if (!page) return undefined
  const { y } = point
  // On a touch screen, point.x is the left edge of the dragged row, which may lie in another column than the finger.
  const column = rowAmong(document.elementsFromPoint(search.pointer.clientX, y), ".boardColumn")
  const left = Math.max(point.x, column?.getBoundingClientRect().left ?? point.x)
  const x = Math.min(Math.max(left, page.left + PAGE_MARGIN), page.right - PAGE_MARGIN)
  const besideColumn = search.isColumn && placeBetweenColumns(x, y)
  if (besideColumn) return besideColumn

  const belowBoard = placeBelowBoard(search, x, y)
  if (belowBoard) return belowBoard
  const elements = document.elementsFromPoint(x, y)
  if (elements.some(isGap)) return undefined
  let pair: Pair | undefined
  for (const [dx, dy] of PROBES) {
    pair = pairAmong(search, dx || dy ? document.elementsFromPoint(x + dx, y + dy) : elements)
    if (pair && (pair.below || !pair.above || !isTitle(pair.above))) break
  }
  if (!pair) {
    const around = search.isColumn ? undefined : rowAmong(elements, ".project, .name, .name *, .notes, .notes *")
    if (!around || (!mobileLayout && is(around, "board"))) return undefined
    const near = (dy: number) => pairAmong(search, document.elementsFromPoint(x, y + dy))
    pair = isCard(around) ? (near(-10) ?? near(10)) : undefined
    if (!pair) return placeAtEndOf(around)
  }
  return pair.above ? placeBetween(search, x, pair, pair.above) : OVER_DRAGGED
}

function placeBetweenColumns(x: number, y: number): DropPlace | undefined {
  const columnAt = (dx: number) => rowAmong(document.elementsFromPoint(x + dx, y), ".boardColumn")
  const [before, after] = [columnAt(-COLUMN_REACH), columnAt(COLUMN_REACH)]
  const column = before === after ? undefined : (after ?? before)
  const item = column && itemOf(column)
  if (!column || !item?.parent) return undefined
  const { top, left, right } = column.getBoundingClientRect()
  return {
    newParent: item.parent.projectReference,
    newPriority: after ? item.priority : item.priority + 1,
    top: top + window.scrollY,
    left: after ? left : right,
    width: LINE_THICKNESS,
    height: column.parentElement!.clientHeight,
  }
}

/**
 * All rows of a board inside a page belong to its columns, and what is dropped on those stays there. So the place after
 * the board is the strip of page around its lower edge, with the upper part of the next row.
 */
function placeBelowBoard({ dragged }: DropSearch, x: number, y: number): DropPlace | undefined {
  let board: Row | null = null
  for (const element of document.elementsFromPoint(x, y - BELOW_BOARD)) {
    board ??= element.closest<Row>(".board:not(.root)")
  }
  const columns = childrenList(board)
  if (!board || !columns || y < columns.getBoundingClientRect().bottom - BELOW_BOARD / 2) return undefined
  const item = itemOf(board)
  if (!item?.parent || dragged.covering(item)) return undefined
  const { bottom, left } = board.getBoundingClientRect()
  let successor = nextOutside(item)
  while (successor && dragged.ids.has(successor.id)) successor = nextOutside(successor)
  const { parent, newParent, newPriority } = chooseNewParent(
    dragged,
    Math.min(x, left),
    item,
    board,
    successor ?? undefined,
  )
  const top = bottom + LINE_THICKNESS / 2 + window.scrollY
  return { newParent: newParent.projectReference, newPriority, top, ...lineIn(parent) }
}

/** The items before and after a place, with their rows as far as they are drawn. */
interface Pair {
  predecessor: Item
  above: Row | null
  successor: Item | undefined
  below: Row | null
}

/** Names reach far to the left of their rows, and lie over one another there: the innermost one counts. */
function rowAmong(elements: Element[], selector: string): Row | undefined {
  let found: Row | undefined
  for (const element of elements) {
    const row = element.matches(selector) ? getProject(element) : null
    if (row && (!found || found.contains(row))) found = row
  }
  return found
}

function pairAmong({ dragged, grabbed }: DropSearch, elements: Element[]): Pair | undefined {
  const row = rowAmong(elements, ".name, .name *, .notes, .notes *")
  const item = row && itemOf(row)
  if (!row || !item) return undefined
  if (grabbed && item.isBacklinkRoot) return { predecessor: item, above: row, successor: undefined, below: null }

  const { predecessor, successor } = dragged.neighboursBelow(item)
  if (!predecessor) return undefined
  const above = predecessor === item ? row : predecessor.projectElement
  const below = successor?.projectElement ?? null
  // What follows outside a column, or in another card of a dashboard, doesn't border on this place.
  const box = isColumn(above) ? above : above?.closest(`.${VERTICAL_BOX_CLASS}`)
  const isApart = isColumn(below) || (below && box?.contains(below) === false)
  return isApart ? { predecessor, above, successor: undefined, below: null } : { predecessor, above, successor, below }
}

function placeBetween(search: DropSearch, x: number, pair: Pair, above: Row): DropPlace | undefined {
  const { predecessor, successor, below } = pair
  if (!mobileLayout && !below && is(above, "board")) return undefined
  const box = above.getBoundingClientRect()
  const belowTop = below?.getBoundingClientRect().top
  // A column is scrolled, or the two stand side by side.
  if (belowTop !== undefined && box.top > belowTop) return undefined
  const isInBoard =
    isInsideBoardUnderCurrentItem(predecessor) || (!!successor && isInsideBoardUnderCurrentItem(successor))
  if (isInBoard && search.isColumn) return undefined

  const { parent, newParent, newPriority } = chooseNewParent(search.dragged, x, predecessor, above, successor)
  const top = isTitle(above)
    ? (belowTop ?? bottomOfText(above) + 2 * LINE_THICKNESS)
    : box.bottom - outerHeight(childrenList(above))
  let raise = 0
  if (isColumn(parent)) raise = isColumn(above) ? 8 : isCard(above) ? -4 : 0
  else if (isCard(parent) && newPriority === 0) raise = 10

  const { left, width } = lineIn(parent)
  const [paddingLeft, paddingRight] = sidePaddings(parent)
  const inset = paddingLeft || (isInBoard ? -12 : 0)
  return {
    newParent: newParent.projectReference,
    newPriority,
    top: top - raise + window.scrollY,
    left: left + inset,
    width: width - inset - paddingRight,
  }
}

/**
 * Climbs from the predecessor as far as the pointer stands to the left, and as the successor allows. What comes from a
 * shared list doesn't leave that at its end.
 */
function chooseNewParent(
  dragged: DraggedItems,
  x: number,
  predecessor: Item,
  itsRow: Row,
  successor: Item | undefined,
) {
  const mayGo = ({ projectReference }: Item) => dragged.mayMoveUnder(projectReference)
  const takesIt = (item: Item, row: Row) => {
    if (isTitle(row) || (successor && item.isAncestor(successor))) return true
    const { left, right, width } = row.getBoundingClientRect()
    // Most of a closed card means "after it".
    if (isCard(row) && !item.isVisuallyExpanded && right - x > width / 3) return false
    return x > left + DEPTH_THRESHOLD
  }
  let [newParent, parent, newPriority] = [predecessor, itsRow, 0]
  while (!takesIt(newParent, parent)) {
    const [item, row] = [newParent.parent, parentRow(parent)]
    if (!item || !row || (newParent !== predecessor && mayGo(newParent) && !mayGo(item))) break
    // Backlinks are shown after all children, wherever they stand among them.
    newPriority = newParent.isBacklinkRoot ? item.children.length : newParent.priority + 1
    newParent = item
    parent = row
  }
  return { parent, newParent, newPriority }
}

/** For a point in a row's empty space: after the last child that is drawn. */
function placeAtEndOf(row: Row): DropPlace | undefined {
  const list = childrenList(row)
  let last = list?.lastElementChild
  while (last && !isGap(last) && !(is(last, "project") && !is(last, "references"))) last = last.previousElementSibling
  const lastBox = last?.getBoundingClientRect()
  if (lastBox && (isGap(last) || lastBox.top > list!.getBoundingClientRect().bottom)) return undefined
  const item = itemOf(row)
  const { left, width } = lineIn(row)
  return (
    item && {
      newParent: item.projectReference,
      newPriority: last ? (itemOf(last)?.priority ?? item.children.length) + 1 : 0,
      top: (lastBox?.bottom ?? bottomOfText(row)) + 4 + window.scrollY,
      left: left + BOARD_COLUMN_GAP,
      width: width - 2 * BOARD_COLUMN_GAP,
    }
  )
}

/** Where the children of a row stand. */
function lineIn(row: Row) {
  const { left, width } = row.getBoundingClientRect()
  const indent = isTitle(row) ? 0 : isCard(row) ? INDENT_IN_CARD : INDENT_STEP
  return { left: left + indent, width: width - indent }
}

function sidePaddings(row: Row): [left: number, right: number] {
  if (isColumn(row)) return [BOARD_COLUMN_GAP, BOARD_COLUMN_GAP]
  const { paddingLeft, paddingRight } = getComputedStyle(row)
  return [Number.parseFloat(paddingLeft), Number.parseFloat(paddingRight)]
}

function bottomOfText(row: Row): number {
  const text = (is(row, "noted") && noteContent(row)) || nameContent(row) || row
  return text.getBoundingClientRect().bottom
}

function outerHeight(element: Element | null): number {
  if (!element) return 0
  const { marginTop, marginBottom } = getComputedStyle(element)
  return element.getBoundingClientRect().height + Number.parseFloat(marginTop) + Number.parseFloat(marginBottom)
}
