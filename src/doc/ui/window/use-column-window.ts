import { type RefObject, useLayoutEffect, useRef, useState } from "react"
import { flushSync } from "react-dom"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import { layoutLeft } from "../../../org/platform/layout-left"
import type { Item } from "../../classes/item"
import { itemSelection } from "../../commands/selection"
import { dndUIState } from "../drag/drag-state"
import type { Drawn } from "../item/layout-props"
import { itemWithCaret, offerRows } from "./reveal-row"
import type { ScrollData } from "./use-scroll-memory"

/** Where a strip was scrolled to, as it was measured then, in pixels. */
interface Place {
  /** How far the first column is out of sight. */
  hidden: number
  /** Outside a search. */
  columnWidth: number
  height: number
}

/**
 * What a strip that scrolls sideways draws of its columns: those in view, of which `count` fit, and the one with the
 * caret, each with its neighbours, for keys and commands to find. Gaps as wide as the others keep the place.
 *
 * A search makes columns as wide as their cards need: then all those before the last one in view stay.
 */
export function useColumnWindow(
  source: RefObject<HTMLElement | null>,
  item: Item,
  columns: readonly Item[],
  count: number,
  leastWidth: number,
  isSearching: boolean,
) {
  const redraw = useRedraw()
  const revealed = useRef<Item>(undefined)
  const before = useRef<Item[]>([])
  const [place, setPlace] = useState((): Place => {
    const { columnWidth = leastWidth, scrollPosition } = (item.scrollData ?? {}) as Partial<ScrollData>
    return { hidden: scrollPosition?.left ?? 0, columnWidth, height: 0 }
  })
  const columnWidth = isSearching ? leastWidth : place.columnWidth
  const passed = countPassed(place.hidden, columnWidth)

  useLayoutEffect(
    () =>
      offerRows(item, inside => {
        revealed.current = inside
        flushSync(redraw)
      }),
    [item, redraw],
  )
  useLayoutEffect(() => {
    const strip = source.current
    const read = () => {
      const next = measure(strip!, isSearching ? place.columnWidth : undefined)
      // At once: the columns must stand before the scrolled strip is painted.
      if (countPassed(next.hidden, columnWidth) !== passed) flushSync(() => setPlace(next))
    }
    strip?.addEventListener("scroll", read, { passive: true })
    return () => strip?.removeEventListener("scroll", read)
  })

  const chosen = new Set<Item>()
  const choose = (from: number, to: number) => {
    for (const column of columns.slice(Math.max(0, from), to)) chosen.add(column)
  }
  choose(isSearching ? 0 : passed - 2, passed + count)
  for (const inside of [revealed.current, itemWithCaret(), dndUIState.movingItem]) {
    let column: Item | null | undefined = inside
    while (column && column.parent?.id !== item.id) column = column.parent
    const at = column ? columns.findIndex(({ id }) => id === column.id) : -1
    if (at >= 0) choose(isSearching ? 0 : at - 1, at + 2)
  }
  // While items are selected no column goes away, since it could hold one of them.
  if (itemSelection.entries.length) for (const column of before.current) chosen.add(column)

  const drawn: Drawn = []
  before.current = []
  let next = 0
  for (const [at, column] of columns.entries()) {
    if (!chosen.has(column)) continue
    const rows = at - next
    if (rows) drawn.push({ firstRow: next, rows, size: { width: rows * columnWidth, minHeight: place.height } })
    drawn.push(column)
    before.current.push(column)
    next = at + 1
  }
  return { drawn, leftOut: columns.length - next, columnWidth }
}

/** The columns out of sight, the last one maybe in part. */
const countPassed = (hidden: number, columnWidth: number) => Math.max(0, Math.ceil(hidden / columnWidth))

function measure(strip: HTMLElement, knownWidth: number | undefined): Place {
  const column = strip.querySelector(":scope > .project")
  return {
    hidden: layoutLeft(strip) - layoutLeft(strip.firstElementChild as HTMLElement),
    columnWidth: knownWidth ?? (column ? widthWithMargins(column) : strip.clientWidth),
    // It stays as it is when the highest columns go, or the page below the strip would jump.
    height: strip.clientHeight,
  }
}

function widthWithMargins(element: Element): number {
  const { width, marginLeft, marginRight } = getComputedStyle(element)
  return [width, marginLeft, marginRight].reduce((sum, length) => sum + Number.parseFloat(length), 0)
}
