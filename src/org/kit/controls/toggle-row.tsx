/*
 * Draws a switch beside its name and an optional explanation, and makes the whole row the one
 * control. The row holds no state: a click or a key calls `onClick` without a value, and the owner
 * passes the new `on`. The drawn switch is hidden from screen readers, because the row already has
 * that role.
 */
import { type PropsWithChildren, type ReactNode, useId } from "react"
import { ToggleSwitch } from "../primitives/toggle-switch"
import { cssClass } from "../style/css-class"
import { focusRing } from "../style/focus-ring"
import { useTheme } from "../style/theme-context"
import { clickByKey } from "./click-by-key"

interface Props {
  secondaryText?: ReactNode
  on?: boolean
  onClick?: () => void
  /** Given to the switch. */
  className?: string
}

/** A setting that is on or off. The whole row is the control. */
export function ToggleRow({ children, secondaryText, on = false, onClick, className = "" }: PropsWithChildren<Props>) {
  const theme = useTheme()
  // Unique for each row, so the name and the explanation can be tied to their own row by id.
  const id = useId()
  return (
    <div
      role="switch"
      aria-checked={on}
      aria-labelledby={`${id}name`}
      aria-describedby={secondaryText ? `${id}more` : undefined}
      tabIndex={0}
      className={cssClass(rowLook, "toggleRow")}
      onClick={() => onClick?.()}
      onKeyDown={clickByKey}
    >
      <div aria-hidden className={cssClass({ display: "flex", alignItems: "center", minHeight: 20 })}>
        <ToggleSwitch on={on} className={className} />
      </div>
      <div>
        <div id={`${id}name`}>{children}</div>
        {secondaryText && (
          <div
            id={`${id}more`}
            className={cssClass({ color: theme.dialogLightTextColor, fontSize: 12, lineHeight: "16px" })}
          >
            {secondaryText}
          </div>
        )}
      </div>
    </div>
  )
}

/**
 * Stands outside the component because it depends on neither theme nor properties.
 */
const rowLook = {
  display: "flex",
  alignItems: "flex-start",
  gap: 12,
  margin: "12px 0",
  borderRadius: 4,
  fontSize: 14,
  lineHeight: "20px",
  cursor: "pointer",
  userSelect: "none",
  ...focusRing,
} as const
