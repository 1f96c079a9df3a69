import { caretInChangedText, getCaretInContent, plainTextIn, setCaretInContent } from "../../../editor/caret"

/**
 * Voice control and switches give a control the focus and press it, all in one task. The control hears of the press as if
 * a mouse had made it: the focus is still where it was, and goes to the control only if that lets it.
 */
export function installAccessiblePress(): void {
  let focused: { control: HTMLElement; giveBack: () => void } | undefined
  // First of all: a text that is left may be drawn anew, which takes the caret out of it.
  const leave = ({ target, relatedTarget: control }: FocusEvent) => {
    // The click that brings the user back to the window comes right after a focus, too, but nothing has lost that one.
    if (!control) return
    focused = { control: control as HTMLElement, giveBack: noteFocus(target as HTMLElement) }
    setTimeout(() => (focused = undefined))
  }
  document.addEventListener("focusout", leave, { capture: true })
  // A busy page hears several clicks in one task: what the first has given the focus keeps it at the next.
  document.addEventListener("mouseup", () => (focused = undefined), { capture: true })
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
