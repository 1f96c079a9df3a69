import type { CSSProperties, MouseEventHandler } from "react"
import { platformFlags } from "../../platform/flags"
import { clickByKey } from "../controls/click-by-key"
import { cssClass } from "../style/css-class"
import { focusRing } from "../style/focus-ring"
import { useTheme } from "../style/theme-context"

interface Props {
  on: boolean
  style?: CSSProperties
  onClick?: MouseEventHandler<HTMLDivElement>
  onMouseDown?: MouseEventHandler<HTMLDivElement>
  className?: string
  /** What a screen reader says, where no text beside the switch does. */
  label?: string
}

/** On or off. Without `onClick` it only shows the state of the row that it stands in. */
export function ToggleSwitch({ on, style, onClick, onMouseDown, className, label }: Props) {
  const theme = useTheme()
  const { mobileLayout } = platformFlags
  const knob = mobileLayout ? 22 : 10
  const track = cssClass({
    boxSizing: "content-box",
    flexShrink: 0,
    width: 2 * knob,
    height: knob,
    padding: mobileLayout ? 3 : 2,
    borderRadius: mobileLayout ? 15 : 7,
    backgroundColor: on ? theme.toggleOn : theme.toggleOff,
    transition: "background-color 300ms",
    // High contrast would leave out the backgrounds, which are all that there is.
    forcedColorAdjust: "none",
    ...focusRing,
  })
  return (
    <div
      role="switch"
      aria-checked={on}
      aria-label={label}
      tabIndex={onClick ? 0 : undefined}
      className={`${className ? `${className} ` : ""}${on ? "on" : "off"} ${track}`}
      style={style}
      onClick={onClick}
      onMouseDown={onMouseDown}
      onKeyDown={onClick && clickByKey}
    >
      <div
        className={cssClass({
          width: knob,
          height: knob,
          borderRadius: knob / 2,
          backgroundColor: "#fff",
          transform: on ? `translateX(${knob}px)` : "none",
          transition: "300ms transform",
        })}
      />
    </div>
  )
}
