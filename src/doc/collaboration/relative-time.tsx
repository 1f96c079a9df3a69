import { useEffect } from "react"
import { useRedraw } from "../../org/kit/hooks/use-redraw"
import { formatRelativeTime } from "./feature-time"

/** "5m ago", kept true while the page stays open. */
export function RelativeTime({ date }: { date: Date }) {
  const redraw = useRedraw()
  useEffect(() => {
    const timer = setInterval(redraw, 15_000)
    return () => clearInterval(timer)
  }, [redraw])
  // The clock of the device that wrote the time may run ahead of this one.
  return formatRelativeTime(date, Math.max(Date.now(), date.getTime()))
}
