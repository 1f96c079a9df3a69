import { useEffect, useLayoutEffect, useRef, useState } from "react"
import { platformFlags } from "../../platform/flags"
import { isByKey } from "../../platform/user-acts"
import { shell } from "../../ports/shell"
import { view } from "../../ports/view"

/**
 * What opens over the page, be it a menu, a dialog or a popup, takes the focus by this and gives it back: to the text, at
 * the caret, or to the field or button that had it. If something else has it by then, it stays there.
 */
export class FocusLoan {
  private lender: { control?: HTMLElement; isText: boolean } | undefined

  /** `isOwn` tells what belongs to the borrower. */
  constructor(private readonly isOwn: (element: Element) => boolean) {}

  get isOut(): boolean {
    return this.lender !== undefined
  }

  /** Call it before the focus goes there, and again if it may have been elsewhere meanwhile. */
  take(): void {
    const active = document.activeElement as HTMLElement | null
    const isFree = !active || active === document.body
    if (isFree ? this.isOut : this.isOwn(active)) return
    // Asked now, since on a touch screen a text stops being editable when it loses the focus.
    const isText = !isFree && active.isContentEditable
    this.lender = isFree || isText ? { isText } : { isText, control: active }
    view.lendCaret()
  }

  /** The borrower stays open, and gives it back again as it closes: what it does now may draw the text anew. */
  giveBack(): void {
    if (!this.lender) return
    this.returnTo(this.lender)
    view.lendCaret()
  }

  /** Gives it back for good, unless the user has sent it elsewhere himself. */
  end(isSentElsewhere = false): void {
    const { lender } = this
    this.lender = undefined
    if (!lender || isSentElsewhere) return
    this.returnTo(lender)
    // A press beside the borrower has closed it. If it hits nothing that takes the focus, the browser takes the focus from
    // the text after all listeners have run, so the text gets it again when the button is released.
    if (window.event?.type !== "mousedown") return
    // Later than the caller's own code, which may still collapse the selection.
    queueMicrotask(view.lendCaret)
    window.addEventListener("mouseup", () => this.returnTo(lender), { capture: true, once: true })
  }

  private returnTo({ control, isText }: NonNullable<FocusLoan["lender"]>) {
    // What the user has chosen in the popup may render the row anew that gets the caret.
    shell.drawNow()
    const active = document.activeElement as HTMLElement | null
    const isOurs = !active?.isConnected || active === document.body || active === control || this.isOwn(active)
    if (!isOurs) return
    // On a touch screen the tap that opened the borrower has ended the editing. The caret comes back only if a key closes
    // the borrower: after a tap it would bring up the screen's keyboard.
    const isByTouch = platformFlags.mobileLayout && !isText
    if (control?.isConnected && !(isByTouch && isByKey())) control.focus({ preventScroll: true })
    else if (!isByTouch || isByKey()) {
      active?.blur()
      view.returnCaret()
    }
  }
}

/** The same for a component that is open for a while. It gives the focus back as it closes or leaves the page. */
export function useFocusLoan(isOpen: boolean, isOwn: (element: Element) => boolean): FocusLoan {
  const latest = useRef({ isOpen, isOwn })
  latest.current = { isOpen, isOwn }
  const [loan] = useState(() => new FocusLoan(element => latest.current.isOwn(element)))
  // Not in an effect: a field inside takes the focus as soon as it stands in the page.
  if (isOpen && !loan.isOut) loan.take()
  useLayoutEffect(() => {
    if (!isOpen) loan.end()
  }, [isOpen, loan])
  // Not in a layout effect: React hears no events while it cleans those up, so the text that gets the focus back wouldn't
  // learn of it.
  useEffect(() => () => loan.end(!latest.current.isOpen), [loan])
  return loan
}
