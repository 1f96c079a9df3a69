import { listen } from "./listen"

/**
 * Call this when a click has put something else under the pointer. Some people click twice, and mean nothing by it: the
 * second click would choose what is there now, or select a word, which the next letter replaces.
 */
export function ignoreSecondClick(): void {
  const decide = (event: UIEvent) => {
    if (event.detail < 2) return stop()
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const stop = listen(window, { mousedown: decide, click: decide }, { capture: true })
}
