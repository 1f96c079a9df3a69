import { reaction } from "mobx"
import { type PointerEvent, type RefObject, useEffect, useRef, useSyncExternalStore } from "react"
import { dndUIState } from "../drag/drag-state"

export const ScrollDirection = { Horizontal: 0, Vertical: 1 } as const
export type ScrollDirection = (typeof ScrollDirection)[keyof typeof ScrollDirection]

const TICK = 16
/** In pixels: a drag along an edge, such as up a column, may stray so far without scrolling. */
const STRAYING = 12

const followDrag = (changed: () => void) => reaction(() => dndUIState.movingItem, changed)
const isDragging = () => Boolean(dndUIState.movingItem)

/** Scrolls a box while an item is dragged near its edges, quickest at the very edge. */
export function useContainerEdgeScroll(
  container: RefObject<HTMLElement | null>,
  direction: ScrollDirection,
  largestStep = 10,
  smallestStep = 2,
  zone = 75,
) {
  const dragging = useSyncExternalStore(followDrag, isDragging)
  const timer = useRef<ReturnType<typeof setInterval>>(undefined)
  const start = useRef<number>(undefined)
  const stop = () => clearInterval(timer.current)
  useEffect(() => {
    const box = container.current
    if (!dragging || !box) return
    start.current = undefined
    // A box that snaps would take each small step back.
    box.style.scrollSnapType = "none"
    return () => {
      stop()
      box.style.scrollSnapType = ""
    }
  }, [container, dragging])

  const scrollBy = (box: HTMLElement, step: number) => {
    stop()
    const side = direction === ScrollDirection.Horizontal ? "scrollLeft" : "scrollTop"
    timer.current = setInterval(() => {
      const before = box[side]
      box[side] += step
      if (box[side] === before) stop()
    }, TICK)
  }
  const stepAt = (distance: number) => ((zone - distance) / zone) * (largestStep - smallestStep) + smallestStep

  const follow = ({ clientX, clientY }: PointerEvent) => {
    const box = container.current
    if (!box) return
    const { left, right, top, bottom } = box.getBoundingClientRect()
    const isHorizontal = direction === ScrollDirection.Horizontal
    const position = isHorizontal ? clientX : clientY
    start.current ??= position
    if (Math.abs(position - start.current) < STRAYING) return
    // From now on every move counts, also one back to the start.
    start.current = Number.NEGATIVE_INFINITY
    const fromStart = Math.abs(position - (isHorizontal ? left : top))
    const fromEnd = Math.abs((isHorizontal ? right : bottom) - position)
    if (fromStart < zone) scrollBy(box, -stepAt(fromStart))
    else if (fromEnd < zone) scrollBy(box, stepAt(fromEnd))
    else stop()
  }
  return { onPointerLeave: stop, onPointerMoveWhenDragging: dragging ? follow : undefined }
}
