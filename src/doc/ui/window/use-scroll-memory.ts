import { type RefObject, useLayoutEffect, useMemo, useRef } from "react"
import type { Item } from "../../classes/item"

const PAUSE = 200

export interface ScrollData {
  scrollPosition: { top: number; left: number }
  /** How many columns were drawn then: fewer would cut the place off. */
  initialMaxToRender: number
}

/** Brings a strip of columns back to where it was. Answers what its scroll events call. */
export function useScrollMemory(source: RefObject<HTMLElement | null>, item: Item, budget: number): () => void {
  const latest = useRef(budget)
  latest.current = budget

  useLayoutEffect(() => {
    const saved = (item.scrollData as ScrollData | undefined)?.scrollPosition
    if (!source.current || !saved) return
    source.current.scrollTop = saved.top
    source.current.scrollLeft = saved.left
  }, [source, item])

  return useMemo(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    return () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        const element = source.current
        if (!element) return
        const { scrollTop: top, scrollLeft: left } = element
        item.scrollData = { scrollPosition: { top, left }, initialMaxToRender: latest.current } satisfies ScrollData
      }, PAUSE)
    }
  }, [source, item])
}
