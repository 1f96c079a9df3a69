import { cloneElement, type ReactElement, type ReactNode, type Ref, useEffect, useId, useRef, useState } from "react"
import { COLOR_GREEN_DARK, COLOR_RED } from "../style/colors"
import { cssClass } from "../style/css-class"
import { useFont } from "../style/font-context"
import type { Style } from "../style/style-record"
import { useTheme } from "../style/theme-context"
import { units } from "../style/units"
import { type Anchor, FloatingBox, type Placement } from "./floating-box"

interface Props {
  content: ReactNode
  children?: ReactNode
  /** Never shows. */
  disabled?: boolean
  placement?: Placement
  /** Milliseconds before it shows, or [before it shows, before it hides]. */
  delay?: number | [show: number, hide: number]
  /** [along the anchor's edge, away from it] */
  offset?: [along: number, away: number]
  /** The pointer may enter the tooltip, to press something in it. */
  interactive?: boolean
  /** Shown or not, whatever the pointer does. */
  visible?: boolean
  /** The ground of a result. */
  theme?: "error" | "success"
  /** What it stands beside, where that isn't the child. */
  reference?: Anchor | null | { readonly current: Anchor | null }
  onClickOutside?: (event: Event) => void
  className?: string
  style?: Style
}

/** A small box that explains its child while the pointer rests on it or the keyboard has focused it. */
export function HoverTooltip(props: Props) {
  const { content, children, disabled, delay = 300, interactive, visible, reference } = props
  const [hovered, setHovered] = useState(false)
  const [child, setChild] = useState<Element | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const id = useId()
  useEffect(() => () => clearTimeout(timer.current), [])

  const shown = !disabled && (visible ?? hovered) && content !== undefined && content !== null && content !== ""
  const [showDelay, hideDelay] = typeof delay === "number" ? [delay, 0] : delay
  const turn = (on: boolean, wait: number) => {
    clearTimeout(timer.current)
    if (wait > 0) timer.current = setTimeout(() => setHovered(on), wait)
    else setHovered(on)
  }
  const hide = () => turn(false, interactive ? Math.max(hideDelay, 100) : hideDelay)

  useEffect(() => {
    if (!child || visible !== undefined || disabled) return
    const enter = (event: Event) => (event as PointerEvent).pointerType !== "touch" && turn(true, showDelay)
    const focus = () => child.matches(":focus-visible, :has(:focus-visible)") && turn(true, showDelay)
    const dismiss = () => turn(false, 0)
    const pressKey = (event: Event) => (event as KeyboardEvent).key === "Escape" && dismiss()
    const listeners: [string, (event: Event) => unknown][] = [
      ["pointerenter", enter],
      ["pointerleave", hide],
      ["pointerdown", dismiss],
      ["focusin", focus],
      ["focusout", dismiss],
      ["keydown", pressKey],
    ]
    for (const [type, listener] of listeners) child.addEventListener(type, listener)
    return () => {
      for (const [type, listener] of listeners) child.removeEventListener(type, listener)
    }
  })

  const anchor = reference && "current" in reference ? reference.current : (reference ?? child)
  return (
    <>
      {withElement(children, setChild, shown ? id : undefined)}
      {shown && (
        <TooltipBox
          {...props}
          id={id}
          anchor={anchor}
          onPointerEnter={interactive ? () => turn(true, 0) : undefined}
          onPointerLeave={interactive ? hide : undefined}
        />
      )}
    </>
  )
}

interface BoxProps extends Omit<Props, "children"> {
  id?: string
  anchor: Anchor | null
  onPointerEnter?: () => void
  onPointerLeave?: () => void
}

function TooltipBox(props: BoxProps) {
  const { id, anchor, content, placement, offset, interactive, theme: result, className, style } = props
  const theme = useTheme()
  const font = useFont()
  const look = cssClass({
    boxSizing: "border-box",
    maxWidth: 350,
    zIndex: 9999,
    padding: `${units(0.5)}px ${units(1)}px`,
    borderRadius: units(0.5),
    background: result ? { error: COLOR_RED, success: COLOR_GREEN_DARK }[result] : theme.gray2,
    color: result ? "#fff" : theme.gray8,
    fontSize: font.uiFontSize,
    lineHeight: 1.4,
    pointerEvents: interactive || props.onClickOutside ? "auto" : "none",
    "@media print": { display: "none" },
    ...style,
  })
  return (
    <FloatingBox
      id={id}
      role="tooltip"
      data-theme={result}
      anchor={anchor}
      placement={placement}
      offset={offset ?? [0, units(1)]}
      onClickOutside={props.onClickOutside}
      onPointerEnter={props.onPointerEnter}
      onPointerLeave={props.onPointerLeave}
      className={`tooltip ${look}${className ? ` ${className}` : ""}`}
    >
      {content}
    </FloatingBox>
  )
}

/** The child with its element reported. What isn't an element of the page itself gets a wrapper without a box. */
function withElement(children: ReactNode, report: (element: Element | null) => void, describedBy?: string): ReactNode {
  if (children === undefined || children === null) return null
  const child = children as ReactElement<{ ref?: Ref<Element>; "aria-describedby"?: string }>
  if (typeof child !== "object" || typeof child.type !== "string") {
    return (
      <span ref={wrapper => report(wrapper?.firstElementChild ?? null)} style={{ display: "contents" }}>
        {children}
      </span>
    )
  }
  const own = child.props.ref
  return cloneElement(child, {
    "aria-describedby": describedBy ?? child.props["aria-describedby"],
    ref: (element: Element | null) => {
      report(element)
      if (typeof own === "function") own(element)
      else if (own) own.current = element
    },
  })
}
