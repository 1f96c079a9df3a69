import { useEffect, useRef } from "react"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import type { Item } from "../../classes/item"
import { RowCounter, rowFilterId } from "./count-rows"

/** A drawing waits no longer than this, in milliseconds. */
const PATIENCE = 2
/** An idle page gets up to 50 ms at a time, but a key that comes meanwhile would have to wait them out. */
const SLICE = 5

/**
 * How many rows the open children of an item take, drawn or not. The first count of a large outline is finished while
 * the page is idle; until then the answer is the last one, and enough to scroll to the `needed` rows.
 */
export function useRowCount(item: Item, needed: number): number {
  const redraw = useRedraw()
  const latest = useRef({ item, rows: 0, state: "" })
  if (latest.current.item !== item) latest.current = { item, rows: 0, state: "" }

  // Even adding up known numbers takes too long when an item has very many children.
  const isKnown = latest.current.state === stateOf(item)
  const rows = isKnown ? latest.current.rows : new RowCounter(item.children).run(performance.now() + PATIENCE)
  const keep = (found: number) => {
    latest.current = { item, rows: found, state: stateOf(item) }
  }
  if (rows !== undefined) keep(rows)
  const answer = rows ?? Math.max(latest.current.rows || 2 * needed, needed)

  useEffect(() => {
    if (rows !== undefined) return
    let counter = new RowCounter(item.children)
    let state = stateOf(item)
    const goOn = (deadline: IdleDeadline) => {
      // Numbers of items that changed meanwhile would be wrong. What was counted is kept, so starting over is quick.
      if (stateOf(item) !== state) {
        counter = new RowCounter(item.children)
        state = stateOf(item)
      }
      const found = counter.run(performance.now() + Math.min(Math.max(1, deadline.timeRemaining() - 1), SLICE))
      if (found === undefined) {
        waiting = requestIdleCallback(goOn)
        return
      }
      keep(found)
      if (found !== answer) redraw()
    }
    let waiting = requestIdleCallback(goOn)
    return () => cancelIdleCallback(waiting)
  })
  return answer
}

/** Changes with whatever changes the count. */
const stateOf = (item: Item) => `${item.version} ${rowFilterId()}`
