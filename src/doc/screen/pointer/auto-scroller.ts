import { platformFlags } from "../../../org/platform/flags"
import { VERTICAL_BOX_CLASS } from "../rows/row-contract"
import type { PointerRecord } from "./pointer-record"
import { ElementScrollable, type Scrollable, windowScrollable } from "./scrollable"

const ZONE = 0.15

// One gesture at a time, so all scrollers share the box that scrolls.
let container: Scrollable | undefined

function currentScrollable(): Scrollable {
  return container ?? windowScrollable
}

/** Scrolls while the pointer stays near the edge of the window or of a scrolling list. It lives for one gesture. */
export class DragAutoScroller {
  private haveScrolled = false
  private isScrolling = false
  private previousScrollTop: number | undefined
  private lastScroll = -1
  private lastNewScroll: number | undefined
  private frame = 0
  private readonly startingClientY: number

  constructor(
    private readonly pointer: () => PointerRecord,
    private readonly onScroll: () => void,
  ) {
    this.determineContainer()
    this.startingClientY = pointer().clientY - currentScrollable().clientTop
  }

  static boundaryByMoveData({ target }: PointerRecord): Scrollable {
    const box = target?.closest<HTMLElement>(`.${VERTICAL_BOX_CLASS}`)
    container = box ? new ElementScrollable(box) : windowScrollable
    return container
  }

  static scrollable(): Scrollable {
    return currentScrollable()
  }

  /** Called on every move of the pointer. */
  startOrStopScrollingIfNeeded(): void {
    this.determineContainer()
    if (this.getScrollSpeed() === 0) this.stopScrollingIfStarted()
    else this.startScrollingIfNotAlreadyStarted()
  }

  startScrollingIfNotAlreadyStarted(): void {
    if (this.isScrolling) return
    this.isScrolling = true
    this.scroll()
  }

  stopScrollingIfStarted(): void {
    if (!this.isScrolling) return
    cancelAnimationFrame(this.frame)
    this.isScrolling = false
    container = undefined
    this.lastScroll = -1
  }

  getMaxScrollSpeed(): number {
    return platformFlags.mobileLayout ? 1000 : 1250
  }

  /** Whole px a second, negative upwards. A gesture that starts in a zone scrolls only once it moves to that edge. */
  getScrollSpeed(): number {
    const { innerHeight, clientTop } = currentScrollable()
    const zone = ZONE * innerHeight
    const y = this.pointer().clientY - clientTop
    const speed = (distance: number) =>
      Math.round(this.getMaxScrollSpeed() * Math.min(1, Math.max(0, 1 - distance / zone)) ** 2)
    if (y < zone && (this.haveScrolled || y < this.startingClientY)) return -speed(y)
    if (innerHeight - y < zone && (this.haveScrolled || y > this.startingClientY)) return speed(innerHeight - y)
    return 0
  }

  determineContainer(): void {
    const previous = container
    const next = DragAutoScroller.boundaryByMoveData(this.pointer())
    if (previous && previous.element !== next.element) this.stopScrollingIfStarted()
  }

  getMostRecentNewScrollTimestamp(): number | undefined {
    return this.lastNewScroll
  }

  private scroll(): void {
    const speed = this.getScrollSpeed()
    if (speed === 0) {
      this.stopScrollingIfStarted()
      return
    }
    const now = Date.now()
    const seconds = this.lastScroll < 0 ? 0 : (now - this.lastScroll) / 1000
    // From where it is now: the position changes when rows above are drawn.
    const from = currentScrollable().scrollTop
    currentScrollable().scrollTo(0, from + Math.round(speed * seconds))
    this.lastScroll = now
    if (from !== this.previousScrollTop) this.lastNewScroll = now
    this.previousScrollTop = from
    this.haveScrolled = true
    this.frame = requestAnimationFrame(() => this.scroll())
    this.onScroll()
  }
}
