import { prefersStillness } from "../motion/transition"

interface Box {
  top: number
  left: number
  height: number
  width: number
}

/** A rectangle in the window, in px. */
export class Rect {
  /** Contains nothing: joined with another rectangle it gives the other. */
  static readonly empty = new Rect(
    Number.POSITIVE_INFINITY,
    Number.POSITIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
  )

  constructor(
    readonly t: number,
    readonly l: number,
    readonly h: number,
    readonly w: number,
  ) {}

  static from(source: Element | Box | (Element | Box | Rect)[]): Rect {
    if (Array.isArray(source)) {
      return source.reduce<Rect>(
        (all, member) => all.stretchTo(member instanceof Rect ? member : Rect.from(member)),
        Rect.empty,
      )
    }
    const { top, left, height, width } = source instanceof Element ? source.getBoundingClientRect() : source
    return new Rect(top, left, height, width)
  }

  get b(): number {
    return this.isEmpty ? Number.NEGATIVE_INFINITY : this.t + this.h
  }

  get r(): number {
    return this.isEmpty ? Number.NEGATIVE_INFINITY : this.l + this.w
  }

  get isEmpty(): boolean {
    return this.t === Number.POSITIVE_INFINITY
  }

  /** Grown by `distance` above and below. */
  stretchY(distance: number): Rect {
    return this.isEmpty ? this : new Rect(this.t - distance, this.l, this.h + 2 * distance, this.w)
  }

  /** The smallest rectangle around both. */
  stretchTo(other?: Rect | null): Rect {
    if (!other || other.isEmpty) return this
    if (this.isEmpty) return other
    const top = Math.min(this.t, other.t)
    const left = Math.min(this.l, other.l)
    return new Rect(top, left, Math.max(this.b, other.b) - top, Math.max(this.r, other.r) - left)
  }
}

/** The visible part of the window. */
export class WindowViewport extends Rect {
  static get current(): WindowViewport {
    return new WindowViewport(0, 0, window.innerHeight, window.innerWidth)
  }

  /** Scrolls the window smoothly until the rectangle shows. */
  adjustTo(rect: Rect): void {
    if (rect.isEmpty) return
    const above = rect.t - this.t
    // What is taller than the window shows its top: the name that is being edited stands there.
    const distance = above < 0 ? above : Math.max(0, Math.min(rect.b - this.b, above))
    if (distance === 0) return
    // On a long way rows are drawn in place of gaps, and the goal would no longer be where it was.
    const isSmooth = Math.abs(distance) < this.h && !prefersStillness()
    window.scrollBy({ top: distance, behavior: isSmooth ? "smooth" : "instant" })
  }
}
