import { hooks } from "../../metal/registries"
import { GUARD, setCaretInContent, textBeforeContainer } from "../caret"

/**
 * Keyboards on Android delete without a key press that could be caught: the first deletion behind an inline object takes
 * only the guard. The guard is put back, so that the object goes with the next deletion and never loses its caret place.
 */
export function repairGuardsOnAndroid(): void {
  let pending: ChildNode | undefined
  let parkingLot: HTMLElement | undefined
  const bringCaretBack = () => {
    const object = pending
    const guard = object?.nextSibling
    const content = object?.parentElement?.closest<HTMLElement>(".content")
    // Moves the focus as well: with a mere selection, the next letters would go into the parking lot.
    if (content && guard) {
      setCaretInContent(content, textBeforeContainer(content, guard, 1).text.length, undefined, "doNotScroll")
    }
    pending = undefined
  }

  hooks.before("editor:beforeinput", ({ event }) => {
    pending = undefined
    if (!event.inputType.startsWith("deleteContentBackward")) return
    removeEnteredObjects()
    pending = objectBeforeGuard()
  })

  hooks.middleware("editor:input", (value, next) => {
    const object = pending
    if (!object) return next(value)
    object.after(GUARD)
    // The keyboard keeps its own idea of the text until the selection has been elsewhere.
    parkingLot ??= makeParkingLot(bringCaretBack)
    if (!parkingLot.firstChild) parkingLot.append("!")
    window.getSelection()?.selectAllChildren(parkingLot)
    setTimeout(bringCaretBack)
  })

  hooks.middleware("editor:blur", (value, next) => (pending ? undefined : next(value)))
}

/**
 * Behind an object without a guard the keyboard selects the object's last character, which can't go alone. The selection is
 * left as it is: it may go on behind the object, though the page can't see that.
 */
function removeEnteredObjects() {
  const selection = window.getSelection()
  for (const node of [selection?.anchorNode, selection?.focusNode])
    node?.parentElement?.closest("[data-monolith]")?.remove()
}

/** The object whose guard the deletion is about to take. With the guard alone left behind it, the object goes at once. */
function objectBeforeGuard(): ChildNode | undefined {
  const selection = window.getSelection()
  if (!selection?.rangeCount) return undefined
  const { startContainer: text, endOffset } = selection.getRangeAt(0)
  const object = text.previousSibling
  if (!(text instanceof Text && object instanceof Element && object.getAttribute("contenteditable") === "false"))
    return undefined
  // Before the guard, where a named key begins, the deletion takes the object itself.
  if (endOffset !== 1 || !text.data.startsWith(GUARD)) return undefined
  if (text.data !== GUARD) return object
  object.remove()
  return undefined
}

function makeParkingLot(leave: () => void): HTMLElement {
  const element = document.createElement("div")
  element.className = "parkinglot"
  element.contentEditable = "true"
  element.style.cssText = "position: fixed; top: -100px"
  // What is typed at once is meant for the text. The browser writes where the focus is by then.
  const passOn = (event: KeyboardEvent | CompositionEvent) => {
    leave()
    event.stopPropagation()
    const copy = new (event.constructor as typeof Event)(event.type, event)
    if (!document.activeElement?.dispatchEvent(copy)) event.preventDefault()
  }
  element.addEventListener("keydown", passOn)
  element.addEventListener("compositionstart", passOn)
  document.body.append(element)
  return element
}
