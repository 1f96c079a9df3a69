/*
 * Draws the left bar around its sections: a fixed strip with a `nav` whose place, width and look
 * follow from the mode and width in the application state. The sections come from configured keys,
 * each drawn through its slot. With a mouse, entering and leaving the bar drive the drawer; on the
 * touch layout swipe handlers take their place. Dragging the edge and swiping write styles
 * straight to the element and touch the state only at the end, so that React needn't render for
 * every move.
 */
import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useMemo, useRef, useState } from "react"
import { appConfig, ioc, uiDecorators } from "../../../metal/registries"
import { drawApart, drawPieces } from "../../../org/errors/draw-pieces"
import { useBackGesture } from "../../../org/kit/hooks/use-back-gesture"
import { SwipeDirection, useHorizontalSwipe } from "../../../org/kit/hooks/use-horizontal-swipe"
import { useWindowResize } from "../../../org/kit/hooks/use-window-resize"
import { Icon } from "../../../org/kit/icons/icon"
import { Spring } from "../../../org/kit/sheets/spring"
import { cssClass } from "../../../org/kit/style/css-class"
import { SYSTEM_FONT } from "../../../org/kit/style/font-metrics"
import type { Theme } from "../../../org/kit/style/theme"
import { useTheme } from "../../../org/kit/style/theme-context"
import { HEADER_HEIGHT } from "../../../org/kit/style/units"
import { platformFlags } from "../../../org/platform/flags"
import { listen } from "../../../org/platform/listen"
import { LeftBarMode } from "../../../org/state/app-state"
import { useAppState } from "../../../org/state/react-bindings"
import { updateState, updateStateAsync } from "../../../org/state/store"
import { VERTICAL_BOX_CLASS } from "../../screen/rows"
import { FilesList } from "./files-list"
import {
  closeOnTouchLayout,
  enterBar,
  LEAST_WIDTH,
  LEFT_BAR_DRAWER_TRANSITION,
  LEFT_BAR_DRAWER_TRANSITION_TIME,
  leaveBar,
  rerender,
  usableWidth,
} from "./modes"
import { innerFocusRing, ROW_HEIGHT } from "./row"
import { type LeftBarSectionKey, Section } from "./section"
import { PinButton } from "./toggle"

declare module "../../../metal/keys" {
  interface SlotProps {
    "left-bar:top-section": { pieces: (() => ReactNode)[] }
  }
}

/**
 * Read once when the module loads, so the layout is fixed from then on.
 */
const { mobileLayout } = platformFlags

type Panel = RefObject<HTMLElement | null>

/** The bar itself: pinned beside the page, a drawer over it, or off the screen. */
export function LeftBarPanel() {
  const theme = useTheme()
  const { leftBarMode: mode, leftBarWidth } = useAppState()
  const isOpen = mode !== LeftBarMode.DrawerClosed
  const isPinned = mode === LeftBarMode.AlwaysOpen
  // The stored width is a wish and stays as it is when the window is too small for it. Pinned in a
  // 500 px window, a stored 300 shows as 500 - 240 = 260, and is back at 300 once there is room.
  const width = usableWidth(leftBarWidth)
  // The window's size isn't part of the state, so a resize has to ask for a render, and does so
  // only if the usable width differs.
  useWindowResize(() => usableWidth(leftBarWidth) !== width && rerender())
  const panel = useRef<HTMLElement>(null)
  const swipeHandlers = useSwipeToClose(panel, width)
  useBackGesture(isOpen ? closeOnTouchLayout : undefined)
  const className = useMemo(() => stripClass(theme, mode), [theme, mode])

  // While it slides out, a closed bar shows what it showed last. React skips an element that it has drawn before.
  const content = useRef<ReactNode>(null)
  // Until the first opening there is no content, and so neither sections nor a pin button.
  if (isOpen) content.current = drawContent()

  // A closed bar stays in the document, shifted left by its own width, and `inert` keeps focus and
  // clicks out of it.
  return (
    <div className={className}>
      {mobileLayout && isOpen && <div className="leftBarOutside" onClick={closeOnTouchLayout} />}
      <nav
        ref={panel}
        className="leftBar"
        aria-label="Left bar"
        inert={!isOpen}
        style={{ width, left: isOpen ? 0 : -width }}
        {...(mobileLayout ? swipeHandlers : { onMouseEnter: enterBar, onMouseLeave: leave })}
      >
        {/* First: it has the focus when the bar was opened by key, and Tab leads on into the bar. */}
        {content.current && <PinButton isPinned={isPinned} />}
        <div className={`scroller ${VERTICAL_BOX_CLASS}`}>{content.current}</div>
        {isPinned && !mobileLayout && <ResizeHandle panel={panel} width={width} />}
      </nav>
    </div>
  )
}

