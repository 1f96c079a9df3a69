import { type ClipboardEvent, type KeyboardEvent, type Ref, useEffect, useLayoutEffect, useRef } from "react"
import { tabStops } from "./tab-stops"

let openDialogs = 0

/** A dialog covers the page: keys that change what lies behind must not act. */
export const isDialogOpen = () => openDialogs > 0

/** The page's own handlers would put the items that are selected behind the dialog into the clipboard. */
const keepInside = (event: ClipboardEvent) => event.stopPropagation()

/**
 * Keeps the keyboard in an open dialog: the focus goes in when it opens, Tab goes round inside, and the place that had
 * the focus gets it back, unless something else took it meanwhile.
 */
export function useDialogFocus(open: boolean, ref?: Ref<HTMLDivElement>) {
  const box = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    if (!open) return
    openDialogs++
    return () => void openDialogs--
  }, [open])

  const giveFocusBack = useRef<() => void>(undefined)
  // Not in a layout effect: React gives the focus back to where it was before each change of the page.
  useEffect(() => {
    // The box is drawn a frame before it opens, and a field in it may have taken the focus since.
    if (!box.current?.contains(document.activeElement)) giveFocusBack.current = rememberFocus()
    if (!open) return
    return () => {
      const active = document.activeElement
      const isFree = !active || active === document.body || box.current?.contains(active) || !active.isConnected
      if (isFree) giveFocusBack.current?.()
    }
  }, [open])

  const hasEntered = useRef(false)
  useEffect(() => {
    if (!open) {
      hasEntered.current = false
      return
    }
    // A turn later, so that a field which asks for the focus itself comes first.
    const timer = setTimeout(() => {
      const element = box.current
      const active = document.activeElement
      // The control that had the focus may be gone: its click has put another dialog in the place of its own.
      const isIn = hasEntered.current ? active !== document.body : element?.contains(active)
      hasEntered.current = true
      if (!element || isIn) return
      const first = element.querySelector<HTMLElement>("[data-autofocus]") ?? element
      first.focus({ preventScroll: true })
    }, 10)
    return () => clearTimeout(timer)
  })

  // A dialog is called by its heading, else by its first paragraph. Both may come later, or change.
  useEffect(() => {
    const element = box.current
    if (!element) return
    const name = () => {
      const source = element.querySelector("h1, h2") ?? element.querySelector(".paragraph")
      element.setAttribute("aria-label", source?.textContent.slice(0, 200) || "Dialog")
    }
    name()
    const observer = new MutationObserver(name)
    observer.observe(element, { subtree: true, childList: true, characterData: true })
    return () => observer.disconnect()
  }, [])

  return {
    ref(element: HTMLDivElement | null) {
      box.current = element
      if (typeof ref === "function") return ref(element)
      if (ref) ref.current = element
    },
    onCopy: keepInside,
    onCut: keepInside,
    onPaste: keepInside,
    onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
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
    },
  }
}

/** Editable text forgets its caret when a field takes the focus, and would get it back at its start. */
function rememberFocus(): () => void {
  const element = document.activeElement as HTMLElement | null
  const selection = getSelection()
  const caret = element?.isContentEditable && selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined
  return () => {
    if (!element?.isConnected || element === document.body) return
    element.focus({ preventScroll: true })
    if (!caret || !element.contains(caret.commonAncestorContainer)) return
    selection?.removeAllRanges()
    selection?.addRange(caret)
  }
}
