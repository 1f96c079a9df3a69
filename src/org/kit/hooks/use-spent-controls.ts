import { type SyntheticEvent, useRef } from "react"

/**
 * A capture handler for content that stays on the screen while it fades out. The second click of two quick ones must not
 * run an action again that has closed the content already.
 */
export function useSpentControls(shown: boolean): ((event: SyntheticEvent) => void) | undefined {
  const wasShown = useRef(false)
  if (shown) wasShown.current = true
  return !shown && wasShown.current ? cancel : undefined
}

function cancel(event: SyntheticEvent): void {
  event.preventDefault()
  event.stopPropagation()
}
