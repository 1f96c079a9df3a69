/*
 * Checks the speed that `DragAutoScroller` derives from where a gesture began and where the
 * pointer is now. The pointer is a function over the shared `clientY`, so a test moves it by
 * assignment. With the window height fixed and `scrollTo` stubbed, the results don't depend on the
 * real page.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { DragAutoScroller } from "./auto-scroller"

/**
 * The zones are 15% of this: above 150 and below 850. At 925 the distance to the edge is 75, so
 * 1250 * (1 - 75 / 150) ** 2 = 312.5, rounded to 313.
 */
const height = 1000
let clientY = 0
const pointer = () => ({ clientX: 10, clientY, timestamp: 0, target: document.body })

beforeEach(() => {
  vi.spyOn(window, "innerHeight", "get").mockReturnValue(height)
  vi.spyOn(window, "scrollTo").mockImplementation(() => {})
})

test.each([
  { from: 500, to: 925, speed: 313, name: "scrolls down near the bottom" },
  { from: 500, to: 75, speed: -313, name: "scrolls up near the top" },
  { from: 500, to: 1200, speed: 1250, name: "is quickest beyond the edge" },
  { from: 500, to: 850, speed: 0, name: "stays elsewhere" },
  { from: 950, to: 950, speed: 0, name: "stays when the gesture begins near the edge" },
  { from: 950, to: 940, speed: 0, name: "stays when it leaves that edge" },
  { from: 950, to: 960, speed: 672, name: "scrolls when it goes on to that edge" },
])("$name", ({ from, to, speed }) => {
  // The constructor reads the pointer as the start of the gesture, so this must be set before it.
  clientY = from
  const scroller = new DragAutoScroller(pointer, () => {})
  clientY = to
  expect(scroller.getScrollSpeed()).toBe(speed)
})

test("once it has scrolled, moving back inside the zone goes on scrolling", () => {
  clientY = 950
  const scroller = new DragAutoScroller(pointer, () => {})
  clientY = 990
  scroller.startOrStopScrollingIfNeeded()
  clientY = 940
  expect(scroller.getScrollSpeed()).toBeGreaterThan(0)
  clientY = 500
  scroller.startOrStopScrollingIfNeeded()
  expect(scroller.getScrollSpeed()).toBe(0)
})
