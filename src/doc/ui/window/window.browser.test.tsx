/*
 * Moves a simulated pointer over a strip 400 px wide with 500 px of content, and reads back how
 * far the strip has scrolled. The clock is faked, so the positions are exact. They add up: each
 * expected value includes what the moves before it have scrolled.
 */
import { runInAction } from "mobx"
import { useRef } from "react"
import { expect, test, vi } from "vitest"
import { render } from "../../../testing/render"
import type { Item } from "../../classes/item"
import { dndUIState } from "../drag/drag-state"
import { ScrollDirection, useContainerEdgeScroll } from "."

test("a box scrolls while something is dragged near its edge, up to its end", async () => {
  vi.useFakeTimers()
  function Strip() {
    const box = useRef<HTMLDivElement>(null)
    const { onPointerLeave, onPointerMoveWhenDragging } = useContainerEdgeScroll(
      box,
      ScrollDirection.Horizontal,
      15,
      5,
      100,
    )
    return (
      <div
        ref={box}
        id="strip"
        style={{ position: "fixed", left: 0, top: 0, width: 400, height: 50, overflow: "auto" }}
        onPointerMove={onPointerMoveWhenDragging}
        onPointerLeave={onPointerLeave}
      >
        <div style={{ width: 500, height: 10 }} />
      </div>
    )
  }
  const strip = render(<Strip />).container.querySelector("#strip")!
  const move = (clientX: number) => {
    strip.dispatchEvent(new PointerEvent("pointermove", { clientX, clientY: 5, bubbles: true }))
    // Scrolling goes on over time, so the clock must advance before a position is read.
    vi.advanceTimersByTime(32)
  }
  move(400)
  expect(strip.scrollLeft).toBe(0)

  const drag = (item: Item | null) =>
    runInAction(() => {
      dndUIState.movingItem = item
    })
  drag({} as Item)
  await vi.advanceTimersByTimeAsync(0)
  move(390)
  move(395)
  expect(strip.scrollLeft, "a drag along the edge").toBe(0)
  move(200)
  move(400)
  expect(strip.scrollLeft).toBe(30)
  move(350)
  expect(strip.scrollLeft).toBe(50)
  move(200)
  expect(strip.scrollLeft).toBe(50)
  move(400)
  vi.advanceTimersByTime(1000)
  // The content is 100 px wider than the box, so 100 is the end. No timer is left there, though
  // the pointer still rests at the edge.
  expect([strip.scrollLeft, vi.getTimerCount()]).toEqual([100, 0])
  drag(null)
  vi.useRealTimers()
})
