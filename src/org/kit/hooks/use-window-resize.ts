import { useEffect, useEffectEvent } from "react"
import { rateLimit } from "../../util/rate-limit"

/** Calls back when the window is resized, at most every 100 ms and once at the end. */
export function useWindowResize(callback: () => void): void {
  const latest = useEffectEvent(callback)
  useEffect(() => {
    const resized = rateLimit(() => latest(), 100)
    window.addEventListener("resize", resized)
    return () => {
      window.removeEventListener("resize", resized)
      resized.cancel()
    }
  }, [])
}
