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

/** Runs once the calls have paused for the delay, with the arguments of the last one. */
export function debounce<A extends unknown[]>(action: (...args: A) => void, delay: number): Limited<A> {
  let timer: ReturnType<typeof setTimeout> | undefined
  let waiting: A | undefined
  const run = () => {
    const args = waiting
    clearTimeout(timer)
    waiting = undefined
    if (args) action(...args)
  }
  return Object.assign(
    (...args: A) => {
      waiting = args
      clearTimeout(timer)
      timer = setTimeout(run, delay)
    },
    {
      cancel: () => {
        clearTimeout(timer)
        waiting = undefined
      },
      flush: run,
    },
  )
}
