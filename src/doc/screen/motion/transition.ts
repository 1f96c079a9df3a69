import { wantsStillness } from "../../../org/platform/stillness"

let running = 0
/** What ends each wait for a movement early. */
const waits = new Set<() => void>()
let hurried = false

export const timings = { zoom: 200, tagSearch: 200, children: 120 }

/** In milliseconds: a hidden window may never finish what it has begun. */
const LONGEST_DELAY = 1000

/** Every change shows at once: the user has asked for a page that doesn't move, or is typing on already. */
export function prefersStillness(): boolean {
  return hurried || wantsStillness()
}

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
  if (prefersStillness()) {
    start()
    return Promise.resolve()
  }
  running += 1
  return new Promise(resolve => {
    let isOver = false
    const finish = () => {
      isOver = true
      running -= 1
      forget(finish)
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
    remember(finish)
    const timer = setTimeout(async () => {
      // On a busy machine the movement began late, and its end is reported only with the next frame.
      const latest = performance.now() + LONGEST_DELAY
      do await nextFrame()
      while (!isOver && isMoving(element) && performance.now() < latest)
      if (isOver) return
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

const isMoving = (element: HTMLElement) => element.getAnimations().some(({ playState }) => playState === "running")

/** The next frame, or a moment later in a window that gets none. */
export function nextFrame(): Promise<void> {
  if (hurried) return Promise.resolve()
  return new Promise(resolve => {
    const done = () => {
      forget(done)
      clearTimeout(timer)
      cancelAnimationFrame(frame)
      resolve()
    }
    remember(done)
    const timer = setTimeout(done, 100)
    const frame = requestAnimationFrame(done)
  })
}

function remember(finish: () => void) {
  if (!waits.size) window.addEventListener("keydown", hurry, true)
  waits.add(finish)
}

function forget(finish: () => void) {
  waits.delete(finish)
  if (!waits.size) window.removeEventListener("keydown", hurry, true)
}

/** Ends all movements, for an action without a key press that starts from where they lead. */
export async function endMovements(): Promise<void> {
  finishAll()
  await new Promise(resolve => setTimeout(resolve))
}

function finishAll() {
  hurried = true
  setTimeout(() => {
    hurried = false
  })
  for (const finish of [...waits]) finish()
}

/**
 * A key never waits for a movement, nor gets lost in it. Everything jumps to its end before the key goes on, and what
 * then has the focus gets the key.
 */
function hurry() {
  finishAll()
  // By then the code that was waiting for a movement has gone on, and may have moved the focus.
  document.addEventListener("keydown", passOn, { capture: true, once: true })
}

function passOn(event: KeyboardEvent) {
  const focused = document.activeElement
  if (!event.isTrusted || !focused || focused === document.body || event.composedPath().includes(focused)) return
  event.stopImmediatePropagation()
  // Its letter goes to the focused element by itself.
  if (!focused.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault()
}
