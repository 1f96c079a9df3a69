import {
  autoUpdate,
  flip,
  hide,
  offset as offsetBy,
  type Placement,
  shift,
  size,
  useFloating,
  useMergeRefs,
  type VirtualElement,
} from "@floating-ui/react"
import { type HTMLAttributes, type PropsWithChildren, type RefObject, useEffect, useEffectEvent } from "react"
import { createPortal } from "react-dom"
import { listen } from "../../platform/listen"

export type { Placement } from "@floating-ui/react"

/** What a floating box stands beside: an element of the page, or anything that can tell its rectangle. */
export type Anchor = Element | VirtualElement

/** An anchor, or a reference that will hold it once the page is drawn. */
export type AnchorSource = Anchor | RefObject<Anchor | null> | null

interface Props extends HTMLAttributes<HTMLDivElement> {
  anchor: AnchorSource
  placement?: Placement
  /**
   * Where neither the room above its anchor nor that below is enough, but the window's height is, it stands beside it:
   * on the left if there is room ("start"), or on the right ("end").
   */
  beside?: "start" | "end"
  /** [along the anchor's edge, away from it] */
  offset?: [along: number, away: number]
  /** Its content takes the focus at once. When the anchor is scrolled away, it stays at the window's edge. */
  takesFocus?: boolean
  /** Called for a press on neither the box nor its anchor. */
  onClickOutside?: (event: Event) => void
  ref?: RefObject<HTMLDivElement | null>
}

/** Between the box and the window's edges. */
const MARGIN = 5

/**
 * A box at the end of the page's body that stays beside its anchor, inside the window. Its property "--room" tells how
 * high it may be there.
 */
export function FloatingBox({
  anchor,
  placement = "bottom",
  beside,
  offset = [0, 0],
  takesFocus = false,
  onClickOutside,
  style,
  children,
  ref,
  ...rest
}: PropsWithChildren<Props>) {
  const { refs, floatingStyles, isPositioned, middlewareData } = useFloating({
    open: true,
    placement,
    strategy: "fixed",
    // A transform on the box would blur text and clash with the content's own transitions.
    transform: false,
    middleware: [
      offsetBy({ crossAxis: offset[0], mainAxis: offset[1] }),
      flip(({ rects }) => {
        const fitsWindow = rects.floating.height <= window.innerHeight - 2 * MARGIN
        if (!beside || !fitsWindow) return { padding: MARGIN }
        // Beside its anchor the box opens downwards, and `shift` moves it up as far as it must.
        return { padding: MARGIN, fallbackAxisSideDirection: beside, flipAlignment: false, crossAxis: false }
      }),
      shift({ padding: MARGIN }),
      size({
        padding: MARGIN,
        apply: ({ availableHeight, elements }) =>
          elements.floating.style.setProperty("--room", `${Math.floor(availableHeight)}px`),
      }),
      // Last, since this would count all of the window as its room: it had better shrink than cover its anchor.
      takesFocus && shift({ padding: MARGIN, crossAxis: true }),
      hide(),
    ],
    whileElementsMounted: autoUpdate,
  })
  useEffect(() => refs.setPositionReference(resolveAnchor(anchor)), [anchor, refs])

  // It goes out of sight with its anchor instead of staying behind at the window's edge.
  const isGone = !takesFocus && middlewareData.hide?.referenceHidden === true
  // What is hidden can't take the focus.
  const hidden = takesFocus ? { opacity: 0 } : ({ visibility: "hidden" } as const)

  const press = useEffectEvent((event: Event) => {
    const target = event.target as Node
    if (refs.floating.current?.contains(target)) return
    const beside = resolveAnchor(anchor)
    if (!(beside instanceof Element && beside.contains(target))) onClickOutside?.(event)
  })
  useEffect(() => listen(document, { mousedown: press, touchstart: press }, { capture: true }), [])

  return createPortal(
    <div
      {...rest}
      ref={useMergeRefs([refs.setFloating, ref])}
      inert={isGone}
      style={{ ...floatingStyles, ...((!isPositioned || isGone) && hidden), ...style }}
    >
      {children}
    </div>,
    document.body,
  )
}

const resolveAnchor = (source: AnchorSource) => (source && "current" in source ? source.current : source)
