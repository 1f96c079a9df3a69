import { platformFlags } from "../../../org/platform/flags"
import { slideDown, slideUp } from "./moves"
import { timings } from "./transition"

const childrenOf = (row: HTMLElement) => row.querySelector<HTMLElement>(":scope > .children")

export async function animateExpand(row: HTMLElement | null | undefined): Promise<void> {
  const children = row && !platformFlags.mobileLayout ? childrenOf(row) : null
  if (!row || !children) return
  row.classList.add("animatingShowChildren")
  await slideDown(children, timings.children)
  row.classList.remove("animatingShowChildren")
}

export async function animateCollapse(row: HTMLElement | null | undefined): Promise<void> {
  const children = row && !platformFlags.mobileLayout ? childrenOf(row) : null
  if (!row || !children) return
  // The arrow turns at once, not after the slide.
  row.classList.remove("open")
  await slideUp(children, timings.children)
}
