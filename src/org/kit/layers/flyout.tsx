import { type HTMLAttributes, type PropsWithChildren, type Ref, useLayoutEffect } from "react"
import { ShowHideTransition } from "../primitives/show-hide-transition"
import { cssClass } from "../style/css-class"
import { useFont } from "../style/font-context"
import type { Style, StyleRecord } from "../style/style-record"
import { useTheme } from "../style/theme-context"

/** How a flyout stands across its container. */
export const FlyoutAlign = { Left: 0, Center: 1, Right: 2, None: 3 } as const
export type FlyoutAlign = (typeof FlyoutAlign)[keyof typeof FlyoutAlign]

export const FlyoutDirection = { Up: 0, Down: 1 } as const
export type FlyoutDirection = (typeof FlyoutDirection)[keyof typeof FlyoutDirection]

export interface FlyoutPlacement {
  /** Inside the container, in pixels. A side that is 0 follows the alignment. */
  position?: [left: number, top: number] | null
  /** Sideways, and away from the container. */
  offset?: [x: number, y: number]
  minWidth?: number | string
  maxWidth?: number | string
  /** The flyout scrolls when its content is higher. */
  maxHeight?: number | string
  align?: FlyoutAlign
  direction?: FlyoutDirection
  /** With `Up`: the first child stands at the bottom. */
  reverse?: boolean
  /** Hangs under a box of its width, such as the search box, as if they were one. */
  rounded?: boolean
}

type PanelEvents = Pick<
  HTMLAttributes<HTMLDivElement>,
  "onMouseDown" | "onMouseEnter" | "onMouseLeave" | "onScroll" | "role"
>

export interface FlyoutProps extends FlyoutPlacement, PanelEvents {
  expanded?: boolean
  /** No room above and below the children. */
  dense?: boolean
  /** Leaves the page once folded. Otherwise it stays there, out of sight, and keeps its scroll position. */
  removeFromDom?: boolean
  className?: string
  style?: Style
  ref?: Ref<HTMLDivElement>
}

/** A panel that unfolds out of the edge of its container, which must be a positioned element. */
export function Flyout(props: PropsWithChildren<FlyoutProps>) {
  const { expanded = true, removeFromDom = true } = props
  if (!removeFromDom) return <Panel {...props} expanded={expanded} />
  return <ShowHideTransition visible={expanded}>{shown => <Panel {...props} expanded={shown} />}</ShowHideTransition>
}

function Panel({ ref, children, className, ...props }: PropsWithChildren<FlyoutProps>) {
  const { onMouseDown, onMouseEnter, onMouseLeave, onScroll, role } = props
  const look = useLook(props)

  // On the mobile layout the page makes room below itself while the body has this class, to scroll above a flyout.
  useLayoutEffect(() => {
    document.body.classList.add("fly")
    return () => document.body.classList.remove("fly")
  }, [])

  return (
    <div
      ref={ref}
      role={role}
      className={`${className ? `flyout ${className}` : "flyout"} ${cssClass(look)}`}
      onMouseDown={onMouseDown}
      onMouseEnter={onMouseEnter}
      onMouseLeave={onMouseLeave}
      onScroll={onScroll}
    >
      {children}
    </div>
  )
}

function useLook(props: FlyoutProps): StyleRecord {
  const theme = useTheme()
  const font = useFont()
  const { expanded, reverse, dense, rounded, minWidth = 0, maxWidth = 240, maxHeight, style } = props
  const { align = FlyoutAlign.Center, direction = FlyoutDirection.Down } = props
  const up = direction === FlyoutDirection.Up
  const centred = align === FlyoutAlign.Center
  return {
    position: "absolute",
    zIndex: 1,
    display: "flex",
    flexDirection: up && reverse ? "column-reverse" : "column",
    boxSizing: "border-box",
    minWidth,
    maxWidth,
    maxHeight,
    overflowX: "hidden",
    overflowY: maxHeight ? "auto" : null,
    padding: dense ? 0 : "12px 0",
    background: theme.menuBackground,
    border: `1px solid ${theme.menuBorder}`,
    borderRadius: 6,
    boxShadow: "0 2px 20px rgba(0, 0, 0, 0.12)",
    fontFamily: font.fontFamily,
    fontSize: font.uiFontSize,
    fontWeight: "normal",
    ...placement(props, up),
    opacity: expanded ? 1 : 0,
    pointerEvents: expanded ? "auto" : "none",
    transform: `${centred ? "translateX(-50%) " : ""}${expanded ? "scale(1)" : "scale(0.9, 0.8)"}`,
    transformOrigin: `${centred ? "left" : align === FlyoutAlign.Left ? "10%" : "90%"} ${up ? "bottom" : "top"}`,
    transition: "opacity 200ms, transform 200ms",
    "@media print": { display: "none" },
    ...(rounded && { borderTop: "none", margin: 0, boxShadow: "none", borderRadius: "0 0 16px 16px" }),
    ...(style as StyleRecord),
  }
}

function placement({ position, offset = [0, 0], align = FlyoutAlign.Center }: FlyoutProps, up: boolean): StyleRecord {
  const [left, top] = position ?? []
  const [x, y] = offset
  const down = up
    ? { bottom: top ? `calc(100% - ${top}px)` : "100%", marginBottom: y + 4 }
    : { top: top || "100%", marginTop: y + 4 }
  const across = {
    [FlyoutAlign.Left]: { left: x },
    [FlyoutAlign.Center]: { left: "50%", marginLeft: x },
    [FlyoutAlign.Right]: { right: -x },
    [FlyoutAlign.None]: {},
  }[align]
  return { ...down, ...across, ...(left && { left }) }
}
