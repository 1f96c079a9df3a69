import { flushSync } from "react-dom"
import { ioc } from "../../../metal/registries"
import type { ScrollPlace } from "../../../org/ports/shell"
import { findFirst } from "../../../org/util/find-first"
import type { Item } from "../../classes/item"
import { rowSelector } from "../../lookups/item-rows"
import { animationsAreInProgress } from "../../screen/motion"
import { childrenList, getNextProject, getProject, isGap, isScrollingBox, type Row } from "../../screen/rows"
import { dndUIState } from "../drag/drag-state"
import type { RowRange } from "./render-budgets"
import { itemOf, itemWithCaret, offerRows } from "./reveal-row"
import { itemAtRow, rowNumberOf } from "./row-numbers"

/** A list grows by so many rows at a time while it is scrolled. */
const GROWTH = 24
/** A scroll that asks for more new rows than this doesn't draw those on its way. */
const JUMP = 5 * GROWTH
/** Rows on each side of one that is drawn out of turn: keys and commands look for its neighbours in the page. */
const NEIGHBOURS = 12
/** A list that has grown longer than this lets the far rows go, once it has been still for so many milliseconds. */
const MOST_ROWS = 250
const REST = 400

/** An item that a render must leave where it is: `top` px below the upper edge of what scrolls. */
interface Anchor {
  item: Item
  number: number
  top: number
}

/** Where each box was scrolled to when it left the page. */
const leftAt = new WeakMap<Item, ScrollPlace>()

/**
 * Which rows of the page, or of a scrolling box, are drawn. As long as it is scrolled by hand these are all from its top
 * to a little below what shows. After a jump, or a very long way, they begin a little above what shows, and gaps stand
 * in for the rest, with one line of height for each row. The row with the caret is always drawn, or typing would go
 * nowhere; and so is the row being dragged, or its touch would get no more events.
 *
 * Each render goes by the item at the top: it is looked up before, the rows are chosen around it, and afterwards it is
 * scrolled to where it was. So nothing in sight moves when gaps are filled, or when items above come and go.
 */
export class RowWindow {
  static page: RowWindow | undefined

  /** The page's root row, or the box. */
  readonly element: { current: HTMLDivElement | null } = { current: null }
  /** A screenful is drawn after the row with this number. */
  passed = 0
  jumps = 0
  /** How many rows come after the last one that is drawn. */
  rowsBelow = 0
  /** The rows before this one are left out. */
  private first = 0
  private rows = 0
  private lineHeight = 1
  private screenful = 0
  /** The number after the last row that scrolling needs, and what it was chosen for. */
  private end = 0
  private endFor: { root: Item; rows: number; passed: number; screenful: number } | undefined
  private frozenAt: number | undefined
  private isVertical = true
  private revealed: Item | undefined
  private resting: ReturnType<typeof setTimeout> | undefined
  /** The place that the next render scrolls to, instead of keeping the top item where it is. */
  private target: ScrollPlace | undefined
  private mustJump = false
  /** The next render draws also what only scrolling needs. */
  private mustFill = false
  private anchor: Anchor | undefined
  private anchorRow: Row | undefined
  private hasLostPlace = false
  private searchQuery: string | undefined
  private scrolled = 0
  /** The scroll position that the last render was made for, and how far from it its rows suffice. */
  private drawnFor = { scrolled: 0, up: 0, down: 0 }

  constructor(
    private root: Item,
    private readonly redraw: () => void,
    private readonly isPage: boolean,
  ) {
    if (!isPage) this.target = leftAt.get(root)
  }

  /** Follows scrolling while the list is in the page. Answers what ends that. */
  follow(): () => void {
    const listeners = new AbortController()
    const { signal } = listeners
    const source = this.isPage ? window : this.element.current
    source?.addEventListener("scroll", () => this.followScroll(), { passive: true, signal })
    window.addEventListener("resize", () => this.redraw(), { signal })
    const stopOffering = offerRows(this.root, item => {
      this.revealed = item
      flushSync(this.redraw)
    })
    if (this.isPage) RowWindow.page = this
    return () => {
      listeners.abort()
      stopOffering()
      clearTimeout(this.resting)
      if (RowWindow.page === this) RowWindow.page = undefined
      if (!this.isPage) this.remember()
    }
  }

