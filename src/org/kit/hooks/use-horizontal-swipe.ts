/*
 * Turns the one-finger gestures of `useTouchGesture` into sideways swipes and reports them through
 * the caller's callbacks. Each touch has its own record in a ref, made at its start and read by
 * the moves and the end that follow. A move past the start distance begins a swipe, unless the
 * touch has been blocked by vertical travel or a scroll of the window. Later moves update the
 * swipe or cancel it, and the end of the touch decides between success and cancel by speed and
 * distance. The window listeners of a touch hang on its abort controller.
 */
import { type TouchEvent, useEffect, useRef } from "react"
import { useTouchGesture } from "./use-touch-gesture"

/**
 * The value and the type share a name, so callers import both at once. `left` is 0 and therefore
 * falsy: compare with the constants instead of testing for truth.
 */
export const SwipeDirection = { left: 0, right: 1 } as const
export type SwipeDirection = (typeof SwipeDirection)[keyof typeof SwipeDirection]

export interface Swipe {
  event: TouchEvent
  direction: SwipeDirection
  /** Pixels beyond the start distance, negative to the left. */
  distance: number
  /** Pixels per second at the last move. */
  velocity: number
  /**
   * True in `onStart` and `onMove`, false in `onSuccess` and `onCancel`, even when a swipe is
   * cancelled in the middle of a touch and the finger still rests on the screen.
   */
  fingerDown: boolean
}

/**
 * One touch can call `onStart` and `onCancel` several times, because a finger that returns within
 * the start distance cancels the swipe and may then begin another.
 */
interface Options {
  onStart?(swipe: Swipe): void
  onMove?(swipe: Swipe): void
  onSuccess?(swipe: Swipe): void
  onCancel?(swipe: Swipe): void
  startDistance?: number
  /**
   * Counted from the end of the start distance: with the defaults the finger has to travel more
   * than 110 pixels, not 100.
   */
  successDistance?: number
  successVelocity?: number
  /**
   * Added to the finger's travel before any distance is compared. With 20, a first move that goes
   * nowhere sideways already has a `dx` of 20 and passes the default start distance of 10.
   */
  gestureOffsetX?: number
}

interface Touch {
  /**
   * Its signal is shared by the scroll and touchmove listeners on the window, so one abort removes
   * both.
   */
  listeners: AbortController
  /** The finger scrolls instead. */
  isBlocked: boolean
  /**
   * Set only while a swipe is under way; its absence tells `onMove` to begin one and `onEnd` to
   * stay silent.
   */
  swipe?: Swipe
}

/** Touch handlers for an element that can be swiped sideways. A finger either swipes or scrolls, never both. */
export function useHorizontalSwipe(options: Options) {
  const { startDistance = 10, successDistance = 100, successVelocity = 700, gestureOffsetX } = options
  const current = useRef<Touch>(undefined)
  // A component that goes away in the middle of a touch may never get its end, and the listeners
  // on the window would outlive it.
  useEffect(() => () => current.current?.listeners.abort(), [])

  return useTouchGesture({
    gestureOffsetX,

    onStart() {
      // Covers a previous touch whose end was never reported. Aborting a second time does nothing.
      current.current?.listeners.abort()
      const touch: Touch = { listeners: new AbortController(), isBlocked: false }
      current.current = touch
      // The listener only sets the flag; the next move acts on it, and cancels a swipe that has
      // already begun. It holds on to this touch's own record, so it can't block a later one.
      window.addEventListener("scroll", () => (touch.isBlocked = true), { signal: touch.listeners.signal })
    },

    onMove({ event, dx, dy, vx }) {
      // `useTouchGesture` passes on moves only after a start, so the record exists.
      const touch = current.current!
      const last = touch.swipe
      // Vertical travel counts only until a swipe begins; after that the finger may drift up or
      // down. The block lasts for the rest of the touch.
      if (!last && Math.abs(dy) > startDistance) touch.isBlocked = true
      if (touch.isBlocked || Math.abs(dx) <= startDistance) {
        // Cleared before the callback, so that the end of the touch doesn't report the same swipe
        // again.
        touch.swipe = undefined
        if (last) options.onCancel?.({ ...last, event, fingerDown: false })
        return
      }
      const direction = dx > 0 ? SwipeDirection.right : SwipeDirection.left
      // The start distance is taken off so that the swipe grows from zero instead of jumping. With
      // 10, a `dx` of 35 gives 25 and a `dx` of -35 gives -25.
      touch.swipe = { event, direction, distance: dx - Math.sign(dx) * startDistance, velocity: vx, fingerDown: true }
      if (last) {
        options.onMove?.(touch.swipe)
      } else {
        // Browsers treat touchmove listeners on the window as passive unless told otherwise, and
        // `preventDefault` would then have no effect. Beginning again within the same touch adds
        // no second listener, since it is the same function with the same capture setting.
        window.addEventListener("touchmove", stopScrolling, { passive: false, signal: touch.listeners.signal })
        options.onStart?.(touch.swipe)
      }
    },

    // Cancelled touches arrive here as well and are judged in the same way. The event is the last
    // one that `useTouchGesture` recorded, a move once there is a swipe, not the touchend.
    onEnd({ event }) {
      const { listeners, swipe } = current.current!
      listeners.abort()
      if (!swipe) return
      // Positive when the finger was still moving the way of the swipe: a velocity of -800 in a
      // swipe to the left becomes a speed of 800.
      const speed = swipe.direction === SwipeDirection.right ? swipe.velocity : -swipe.velocity
      // A quick flick succeeds at any distance, a slow swipe only when it went far enough. Turning
      // back at the last moment cancels even a long one: 150 pixels to the right with a velocity
      // of -50 fails, while the same distance at a standstill succeeds.
      const succeeded = speed >= 0 && (speed > successVelocity || Math.abs(swipe.distance) > successDistance)
      if (succeeded) options.onSuccess?.({ ...swipe, fingerDown: false })
      else options.onCancel?.({ ...swipe, event, fingerDown: false })
    },
  })
}

/**
 * Kept outside the hook so that its identity never changes, which is what keeps repeated
 * registrations from piling up. Once the browser is scrolling, its touchmove events can't be
 * cancelled any more, hence the check.
 */
function stopScrolling(event: Event) {
  if (event.cancelable) event.preventDefault()
}
