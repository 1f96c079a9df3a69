import type { CSSProperties, ReactNode } from "react"
import { type IconName, iconShapes } from "./icon-shapes"

export type { IconName } from "./icon-shapes"

/** "fas" is solid; all others are drawn in outline. */
export type IconPack = "far" | "fal" | "fas" | "fab"

export interface IconProps {
  icon: IconName
  pack?: IconPack
  size?: "xs" | "sm" | "1x" | "lg" | "2x"
  /** As wide as the widest icon, so that the labels after a column of icons align. */
  fixedWidth?: boolean
  /** Degrees, clockwise. */
  rotation?: number
  className?: string
  style?: CSSProperties
  /** What a screen reader says. Without it the icon is decoration, and its control has to name itself. */
  title?: string
}

const sizes = { xs: "0.75em", sm: "0.875em", "1x": "1em", lg: "1.25em", "2x": "2em" }

/** A named icon, in the colour of the text around it. */
export function Icon({ icon, pack, size = "1x", fixedWidth, rotation, className = "", style, title }: IconProps) {
  const shape = iconShapes[icon]?.[pack === "fas" ? 1 : 0]
  if (!shape) return null
  return (
    <svg
      viewBox="0 0 256 256"
      fill="currentColor"
      role={title ? "img" : undefined}
      aria-label={title}
      aria-hidden={title ? undefined : true}
      className={`icon icon--${icon} ${className}`.trim()}
      style={{
        display: "inline-block",
        flexShrink: 0,
        boxSizing: "content-box",
        height: sizes[size],
        width: sizes[size],
        padding: fixedWidth ? "0 0.125em" : undefined,
        verticalAlign: "-0.125em",
        transform: rotation ? `rotate(${rotation}deg)` : undefined,
        ...style,
      }}
    >
      {pathsOf(shape)}
    </svg>
  )
}

const drawnPaths = new Map<string, ReactNode>()

/** As elements: having the browser read the markup takes ten times as long, and every to-do in sight has an icon. */
function pathsOf(svg: string): ReactNode {
  let paths = drawnPaths.get(svg)
  if (!paths) {
    paths = Array.from(svg.matchAll(/<path d="([^"]*)"/g), ([, d]) => <path key={d} d={d} />)
    drawnPaths.set(svg, paths)
  }
  return paths
}
