import { flushSync } from "react-dom"
import { isOnScreen } from "../../../editor/caret"
import { ioc } from "../../../metal/registries"
import type { ScrollPlace } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import { animationsAreInProgress } from "../../screen/motion"
import { childrenList, GAP_CLASS, getProject, getProjectReferenceFromElement, isGap, type Row } from "../../screen/rows"
import type { RowRange } from "./render-budgets"
import { itemAtRow, rowNumberOf } from "./row-numbers"
import { GROWTH, rowsScrolledPast } from "./use-visible-item-window"

/** A scroll that asks for more new rows than this doesn't draw those on its way. */
const JUMP = 5 * GROWTH
/** Rows on each side of one that is drawn out of turn: keys and commands look for its neighbours in the page. */
const NEIGHBOURS = 12
/** A page that has grown longer than this lets the far rows go, once it has been still for so many milliseconds. */
const MOST_ROWS = 1500
const REST = 400

interface Drawing {
  root: Item
  lineHeight: number
  /** All of the page, drawn or not. */
  rows: number
  /** The number of the row that the scrolled page needs last. */
  budget: number
  screenful: number
  /** Items are selected, perhaps by a drag that goes by their rows. */
  freeze: boolean
}

/**
 * Which rows of the page are drawn. As long as it is scrolled by hand these are all from its top to a little below what
 * shows. After a jump, or a very long way, they begin a little above what shows, and gaps stand in for the rest, with
 * one line of height for each row; scrolling up fills them, and the browser keeps what shows in its place. The row with
 * the caret is always drawn, or typing would go nowhere.
 */
export class PageWindow {
  static current: PageWindow | undefined

  readonly rootRow: { current: HTMLDivElement | null } = { current: null }
  /** The rows before this one are left out. */
  first = 0
  /** How many rows are scrolled past, at most. */
  passed = 0
  jumps = 0
  /** How many rows come after the last one that is drawn. */
  rowsBelow = 0
  private rows = 0
  private lineHeight = 1
  private freeze = false
  private resting: ReturnType<typeof setTimeout> | undefined
  private revealed: Item | undefined

  constructor(
    private root: Item,
    private readonly redraw: () => void,
  ) {}

  /** Makes this the window of the page. Answers what ends that. */
  follow(): () => void {
    const listeners = new AbortController()
    const { signal } = listeners
    PageWindow.current = this
    window.addEventListener("scroll", () => this.followScroll(), { passive: true, signal })
    window.addEventListener("resize", () => this.redraw(), { signal })
    return () => {
      PageWindow.current = undefined
      listeners.abort()
      clearTimeout(this.resting)
    }
  }

  rangesToDraw({ root, lineHeight, rows, budget, screenful, freeze }: Drawing): RowRange[] {
    Object.assign(this, { root, lineHeight, rows, freeze })
    // The page may have become shorter.
    this.first = Math.max(0, Math.min(this.first, Math.floor(rows - screenful), this.passed))
    const ranges = [{ from: this.first, to: Math.ceil(budget) }]
    for (const item of [this.revealed, itemWithCaret()]) {
      const number = item && rowNumberOf(this.root, item)
      if (number === undefined) continue
      ranges.push({ from: number - NEIGHBOURS, to: number + NEIGHBOURS + 1 })
      // The count of a large change comes later.
      this.rows = Math.max(this.rows, number + 1)
    }
    this.rowsBelow = Math.max(0, rows - Math.max(...ranges.map(range => range.to)))
    return ranges
  }

  /** Gives an item a row wherever it stands, for the caller to scroll to. Closed parents stay closed. */
  reveal(item: Item): void {
    if (item.projectElement) return
    this.revealed = item
    flushSync(this.redraw)
  }

  /** What shows at the top of the window. A scroll position wouldn't do: it depends on which rows above are drawn. */
  notePlace(): ScrollPlace | undefined {
    let row: HTMLElement | null = this.rootRow.current
    if (!row || !window.scrollY) return undefined
    for (let list = childrenList(row); list && list.getBoundingClientRect().top <= 0; list = childrenList(row)) {
      const child = firstReaching(list, 0)
      if (child && isGap(child))
        return this.placeInGap(Number(child.dataset.firstRow), child.getBoundingClientRect().top)
      if (!child?.classList.contains("project")) break
      row = child
    }
    const { bottom } = this.rootRow.current!.getBoundingClientRect()
    if (bottom <= 0) return this.placeInGap(this.rows - this.rowsBelow, bottom)
    return row === this.rootRow.current ? undefined : placeOf(row)
  }

