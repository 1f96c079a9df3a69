interface NodeHolder {
  node: Node
}

const isContent = (node: Node) => node instanceof Element && node.classList.contains("content")

/** One end of the page's selection. */
export class CaretEdge {
  constructor(private readonly side: "anchor" | "focus") {}

  get node(): Node | null {
    return window.getSelection()?.[`${this.side}Node`] ?? null
  }

  get offset(): number {
    return window.getSelection()?.[`${this.side}Offset`] ?? 0
  }

  get other(): CaretEdge {
    return this === anchorEdge ? focusEdge : anchorEdge
  }

  get text(): string {
    return this.node?.textContent ?? ""
  }

  inside(element: Node): boolean {
    return element.contains(this.node)
  }

  outside(element: Node): boolean {
    return !this.inside(element)
  }

  /** Inside the name or note. */
  closest(test: (element: Element) => boolean): Element | null {
    let node: Node | null = this.node
    // Every caret move asks, and a row can lie deep in the page.
    while (node && !(node instanceof Element && test(node))) node = isContent(node) ? null : node.parentNode
    return node as Element | null
  }

  map<R>(action: (edge: CaretEdge) => R): R {
    return action(this)
  }

  /** Moves this end to the start or the end of a node's contents; the other end stays. */
  get put() {
    return {
      before: ({ node }: NodeHolder) => this.moveTo(node, 0),
      after: ({ node }: NodeHolder) => this.moveTo(node, node.childNodes.length),
    }
  }

  /** Takes the holder's node into the selection at this end. */
  overlap(holder: NodeHolder): void {
    const position = this.other.node?.compareDocumentPosition(holder.node) ?? 0
    if (position & Node.DOCUMENT_POSITION_FOLLOWING) this.put.after(holder)
    else if (position & Node.DOCUMENT_POSITION_PRECEDING) this.put.before(holder)
  }

  private moveTo(node: Node, offset: number) {
    const { node: otherNode, offset: otherOffset } = this.other
    if (!otherNode) return
    const selection = window.getSelection()
    if (this.side === "anchor") selection?.setBaseAndExtent(node, offset, otherNode, otherOffset)
    else selection?.setBaseAndExtent(otherNode, otherOffset, node, offset)
  }
}

export const anchorEdge = new CaretEdge("anchor")
export const focusEdge = new CaretEdge("focus")
