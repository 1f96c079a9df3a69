import { useEffectEvent, useLayoutEffect } from "react"
import { listen } from "../../platform/listen"

interface Options {
  on: boolean
  /** Nobody else sees the keys that are taken. */
  takesFirst: boolean
}

/** Follows the keys of the whole window. `press` answers whether it takes the key. */
export function useKeys(press: (event: KeyboardEvent) => boolean, { on, takesFirst }: Options): void {
  const isTaken = useEffectEvent(press)
  // From the moment that the component shows: an Enter pressed right then must not reach the text behind it.
  useLayoutEffect(() => {
    if (!on) return
    const keydown = (event: KeyboardEvent) => {
      if (!isTaken(event)) return
      event.preventDefault()
      if (takesFirst) event.stopImmediatePropagation()
    }
    return listen(window, { keydown }, { capture: takesFirst })
  }, [on, takesFirst])
}
