import { platformFlags } from "../../../org/platform/flags"
import { isWindowFocused, windowBlurHandler, windowFocusHandler } from "../../commands/page/window-focus"

/** Tells the page whether the user is with it. */
export function installWindowFocusHandlers(): void {
  if (platformFlags.android) {
    // Browsers there send no focus events when the user changes to another app.
    document.addEventListener("visibilitychange", () => {
      if (document.hidden && isWindowFocused()) windowBlurHandler()
      if (!document.hidden && !isWindowFocused()) windowFocusHandler()
    })
    return
  }
  window.addEventListener("focus", windowFocusHandler)
  window.addEventListener("blur", windowBlurHandler)
}
