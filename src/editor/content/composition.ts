import { keepFocus } from "../../org/kit/controls/keep-focus"
import { view } from "../../org/ports/view"

let composing: HTMLElement | null = null

/** An input method is making a word in this element, or with null no longer. */
export function setComposing(content: HTMLElement | null): void {
  composing = content
}

/** Until the word is done, nobody else may touch its text, its caret or its focus: the engine would write it twice. */
export function isComposing(content?: Element): boolean {
  return composing?.isConnected === true && (content === undefined || content === composing)
}

/** For the mouse going down on a row's control: the caret stays where it is. A word that is being composed there is done. */
export function keepWriting(event: { preventDefault(): void }): void {
  keepFocus(event)
  if (!isComposing()) return
  const { scrollX, scrollY } = window
  view.lendCaret()
  composing?.blur()
  // The browser has scrolled to the word as it ended it, and the control would no longer be under the finger.
  window.scrollTo(scrollX, scrollY)
  view.returnCaret()
}
