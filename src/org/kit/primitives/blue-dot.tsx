/*
 * Draws a small circle icon in the theme's accent colour; a caller's style is spread last, so it
 * overrides the size and the colour.
 */
import type { CSSProperties } from "react"
import { Icon } from "../icons/icon"
import { useTheme } from "../style/theme-context"
import { units } from "../style/units"

/** Marks something that wants attention. */
export function BlueDot({ style }: { style?: CSSProperties }) {
  const { accent } = useTheme()
  return (
    <Icon
      icon="circle"
      pack="fas"
      className="blue-circle"
      style={{ width: units(1), height: units(1), color: accent, ...style }}
    />
  )
}
