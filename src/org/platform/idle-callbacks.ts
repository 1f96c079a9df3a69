/** Milliseconds of work before the browser may draw and take input again. */
const SLICE = 10

/** Safari has no idle callbacks. A timer stands in for them. */
export function provideIdleCallbacks(): void {
  globalThis.requestIdleCallback ??= callback =>
    window.setTimeout(() => {
      const end = performance.now() + SLICE
      callback({ didTimeout: false, timeRemaining: () => Math.max(0, end - performance.now()) })
    }, 1)
  globalThis.cancelIdleCallback ??= handle => window.clearTimeout(handle)
}
