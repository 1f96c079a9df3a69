import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { getAppState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import type { UserId } from "../model/item-record"
import {
  isUserstorageKey,
  readUserstorage,
  removeUserstorageKeys,
  stripUserstoragePrefix,
  unsentQueueKey,
  uploadPrefix,
  writeUserstorage,
} from "./user-keys"
import { reloadSettings } from "./user-settings"

export {
  isUserstorageKey,
  readUserstorage,
  readUserstorageJson,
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

/**
 * Opens the per-user storage. What another user left is out of the way before anything reads it. `snapshotUser` is the
 * one whose outline is stored beside it: the storage is theirs, too, when its own mark is lost.
 */
export function initUserstorage(snapshotUser?: UserId): void {
  if (!localStore.localStorageSupported()) return
  isEnabled = true
  localStore.runInTransaction(() => {
    const userId = getAppState().user.id
    // Nobody recognised (-1) may be a misread reply: wiping then would lose the user's unsent edits.
    const formerId = readUserstorage("user_id") ?? snapshotUser?.toString()
    if (userId !== -1 && formerId !== String(userId)) {
      reportLog("Clearing userstorage because of new or different user_id")
      if (formerId) keepForReturn(formerId)
      removeUserstorageKeys()
      takeBack(String(userId))
      writeUserstorage("format_version", "3")
    }
    if (userId !== -1) writeUserstorage("user_id", String(userId))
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

const prefixFor = (userId: string) => `absent.${userId}.`

/** Keeps a user's storage while somebody else is logged in, if it holds edits or files that never reached the service. */
function keepForReturn(userId: string): void {
  const keys = localStore.keys().filter(isUserstorageKey)
  const isUnsent = (key: string) =>
    stripUserstoragePrefix(key).startsWith(uploadPrefix) || (unsentQueueKey.test(key) && localStore.read(key) !== "0")
  if (!keys.some(isUnsent)) return
  for (const key of keys) localStore.write(prefixFor(userId) + key, localStore.read(key)!)
}

/** Puts back what was kept for a user. */
function takeBack(userId: string): void {
  const prefix = prefixFor(userId)
  const keys = localStore.keys().filter(key => key.startsWith(prefix))
  for (const key of keys) localStore.write(key.slice(prefix.length), localStore.read(key)!)
  localStore.bulkRemove(keys)
}
