import { saveEditingContent } from "../../../editor/content/save-content"
import { hooks } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { scheduleImmediatePushAndPoll } from "../../sync/driver"
import { anyProjectTreeHasUnsavedData } from "../../trees/lookups"
import { keepTypedText } from "./typed-text"

/** Leaving the page loses nothing: with full offline all is kept here, without it the page asks. */
export function installLeavePageHandlers(): void {
  if (pageGlobals.DEMO_MODE) return
  // Before the desktop window closes or reloads, the host has the text saved itself; this is for when it couldn't.
  if (pageGlobals.FULL_OFFLINE_ENABLED) window.addEventListener("pagehide", keepTypedText)
  // A refusal there would keep the window from closing, without a question that the user could answer.
  if (platformFlags.packagedApp) return
  window.addEventListener("beforeunload", event => {
    if (hasUnsavedData()) event.preventDefault()
  })
}

function hasUnsavedData(): boolean {
  if (!pageGlobals.FULL_OFFLINE_ENABLED) {
    saveEditingContent()
    if (anyProjectTreeHasUnsavedData()) {
      scheduleImmediatePushAndPoll()
      return true
    }
  }
  // Work that no storage keeps, such as a running upload.
  return hooks("app:has-unsaved-data", undefined, false)
}
