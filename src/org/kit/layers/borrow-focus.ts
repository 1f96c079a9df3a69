import { shell } from "../../ports/shell"
import { view } from "../../ports/view"

/**
 * Whatever opens over the page, be it a menu, a dialog or a popup, calls this before it takes the focus. The answer gives
 * it back: to the text, at the caret, or to the field or button that had it. `isOwn` tells what belongs to the borrower.
 * If something else has the focus by then, it stays there.
 */
export function borrowFocus(): (isOwn: (element: Element) => boolean) => void {
  const lender = document.activeElement as HTMLElement | null
  // An item's text forgets its caret when a field takes the focus, and others may change the text meanwhile. On a touch
  // screen it isn't editable any more by then, either.
  const isControl = lender !== null && lender !== document.body && !lender.isContentEditable
  const returnCaret = view.noteCaret()
  const giveBack = (isOwn: (element: Element) => boolean) => {
    // What the user has chosen there may draw the row anew that has the caret.
    shell.drawNow()
    const active = document.activeElement as HTMLElement | null
    if (active && active !== document.body && active.isConnected && !isOwn(active)) return
    if (isControl && lender.isConnected) return lender.focus({ preventScroll: true })
    active?.blur()
    returnCaret()
  }
  return isOwn => {
    giveBack(isOwn)
    // A press beside it closes it. Where that leads nowhere, it takes the focus once everybody has heard of the press.
    if (window.event?.type !== "mousedown") return
    window.addEventListener("mouseup", () => giveBack(isOwn), { capture: true, once: true })
  }
}
