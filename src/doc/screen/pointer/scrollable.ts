import { getAppState, isAppStateInitialized } from "../../../org/state/store"

/** Something that a drag near its edge scrolls: the window, or a list with a scroll bar of its own. */
export interface Scrollable {
  readonly scrollTop: number
  readonly innerHeight: number
  readonly element: Element
  readonly clientTop: number
  scrollTo(x: number, y: number): void
}

export const windowScrollable: Scrollable = {
  get scrollTop() {
    return window.scrollY
  },
  get innerHeight() {
    return window.innerHeight
  },
  get element() {
    return document.documentElement
  },
  clientTop: 0,
  scrollTo(x, y) {
    // A board scrolls inside its own box.
    const board = isAppStateInitialized() && getAppState().currentItem?.displayType === "board"
    if (!board) window.scrollTo(x, y)
  },
}

export class ElementScrollable implements Scrollable {
  constructor(readonly element: HTMLElement) {}

  get scrollTop(): number {
    return this.element.scrollTop
  }

  get innerHeight(): number {
    return this.element.offsetHeight
  }

  get clientTop(): number {
    return this.element.getBoundingClientRect().top
  }

  scrollTo(x: number, y: number): void {
    this.element.scrollTo(x, y)
  }
}
