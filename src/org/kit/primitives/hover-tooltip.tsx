import {
  cloneElement,
  type ReactElement,
  type ReactNode,
  type Ref,
  useCallback,
  useEffect,
  useId,
  useRef,
  useState,
} from "react"
import { listen } from "../../platform/listen"
import { COLOR_GREEN_DARK, COLOR_RED } from "../style/colors"
import { cssClass } from "../style/css-class"
import { useFont } from "../style/font-context"
import type { Style } from "../style/style-record"
import { useTheme } from "../style/theme-context"
import { units } from "../style/units"
import { type AnchorSource, FloatingBox, type Placement } from "./floating-box"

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
  reference?: AnchorSource
  onClickOutside?: (event: Event) => void
  className?: string
  style?: Style
}

/** A small box that explains its child while the pointer rests on it or the keyboard has focused it. */
export function HoverTooltip(props: Props) {
  const { content, children, disabled = false, delay = 300, interactive = false, visible, reference } = props
  const [child, setChild] = useState<Element | null>(null)
  const [showDelay, hideDelay] = typeof delay === "number" ? [delay, 0] : delay
  const followsPointer = !disabled && visible === undefined
  // The pointer needs time to cross the gap to a tooltip that it may enter.
  const hover = useHover(followsPointer ? child : null, showDelay, interactive ? Math.max(hideDelay, 100) : hideDelay)
  const id = useId()

  const isEmpty = content === undefined || content === null || content === ""
  const shown = !disabled && !isEmpty && (visible ?? hover.on)
  return (
    <>
      {withElement(children, setChild, shown ? id : undefined)}
      {shown && (
        <TooltipBox
          {...props}
          id={id}
          anchor={reference ?? child}
          onPointerEnter={interactive ? hover.stay : undefined}
          onPointerLeave={interactive ? hover.leave : undefined}
        />
      )}
    </>
  )
}

/** Whether the pointer has rested on an element, or the keyboard focused it, for some time. */
function useHover(element: Element | null, showDelay: number, hideDelay: number) {
  const [on, setOn] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  const turn = useCallback((on: boolean, wait: number) => {
    clearTimeout(timer.current)
    if (wait > 0) timer.current = setTimeout(() => setOn(on), wait)
    else setOn(on)
  }, [])

  useEffect(() => {
    if (!element) return
    const stop = listen(element, {
      pointerenter: ({ pointerType }) => pointerType !== "touch" && turn(true, showDelay),
      pointerleave: () => turn(false, hideDelay),
      pointerdown: () => turn(false, 0),
      focusin: ({ target }) => (target as Element).matches(":focus-visible") && turn(true, showDelay),
      focusout: () => turn(false, 0),
      keydown: ({ key }) => key === "Escape" && turn(false, 0),
    })
    return () => {
      stop()
      turn(false, 0)
    }
  }, [element, showDelay, hideDelay, turn])

  return { on, stay: () => turn(true, 0), leave: () => turn(false, hideDelay) }
}

interface BoxProps extends Omit<Props, "children"> {
  id?: string
  anchor: AnchorSource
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
function withElement(children: ReactNode, report: (element: Element) => void, describedBy?: string): ReactNode {
  if (children === undefined || children === null) return null
  const child = children as ReactElement<{ ref?: Ref<Element>; "aria-describedby"?: string }>
  if (typeof child !== "object") {
    return <span ref={element => void (element && report(element))}>{children}</span>
  }
  if (typeof child.type !== "string") {
    return (
      <span
        ref={wrapper => void (wrapper?.firstElementChild && report(wrapper.firstElementChild))}
        style={{ display: "contents" }}
      >
        {children}
      </span>
    )
  }
  const own = child.props.ref
  return cloneElement(child, {
    "aria-describedby": describedBy ?? child.props["aria-describedby"],
    ref: (element: Element | null) => {
      if (element) report(element)
      if (typeof own === "function") own(element)
      else if (own) own.current = element
    },
  })
}
