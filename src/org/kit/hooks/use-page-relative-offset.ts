import { useEffect, useState } from "react"
import { layoutLeft } from "../../platform/layout-left"

interface Offset {
  left: number
  right: number
}

const none: Offset = { left: 0, right: 0 }

/** How far the element is from the page's left edge and from the window's right one, measured once. */
export function usePageRelativeOffset(element: HTMLElement | null | undefined, fallback = none): Offset {
  const [offset, setOffset] = useState<Offset>()
  const [windowWidth] = useState(() => window.innerWidth)
  const isMeasured = offset !== undefined
  useEffect(() => {
    if (!element || isMeasured) return
    const frame = requestAnimationFrame(() => {
      const page = element.closest<HTMLElement>(".page")
      const left = layoutLeft(element) - (page ? layoutLeft(page) : 0)
      setOffset({ left: -left, right: windowWidth - left - element.offsetWidth })
    })
    return () => cancelAnimationFrame(frame)
  }, [element, isMeasured, windowWidth])
  return offset ?? fallback
}
