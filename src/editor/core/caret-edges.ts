interface NodeHolder {
  node: Node
}

/** One end of the page's selection. */
export interface CaretEdge {
  readonly node: Node | null
  readonly offset: number
  readonly other: CaretEdge
  readonly text: string
  inside(element: Node): boolean
  outside(element: Node): boolean
  /** Inside the name or note. */
  closest(test: (element: Element) => boolean): Element | null
  map<R>(action: (edge: CaretEdge) => R): R
  /** Moves this end to the start or the end of a node's contents; the other end stays. */
  readonly put: { before(holder: NodeHolder): void; after(holder: NodeHolder): void }
  /** Takes the holder's node into the selection at this end. */
  overlap(holder: NodeHolder): void
}

const isContent = (node: Node) => node instanceof Element && node.classList.contains("content")

abstract class Edge implements CaretEdge {
  abstract readonly node: Node | null
  abstract readonly offset: number
  abstract readonly other: CaretEdge
  protected abstract moveTo(node: Node, offset: number): void

  get text(): string {
    return this.node?.textContent ?? ""
  }

  inside(element: Node): boolean {
    return element.contains(this.node)
  }

  outside(element: Node): boolean {
    return !this.inside(element)
  }

  closest(test: (element: Element) => boolean): Element | null {
    let node: Node | null = this.node
    // Every caret move asks, and a row can lie deep in the page.
    while (node && !(node instanceof Element && test(node))) node = isContent(node) ? null : node.parentNode
    return node as Element | null
  }

  map<R>(action: (edge: CaretEdge) => R): R {
    return action(this)
  }

  get put() {
    return {
      before: ({ node }: NodeHolder) => this.moveTo(node, 0),
      after: ({ node }: NodeHolder) => this.moveTo(node, node.childNodes.length),
    }
  }

  overlap(holder: NodeHolder): void {
    const position = this.other.node?.compareDocumentPosition(holder.node) ?? 0
    if (position & Node.DOCUMENT_POSITION_FOLLOWING) this.put.after(holder)
    else if (position & Node.DOCUMENT_POSITION_PRECEDING) this.put.before(holder)
  }
}

class AnchorEdge extends Edge {
  get node() {
    return window.getSelection()?.anchorNode ?? null
  }

  get offset() {
    return window.getSelection()?.anchorOffset ?? 0
  }

  get other(): CaretEdge {
    return focusEdge
  }

  protected moveTo(node: Node, offset: number) {
    const { node: focus, offset: focusOffset } = focusEdge
    if (focus) window.getSelection()?.setBaseAndExtent(node, offset, focus, focusOffset)
  }
}

class FocusEdge extends Edge {
  get node() {
    return window.getSelection()?.focusNode ?? null
  }

  get offset() {
    return window.getSelection()?.focusOffset ?? 0
  }

  get other(): CaretEdge {
    return anchorEdge
  }

  protected moveTo(node: Node, offset: number) {
    const { node: anchor, offset: anchorOffset } = anchorEdge
    if (anchor) window.getSelection()?.setBaseAndExtent(anchor, anchorOffset, node, offset)
  }
}

export const anchorEdge: CaretEdge = new AnchorEdge()
export const focusEdge: CaretEdge = new FocusEdge()
