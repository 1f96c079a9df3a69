import { type RefObject, useEffect } from "react"

/** The browser draws or skips so many rows as one. */
const GROUP = 64

/** Shorter pages are drawn as a whole. */
const LONG_PAGE = 4 * GROUP

/**
 * On a long page the browser skips the rows that are far from what the window shows: it neither lays them out nor
 * paints them, so a keystroke costs the same after thousands of rows. They keep their height as it was measured.
 */
export function useSkippedRows(root: RefObject<HTMLElement | null>, drawnRows: number): void {
  const parts = Math.floor(drawnRows / LONG_PAGE)
  useEffect(() => {
    if (!parts) return
    const waiting = requestIdleCallback(() => root.current && skipFarRows(root.current))
    return () => cancelIdleCallback(waiting)
  }, [root, parts])
}

function skipFarRows(root: HTMLElement) {
  const rows = [...root.querySelectorAll<HTMLElement>(".project")]
  if (rows.length < LONG_PAGE) return
  const sizes = new Map<Element | null, number>()
  const listOwner = (row: Element) => row.parentElement!.closest(".project")
  for (const row of rows.toReversed()) {
    const size = 1 + (sizes.get(row) ?? 0)
    sizes.set(row, size)
    const owner = listOwner(row)
    sizes.set(owner, (sizes.get(owner) ?? 0) + size)
  }
  const groups = rows.filter(
    row => !row.style.contentVisibility && sizes.get(row)! <= GROUP && sizes.get(listOwner(row))! > GROUP,
  )
  // All reading first: the page would be laid out again after each change.
  const heights = groups.map(row => row.getBoundingClientRect().height)
  groups.forEach((row, index) => {
    row.style.containIntrinsicHeight = `auto ${heights[index]}px`
    row.style.contentVisibility = "auto"
  })
}
