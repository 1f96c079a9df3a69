import { type TouchEvent, useRef } from "react"

export interface Gesture {
  event: TouchEvent
  /** A high-resolution time stamp in milliseconds. */
  time: number
  /** Where it started, in the window. */
  x0: number
  y0: number
  /** The latest touch point. */
  moveX: number
  moveY: number
  /** How far it went; `dx` includes the caller's `gestureOffsetX`. */
  dx: number
  dy: number
  /** Pixels per second between the last two points. */
  vx: number
  vy: number
}

interface Options {
  onStart?: (gesture: Gesture) => void
  onMove?: (gesture: Gesture) => void
  onEnd?: (gesture: Gesture) => void
  gestureOffsetX?: number
}

/** Touch handlers for an element. They follow one finger and leave gestures of several to nobody. */
export function useTouchGesture({ onStart, onMove, onEnd, gestureOffsetX = 0 }: Options) {
  const current = useRef<Gesture>(undefined)

  const end = () => {
    if (current.current) onEnd?.(current.current)
    current.current = undefined
  }

  return {
    onTouchStart(event: TouchEvent) {
      if (refuseSeveral(event)) return
      const { clientX: x, clientY: y } = event.touches[0]!
      const time = performance.now()
      current.current = { event, time, x0: x, y0: y, moveX: x, moveY: y, dx: 0, dy: 0, vx: 0, vy: 0 }
      onStart?.(current.current)
    },
    onTouchMove(event: TouchEvent) {
      const last = current.current
      if (refuseSeveral(event) || !last) return
      const { clientX: x, clientY: y } = event.touches[0]!
      const time = performance.now()
      // Two moves can carry the same time stamp; their speed must not become infinite.
      const seconds = Math.max(time - last.time, 0.1) / 1000
      current.current = {
        event,
        time,
        x0: last.x0,
        y0: last.y0,
        moveX: x,
        moveY: y,
        dx: x - last.x0 + gestureOffsetX,
        dy: y - last.y0,
        vx: (x - last.moveX) / seconds,
        vy: (y - last.moveY) / seconds,
      }
      onMove?.(current.current)
    },
    onTouchEnd: end,
    onTouchCancel: end,
  }
}

function refuseSeveral(event: TouchEvent): boolean {
  if (event.touches.length < 2) return false
  if (event.cancelable) event.preventDefault()
  return true
}
