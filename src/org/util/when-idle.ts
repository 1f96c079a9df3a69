/** Resolves when the page has nothing more urgent to do, or after the given milliseconds at the latest. */
export function whenIdle(timeout = 1000): Promise<void> {
  return new Promise(resolve => {
    // Outside a page nothing is drawn that could be held up.
    if ("requestIdleCallback" in globalThis) requestIdleCallback(() => resolve(), { timeout })
    else resolve()
  })
}
