import { AttributeRegistry, type AttributeValue } from "../../doc/text/attribute-registry"
import { type OffsetRange, type Span, SpanSet } from "../../doc/text/span-set"

const isContent = (element: Element) => element.classList.contains("content")

/** Maps the nodes of a drawn name or note to plain-text offsets, and to the formats and objects they show. */
export const DomSpans = {
  /** The parent, short of the editable content itself. */
  upperTag(node: Node): Element | null {
    const parent = node.parentElement
    return parent && !isContent(parent) ? parent : null
  },

  /** The node and its ancestors inside the content, innermost first. */
  upToRoot(node: Node): Node[] {
    const path = []
    for (let next: Node | null = node; next; next = DomSpans.upperTag(next)) path.push(next)
    return path
  },

  /** The editable content around an element. */
  root(element: Element): Element | null {
    return element.closest(".content") ?? (DomSpans.upToRoot(element).at(-1) as Element).parentElement
  },

  text: (node: Node): string => node.textContent ?? "",
  length_: (node: Node): number => DomSpans.text(node).length,

  /** What stands before a node at every level, up to the content. */
  nodesBefore(node: Node): Node[] {
    return DomSpans.upToRoot(node)
      .reverse()
      .flatMap(upper => {
        const before: Node[] = []
        for (let sibling = upper.previousSibling; sibling; sibling = sibling.previousSibling) before.unshift(sibling)
        return before
      })
  },

  start: (node: Node): number => DomSpans.nodesBefore(node).reduce((sum, before) => sum + DomSpans.length_(before), 0),

  range(node: Node): OffsetRange {
    const start = DomSpans.start(node)
    return { start, end: start + DomSpans.length_(node) }
  },

  spec(node: Node): { attribute: number | null; value: AttributeValue } {
    if (!(node instanceof HTMLElement)) return { attribute: null, value: true }
    const [attribute, value] = new AttributeRegistry().byElement(node).dataByElement(node)
    return { attribute, value }
  },

  span(node: Node): Span | null {
    const { attribute, value } = DomSpans.spec(node)
    return attribute === null ? null : { ...DomSpans.range(node), attribute, value }
  },

  /** The formats and objects around a node, innermost first. */
  spans(node: Node): SpanSet {
    return new SpanSet(DomSpans.upToRoot(node).flatMap(upper => DomSpans.span(upper) ?? []))
  },
}
