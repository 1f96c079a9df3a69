import type { Offset } from "../../screen/motion"

/**
 * How far the rows travel on a zoom, from the places of the two items' rows. The title stands at the top of its page,
 * however far the page with the rows is scrolled.
 */
export function zoomOffset(deeper: Element, shallower: Element): Offset {
  const from = deeper.getBoundingClientRect()
  const to = shallower.getBoundingClientRect()
  return { dx: to.left - from.left - 36, dy: to.top + window.scrollY - from.top + 20 }
}