function leave() {
  leaveBar()
  // A drop outside the bar must not go to a place inside it.
  ioc.maybe("moving")?.setLastFoundDropPosition(null)
}

const frame = { Section, FilesList }

function drawContent() {
  // The slots have no default drawing, so a key shows something once a provider has decorated it,
  // as the home section does with "home:left-bar-section". Without a configuration the bar has no
  // sections.
  const sections = (appConfig("left-bar")?.sections ?? []) as LeftBarSectionKey[]
  return (
    <>
      {mobileLayout && (
        <button type="button" className="leftBarJump" onClick={jump}>
          <Icon icon="search" /> Jump to …
        </button>
      )}
      {uiDecorators("left-bar:top-section", drawTopSection, { pieces: [] })}
      {sections.map((key, index) => drawApart(() => uiDecorators(key, null, frame), index))}
    </>
  )
}

/**
 * Without pieces there is no wrapper at all; if the pieces draw nothing, the `:not(:empty)` rule
 * below drops its margin.
 */
const drawTopSection = (props: { pieces: (() => ReactNode)[] }) =>
  props.pieces.length > 0 && <div className="leftBarTop">{drawPieces(props)}</div>

function jump() {
  ioc.maybe("switcher")?.open()
  void updateStateAsync({ leftBarMode: LeftBarMode.DrawerClosed })
}

const KEY_STEPS: Record<string, number> = { ArrowLeft: -16, ArrowRight: 16 }

/** The bar's right edge. While it is dragged only the bar changes; the page follows when it is let go. */
function ResizeHandle({ panel, width }: { panel: Panel; width: number }) {
  const press = (event: React.MouseEvent) => {
    if (event.button !== 0) return
    // Keeps the browser from selecting text during the drag.
    event.preventDefault()
    // Carries the width from the moves to the release, as React doesn't know of it meanwhile.
    let latest = width
    // The listeners sit on the window because the pointer soon leaves the narrow handle.
    const stop = listen(window, {
      mousemove({ clientX }) {
        // Counted from where the press began, not from the last move, so that limiting the width
        // adds up no error: pressed at 296 and moved to 200, a bar of 296 gets 296 + 200 - 296 =
        // 200.
        latest = usableWidth(width + clientX - event.clientX)
        panel.current?.style.setProperty("width", `${latest}px`)
      },
      mouseup() {
        stop()
        updateState({ leftBarWidth: latest })
      },
    })
  }
  const pressKey = ({ key }: KeyboardEvent) => {
    // Keys without a step are ignored. From 200, the right arrow gives 216.
    if (KEY_STEPS[key]) updateState({ leftBarWidth: usableWidth(width + KEY_STEPS[key]) })
  }
  return (
    <hr
      className="leftBarEdge"
      tabIndex={0}
      aria-label="Width of the left bar"
      aria-orientation="vertical"
      aria-valuenow={width}
      aria-valuemin={LEAST_WIDTH}
      aria-valuemax={usableWidth(window.innerWidth)}
      onMouseDown={press}
      onKeyDown={pressKey}
    />
  )
}

const SPRING = { tension: 1900, friction: 90 }

