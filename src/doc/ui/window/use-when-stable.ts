import { type DependencyList, useEffect } from "react"
import { platformFlags } from "../../../org/platform/flags"

/** Acts once a measure has stayed the same for a number of frames: what is still moving can't be measured. */
export function useWhenStable(
  frames: number,
  measure: () => number | undefined,
  callback: () => void,
  dependencies: DependencyList,
): void {
  useEffect(() => {
    if (platformFlags.mobileLayout) {
      callback()
      return
    }
    let previous: number | undefined
    let stable = 0
    let frame = requestAnimationFrame(function look() {
      const now = measure()
      stable = now !== undefined && now === previous ? stable + 1 : 0
      previous = now
      if (stable >= frames) callback()
      else frame = requestAnimationFrame(look)
    })
    return () => cancelAnimationFrame(frame)
  }, dependencies)
}
