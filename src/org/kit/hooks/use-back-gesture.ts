import { useEffect, useEffectEvent } from "react"
import { platformFlags } from "../../platform/flags"

/** While there is an action, Android's back gesture runs it. Otherwise the gesture leaves the page. */
export function useBackGesture(action: (() => void) | undefined): void {
  const run = useEffectEvent(() => action?.())
  const on = action !== undefined
  useEffect(() => {
    if (!on || !platformFlags.android || !("CloseWatcher" in window)) return
    const watcher = new CloseWatcher()
    watcher.onclose = run
    return () => watcher.destroy()
  }, [on])
}
