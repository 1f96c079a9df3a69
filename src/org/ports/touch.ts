import { definePort } from "../../metal/port"

/** What editing commands ask of the touch layout. Elsewhere nothing happens. */
export interface TouchLayoutPort {
  /** Keeps the caret clear of the top bar and of the bar above the keyboard. */
  scrollCursorIntoViewIfNeeded(): void
  /** Ends an edit whose text has left the screen. */
  maybeDismissKeyboard(): void
}

export const touchLayout = definePort<TouchLayoutPort>("touchLayout", {
  scrollCursorIntoViewIfNeeded: () => {},
  maybeDismissKeyboard: () => {},
})

/**
 * All that a native phone app around the page can do for it. Such an app puts the members that it has into the global
 * `phoneShell` before the page starts; a browser has none.
 */
export interface PhoneShellPort {
  onBackButton(listener: () => void): void
  exitApp(): void
  setStatusBarStyle(style: "DARK" | "LIGHT"): void
  onKeyboardChange(listener: (isShown: boolean) => void): void
  /** Off while an item is dragged. */
  setNativeScrolling(isOn: boolean): void
  /** False when the app has no share sheet. */
  openMobileShareSheet(text: string, position: { x: number; y: number; width: number; height: number }): boolean
  /** Keeps the session for the app's parts outside the page. */
  storeSession(sid: string): Promise<void>
}

export const phoneShell = definePort<PhoneShellPort>("phoneShell", {
  onBackButton: () => {},
  exitApp: () => {},
  setStatusBarStyle: () => {},
  onKeyboardChange: () => {},
  setNativeScrolling: () => {},
  openMobileShareSheet: () => false,
  storeSession: async () => {},
})
