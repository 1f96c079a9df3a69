import type { CaretOffsets } from "./text-offsets"

interface Target {
  content: HTMLElement
  caret: CaretOffsets
}

let pending: { target: Target; place(): void; timer: ReturnType<typeof setTimeout> } | undefined

/** Where the caret is about to be. */
export const getDeferredCaret = (): Target | undefined => pending?.target

/** Places the caret in the next task, or before the next key if that comes sooner: a letter is meant for the new text. */
export function deferCaret(target: Target, place: () => void): void {
  forgetDeferredCaret()
  pending = { target, place, timer: setTimeout(placeDeferredCaret) }
  window.addEventListener("keydown", bringKeyAlong, true)
}

export function forgetDeferredCaret(): void {
  if (!pending) return
  clearTimeout(pending.timer)
  pending = undefined
  window.removeEventListener("keydown", bringKeyAlong, true)
}

/** For a command that goes on writing there in the same task. */
export function placeDeferredCaret() {
  const place = pending?.place
  forgetDeferredCaret()
  place?.()
}

function bringKeyAlong(event: KeyboardEvent) {
  placeDeferredCaret()
  reportKeyToCaret(event)
}

/** Call this after moving the caret on keydown: the browser types in the new text, but sends the event to the old one. */
export function reportKeyToCaret(event: KeyboardEvent): void {
  const target = document.activeElement
  if (!target || target === event.target) return
  event.stopImmediatePropagation()
  if (!target.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault()
}
