import type { AttrString } from "../attr-string"
import { type Inherited, TextCollector } from "./collect-text"

/** Reads a page element, a pasted one or a parsed document. Elements that no kind knows leave their text. */
export function fromElement(node: Node, inherited: Inherited = {}): AttrString {
  const collector = new TextCollector()
  // Pasted documents can be thousands of elements deep: no recursion.
  const waiting = [{ node, inherited }]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { node } = next
    if (node.nodeType === Node.TEXT_NODE) {
      collector.add((node as Text).data, next.inherited)
      continue
    }
    if (node.nodeName.toLowerCase() === "parsererror") throw new Error("Encountered parsererror")
    const inside =
      node.nodeType === Node.ELEMENT_NODE ? collector.enter(node as HTMLElement, next.inherited) : next.inherited
    for (let child = node.lastChild; child; child = child.previousSibling) {
      if (child.nodeName.toLowerCase() !== "style") waiting.push({ node: child, inherited: inside })
    }
  }
  return collector.finish()
}
