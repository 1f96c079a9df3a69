/*
 * Draws a horizontal bar whose filled part is the share of `value` in `max`.
 */
import { COLOR_GRAY_2, COLOR_GRAY_6, COLOR_RED } from "../style/colors"
import { cssClass } from "../style/css-class"
import type { Style } from "../style/style-record"

interface Props {
  value: number
  max: number
  color?: string
  style?: Style
}

/** A bar that turns red when little is left. */
export function ProgressBar({ value, max, color = COLOR_GRAY_2, style }: Props) {
  // Clamped to 0 through 1, so 250 of 200 still fills 100% and a negative value leaves the bar
  // empty. A `max` of 0 gives 0 instead of a division by zero.
  const share = max > 0 ? Math.min(1, Math.max(0, value / max)) : 0
  const track = { width: "100%", height: 6, marginTop: 24, borderRadius: 3, overflow: "hidden" }
  // The colour compares the raw value, not the clamped share: with a `max` of 200 the fill turns
  // red from 180 on.
  return (
    <div
      role="progressbar"
      aria-valuemin={0}
      aria-valuemax={max}
      aria-valuenow={value}
      className={cssClass({ ...track, backgroundColor: COLOR_GRAY_6, ...style })}
    >
      <div
        style={{ width: `${(100 * share).toFixed(2)}%`, backgroundColor: value >= 0.9 * max ? COLOR_RED : color }}
        className={cssClass({ height: 6, borderRadius: "3px 0 0 3px" })}
      />
    </div>
  )
}
