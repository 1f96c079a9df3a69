import { type UIEvent, useEffect, useRef, useState } from "react"
import { rateLimit } from "../../util/rate-limit"

/** A scroll handler that asks for more when less than the threshold is left below the visible part. */
export function useInfiniteScroll(loadMore: (() => void) | undefined, threshold = 100): (event: UIEvent) => void {
  const latest = useRef(loadMore)
  useEffect(() => {
    latest.current = loadMore
  })
  const [check] = useState(() =>
    rateLimit(({ scrollHeight, scrollTop, clientHeight }: Element, threshold: number) => {
      if (scrollHeight - scrollTop - clientHeight < threshold) latest.current?.()
    }, 200),
  )
  return event => check(event.currentTarget, threshold)
}
