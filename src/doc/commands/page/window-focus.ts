/*
 * Tracks whether the window has focus, mirrors it in a body class and tells others when focus
 * returns.
 */
import { localStore } from "../../../org/storage/local-store"
import { notifyWindowFocus } from "../location"

/**
 * Starts as true, so a focus event does nothing until a blur has come first.
 */
let focused = true

export function isWindowFocused(): boolean {
  return focused
}

export function windowFocusHandler(): void {
  if (focused) return
  focused = true
  document.body.classList.remove("windowBlurred")
  for (const content of document.querySelectorAll(".focusedButWindowBlurred")) {
    content.classList.remove("focusedButWindowBlurred")
  }
  if (localStore.localStorageSupported()) localStore.notifyWindowFocus()
  notifyWindowFocus()
}

export function windowBlurHandler(): void {
  if (!focused) return
  focused = false
  document.body.classList.add("windowBlurred")
}
