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
  constructor(private readonly target: PopupTarget) {}

  readonly box = (): TargetRect => {
    if ("box" in this.target) return this.target.box
    const { x, y, width, height } = this.target.getBoundingClientRect()
    return new TargetRect({ x, y, width, height })
  }

  get top() {
    return onPage(this.box().top)
  }

  get bottom() {
    return onPage(this.box().bottom)
  }
}

const onPage = ({ left, right }: Edge) => ({ left: pagePoint(left), right: pagePoint(right) })

/** A point of the window, measured from the top of the page. */
function pagePoint(point: Edge["left"]) {
  const { x } = point
  const y = point.y + window.scrollY
  return { x, y, tuple: [x, y] as [x: number, y: number] }
}
