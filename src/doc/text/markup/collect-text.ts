import { AttrString } from "../attr-string"
import { AttributeRegistry, type AttributeValue, type ReadableElement } from "../attribute-registry"
import type { Span } from "../span-set"

/** Attributes in force at a place of the document that is being read, by id. */
export type Inherited = Record<number, AttributeValue>

/** Joins the text runs of a document, with the attributes that the elements around them give. */
export class TextCollector {
  private text = ""
  private readonly spans: Span[] = []
  private readonly latest = new Map<number, Span>()
  private readonly registry = new AttributeRegistry()

  /** What holds inside an element. */
  enter(element: ReadableElement, inherited: Inherited): Inherited {
    try {
      const [id, value] = this.registry.byElement(element).dataByElement(element)
      return id === null ? inherited : { ...inherited, [id]: typeof value === "number" ? value : value || true }
    } catch {
      // An element that its kind cannot make sense of still has its text.
      return inherited
    }
  }

  add(run: string, attributes: Inherited): void {
    if (!run) return
    const start = this.text.length
    this.text += run
    for (const [key, value] of Object.entries(attributes)) {
      const attribute = Number(key)
      const latest = this.latest.get(attribute)
      // One element's text may come in many runs. A link with a bold word inside stays one link.
      if (latest?.end === start && latest.value === value) {
        latest.end = this.text.length
        continue
      }
      const span = { start, end: this.text.length, attribute, value }
      this.latest.set(attribute, span)
      this.spans.push(span)
    }
  }

  finish(): AttrString {
    return new AttrString(this.text, this.spans)
  }
}
