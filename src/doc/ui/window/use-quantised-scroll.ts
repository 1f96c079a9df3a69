import { type RefObject, useLayoutEffect, useState } from "react"
import { flushSync } from "react-dom"

const STEP = 48

/** How far something is scrolled, in steps: a drawing for every pixel would be too many. */
export function useQuantisedScroll(source: RefObject<HTMLElement | null> | undefined, axis: "x" | "y"): number {
  const [offset, setOffset] = useState(0)
  useLayoutEffect(() => {
    const element = source?.current
    const target = element ?? window
    const read = () => {
      const scrolled = axis === "x" ? (element?.scrollLeft ?? 0) : (element?.scrollTop ?? window.scrollY)
      const next = Math.max(0, Math.ceil(scrolled / STEP) * STEP)
      // At once: the rows must stand before the scrolled page is painted.
      if (next !== offset) flushSync(() => setOffset(next))
    }
    target.addEventListener("scroll", read, { passive: true })
    return () => target.removeEventListener("scroll", read)
  })
  return offset
}
