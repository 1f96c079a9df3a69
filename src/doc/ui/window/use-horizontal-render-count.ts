import type { RefObject } from "react"
import { useQuantisedScroll } from "./use-quantised-scroll"

/** How many slots of a sideways scrolling strip are drawn: those that fit, and those scrolled past. */
export function useHorizontalRenderCount(
  source: RefObject<HTMLElement | null>,
  count: number | (() => number) = 10,
  slotWidth: number,
): number {
  const scrolled = useQuantisedScroll(source, "x")
  return Math.ceil((typeof count === "function" ? count() : count) + scrolled / slotWidth)
}
