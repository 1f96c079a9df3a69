type Test = (node: Node) => boolean
export type Side = "next" | "previous"

/** Where a walk begins. Between two children of an element, a place that is no node takes part as if it were one. */
export interface Place {
  readonly nextSibling: Node | null
  readonly previousSibling: Node | null
  readonly parentNode: Node | null
}

/** Finds nodes after or before a place, in the order of the document. */
export class DomWalker {
  constructor(
    readonly from: Place,
    readonly limit: Test = () => false,
  ) {}

  within(limit: Test): DomWalker {
    return new DomWalker(this.from, limit)
  }

  forward(test: Test): Node | undefined {
    return this.walk("next", test)
  }

  backward(test: Test): Node | undefined {
    return this.walk("previous", test)
  }

  private walk(side: Side, test: Test): Node | undefined {
    const sibling = side === "next" ? "nextSibling" : "previousSibling"
    const child = side === "next" ? "firstChild" : "lastChild"
    let place: Place = this.from
    let below: Node | null = null
    for (;;) {
      let node: Node | null = below ?? place[sibling]
      while (!node) {
        const parent: Node | null = place.parentNode
        if (!parent || this.limit(parent)) return undefined
        place = parent
        node = place[sibling]
      }
      if (test(node)) return node
      place = node
      below = node[child]
    }
  }
}
