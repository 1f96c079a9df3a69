import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { getAppState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import { keepForReturn, takeBack } from "./absent-users"
import { readUserstorage, removeUserstorageKeys, writeUserstorage } from "./user-keys"
import { reloadSettings } from "./user-settings"

export {
  isUserstorageKey,
  readUserstorage,
  readUserstorageJson,
  removeUserstorage,
  removeUserstorageKeys,
  stripUserstoragePrefix,
  writeUserstorage,
  writeUserstorageJson,
} from "./user-keys"
export {
  handleUserstorageKeyChange,
  reloadSettingsFromUserstorage,
  saveSettingsToUserstorage,
  storeServerSettings,
} from "./user-settings"

let isEnabled = false

export function userstorageIsEnabled(): boolean {
  return isEnabled
}

/** Opens the per-user storage. What another user left is out of the way before anything reads it. */
export function initUserstorage(): void {
  if (!localStore.localStorageSupported()) return
  isEnabled = true
  localStore.runInTransaction(() => {
    const userId = getAppState().user.id
    // Nobody recognised (-1) may be a misread reply: wiping then would lose the user's unsent edits.
    const formerId = readUserstorage("user_id")
    if (userId !== -1 && formerId !== String(userId)) {
      reportLog("Clearing userstorage because of new or different user_id")
      if (formerId) keepForReturn(formerId)
      removeUserstorageKeys()
      takeBack(String(userId))
      writeUserstorage("user_id", String(userId))
      writeUserstorage("format_version", "3")
    }
    const build = String(pageGlobals.APPCACHE_ID)
    if (readUserstorage("appcache_id") !== build) {
      reportLog("First run for this app cache version")
      writeUserstorage("appcache_id", build)
    } else {
      reportLog("Not the first run for this app cache version")
      const flags = pageGlobals.FIRST_LOAD_FLAGS
      for (const flag of Object.keys(flags)) flags[flag] = false
    }
  })
  reloadSettings()
}
