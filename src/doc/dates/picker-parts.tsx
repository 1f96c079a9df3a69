/*
 * Shared pieces for date pickers: a grid of buttons with arrow-key movement, the row of weekday
 * names, and the styles of header and buttons. The grid finds its buttons in the DOM when a key is
 * pressed, so callers only pass them as children, in reading order.
 */
import type { KeyboardEvent, PropsWithChildren } from "react"
import { cssClass } from "../../org/kit/style/css-class"
import { focusRing } from "../../org/kit/style/focus-ring"
import type { StyleRecord } from "../../org/kit/style/style-record"
import type { Theme } from "../../org/kit/style/theme"
import { useTheme } from "../../org/kit/style/theme-context"
import { platformFlags } from "../../org/platform/flags"

/**
 * Read once on import, so the height doesn't follow a later change of layout.
 */
export const PICKER_ROW_HEIGHT = platformFlags.mobileLayout ? 40 : 28
export const WEEK_DAYS_HEIGHT = 24

/** The buttons of a picker in rows. The arrow keys move between them. */
export function PickerGrid({ columns, children }: PropsWithChildren<{ columns: number }>) {
  const moveFocus = (event: KeyboardEvent<HTMLElement>) => {
    // With 7 columns, ArrowUp is a step of -7 and lands on the same column one row up. Other keys
    // have no step and pass through untouched.
    const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns }[event.key]
    if (!step) return
    event.preventDefault()
    event.stopPropagation()
    const buttons = [...event.currentTarget.querySelectorAll("button")]
    // A step past either end finds no button, so the focus stays. ArrowRight at the end of a row
    // goes on to the start of the next.
    buttons[buttons.indexOf(event.target as HTMLButtonElement) + step]?.focus()
  }
  const look = { display: "grid", gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`, textAlign: "center" }
  return (
    <div role="group" className={cssClass(look as StyleRecord)} onKeyDown={moveFocus}>
      {children}
    </div>
  )
}

export function WeekDayNames({ names }: { names: string[] }) {
  const look = cssClass({ color: useTheme().gray3, fontSize: 11, lineHeight: `${WEEK_DAYS_HEIGHT}px` })
  // The names serve as React keys, so they have to differ from each other.
  return names.map(name => (
    <span key={name} aria-hidden className={look}>
      {name}
    </span>
  ))
}

export const pickerHeaderClass = (): string =>
  cssClass({ display: "flex", alignItems: "center", justifyContent: "space-between", whiteSpace: "nowrap" })

/**
 * The given look is spread last and wins over the defaults. Its background is also used on hover,
 * so a button with a colour of its own keeps it under the pointer.
 */
export function pickerButtonClass(theme: Theme, look: StyleRecord = {}): string {
  return cssClass({
    height: PICKER_ROW_HEIGHT,
    padding: "0 4px",
    border: "1px solid transparent",
    borderRadius: 6,
    background: "none",
    color: "inherit",
    font: "inherit",
    cursor: "pointer",
    "&:hover": { background: look.background ?? theme.gray5 },
    ...focusRing,
    ...look,
  })
}
