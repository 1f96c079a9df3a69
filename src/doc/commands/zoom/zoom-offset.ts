import type { Offset } from "../../ui/motion"

/** How far the rows travel on a zoom, from the places of the two items' rows. */
export function zoomOffset(deeper: Element, shallower: Element): Offset {
  const from = deeper.getBoundingClientRect()
  const to = shallower.getBoundingClientRect()
  return { dx: to.left - from.left - 36, dy: to.top - from.top + 20 }
}
