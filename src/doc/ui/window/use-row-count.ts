import { useEffect, useReducer, useRef } from "react"
import type { Item } from "../../classes/item"
import { RowCounter } from "./count-rows"

/** A drawing waits no longer than this, in milliseconds. */
const PATIENCE = 2

/**
 * How many rows the open children of an item take, drawn or not. The first count of a large outline is finished while
 * the page is idle; until then the answer is the last one, or `atLeast`.
 */
export function useRowCount(item: Item, atLeast: number): number {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const latest = useRef({ id: item.id, rows: 0 })
  if (latest.current.id !== item.id) latest.current = { id: item.id, rows: 0 }

  const rows = new RowCounter(item.children).run(performance.now() + PATIENCE)
  if (rows !== undefined) latest.current.rows = rows

  useEffect(() => {
    if (rows !== undefined) return
    let counter = new RowCounter(item.children)
    let version = item.version
    const goOn = (deadline: IdleDeadline) => {
      // Numbers of items that changed meanwhile would be wrong. What was counted is kept, so starting over is quick.
      if (item.version !== version) {
        counter = new RowCounter(item.children)
        version = item.version
      }
      const found = counter.run(performance.now() + Math.max(1, deadline.timeRemaining() - 1))
      if (found === undefined) waiting = requestIdleCallback(goOn)
      else redraw()
    }
    let waiting = requestIdleCallback(goOn)
    return () => cancelIdleCallback(waiting)
  })
  return Math.max(latest.current.rows, rows === undefined ? atLeast : 0)
}
