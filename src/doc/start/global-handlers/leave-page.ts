import { saveEditingContent } from "../../../editor/content/save-content"
import { hooks } from "../../../metal/registries"
import { platformFlags } from "../../../org/platform/flags"
import { pageGlobals } from "../../../org/platform/page-globals"
import { followLogOut } from "../../commands/page/log-out"
import { anyProjectTreeHasUnsavedData } from "../../lookups/find-items"
import { isPushAndPollHeld, pushBeforeEnd, pushNow } from "../../sync/driver"
import { isRescuing } from "../../sync/rescued-words"
import { forgetTypedText, keepTypedText } from "./typed-text"

/**
 * A tab asks before it closes with unsent edits, even if it keeps them: other devices wouldn't get them before it is
 * opened again, and a private window forgets its storage.
 */
export function installLeavePageHandlers(): void {
  // Of the pages without an account, only the notepad keeps its text.
  if (pageGlobals.DEMO_MODE && pageGlobals.GUIDE_ID !== "online_notepad") return
  // Before the desktop window closes or reloads, the host has the text saved itself; this is for when it couldn't.
  if (pageGlobals.FULL_OFFLINE_ENABLED) {
    window.addEventListener("pagehide", keepTypedText)
    // A page that comes back from the browser's cache saves the text itself. The kept one would undo deletions.
    window.addEventListener("pageshow", ({ persisted }) => persisted && forgetTypedText())
  } else {
    window.addEventListener("pagehide", () => {
      saveEditingContent()
      pushBeforeEnd()
    })
  }
  // A phone stops a page soon after it was put away, and may end it without another word.
  document.addEventListener("visibilitychange", () => {
    if (!document.hidden) return
    saveEditingContent()
    void pushNow()
  })
  // A refusal there would keep the window from closing, without a question that the user could answer.
  if (platformFlags.packagedApp || pageGlobals.DEMO_MODE) return
  followLogOut()
  window.addEventListener("beforeunload", event => {
    if (hasUnsavedData()) event.preventDefault()
  })
}

function hasUnsavedData(): boolean {
  if (isRescuing()) return true
  // A user who is logging out has been asked already.
  if (isPushAndPollHeld()) return false
  saveEditingContent()
  if (anyProjectTreeHasUnsavedData()) {
    // While the browser asks, no timer runs.
    void pushNow()
    return true
  }
  // Work that no storage keeps, such as a running upload.
  return hooks("app:has-unsaved-data", undefined, false)
}
