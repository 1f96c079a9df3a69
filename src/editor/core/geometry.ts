/** A point of the window or of the page, in px. */
export class Point {
  constructor(
    readonly x: number,
    readonly y: number,
  ) {}

  get tuple(): [x: number, y: number] {
    return [this.x, this.y]
  }

  /** From the window to the page. */
  get absolute(): Point {
    return new Point(this.x + window.scrollX, this.y + window.scrollY)
  }

  shift({ x = 0, y = 0 }: { x?: number; y?: number }): Point {
    return new Point(this.x + x, this.y + y)
  }
}

/** One horizontal side of a box. */
const boxEdge = (x: number, y: number, width: number) => ({
  x,
  y,
  width,
  left: new Point(x, y),
  right: new Point(x + width, y),
})

export class Box {
  constructor(
    readonly x: number,
    readonly y: number,
    readonly height: number,
    readonly width: number,
  ) {}

  static fromRect({ x, y, height, width }: DOMRectReadOnly): Box {
    return new Box(x, y, height, width)
  }

  get top() {
    return boxEdge(this.x, this.y, this.width)
  }

  get bottom() {
    return boxEdge(this.x, this.y + this.height, this.width)
  }

  /** From the page to the window: the other way round than a point's. */
  get absolute(): Box {
    return new Box(this.x, this.y - window.scrollY, this.height, this.width)
  }
}

/** Two plain-text offsets. */
export class OffsetRange {
  constructor(
    readonly start: number,
    readonly end: number,
  ) {}

  static fromMatch({ index, text }: { index: number; text: string }): OffsetRange {
    return new OffsetRange(index, index + text.length)
  }

  /** A negative number takes that many from the end, any other from the start. */
  shrink(by = -1): OffsetRange {
    return by < 0 ? new OffsetRange(this.start, this.end + by) : new OffsetRange(this.start + by, this.end)
  }
}
