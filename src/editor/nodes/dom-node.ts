import { type SymbolPair, Symbols } from "./text-symbol"

/** A node of the page with what features ask of it. */
export class DomNode {
  constructor(readonly node: Node) {}

  static wrap(node: Node): DomNode {
    return new DomNode(node)
  }

  map(action: (node: this) => unknown): this {
    action(this)
    return this
  }

  /** Puts another node in its place. */
  replace(node: Node): DomNode | undefined {
    if (!("replaceWith" in this.node)) return undefined
    ;(this.node as ChildNode).replaceWith(node)
    return DomNode.wrap(node)
  }

  get textContent(): string | null {
    return this.node.textContent
  }

  attr(name: string): string | null | undefined {
    return this.node instanceof Element ? this.node.getAttribute(name) : undefined
  }

  /** The characters around it; nothing once it has left the page. */
  get symbol(): SymbolPair | undefined {
    return Symbols.aroundNode(this.node)
  }
}
