let running = 0

export const timings = { zoom: 200, tagSearch: 200, children: 120 }

/** Whether anything on the page still moves. */
export function animationsAreInProgress(): boolean {
  return running > 0
}

/**
 * Applies a style change on the next frame and resolves when its transition has ended.
 *
 * A hidden window gets no frames, and an element that leaves the page reports no end: the time-out covers both, so
 * nobody who waits for an animation hangs.
 */
export function transition(element: HTMLElement, start: () => void, timeout = 1000): Promise<void> {
  running += 1
  return new Promise(resolve => {
    const finish = () => {
      running -= 1
      clearTimeout(timer)
      cancelAnimationFrame(frame)
      element.removeEventListener("transitionend", ended)
      element.removeEventListener("transitioncancel", ended)
      resolve()
    }
    // Ends bubble up from children, which may move for reasons of their own.
    const ended = (event: Event) => {
      if (event.target === element) finish()
    }
    const timer = setTimeout(() => {
      console.warn("Transition timed out", element)
      finish()
    }, timeout)
    const frame = requestAnimationFrame(() => {
      element.addEventListener("transitionend", ended)
      element.addEventListener("transitioncancel", ended)
      // An element that was never drawn has no look to start from, and would jump.
      void getComputedStyle(element).opacity
      start()
    })
  })
}

/** The next frame, or a moment later in a window that gets none. */
export function nextFrame(): Promise<void> {
  return new Promise(resolve => {
    const done = () => {
      clearTimeout(timer)
      cancelAnimationFrame(frame)
      resolve()
    }
    const timer = setTimeout(done, 100)
    const frame = requestAnimationFrame(done)
  })
}
