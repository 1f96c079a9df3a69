import { type PropsWithChildren, useEffect, useRef } from "react"
import { cssClass } from "../style/css-class"

interface Props {
  onFocusEnter?: () => void
  /** Called on the next turn after the focus has left, unless it came back meanwhile. */
  onFocusLeave?: () => void
}

/** Tells when the focus enters its content and when it has left it, but not when it moves about inside. */
export function FocusWithin({ onFocusEnter, onFocusLeave, children }: PropsWithChildren<Props>) {
  const inside = useRef(false)
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)
  const leave = useRef(onFocusLeave)
  leave.current = onFocusLeave

  useEffect(
    () => () => {
      clearTimeout(leaving.current)
      leaving.current = undefined
      inside.current = false
    },
    [],
  )

  return (
    <div
      tabIndex={-1}
      className={cssClass({ outline: "none" })}
      onFocusCapture={() => {
        inside.current = true
        if (leaving.current === undefined) onFocusEnter?.()
      }}
      onBlurCapture={() => {
        inside.current = false
        clearTimeout(leaving.current)
        leaving.current = setTimeout(() => {
          leaving.current = undefined
          // The whole window may have lost it: it comes back to the same place.
          if (!inside.current && document.hasFocus()) leave.current?.()
        }, 1)
      }}
    >
      {children}
    </div>
  )
}
