/*
 * Scrolls by window coordinates, so that rows clear the header and keep a margin. Rows inside a
 * box are left to the engine's nearest scrolling instead.
 */
import { BOX_SELECTOR } from "../../doc/screen/rows/row-contract"
import { HEADER_HEIGHT } from "../../org/kit/style/units"

const MARGIN = 20

/** Scrolls the window so that rows show below the header. The direction says where the user is going. */
export function scrollRowsIntoView(rows: readonly Element[], direction: "up" | "down" | "none"): void {
  const first = rows[0]
  const last = rows.at(-1)
  if (!first || !last) return
  if (first.closest(BOX_SELECTOR)) {
    const shown = direction === "down" ? last : first
    shown.scrollIntoView({ block: "nearest" })
    return
  }
  const top = first.getBoundingClientRect().top + window.scrollY
  const bottom = last.getBoundingClientRect().bottom + window.scrollY
  const height = window.innerHeight
  const isTall = bottom - top > height - HEADER_HEIGHT - 2 * MARGIN
  const isAbove = top < window.scrollY + HEADER_HEIGHT
  const isBelow = bottom > window.scrollY + height
  const toTop = top - HEADER_HEIGHT - MARGIN
  const toBottom = bottom + MARGIN - height
  const scrollTo = (y: number) => window.scrollTo(window.scrollX, y)

  if (direction === "none") {
    // In a window 848px high with a header of 48px, a row from 3000 to 3020 gives 3010 - 400 - 48
    // = 2562, the middle of the free space.
    if (isAbove || isBelow) scrollTo(isTall ? toTop : (top + bottom) / 2 - (height - HEADER_HEIGHT) / 2 - HEADER_HEIGHT)
  } else if (isAbove) {
    // Rows too tall to fit show their beginning on the way up, and on the way down their end, if
    // that is still below.
    if (!isTall || direction === "up") scrollTo(toTop)
    else if (isBelow) scrollTo(toBottom)
  } else if (isBelow && (!isTall || direction === "down")) scrollTo(toBottom)
}
