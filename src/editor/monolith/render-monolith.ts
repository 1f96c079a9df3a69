import { GUARD, textNodesIn } from "../caret"
import type { Editor } from "../core/editor"

const OBJECT = "[data-monolith]"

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
  for (const element of content.querySelectorAll(OBJECT)) {
    // With the line feed alone before it, Chromium types and deletes at the end of the line above.
    if (!(element.previousSibling instanceof Text) || endsInLineFeed(element.previousSibling)) element.before(GUARD)
    if (!(element.nextSibling instanceof Text)) element.after(GUARD)
  }
}

/** After an edit. Guards whose object is gone would be stored, and a format would seem to hold text. */
export function repairGuards(content: HTMLElement): void {
  if (!content.textContent.includes(GUARD)) return
  for (const object of content.querySelectorAll(OBJECT)) {
    // Equal dates would be read as one when nothing stands between them any longer.
    if (isObject(object.nextSibling)) object.after(GUARD)
    if (endsInLineFeed(object.previousSibling)) {
      object.before(GUARD)
      // What stood before the object in its line was deleted, and Chromium has put the caret into the line above.
      window.getSelection()?.collapse(object.previousSibling)
    }
  }
  for (const text of textNodesIn(content)) {
    if (!text.data.includes(GUARD) || text.parentElement?.closest(OBJECT)) continue
    for (let index = text.length - 1; index >= 0; index--) {
      if (text.data[index] !== GUARD) continue
      const guardsNext = index === text.length - 1 && isObject(text.nextSibling)
      const guardsPrevious = index === 0 && isObject(text.previousSibling)
      if (guardsNext || guardsPrevious) continue
      // An empty last line needs a second line feed to hold it open.
      const holdsLine = content.textContent.endsWith(`\n${GUARD}`) && isLast(text, index, content)
      text.replaceData(index, 1, holdsLine ? "\n" : "")
    }
  }
}

const isLast = (text: Text, index: number, content: Node) =>
  index === text.length - 1 && textNodesIn(content).findLast(node => node.length > 0) === text

/**
 * Chromium composes nothing in place of a selection that begins right at an object, and leaves an object at its end where it
 * is. Without its objects the selection is a mere text.
 */
export function removeSelectedObjects({ editor, event }: { editor: Editor; event: InputEvent }): void {
  const selection = window.getSelection()
  if (event.inputType !== "insertCompositionText" || !selection || selection.isCollapsed) return
  for (const object of editor.root.querySelectorAll(OBJECT)) if (selection.containsNode(object)) object.remove()
}

/**
 * Japanese input methods show the caret in front of their word. Right behind an object, Chromium would take that for the
 * object's inside, and lose what is typed next.
 */
export function guardComposedWord(): void {
  const selection = window.getSelection()
  if (!selection?.rangeCount) return
  const { startContainer: text, startOffset } = selection.getRangeAt(0)
  if (text instanceof Text && startOffset === 0 && isObject(text.previousSibling)) text.before(GUARD)
}

const isObject = (node: Node | null) => node instanceof Element && node.matches(OBJECT)

const endsInLineFeed = (node: Node | null) => node instanceof Text && node.data.endsWith("\n")
