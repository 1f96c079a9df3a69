import { monotonicNow } from "./monotonic-now"

export interface Limited<A extends unknown[]> {
  (...args: A): void
  /** Forgets a call that still waits. */
  cancel(): void
  /** Runs a call that still waits, now. */
  flush(): void
}

/** Runs at most once per interval: the first call at once, and the last one always. */
export function rateLimit<A extends unknown[]>(action: (...args: A) => void, interval: number): Limited<A> {
  let blocked: ReturnType<typeof setTimeout> | undefined
  let waiting: A | undefined
  const run = (args: A) => {
    waiting = undefined
    clearTimeout(blocked)
    blocked = setTimeout(() => {
      blocked = undefined
      if (waiting) run(waiting)
    }, interval)
    action(...args)
  }
  return Object.assign(
    (...args: A) => {
      if (blocked === undefined) run(args)
      else waiting = args
    },
    {
      cancel: () => void (waiting = undefined),
      flush: () => void (waiting && run(waiting)),
    },
  )
}

/**
 * Runs once the calls have paused for the delay, with the arguments of the last one. A call while another waits only puts
 * that off: every letter calls this, and needs no timer of its own.
 */
export function debounce<A extends unknown[]>(action: (...args: A) => void, delay: number): Limited<A> {
  let timer: ReturnType<typeof setTimeout> | undefined
  let waiting: A | undefined
  let due = 0
  const run = () => {
    const args = waiting
    waiting = undefined
    if (args) action(...args)
  }
  const runWhenDue = () => {
    const rest = due - monotonicNow()
    timer = waiting && rest > 0 ? setTimeout(runWhenDue, rest) : undefined
    if (!timer) run()
  }
  return Object.assign(
    (...args: A) => {
      waiting = args
      due = monotonicNow() + delay
      timer ??= setTimeout(runWhenDue, delay)
    },
    { cancel: () => void (waiting = undefined), flush: run },
  )
}
