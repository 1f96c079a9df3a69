import { memo, type ReactNode, type SyntheticEvent, useLayoutEffect, useReducer, useRef } from "react"

const Hidden = 0
const Showing = 1
const Shown = 2
const Hiding = 3
type State = typeof Hidden | typeof Showing | typeof Shown | typeof Hiding

type Event = "show" | "showingDone" | "hide" | "hidingDone"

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
  const [state, send] = useReducer(after, Hidden)
  const lastContent = useRef<Props["children"]>(undefined)

  useLayoutEffect(() => {
    // Most never show: telling them to hide would draw each of them twice more.
    if (!visible && !lastContent.current) return
    if (visible) {
      send("show")
      const frame = requestAnimationFrame(() => send("showingDone"))
      return () => cancelAnimationFrame(frame)
    }
    send("hide")
    const timer = setTimeout(() => send("hidingDone"), exitDuration)
    return () => clearTimeout(timer)
  }, [visible, exitDuration])

  // Owners often have nothing left to draw by the time they hide it, so the last visible content fades out.
  if (visible) lastContent.current = children
  else if (state === Hidden) lastContent.current = undefined

  return state === Hidden ? null : lastContent.current?.(state === Shown, state === Hiding)
})

/**
 * A capture handler for content that is on its way out. The second click of two quick ones must not run an action again
 * that has closed the content already.
 */
export function cancelSpentControl(event: SyntheticEvent): void {
  event.preventDefault()
  event.stopPropagation()
}

function after(state: State, event: Event): State {
  switch (event) {
    case "show":
      return state === Shown ? Shown : Showing
    case "showingDone":
      return Shown
    case "hide":
      return state === Hidden ? Hidden : Hiding
    case "hidingDone":
      return Hidden
  }
}
