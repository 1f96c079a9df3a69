import { type KeyboardEvent, type Ref, useEffect, useLayoutEffect, useRef } from "react"
import { view } from "../../ports/view"
import { borrowFocus } from "./borrow-focus"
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

  const hasFocus = useRef(false)
  const giveFocusBack = useRef<ReturnType<typeof borrowFocus>>(undefined)
  const noteFocusOutside = () => {
    const active = document.activeElement
    if (active && active !== document.body && !box.current?.contains(active)) giveFocusBack.current = borrowFocus()
  }
  // Not in an effect: a field in the dialog takes the focus as soon as it stands in the page. That may be while the last
  // dialog is still leaving.
  if (!hasFocus.current) noteFocusOutside()

  const endsByKey = useRef(false)
  const lastFocused = useRef<HTMLElement>(undefined)
  const enter = () => {
    noteFocusOutside()
    const place = lastFocused.current?.isConnected
      ? lastFocused.current
      : (box.current!.querySelector<HTMLElement>("[data-autofocus]") ?? box.current!)
    place.focus({ preventScroll: true })
  }
  const leave = () => {
    if (!hasFocus.current) return
    hasFocus.current = false
    if (giveFocusBack.current) giveFocusBack.current(active => box.current?.contains(active) ?? false)
    else if (endsByKey.current) {
      // On a touch screen the tap that led here has taken the caret. Whoever closes by a key goes on typing.
      ;(document.activeElement as HTMLElement | null)?.blur()
      view.noteCaret()()
    }
    giveFocusBack.current = undefined
    // What had it before may be gone. While the dialog fades out, nobody should type into it.
    if (box.current?.contains(document.activeElement)) (document.activeElement as HTMLElement).blur()
  }
  // The dialog is drawn a frame before it opens, and what is typed meanwhile is meant for it. When it opens it looks
  // again, since the menu that led here may have put the caret back.
  useLayoutEffect(() => {
    if (leaving) return leave()
    hasFocus.current = true
    if (!box.current!.contains(document.activeElement)) enter()
  }, [open, leaving])
  // Some dialogs go without fading. Not in a layout effect: React hears no events while it cleans those up, so the text
  // that gets the focus back wouldn't learn of it.
  useEffect(() => leave, [])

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
      if (isLost && hasFocus.current) element.focus({ preventScroll: true })
    })
    nameDialog(element)
    observer.observe(element, { subtree: true, childList: true, characterData: true })
    return () => observer.disconnect()
  }, [])

  return {
    ref(element: HTMLDivElement | null) {
      box.current = element
      if (typeof ref === "function") return ref(element)
      if (ref) ref.current = element
    },
    onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
      endsByKey.current = event.key === "Escape"
      goRoundInside(event)
    },
  }
}

/**
 * A dialog is called by its heading, else by its first paragraph or field. They may come later, or change. Where they
 * belong to what the dialog shows just then, its content names it by `data-dialog-name`.
 */
function nameDialog(element: HTMLElement): void {
  const own = element.querySelector<HTMLElement>("[data-dialog-name]")?.dataset.dialogName
  const source = element.querySelector("h1, h2") ?? element.querySelector(".paragraph")
  const field = element.querySelector("input[aria-label]")?.getAttribute("aria-label")
  element.setAttribute("aria-label", own || source?.textContent.slice(0, 200) || field || "Dialog")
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
