import { useMergeRefs } from "@floating-ui/react"
import { type KeyboardEvent, type Ref, useEffect, useLayoutEffect, useRef } from "react"
import { useFocusLoan } from "./focus-loan"
import { tabStops } from "./tab-stops"

let covers = 0

/** A dialog covers the page, and so does a menu that has the keyboard: keys that change what lies behind must not act. */
export const isDialogOpen = () => covers > 0

export function useCover(on: boolean): void {
  useLayoutEffect(() => {
    if (!on) return
    covers++
    return () => void covers--
  }, [on])
}

/**
 * Keeps the keyboard in an open dialog: the focus goes in when it opens, Tab goes round inside, and the place that had
 * the focus gets it back, unless something else took it meanwhile.
 */
export function useDialogFocus(open: boolean, leaving = false, ref?: Ref<HTMLDivElement>) {
  const box = useRef<HTMLDivElement>(null)

  useCover(!leaving)

  const loan = useFocusLoan(!leaving, element => box.current?.contains(element) ?? false)
  // Another dialog may take the place of this one while it is still leaving.
  if (!loan.isOut) loan.take()
  const lastFocused = useRef<HTMLElement>(undefined)
  const enter = () => {
    loan.take()
    const place = lastFocused.current?.isConnected
      ? lastFocused.current
      : (box.current!.querySelector<HTMLElement>("[data-autofocus]") ?? box.current!)
    place.focus({ preventScroll: true })
  }
  // The dialog is drawn a frame before it opens, and takes the focus already, since what is typed is meant for it. It
  // does so again when it opens: the menu that led here may have put the caret back.
  useLayoutEffect(() => {
    const isInside = box.current!.contains(document.activeElement)
    if (!leaving && !isInside) enter()
    // What had the focus before may be gone. While the dialog fades out, nobody should type into it.
    if (leaving && isInside) (document.activeElement as HTMLElement).blur()
  }, [open, leaving])

  // The control that had the focus may be gone: its click has put another dialog in the place of its own.
  useLayoutEffect(() => {
    if (!leaving && document.activeElement === document.body) enter()
    const active = document.activeElement as HTMLElement
    // The box itself stays when its content is replaced, which may have a field that wants the focus.
    if (active !== box.current && box.current!.contains(active)) lastFocused.current = active
  })

  useEffect(() => {
    const element = box.current!
    let control: Node | undefined
    element.addEventListener("focusin", ({ target }) => {
      control = target as Node
    })
    const observer = new MutationObserver(() => {
      nameDialog(element)
      // The control that had the focus has gone without a drawing of the whole dialog. Tab would go on in the page behind.
      const isLost = control?.isConnected === false && document.activeElement === document.body
      if (isLost && loan.isOut) element.focus({ preventScroll: true })
    })
    nameDialog(element)
    observer.observe(element, { subtree: true, childList: true, characterData: true })
    return () => observer.disconnect()
  }, [])

  return { ref: useMergeRefs([box, ref]), onKeyDown: goRoundInside }
}

/**
 * A dialog is called by its heading, else by its first paragraph or field. They may come later, or change. Where they
 * belong to what the dialog shows just then, its content names it by `data-dialog-name`.
 */
function nameDialog(element: HTMLElement): void {
  const own = element.querySelector<HTMLElement>("[data-dialog-name]")?.dataset.dialogName
  const source = element.querySelector("h1, h2") ?? element.querySelector(".paragraph")
  const field = element.querySelector("input[aria-label]")?.getAttribute("aria-label")
  const name = own || source?.textContent.slice(0, 200) || field || "Dialog"
  // Ad blockers hide what is called just "Ads", as an item may be.
  element.setAttribute("aria-label", `${name} `)
}

/** Tab stays in the element, and goes on at its other end. */
export function goRoundInside(event: KeyboardEvent<HTMLDivElement>) {
  if (event.key !== "Tab" || event.defaultPrevented) return
  const controls = tabStops(event.currentTarget)
  const first = controls[0]
  const last = controls.at(-1)
  const active = document.activeElement
  if (!first || !last) return event.preventDefault()
  if (event.shiftKey ? active === first || active === event.currentTarget : active === last) {
    event.preventDefault()
    ;(event.shiftKey ? last : first).focus()
  }
}
