import { type RefObject, useLayoutEffect, useRef, useState } from "react"
import { flushSync } from "react-dom"
import { useRedraw } from "../../../org/kit/hooks/use-redraw"
import type { Item } from "../../classes/item"
import { itemWithCaret, offerRows } from "./reveal-row"

/**
 * How many of its `slots` a strip that scrolls sideways draws: the `count` that fit, those scrolled past, and all up
 * to the one after the caret's.
 */
export function useHorizontalRenderCount(
  source: RefObject<HTMLElement | null>,
  item: Item,
  slots: readonly Item[],
  count: number,
  slotWidth: number,
): number {
  const redraw = useRedraw()
  const [passed, setPassed] = useState(0)
  const revealed = useRef<Item>(undefined)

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
      const next = Math.max(0, Math.ceil(strip!.scrollLeft / slotWidth))
      // At once: the columns must stand before the scrolled strip is painted.
      if (next !== passed) flushSync(() => setPassed(next))
    }
    strip?.addEventListener("scroll", read, { passive: true })
    return () => strip?.removeEventListener("scroll", read)
  })

  const upTo = (inside: Item | undefined) => {
    let slot: Item | null | undefined = inside
    while (slot && slot.parent?.id !== item.id) slot = slot.parent
    return slots.findIndex(each => each.id === slot?.id) + 2
  }
  return Math.max(count + passed, upTo(revealed.current), upTo(itemWithCaret()))
}
