import { type RefObject, useEffect, useRef } from "react"
import { platformFlags } from "../../../org/platform/flags"
import { listen } from "../../../org/platform/listen"
import type { Item } from "../../classes/item"
import { BOX_SELECTOR } from "../../screen/rows"

const ROOM = 16

/**
 * Lets the page scroll sideways to a caret in a row so deep that it leaves the window, and brings the page back
 * afterwards, since it has no scroll bar. What overflows a list doesn't count as something to scroll to
 * (`contain: layout`), so the element of the returned ref is made as wide as the caret needs.
 */
export function useSidewaysReach(zoomed: Item): RefObject<HTMLDivElement | null> {
  const reach = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const element = reach.current!
    const app = element.closest("#app")
    // A touch screen makes its deep rows fit.
    if (!app || platformFlags.mobileLayout) return
    let width = 0
    const setWidth = (next: number) => {
      if (next === width) return
      width = next
      element.style.cssText = width ? `width: ${width}px; height: 1px` : ""
    }
    const needed = () => {
      const content = document.activeElement?.closest(".page .content")
      if (!content || content.closest(BOX_SELECTOR)) return 0
      const { left, width: available } = app.getBoundingClientRect()
      const right = content.getBoundingClientRect().right - left + app.scrollLeft
      return right > available ? right + ROOM : 0
    }

    const grow = () => setWidth(Math.max(width, needed()))
    // Not at the focus: the text would move from under a pointer that is still pressed.
    const shrink = () => width && setWidth(needed())
    const stop = listen(document, { focusin: grow, keyup: shrink, click: shrink })
    return () => {
      stop()
      setWidth(0)
    }
  }, [zoomed.id])
  return reach
}
