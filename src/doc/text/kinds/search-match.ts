import { Attribute } from "../attribute-registry"

/** What the running search found. It is set while a text is drawn and never stored. */
export class SearchMatch extends Attribute {
  override matches(id: number) {
    return id === this.value
  }

  override toElement(_value: true, children: Node[]) {
    const element = document.createElement("span")
    element.className = "contentMatch"
    element.append(...children)
    return element
  }
}