  /** The first step of a render, while the page still shows the last one. */
  moveToAnchor(root: Item, lineHeight: number, searchQuery: string): void {
    // Another query shows other rows, from the top. The page is scrolled there only after they are drawn.
    const startsOver = searchQuery !== (this.searchQuery ?? searchQuery)
    if (startsOver) {
      this.mustJump = true
      this.passed = 0
      if (!this.isPage) {
        // After the search it comes back to its place.
        if (!this.searchQuery) this.remember()
        else if (!searchQuery) this.target = leftAt.get(root)
        this.scroller.scrollTop = 0
      }
    }
    this.root = root
    this.lineHeight = lineHeight
    this.searchQuery = searchQuery
    this.scrolled = this.element.current && !startsOver ? this.scroller.scrollTop : 0
    const hadLostPlace = this.hasLostPlace
    this.hasLostPlace = false
    this.anchor = this.target ? this.anchorAt(this.target) : this.scrolled > 0 ? this.findAnchor() : undefined
    if (this.hasLostPlace) {
      // One more render finds out what stands there now.
      this.hasLostPlace = !hadLostPlace
      return
    }

    const number = this.anchor?.number ?? 0
    const top = this.topNumber
    if (this.mustJump || top - this.passed > JUMP || this.first - top > JUMP) {
      this.first = top < 2 * GROWTH ? 0 : top - GROWTH
      this.jumps += 1
      this.revealed = undefined
    } else if (top - this.first < NEIGHBOURS) {
      this.first = Math.max(0, top - GROWTH)
    }
    const ahead = this.passed - number
    const isAtTop = !this.anchor && this.scrolled <= 0
    const least = this.mustFill ? GROWTH / 2 : 0
    if (ahead > 2 * GROWTH || (ahead < least && !isAtTop)) this.passed = isAtTop ? 0 : number + GROWTH
  }

  /** `rows` counts all of the list, drawn or not. */
  rangesToDraw(rows: number, screenful: number, isFrozen: boolean): RowRange[] {
    this.rows = rows
    this.screenful = screenful
    const end = this.chooseEnd()
    // While items are selected no row goes away, since it could be one of them.
    this.end = isFrozen && this.frozenAt === this.jumps ? Math.max(this.end, end) : end
    this.frozenAt = isFrozen ? this.jumps : undefined
    // The list may have become shorter.
    this.first = Math.max(0, Math.min(this.first, Math.floor(rows - screenful)))
    const ranges = [{ from: this.first, to: this.end }]
    for (const item of [this.revealed, itemWithCaret(), dndUIState.movingItem ?? undefined]) {
      const number = item && rowNumberOf(this.root, item)
      if (number === undefined) continue
      ranges.push({ from: number - NEIGHBOURS, to: number + NEIGHBOURS + 1 })
      // After a large change the rows are counted later, so there may be more of them than is known.
      this.rows = Math.max(this.rows, number + 1)
    }
    const to = Math.max(...ranges.map(range => range.to))
    this.rowsBelow = Math.max(0, rows - to)
    // A gap among cards that stand side by side would move all the later ones to other places.
    const { list } = this
    if (list && ranges.some(range => range.from > 0)) this.isVertical = getComputedStyle(list).display === "block"
    if (!this.isVertical) this.first = 0
    return this.isVertical ? ranges : [{ from: 0, to }]
  }

  /**
   * As long as the window stays where it is, the list ends with the same row: otherwise each new item would push the last
   * one off the page, and an item that closes would draw as many new rows as it hides. What shows must be there at once,
   * though; the others follow when the page is still.
   */
  private chooseEnd(): number {
    const { root, rows, passed, screenful, endFor } = this
    const added = endFor ? Math.max(rows - endFor.rows, this.mustFill ? 0 : Number.NEGATIVE_INFINITY) : 0
    const isSame = endFor?.root === root && endFor.passed === passed && endFor.screenful === screenful
    if (isSame && added <= 2 * GROWTH) return Math.ceil(Math.max(passed + added, this.topNumber) + screenful)
    this.endFor = { root, rows, passed, screenful }
    return Math.ceil(passed + screenful)
  }

