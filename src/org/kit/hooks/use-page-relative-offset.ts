import { useEffect, useState } from "react"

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
      const { left, right } = element.getBoundingClientRect()
      // A swipe may have begun to move it.
      const shift = new DOMMatrix(getComputedStyle(element).transform).m41
      const page = element.closest(".page")?.getBoundingClientRect().left ?? 0
      setOffset({ left: page - left + shift, right: windowWidth - (right - shift - page) })
    })
    return () => cancelAnimationFrame(frame)
  }, [element, isMeasured, windowWidth])
  return offset ?? fallback
}
