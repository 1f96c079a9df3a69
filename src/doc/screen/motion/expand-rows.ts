import { platformFlags } from "../../../org/platform/flags"
import { childrenList } from "../rows/row-contract"
import { slideDown, slideUp } from "./moves"
import { prefersStillness, timings } from "./transition"

export async function animateExpand(row: HTMLElement | null | undefined): Promise<void> {
  const children = platformFlags.mobileLayout ? null : childrenList(row)
  if (!row || !children) return
  row.classList.add("animatingShowChildren")
  await slideDown(children, timings.children)
  row.classList.remove("animatingShowChildren")
}

export async function animateCollapse(row: HTMLElement | null | undefined): Promise<void> {
  const children = platformFlags.mobileLayout ? null : childrenList(row)
  if (!row || !children) return
  // The arrow turns at once, not after the slide. Without one the row is about to be drawn anyway.
  if (!prefersStillness()) row.classList.remove("open")
  await slideUp(children, timings.children)
}
