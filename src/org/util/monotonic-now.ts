let last = 0

/**
 * Milliseconds for measuring and for telling what came later: no two calls get the same. The clock of `Date.now` may be
 * set while the page runs.
 */
export function monotonicNow(): number {
  last = Math.max(performance.now(), last + 0.001)
  return last
}
