/*
 * Draws four stacked circles that run at the same time, each with its own endless animation.
 * Together they look like one dot that grows, becomes a ring and fades.
 */
import { COLOR_GRAY_4 } from "../style/colors"
import { cssClass, cssKeyframes } from "../style/css-class"
import type { Style } from "../style/style-record"

interface Props {
  size?: number
  color?: string
  style?: Style
}

/** Dots that grow out of the centre, turn into rings and fade. */
export function Spinner({ size = 24, color = COLOR_GRAY_4, style }: Props) {
  // At size 24 each circle is 16 wide and sits 4 from the edges. The outer ring doubles to 32, so
  // it reaches 4 pixels past the box on each side.
  return (
    <div
      role="status"
      aria-label="Loading"
      className={cssClass({ position: "relative", width: size, height: size, ...style })}
    >
      {layers().map(({ animation, ring }) => (
        <div
          key={animation}
          className={cssClass({
            position: "absolute",
            top: size / 6,
            left: size / 6,
            width: (size * 2) / 3,
            height: (size * 2) / 3,
            boxSizing: "border-box",
            borderRadius: "50%",
            border: `1px solid ${ring ? color : "transparent"}`,
            backgroundColor: ring ? null : color,
            animation: `${animation} 1.5s infinite`,
          })}
        />
      ))}
    </div>
  )
}

/**
 * Equal stops give the same animation name, so calling this on each render adds no further rules.
 */
const pulse = (scale: [number, number], opacity: [number, number]) =>
  cssKeyframes({
    "0%": { transform: `scale(${scale[0]})`, opacity: opacity[0] },
    "100%": { transform: `scale(${scale[1]})`, opacity: opacity[1] },
  })

/**
 * Each stage ends in the scale and opacity with which the next begins, which hides the restart:
 * the last entry grows to 0.33, the second goes on from there to 1 while the third fades in as a
 * ring, and the first carries that ring on to 2.
 */
const layers = () => [
  { animation: pulse([1, 2], [1, 0]), ring: true },
  { animation: pulse([0.33, 1], [1, 0]), ring: false },
  { animation: pulse([0.33, 1], [0, 1]), ring: true },
  { animation: pulse([0, 0.33], [0, 1]), ring: false },
]
