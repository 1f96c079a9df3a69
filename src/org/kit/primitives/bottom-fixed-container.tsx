import { type PropsWithChildren, useEffect, useRef } from "react"
import { platformFlags } from "../../platform/flags"
import { cssClass } from "../style/css-class"
import type { Style } from "../style/style-record"
import { safeInset } from "../style/units"

/** A box along the bottom edge of the window, above everything else and above the on-screen keyboard. */
export function BottomFixedContainer({ styles, children }: PropsWithChildren<{ styles?: Style }>) {
  const box = useRef<HTMLDivElement>(null)
  useRestOnKeyboard(box)
  const place = { left: safeInset("left"), right: safeInset("right"), bottom: safeInset("bottom") }
  return (
    <div ref={box} className={cssClass({ position: "fixed", ...place, zIndex: 9999, ...styles })}>
      {children}
    </div>
  )
}

/** Safari lays the page out behind its keyboard: only the visual viewport tells where the visible part ends. */
function useRestOnKeyboard(box: React.RefObject<HTMLDivElement | null>) {
  useEffect(() => {
    const viewport = window.visualViewport
    if (!platformFlags.safari || !viewport) return
    const rest = () => {
      const covered = Math.round(window.innerHeight - viewport.height - viewport.offsetTop)
      box.current!.style.bottom = covered > 0 ? `${covered}px` : ""
    }
    const listeners = new AbortController()
    for (const type of ["resize", "scroll"]) viewport.addEventListener(type, rest, { signal: listeners.signal })
    window.addEventListener("scroll", rest, { passive: true, signal: listeners.signal })
    rest()
    return () => listeners.abort()
  }, [box])
}