  /** False when the item is no longer on the page. */
  showPlace({ reference, top }: ScrollPlace): boolean {
    const item = reference.getItem()
    const number = item && rowNumberOf(this.root, item)
    if (!item || number === undefined) return false
    const first = number - Math.ceil(Math.max(0, top) / this.lineHeight) - GROWTH
    this.seat(first < GROWTH ? 0 : first, rowsScrolledPast(number * this.lineHeight, this.lineHeight))
    const row = item.projectElement
    if (!row) return false
    this.scrollTo(window.scrollY + row.getBoundingClientRect().top - top)
    return true
  }

  /** At once: the rows must stand before the scrolled page is painted. */
  private followScroll() {
    const passed = rowsScrolledPast(window.scrollY, this.lineHeight)
    const first = this.firstNeeded()
    if (Math.min(passed, this.rows) - this.passed > JUMP || this.first - first > JUMP) {
      this.jump()
    } else if (passed !== this.passed || first !== this.first) {
      Object.assign(this, { passed, first })
      flushSync(this.redraw)
    }
    clearTimeout(this.resting)
    if (Math.min(this.passed, this.rows) - this.first > MOST_ROWS) this.resting = setTimeout(() => this.shorten(), REST)
  }

  /** Every row in the page makes each keystroke a little dearer. Not while it scrolls: this would stop it. */
  private shorten() {
    const place = !this.freeze && !ioc.maybe("moving")?.happening && !animationsAreInProgress() && this.notePlace()
    if (place) this.showPlace(place)
  }

  private jump() {
    const page = document.documentElement
    const wasAtEnd = window.scrollY + page.clientHeight >= page.scrollHeight - 1
    // Whoever scrolled to a row wants that one to stay where it is.
    const aim = [this.revealed, itemWithCaret()]
      .map(item => item?.projectElement)
      .find(row => row && startsOnScreen(row))
    const place = aim ? placeOf(aim) : this.notePlace()
    if (!place || !this.showPlace(place)) this.seat(0, rowsScrolledPast(window.scrollY, this.lineHeight))
    else if (wasAtEnd && !aim) this.scrollTo(page.scrollHeight)
  }

  private seat(first: number, passed: number) {
    Object.assign(this, { first, passed, jumps: this.jumps + 1, revealed: undefined })
    flushSync(this.redraw)
  }

  /** As part of a jump: what it passes is drawn, however far that is. */
  private scrollTo(top: number) {
    window.scrollTo(window.scrollX, top)
    const passed = rowsScrolledPast(window.scrollY, this.lineHeight)
    if (passed === this.passed) return
    this.passed = passed
    flushSync(this.redraw)
  }

  /** The first row to draw, so that no gap is about to come into sight from above. */
  private firstNeeded(): number {
    if (!this.first) return 0
    const edge = -NEIGHBOURS * this.lineHeight
    for (const gap of this.rootRow.current?.querySelectorAll<HTMLElement>(`.${GAP_CLASS}`) ?? []) {
      const { top, bottom } = gap.getBoundingClientRect()
      if (bottom <= edge) continue
      const number = Number(gap.dataset.firstRow) + Math.floor(Math.max(0, edge - top) / this.lineHeight)
      if (number < this.first) return Math.max(0, number - GROWTH)
      break
    }
    return this.first
  }

  private placeInGap(firstRow: number, top: number): ScrollPlace | undefined {
    const lines = Math.floor(-top / this.lineHeight)
    const item = itemAtRow(this.root, firstRow + lines)
    return item && { reference: item.projectReference, top: top + lines * this.lineHeight }
  }
}

function itemWithCaret(): Item | undefined {
  const content = document.activeElement
  return content?.classList.contains("content") && getProject(content)
    ? getProjectReferenceFromElement(content).getItem()
    : undefined
}

const placeOf = (row: Row): ScrollPlace => ({
  reference: getProjectReferenceFromElement(row),
  top: row.getBoundingClientRect().top,
})

const startsOnScreen = (row: Row) => isOnScreen(row.querySelector(".name") ?? row)

/** The first element of a list that reaches below a height. Lists can be long, so they are halved. */
function firstReaching({ children }: Element, y: number): HTMLElement | undefined {
  let [low, high] = [0, children.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (children[middle]!.getBoundingClientRect().bottom > y) high = middle
    else low = middle + 1
  }
  return children[low] as HTMLElement | undefined
}
