/*
 * Shows the page of the zoomed item and animates the step to another one. Just before the location
 * changes, a handler works out the direction and keeps a copy of the old page in a ref. The render
 * for the new item finds that copy and draws two transitions, the live page entering and the copy
 * exiting, each placed and animated by its state. When an animation ends, the copy is dropped and
 * a redraw leaves the live page alone.
 */
import { type ComponentProps, type PropsWithChildren, useLayoutEffect, useRef } from "react"
import { ioc } from "../../metal/registries"
import { useRedraw } from "../../org/kit/hooks/use-redraw"
import { cssClass, cssKeyframes } from "../../org/kit/style/css-class"
import { FontProvider } from "../../org/kit/style/font-context"
import type { StyleRecord } from "../../org/kit/style/style-record"
import { useTheme } from "../../org/kit/style/theme-context"
import { platformFlags } from "../../org/platform/flags"
import type { Item } from "../classes/item"
import { prefersStillness } from "../screen/motion"
import { SwipeableItemRows } from "./swipeable-rows"
import { useRowFont } from "./text-size"

interface Leaving {
  item: Item
  copy: HTMLElement
  isZoomIn: boolean
}

/**
 * The page of a touch screen: a zoom slides it in, over or from under the page that is left.
 *
 * Only the entering slot is alive. The other holds a lifeless copy, so no item ever has two rows, and lookups, scrolling
 * and typing all belong to the new page from its first frame.
 */
export function TwoSlotPage({ item, children }: PropsWithChildren<{ item: Item }>) {
  const redraw = useRedraw()
  const slot = useRef<HTMLDivElement>(null)
  const leaving = useRef<Leaving>(undefined)

  // Copies the old page before the location changes: later the window may have been scrolled for the new one.
  ioc("location:change:before").use(location => {
    const next = location.toItem()
    if (next?.id === item.id) return
    const isZoomIn = Boolean(next && item.isAncestor(next))
    // Only a move straight up or down the tree slides. A jump to another branch, or to no item,
    // clears the copy and has no transition.
    const slides = (isZoomIn || next?.isAncestor(item)) && !prefersStillness()
    leaving.current = slides && slot.current ? { item, copy: lifelessCopy(slot.current), isZoomIn } : undefined
  })
  useLayoutEffect(() => void window.scrollTo(0, 0), [item.id])

  // A render may come between the copying and the change of item; the old page is then still the
  // live one, and its copy must not show.
  const left = leaving.current?.item.id === item.id ? undefined : leaving.current
  const [entering, exiting] = !left ? ["Visible" as const] : left.isZoomIn ? ZOOM_IN : ZOOM_OUT
  // Changing a ref causes no render, hence the redraw. Where both pages are animated, a second
  // call finds nothing left to drop.
  const end = () => {
    leaving.current = undefined
    redraw()
  }
  return (
    <FontProvider value={useRowFont()}>
      <PageTransition key={item.id} ref={slot} state={entering} onEnd={end}>
        <SwipeableItemRows>{children}</SwipeableItemRows>
      </PageTransition>
      {left && exiting && (
        <PageTransition
          key={`left ${left.item.id}`}
          ref={element => element?.replaceChildren(left.copy)}
          state={exiting}
          onEnd={end}
          inert
        />
      )}
    </FontProvider>
  )
}

export function pageTransitionDuration(isZoomIn: boolean): number {
  return platformFlags.iOS ? 400 : isZoomIn ? 350 : 150
}

const ZOOM_IN = ["EnteringZoomIn", "ExitingZoomIn"] as const
const ZOOM_OUT = ["EnteringZoomOut", "ExitingZoomOut"] as const

type PageTransitionState = "Visible" | (typeof ZOOM_IN)[number] | (typeof ZOOM_OUT)[number]

function PageTransition({
  state,
  onEnd,
  ...props
}: ComponentProps<"div"> & { state: PageTransitionState; onEnd(): void }) {
  const [name, animation] = animations[state] ?? []
  const ground = { display: "flow-root", minHeight: "100vh", background: useTheme().background }
  // Animation events from elements inside the page bubble up to here, and must not end the
  // transition early.
  return (
    <div
      {...props}
      className={cssClass({ ...ground, ...places[state], animation }, name)}
      onAnimationEnd={event => event.target === event.currentTarget && onEnd()}
    />
  )
}

/**
 * Fixed, so that scrolling the window to the top for the new page doesn't move the old one.
 */
const overWindow = { position: "fixed", inset: 0, overflow: "hidden" }

/** The page that moves furthest is on top. */
const places: Record<PageTransitionState, StyleRecord> = {
  Visible: {},
  EnteringZoomIn: { position: "relative", zIndex: 1 },
  ExitingZoomIn: { ...overWindow, zIndex: 0 },
  EnteringZoomOut: { position: "relative", zIndex: 0 },
  ExitingZoomOut: { ...overWindow, zIndex: 1 },
}

/**
 * `forwards` holds the last frame until the redraw; without it a page that has slid out would
 * flash back into place.
 */
const play = (stops: Record<string, StyleRecord>, isZoomIn: boolean, timing: string) =>
  `${cssKeyframes(stops)} ${pageTransitionDuration(isZoomIn)}ms ${timing} forwards`

const slide = (from: number, to: number, isZoomIn: boolean) =>
  play(
    { from: { transform: `translateX(${from}vw)` }, to: { transform: `translateX(${to}vw)` } },
    isZoomIn,
    "cubic-bezier(.15, .71, .14, .98)",
  )

const sunk = { transform: "translateY(8vh)", opacity: 0 }

/**
 * On Android one page moves and the other has no entry, so it stays still. A stop left out takes
 * the page's own look: zooming in begins sunk, is opaque after 175 of 350ms and ends in place.
 */
const animations: Partial<Record<PageTransitionState, [name: string, animation: string]>> = platformFlags.android
  ? {
      EnteringZoomIn: ["androidPageInUp", play({ from: sunk, "50%": { opacity: 1 } }, true, "ease-out")],
      ExitingZoomOut: ["androidPageOutDown", play({ "25%": { opacity: 1 }, to: sunk }, false, "ease-in")],
    }
  : {
      EnteringZoomIn: ["iosPageInFromRight", slide(100, 0, true)],
      ExitingZoomIn: ["iosPageOutToLeft", slide(0, -25, true)],
      EnteringZoomOut: ["iosPageInFromLeft", slide(-25, 0, false)],
      ExitingZoomOut: ["iosPageOutToRight", slide(0, 100, false)],
    }

/** Looks as the slot does now, but names no item. */
function lifelessCopy(slot: HTMLElement): HTMLElement {
  const copy = slot.firstElementChild!.cloneNode(true) as HTMLElement
  // With the page scrolled so that its top is at -300, this margin shows the same part of the copy
  // in its fixed box.
  copy.style.marginTop = `${slot.getBoundingClientRect().top}px`
  copy.style.display = "flow-root"
  for (const element of copy.querySelectorAll("[projectid], [id], [contenteditable]")) {
    for (const name of ["projectid", "id", "contenteditable"]) element.removeAttribute(name)
  }
  return copy
}