  /** The last step of a render. */
  returnToAnchor(): void {
    const { anchor, lineHeight } = this
    this.target = undefined
    this.mustJump = false
    this.mustFill = false
    let wanted = this.scrolled
    const row = anchor && this.list?.querySelector<Row>(rowSelector(anchor.item))
    this.anchorRow = row ?? undefined
    if (row) {
      const distance = this.topOf(row) - anchor.top
      wanted = this.scroller.scrollTop + distance
      if (Math.abs(distance) >= 0.5) this.scroller.scrollTop = wanted
      this.scrolled = this.scroller.scrollTop
    }
    // No row is lower than a line.
    const above = this.first ? Math.max(0, Math.min(GROWTH, this.topNumber - this.first)) : GROWTH
    const below = Math.max(0, this.end - this.screenful - (anchor?.number ?? 0))
    this.drawnFor = { scrolled: wanted, up: above * lineHeight, down: below * lineHeight }
    // The list may end before the anchor has got back to its place.
    if (this.hasLostPlace || !this.rowsSuffice()) this.redraw()
    else if (this.endsEarly) this.awaitRest()
  }

  /** What shows at the top. A scroll position wouldn't do: it depends on which rows above are drawn. */
  notePlace(): ScrollPlace | undefined {
    const element = this.element.current && this.scroller.scrollTop > 0 ? this.topElement() : undefined
    return element && this.placeOf(element)
  }

  /** False when the item is no longer on the page. */
  showPlace(place: ScrollPlace): boolean {
    if (!this.anchorAt(place)) return false
    this.target = place
    this.mustJump = true
    flushSync(this.redraw)
    return true
  }

  private get scroller(): HTMLElement {
    return this.isPage ? document.documentElement : this.element.current!
  }

  private get list(): HTMLElement | null {
    return this.isPage ? childrenList(this.element.current) : this.element.current
  }

  private get edge(): number {
    return this.isPage ? 0 : this.scroller.getBoundingClientRect().top
  }

  /** No row before this one shows. */
  private get topNumber(): number {
    const { anchor } = this
    return anchor ? Math.max(0, anchor.number - Math.ceil(Math.max(0, anchor.top) / this.lineHeight)) : 0
  }

  private topOf(element: Element): number {
    return element.getBoundingClientRect().top - this.edge
  }

  private rowsSuffice(): boolean {
    const { scrolled, up, down } = this.drawnFor
    return this.scrolled > scrolled - up - 1 && this.scrolled < scrolled + down + 1
  }

  /** At once: the rows must stand before the scrolled list is painted. */
  private followScroll() {
    const { scroller, jumps } = this
    this.scrolled = scroller.scrollTop
    if (!this.rowsSuffice()) {
      this.mustFill = true
      const wasAtEnd = this.scrolled + scroller.clientHeight >= scroller.scrollHeight - 1
      const aim = this.aimedRow()
      this.target = aim && this.placeOf(aim)
      flushSync(this.redraw)
      if (wasAtEnd && !aim && this.jumps !== jumps) scroller.scrollTop = scroller.scrollHeight
    }
    this.awaitRest()
  }

  /** The row that the page was last scrolled to, or the one with the focus, if it is in sight: it stays where it is. */
  private aimedRow(): Row | undefined {
    return [this.revealed?.projectElement, getProject(document.activeElement)].find((row): row is Row => {
      const top = row && this.list?.contains(row) ? this.topOf(row) : -1
      return top >= 0 && top < this.scroller.clientHeight
    })
  }

  private get endsEarly(): boolean {
    return this.end < Math.min(this.passed + this.screenful, this.rows)
  }

  private get isLong(): boolean {
    return Math.min(this.passed, this.rows) - this.first > MOST_ROWS
  }

  private awaitRest() {
    clearTimeout(this.resting)
    if (this.endsEarly || this.isLong) this.resting = setTimeout(() => this.rest(), REST)
  }

  private rest() {
    if (this.isLong) this.shorten()
    if (!this.endsEarly) return
    this.mustFill = true
    this.redraw()
  }

