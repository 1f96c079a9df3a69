/*
 * Keeps the caret and typed text out of an inline object that has a guard character at either end.
 * The base class decides whether an end of the selection is trapped and how to free it; the two
 * subclasses say which child is the guard, which offsets lie inside and where outside is.
 */
import { GUARD } from "../caret"
import { placer } from "../core/caret"
import type { CaretEdge } from "../core/caret-edges"

/** The character inside an inline object's border. */
abstract class Guard {
  constructor(protected readonly element: HTMLElement) {}

  protected abstract readonly outermost: Node | null
  protected abstract isInside(offset: number): boolean
  protected abstract putCaretOutside(): void
  protected abstract addOutside(text: Text): void

  get node(): Text | null {
    return this.outermost instanceof Text ? this.outermost : null
  }

  get text(): string {
    return this.node?.data ?? ""
  }

  touched(edge: CaretEdge): boolean {
    // Without the null check, an edge without a node would match an object without a guard.
    return edge.node !== null && edge.node === this.node
  }

  /** The end of the selection has passed the guard: what is typed there would go into the object. */
  trapped(edge: CaretEdge): boolean {
    return this.touched(edge) && this.isInside(edge.offset)
  }

  untrap(edge: CaretEdge): void {
    if (!this.trapped(edge)) return
    // A bare caret goes on to the far side of the object: from the left guard to behind it, from
    // the right guard to before it.
    if (window.getSelection()?.isCollapsed) this.putCaretOutside()
    else edge.overlap({ node: this.element })
  }

  /** Moves what was typed into the guard out of the object. */
  squeeze(): void {
    // The typed text has to be read before the reset, which overwrites it with the bare guard.
    const typed = document.createTextNode(this.text.replace(GUARD, ""))
    this.addOutside(typed)
    this.reset()
    placer.after(typed)
  }

  reset(): void {
    if (this.node) this.node.data = GUARD
  }
}

export class LeftGuard extends Guard {
  protected get outermost() {
    return this.element.firstChild
  }

  protected isInside(offset: number) {
    return offset !== 0
  }

  protected putCaretOutside() {
    placer.after(this.element)
  }

  protected addOutside(text: Text) {
    this.element.before(text)
  }
}

export class RightGuard extends Guard {
  protected get outermost() {
    return this.element.lastChild
  }

  protected isInside(offset: number) {
    // In a text of one character, offset 1 is outside and 0 is inside; in the left guard it is the
    // other way round.
    return offset !== this.text.length
  }

  protected putCaretOutside() {
    placer.before(this.element)
  }

  protected addOutside(text: Text) {
    this.element.after(text)
  }
}
