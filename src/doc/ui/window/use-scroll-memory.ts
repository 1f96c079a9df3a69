import { type RefObject, useLayoutEffect, useMemo, useRef } from "react"
import { layoutLeft } from "../../../org/platform/layout-left"
import { search } from "../../../org/ports/search"
import { shell } from "../../../org/ports/shell"
import type { Item } from "../../classes/item"
import { shouldShowCompletedProjects } from "../../classes/item-visibility"

const PAUSE = 200

export interface ScrollData {
  scrollPosition: { top: number; left: number }
  columnWidth: number
}

/** Brings a strip of columns back to where it was, also after a search. Answers what its scroll events call. */
export function useScrollMemory(
  source: RefObject<HTMLElement | null>,
  item: Item,
  columnWidth: number,
  isSearching: boolean,
): () => void {
  const latest = useRef({ columnWidth, isSearching })
  latest.current = { columnWidth, isSearching }

  useLayoutEffect(() => {
    if (isSearching) return
    const saved = (item.scrollData as ScrollData | undefined)?.scrollPosition
    if (!source.current || !saved) return
    source.current.scrollTop = saved.top
    source.current.scrollLeft = saved.left
  }, [source, item, isSearching])

  return useMemo(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    return () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        const element = source.current
        const { columnWidth, isSearching } = latest.current
        if (!element || isSearching) return
        const { scrollTop: top, scrollLeft: left } = element
        item.scrollData = { scrollPosition: { top, left }, columnWidth } satisfies ScrollData
      }, PAUSE)
    }
  }, [source, item])
}

/** Scrolls a strip to the first column with a match, once for each query, unless that column shows already. */
export function useFirstMatch(source: RefObject<HTMLElement | null>, columns: Item[], searchQuery: string): void {
  const shownFor = useRef("")
  const showsCompleted = shouldShowCompletedProjects()
  const first = searchQuery && columns.find(column => !search.isNeverVisibleForSearch(column, showsCompleted))

  useLayoutEffect(() => {
    if (searchQuery && (!first || shownFor.current === searchQuery)) return
    shownFor.current = searchQuery
    // A row can't be drawn in the midst of this drawing.
    if (first) queueMicrotask(() => source.current && showColumn(source.current, first))
  })
}

function showColumn(strip: HTMLElement, column: Item) {
  shell.revealRow(column)
  const row = column.projectElement
  if (!row || !strip.contains(row)) return
  const left = layoutLeft(row) - layoutLeft(strip)
  if (left < 0 || left + row.offsetWidth > strip.offsetWidth) {
    strip.scrollLeft += left - Number.parseFloat(getComputedStyle(strip).paddingLeft)
  }
}
