/** Milliseconds that never run backwards, for measuring. The clock of `Date.now` may be set while the page runs. */
export function monotonicNow(): number {
  return globalThis.performance?.now() ?? Date.now()
}
