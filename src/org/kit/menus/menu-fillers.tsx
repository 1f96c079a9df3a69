/*
 * Draws the rows of a menu that can't be chosen, a heading and a dividing line; neither carries
 * the `componentType` marker that `isMenuEntry` looks for.
 */
import type { PropsWithChildren } from "react"
import { platformFlags } from "../../platform/flags"
import { cssClass } from "../style/css-class"
import type { Style, StyleRecord } from "../style/style-record"
import { useTheme } from "../style/theme-context"
import { units } from "../style/units"

/**
 * `styles` is spread last, so it overrides the defaults, `paddingLeft` included. The other
 * attributes come before `className` and can't replace it.
 */
export function MenuSectionHeader({ children, styles, ...attributes }: PropsWithChildren<{ styles?: Style }>) {
  const theme = useTheme()
  const { mobileLayout } = platformFlags
  return (
    <div
      {...attributes}
      className={cssClass({
        padding: `${units(1)}px ${units(2)}px`,
        paddingLeft: mobileLayout ? units(1.5) : units(2),
        textTransform: "uppercase",
        fontSize: units(1.5),
        color: theme.gray3,
        background: mobileLayout ? theme.gray7 : "inherit",
        ...(styles as StyleRecord),
      })}
    >
      {children}
    </div>
  )
}

export function MenuSeparator() {
  const theme = useTheme()
  return (
    <div
      role="separator"
      className={cssClass({ flexShrink: 0, margin: "6px 0", borderTop: `1px solid ${theme.menuSeparator}` })}
    />
  )
}
