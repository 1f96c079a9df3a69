export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

interface Edge {
  left: { x: number; y: number }
  right: { x: number; y: number }
}

/** A rectangle in the window with its upper and lower edge. */
export class TargetRect {
  constructor(readonly rect: Rect) {}

  get top(): Edge {
    return this.edgeAt(this.rect.y)
  }

  get bottom(): Edge {
    return this.edgeAt(this.rect.y + this.rect.height)
  }

  private edgeAt(y: number): Edge {
    const { x, width } = this.rect
    return { left: { x, y }, right: { x: x + width, y } }
  }
}

/** What a popup is anchored to. */
export type PopupTarget = { getBoundingClientRect(): Rect } | { box: TargetRect }

/** Where a popup's target is now. Every read measures again, so it follows the target when the page moves. */
export class PopupBox {
  readonly box: () => TargetRect

  constructor(target: PopupTarget) {
    this.box = () => {
      if ("box" in target) return target.box
      const { x, y, width, height } = target.getBoundingClientRect()
      return new TargetRect({ x, y, width, height })
    }
  }

  get top() {
    return this.edge("top")
  }

  get bottom() {
    return this.edge("bottom")
  }

  private edge(name: "top" | "bottom") {
    const point = (side: "left" | "right") => () => new PagePoint(this.box()[name][side])
    const [left, right] = [point("left"), point("right")]
    return {
      get left() {
        return left()
      },
      get right() {
        return right()
      },
    }
  }
}

/** A point of the window, measured from the top of the page. */
class PagePoint {
  readonly x: number
  readonly y: number

  constructor({ x, y }: { x: number; y: number }) {
    this.x = x
    this.y = y + window.scrollY
  }

  get tuple(): [x: number, y: number] {
    return [this.x, this.y]
  }
}
