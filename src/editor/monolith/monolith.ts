import { hooks } from "../../metal/registries"
import { GUARD } from "../caret"
import { Caret, placer } from "../core/caret"
import type { CaretEdge } from "../core/caret-edges"

/**
 * An inline object that the user can select and delete but not edit inside: a date, a mention. Guard characters on both
 * sides of its border give the caret a text to stand in where the engine knows none.
 */
export class Monolith {
  static readonly GUARD = GUARD
  static readonly ActiveCaret = Caret

  static readonly guard = {
    /** The guard that the moving end of the selection stands in. */
    get active() {
      const edge = Monolith.ActiveCaret.current?.edge.focus
      return edge ? Monolith.guard.fromEdge(edge) : null
    },

    fromEdge({ node }: Pick<CaretEdge, "node">) {
      const element = node?.parentElement
      if (!element || !isMonolith(element) || !node.textContent?.includes(GUARD)) return null
      const { guard } = new Monolith(element)
      if (node === element.firstChild) return guard.left
      return node === element.lastChild ? guard.right : null
    },
  }

  readonly guard: { left: Guard; right: Guard }

  constructor(readonly node: HTMLElement) {
    this.guard = { left: new Guard(node, "left"), right: new Guard(node, "right") }
  }

  /** The one that a place lies in. */
  static from(holder: Pick<CaretEdge, "closest"> | null | undefined): Monolith | null {
    const element = holder?.closest(isMonolith)
    return element ? new Monolith(element as HTMLElement) : null
  }

  static make(rootElName: string, contents: Node[]): Monolith {
    const node = hooks("monolith:render", { rootElName, contents, Monolith }, () => document.createElement("div"))
    return new Monolith(node as HTMLElement)
  }

  /** Removes those that an edit has broken: a guard or the contents are gone. */
  static purge(container: Element): void {
    for (const element of container.querySelectorAll("[data-monolith='true']"))
      if (element.childNodes.length < 3) element.remove()
  }

  map<R>(action: (monolith: this) => R): R {
    return action(this)
  }
}

const isMonolith = (element: Element) => Boolean(element.getAttribute("data-monolith"))

/** The character inside an inline object's border, on one of its sides. */
class Guard {
  constructor(
    private readonly element: HTMLElement,
    private readonly side: "left" | "right",
  ) {}

  get node(): Text | null {
    const outermost = this.side === "left" ? this.element.firstChild : this.element.lastChild
    return outermost instanceof Text ? outermost : null
  }

  get text(): string {
    return this.node?.data ?? ""
  }

  touched(edge: CaretEdge): boolean {
    return edge.node !== null && edge.node === this.node
  }

  /** The end of the selection has passed the guard: what is typed there would go into the object. */
  trapped(edge: CaretEdge): boolean {
    return this.touched(edge) && edge.offset !== (this.side === "left" ? 0 : this.text.length)
  }

  untrap(edge: CaretEdge): void {
    if (!this.trapped(edge)) return
    if (window.getSelection()?.isCollapsed) placer[this.side === "left" ? "after" : "before"](this.element)
    else edge.overlap({ node: this.element })
  }

  /** Moves what was typed into the guard out of the object. */
  squeeze(): void {
    const typed = document.createTextNode(this.text.replace(GUARD, ""))
    this.element[this.side === "left" ? "before" : "after"](typed)
    this.reset()
    placer.after(typed)
  }

  reset(): void {
    if (this.node) this.node.data = GUARD
  }
}
