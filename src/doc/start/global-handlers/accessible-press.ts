import { caretInChangedText, getCaretInContent, plainTextIn, setCaretInContent } from "../../../editor/caret"

/**
 * Voice control and switches give a control the focus and press it, all in one task. The control hears of the press as if
 * a mouse had made it: the focus is still where it was, and goes to the control only if that lets it.
 */
export function installAccessiblePress(): void {
  let focused: { control: HTMLElement; giveBack: () => void } | undefined
  const note = (control: EventTarget, giveBack: () => void) => {
    focused = { control: control as HTMLElement, giveBack }
    setTimeout(() => (focused = undefined))
  }
  // First of all: a text that is left may be drawn anew, which takes the caret out of it.
  const leave = ({ target, relatedTarget: next }: FocusEvent) => next && note(next, noteFocus(target as HTMLElement))
  document.addEventListener("focusout", leave, { capture: true })
  document.addEventListener("focusin", ({ target, relatedTarget }) => {
    if (!relatedTarget) note(target!, () => (target as HTMLElement).blur())
  })
  const press = (event: MouseEvent) => {
    if (!focused?.control.contains(event.target as Node)) return
    const { control, giveBack } = focused
    giveBack()
    const release = () => event.defaultPrevented || control.focus({ preventScroll: true })
    document.addEventListener("mouseup", release, { capture: true, once: true })
  }
  document.addEventListener("mousedown", press, { capture: true })
}

/** Answers what brings the focus back to the element. */
function noteFocus(element: HTMLElement): () => void {
  if (!element.matches(".content")) return () => element.focus({ preventScroll: true })
  const [caret, text] = [getCaretInContent(element), plainTextIn(element)]
  return () => {
    const { start, end } = caretInChangedText(caret, text, plainTextIn(element))
    setCaretInContent(element, start, end, "doNotScroll")
  }
}
