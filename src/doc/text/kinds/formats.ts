/*
 * Makes the bold, italic and underline kinds from one factory, so that reading, drawing and
 * writing a format share the same tag.
 */
import { appendAll } from "../../../org/platform/append-all"
import { Attribute, type ReadableElement } from "../attribute-registry"

/** A plain format: one element without attributes. */
function formatKind(tag: string) {
  return class extends Attribute {
    override matchesElement(element: ReadableElement) {
      // HTML elements report their tag name in capitals.
      return element.tagName.toLowerCase() === tag
    }

    override dataByElement(): [number, true] {
      // Being inside the element is the whole value.
      return [this.value, true]
    }

    override toElement(_value: true, children: Node[]) {
      return appendAll(document.createElement(tag), children)
    }

    override toMarkup(_value: true, children: string[]) {
      return `<${tag}>${children.join("")}</${tag}>`
    }
  }
}

export const Bold = formatKind("b")
export const Italic = formatKind("i")
export const Underline = formatKind("u")