/** The bar follows a finger to the left, and springs shut or back when it is let go. */
function useSwipeToClose(panel: Panel, width: number) {
  // Where the spring is heading: 0 for open, minus the width for shut. It is a ref because the
  // spring's callback is made only once and must see the current value.
  const end = useRef(0)
  // Movement to the right of the open place is cut to 0, so the bar never parts from the window's
  // edge.
  const shift = (distance: number) => panel.current?.style.setProperty("translate", `${Math.min(0, distance)}px`)
  const [spring] = useState(() => {
    const spring = new Spring(0, SPRING, distance => {
      // The sign of the target tells from which side it is reached. With a target of -296, a
      // distance of -300 has arrived, and `rest` then sets exactly -296.
      const hasArrived = end.current < 0 ? distance <= end.current : distance >= 0
      if (hasArrived) rest()
      else shift(distance)
    })
    // The `translate` holds the bar at its end while the state change moves `left` off the screen.
    // Dropping it at once could show the bar in its open place again, so that waits for the next
    // frame.
    const rest = () => {
      spring.stop()
      shift(end.current)
      if (end.current < 0) closeOnTouchLayout()
      requestAnimationFrame(() => {
        panel.current?.style.removeProperty("translate")
        // The closed place must be laid out before the transition is back, or the bar would slide there again.
        panel.current?.getBoundingClientRect()
        panel.current?.style.removeProperty("transition")
      })
    }
    return spring
  })
  useEffect(() => () => spring.stop(), [spring])

  const springTo = (place: number, { distance, velocity }: { distance: number; velocity: number }) => {
    // Set before the spring starts, since its callback judges the arrival by this.
    end.current = place
    spring.jumpTo(Math.min(0, distance), velocity)
    spring.setEndValue(place)
  }
  return useHorizontalSwipe({
    onStart({ distance }) {
      // A new touch takes over from a spring that is still running. The CSS transition has to be
      // off, or the bar would lag behind the finger.
      spring.stop()
      panel.current?.style.setProperty("transition", "none")
      shift(distance)
    },
    onMove: ({ distance }) => shift(distance),
    onCancel: swipe => springTo(0, swipe),
    // A completed swipe to the right brings the bar back, just like a cancelled one.
    onSuccess: swipe => springTo(swipe.direction === SwipeDirection.left ? -width : 0, swipe),
  })
}

const SHADOW = "0 2px 16px rgba(0, 0, 0, 0.2)"

function stripClass(theme: Theme, mode: LeftBarMode): string {
  // The touch layout is neither docked nor a drawer here, even when the mode is AlwaysOpen.
  const isDocked = !mobileLayout && mode === LeftBarMode.AlwaysOpen
  const isDrawer = !mobileLayout && !isDocked
  const isOpen = mode !== LeftBarMode.DrawerClosed
  const time = `${LEFT_BAR_DRAWER_TRANSITION_TIME}s`
  // The transition names `visibility` only for a closed bar: it stays visible until it has slid
  // out, while an opening bar shows at once.
  return cssClass({
    position: "fixed",
    top: isDrawer ? HEADER_HEIGHT + 1 : "var(--sat)",
    bottom: "var(--sab)",
    left: "var(--sal)",
    // The drop line shows over it, and dialogs cover it.
    zIndex: mobileLayout ? 1000 : 2,
    transition: `top ${time}`,
    fontFamily: SYSTEM_FONT.fontFamily,
    fontSize: mobileLayout ? 16 : 14,
    "@media print": { display: "none" },
    "> .leftBarOutside": { position: "fixed", inset: 0 },
    "> .leftBar": {
      position: "absolute",
      top: isDrawer ? 12 : 0,
      bottom: isDrawer ? 12 : 0,
      borderRadius: isDrawer ? "0 6px 6px 0" : 0,
      backgroundColor: isDocked ? theme.gray7 : theme.gray8,
      boxShadow: isDocked ? `inset -1px 0 ${theme.gray6}` : `0 0 0 1px ${theme.gray6}, ${SHADOW}`,
      // Its shadow would show at the window's edge.
      visibility: isOpen ? "visible" : "hidden",
      transition: `${LEFT_BAR_DRAWER_TRANSITION}${isOpen ? "" : `, visibility ${time}`}`,
      // Bridges the gap below the toggle button.
      ...(isDrawer && { "&::before": { content: "''", position: "absolute", inset: "-19px 0 100%" } }),
    },
    ".scroller": {
      boxSizing: "border-box",
      height: "100%",
      padding: "40px 0",
      borderRadius: "inherit",
      overflow: mobileLayout ? "hidden auto" : "hidden",
      overscrollBehavior: "contain",
      ...(mobileLayout && { touchAction: "pan-y" }),
    },
    ".leftBar:hover > .scroller": { overflowY: "auto" },
    ".leftBarTop:not(:empty)": { marginBottom: 24 },
    ".leftBarJump": {
      all: "unset",
      display: "flex",
      alignItems: "center",
      gap: 8,
      boxSizing: "border-box",
      width: "100%",
      height: ROW_HEIGHT,
      marginBottom: 16,
      paddingLeft: 12,
      color: theme.gray3,
      ...innerFocusRing,
    },
    ".leftBarEdge": {
      position: "absolute",
      top: 0,
      right: -3,
      width: 5,
      height: "100%",
      margin: 0,
      border: "none",
      cursor: "ew-resize",
      ...innerFocusRing,
    },
  })
}
