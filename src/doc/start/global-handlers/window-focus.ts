import { platformFlags } from "../../../org/platform/flags"
import { isLinkPage, pageGlobals } from "../../../org/platform/page-globals"
import { localStore } from "../../../org/storage/local-store"
import { isWindowFocused, windowBlurHandler, windowFocusHandler } from "../../commands/page/window-focus"
import { forEachProjectTree } from "../../lookups/open-trees"
import {
  handleUserstorageKeyChange,
  isUserstorageKey,
  reloadSettingsFromUserstorage,
  stripUserstoragePrefix,
  userstorageIsEnabled,
} from "../../storage/userstorage"
import { watchForEditsLeftBehind } from "../edits-left-behind"

/** Tells the page whether the user is with it. */
export function installWindowFocusHandlers(): void {
  // Another window of the same user may have changed the settings or opened items meanwhile.
  localStore.onWindowFocus(() => {
    if (userstorageIsEnabled()) reloadSettingsFromUserstorage()
    forEachProjectTree(tree => tree.expansion.readStored())
  })
  localStore.onOtherWindowChange(key => {
    if (isUserstorageKey(key)) handleUserstorageKeyChange(stripUserstoragePrefix(key))
  })
  if (!pageGlobals.FULL_OFFLINE_ENABLED && !pageGlobals.DEMO_MODE && !isLinkPage()) watchForEditsLeftBehind()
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