  /** Lets far rows go, since each one slows down typing a little. Never while the page scrolls: this would stop it. */
  private shorten() {
    const isBusy = this.frozenAt !== undefined || ioc.maybe("moving")?.happening || animationsAreInProgress()
    const place = !isBusy && this.notePlace()
    if (place) this.showPlace(place)
  }

  private remember() {
    const { anchor, scrolled, drawnFor } = this
    if (!anchor || scrolled <= 0) leftAt.delete(this.root)
    else
      leftAt.set(this.root, { reference: anchor.item.projectReference, top: anchor.top + drawnFor.scrolled - scrolled })
  }

  /** The first item from the top that is still on the page, and that hasn't itself been moved. */
  private findAnchor(): Anchor | undefined {
    const { anchor, anchorRow } = this
    // Mostly a key was pressed, and nothing has been scrolled since the last render.
    const isStill = anchorRow?.isConnected && this.topOf(anchorRow) === anchor?.top && staysInPlace(anchorRow)
    const same = isStill && this.anchorAt({ reference: anchor!.item.projectReference, top: anchor!.top })
    if (same) return same

    let element = this.topElement()
    if (!element) return undefined
    for (const { list } = this; list!.contains(element); ) {
      const isRow = element.classList.contains("project")
      const place = !isRow || staysInPlace(element) ? this.placeOf(element) : undefined
      const anchor = place && this.anchorAt(place)
      if (anchor) return anchor
      const next: Row = isRow ? getNextProject(element) : element
      if (next === element) break
      element = next
    }
    this.hasLostPlace = true
    return undefined
  }

  private anchorAt({ reference, top }: ScrollPlace): Anchor | undefined {
    const item = reference.getItem()
    const number = item && rowNumberOf(this.root, item)
    return item && number !== undefined ? { item, number, top } : undefined
  }

  /** The row or gap at the upper edge, or the list itself when the edge is past its end. Nothing above the list. */
  private topElement(): HTMLElement | undefined {
    const { edge } = this
    let list = this.list
    if (list && this.rowsBelow && list.getBoundingClientRect().bottom <= edge) return list
    let found: HTMLElement | undefined
    while (list && list.getBoundingClientRect().top <= edge) {
      const child = firstReaching(list, edge)
      if (!child) break
      found = child
      list = childrenList(child)
      if (isScrollingBox(list)) break
    }
    return found
  }

  private placeOf(element: HTMLElement): ScrollPlace | undefined {
    let top = this.topOf(element)
    let item: Item | undefined
    if (element.classList.contains("project")) {
      item = itemOf(element)
    } else {
      if (!isGap(element)) top += element.offsetHeight
      const firstRow = isGap(element) ? Number(element.dataset.firstRow) : this.rows - this.rowsBelow
      const lines = Math.max(0, Math.floor(-top / this.lineHeight))
      item = itemAtRow(this.root, firstRow + lines)
      top += lines * this.lineHeight
    }
    return item && { reference: item.projectReference, top }
  }
}

/** The item has the parent and the order that its row shows. The page must not follow one that was moved far away. */
function staysInPlace(row: Row): boolean {
  const item = itemOf(row)
  const parentId = item?.parent?.id
  if (!item || parentId !== getProject(row.parentElement)?.getAttribute("projectid")) return false
  const distanceTo = (element: Element | null) => {
    const sibling = element?.classList.contains("project") ? itemOf(element) : undefined
    return sibling && sibling.parent?.id === parentId && !sibling.isBacklinkRoot ? sibling.priority - item.priority : 0
  }
  return distanceTo(row.previousElementSibling) <= 0 && distanceTo(row.nextElementSibling) >= 0
}

/** The first row or gap of a list that reaches below a height, else its last. */
function firstReaching({ children }: Element, y: number): HTMLElement | undefined {
  const first = findFirst(children.length - 1, place => children[place]!.getBoundingClientRect().bottom > y)
  let found: Element | null | undefined = children[first]
  while (found && !isGap(found) && !found.classList.contains("project")) found = found.previousElementSibling
  return (found as HTMLElement | null) ?? undefined
}
