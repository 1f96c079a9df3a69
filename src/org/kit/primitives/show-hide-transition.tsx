import { memo, type ReactNode, type SyntheticEvent, useLayoutEffect, useRef, useState } from "react"

type State = "hidden" | "showing" | "shown" | "hiding"

interface Props {
  visible: boolean
  /** How long the content stays after it was hidden, in milliseconds: as long as its style transition. */
  exitDuration?: number
  /** Draws the content. It is told whether to look shown, and whether it is on its way out. */
  children: (shown: boolean, leaving: boolean) => ReactNode
}

/**
 * Draws content in its hidden look for one frame before it shows, and again until it has gone. A style transition
 * between the two looks then moves it in and out.
 */
export const ShowHideTransition = memo(function ShowHideTransitionView({
  visible,
  exitDuration = 200,
  children,
}: Props) {
  const [state, setState] = useState<State>("hidden")
  const lastContent = useRef<Props["children"]>(undefined)

  useLayoutEffect(() => {
    // Most never show: telling them to hide would draw each of them twice more.
    if (!visible && !lastContent.current) return
    if (visible) {
      setState(state => (state === "shown" ? "shown" : "showing"))
      const frame = requestAnimationFrame(() => setState("shown"))
      return () => cancelAnimationFrame(frame)
    }
    setState(state => (state === "hidden" ? "hidden" : "hiding"))
    const timer = setTimeout(() => setState("hidden"), exitDuration)
    return () => clearTimeout(timer)
  }, [visible, exitDuration])

  // Owners often have nothing left to draw by the time they hide it, so the last visible content fades out.
  if (visible) lastContent.current = children
  else if (state === "hidden") lastContent.current = undefined

  return state === "hidden" ? null : lastContent.current?.(state === "shown", state === "hiding")
})

/**
 * A capture handler for content that is on its way out. The second click of two quick ones must not run an action again
 * that has closed the content already.
 */
export function cancelSpentControl(event: SyntheticEvent): void {
  event.preventDefault()
  event.stopPropagation()
}
