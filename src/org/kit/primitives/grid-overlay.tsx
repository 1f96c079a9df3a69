/*
 * Lays an SVG over its parent, filled with a repeated square tile that shows just its right and
 * bottom edge, and lets the pointer through.
 */
import { useId } from "react"
import { COLOR_ACCENT } from "../style/colors"
import { cssClass } from "../style/css-class"

/** A grid over its positioned parent, to check the layout against. */
export function GridOverlay({ unit = 12 }: { unit?: number }) {
  // The fill refers to the pattern by id, so each overlay on a page needs its own.
  const id = useId()
  return (
    <svg
      aria-hidden
      className={cssClass({
        position: "absolute",
        top: 0,
        left: 0,
        width: "100%",
        height: "100%",
        pointerEvents: "none",
        transform: "translateZ(0)",
      })}
    >
      <pattern id={id} width={unit} height={unit} patternUnits="userSpaceOnUse">
        <rect x={-0.5} y={-0.5} width={unit} height={unit} fill="none" stroke={COLOR_ACCENT} opacity={0.2} />
      </pattern>
      <rect width="100%" height="100%" fill={`url(#${id})`} />
    </svg>
  )
}
