import { GUARD } from "./guards"

export function renderMonolith(name: string, contents: Node[]): HTMLElement {
  const element = document.createElement(name)
  element.setAttribute("data-monolith", "true")
  element.setAttribute("contenteditable", "false")
  const wrapper = document.createElement("span")
  wrapper.className = "content-wrapper"
  wrapper.append(...contents)
  element.append(GUARD, wrapper, GUARD)
  return element
}

/** The caret needs a text on each side of an inline object; neighbours share the one between them. */
export function addOuterGuards(content: DocumentFragment): void {
  for (const element of content.querySelectorAll("[data-monolith]")) {
    if (!(element.previousSibling instanceof Text)) element.before(GUARD)
    if (!(element.nextSibling instanceof Text)) element.after(GUARD)
  }
}
