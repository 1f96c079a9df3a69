import { type RefObject, type UIEvent, useLayoutEffect, useState } from "react"
import { rateLimit } from "../../util/rate-limit"

const offsets = new Map<string, number>()

/** Scrolls the element to where it stood when it was last shown. The answer is its scroll handler. */
export function useKeptScrollLeft(element: RefObject<HTMLElement | null>, key: string): (event: UIEvent) => void {
  useLayoutEffect(() => {
    if (element.current) element.current.scrollLeft = offsets.get(key) ?? 0
  }, [element, key])
  const [keep] = useState(() => rateLimit((key: string, left: number) => offsets.set(key, left), 200))
  return event => keep(key, event.currentTarget.scrollLeft)
}
