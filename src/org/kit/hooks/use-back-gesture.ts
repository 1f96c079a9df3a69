import { useEffect, useRef } from "react"
import { platformFlags } from "../../platform/flags"

/** While there is an action, Android's back gesture runs it. Otherwise the gesture leaves the page. */
export function useBackGesture(action: (() => void) | undefined): void {
  const latest = useRef(action)
  latest.current = action
  const on = action !== undefined
  useEffect(() => {
    if (!on || !platformFlags.android || !("CloseWatcher" in window)) return
    const watcher = new CloseWatcher()
    watcher.onclose = () => latest.current?.()
    return () => watcher.destroy()
  }, [on])
}
