import { type CSSProperties, type MouseEvent, memo, type ReactNode } from "react"
import { IconButton } from "../../../org/kit/controls/icon-button"
import { Icon, type IconProps } from "../../../org/kit/icons/icon"
import { useTheme } from "../../../org/kit/style/theme-context"
import { platformFlags } from "../../../org/platform/flags"
import { shell } from "../../../org/ports/shell"
import { view } from "../../../org/ports/view"
import { LeftBarMode } from "../../../org/state/app-state"
import { useAppStateSelector } from "../../../org/state/react-bindings"
import { enterToggle, leaveToggle, togglePinned } from "./modes"

export interface ToggleProps {
  size?: IconProps["size"]
  style?: CSSProperties
  /** Drawn over the button. */
  children?: ReactNode
}

const { mobileLayout } = platformFlags

/** Pins the bar when pressed, and shows it as a drawer under a resting pointer. */
export function Toggle({ size = "lg", style, children }: ToggleProps) {
  const theme = useTheme()
  const isPinned = useAppStateSelector(state => state?.leftBarMode === LeftBarMode.AlwaysOpen)
  if (isPinned) return <div style={{ flex: "none", width: 16 }} />
  return (
    <IconButton
      label="Open the left bar"
      className="leftBarToggle"
      style={{ position: "relative", color: theme.headerButtonColor, cursor: "pointer", ...style }}
      onMouseDown={keepCaret}
      onMouseEnter={mobileLayout ? undefined : enterToggle}
      onMouseLeave={mobileLayout ? undefined : leaveToggle}
      onClick={toggleAndFocus(".leftBarPin")}
    >
      <Icon icon="bars" size={size} />
      {children}
    </IconButton>
  )
}

/** What the bar is scrolled to must not show through. */
const corner = { position: "absolute", zIndex: 1, top: 8, right: 8, background: "inherit", cursor: "pointer" }

/** The arrow in the bar's corner. */
export const PinButton = memo(function Pin({ isPinned }: { isPinned: boolean }) {
  const theme = useTheme()
  return (
    <IconButton
      size={32}
      label={isPinned ? "Close the left bar" : "Keep the left bar open"}
      className="leftBarPin"
      style={{ ...corner, color: theme.headerButtonColor }}
      onMouseDown={keepCaret}
      onClick={toggleAndFocus(".leftBarToggle")}
    >
      <Icon icon="arrow-left" rotation={isPinned || mobileLayout ? 0 : 135} style={{ transition: "transform .25s" }} />
    </IconButton>
  )
})

function keepCaret(event: MouseEvent) {
  // On a touch screen the keyboard would stay over the bar.
  if (!mobileLayout) event.preventDefault()
}

/** Pressing one of the two buttons puts the other one in its place, which then gets the focus if the first had it. */
const toggleAndFocus = (other: string) => (event: MouseEvent) => {
  const hadFocus = event.currentTarget === document.activeElement
  togglePinned()
  if (!hadFocus) return
  const unlessActed = view.beforeWait()
  const focusOther = () => document.querySelector<HTMLElement>(other)?.focus({ preventScroll: true })
  void shell.rerenderApp().then(() => unlessActed(focusOther, true))
}
