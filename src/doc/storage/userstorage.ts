import { ioc } from "../../metal/registries"
import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { getAppState, isAppStateInitialized, updateState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import type { UserId } from "../model/item-record"
import type { SettingsOption } from "../settings/settings-options"

const prefix = "userstorage."

/** The keys that tell how many operations a tree hasn't sent or had confirmed; the group is the queue's full name. */
export const unsentQueueKey = /^userstorage\.(tree\..+\.operation_queue\.(?:in-flight|pending))\.length$/

/** The keys of the files that are on their way to the service. */
export const uploadPrefix = "upload."

/** In the browser's own storage, the keys of addresses that open files without a log-in. */
export const signedUrlPrefix = "signed_url."

export function readUserstorage(name: string): string | null {
  return localStore.read(prefix + name)
}

export function writeUserstorage(name: string, text: string): void {
  localStore.write(prefix + name, text)
}

export function removeUserstorage(name: string): void {
  localStore.remove(prefix + name)
}

export function readUserstorageJson<T = any>(name: string): T | null {
  const text = readUserstorage(name)
  if (text === null) return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

export function writeUserstorageJson(name: string, value: unknown): void {
  writeUserstorage(name, JSON.stringify(value))
}

export function isUserstorageKey(key: string): boolean {
  return key.startsWith(prefix)
}

export function stripUserstoragePrefix(key: string): string {
  return key.slice(prefix.length)
}

/** Removes all that is stored for the user; `done` runs once it is off the disk. */
export function removeUserstorageKeys(done?: () => void): void {
  try {
    for (const key of Object.keys(localStorage)) if (key.startsWith(signedUrlPrefix)) localStorage.removeItem(key)
  } catch {
    // Without access to the storage, nothing was kept there either.
  }
  localStore.bulkRemove(localStore.keys().filter(isUserstorageKey), done)
}

/** Removes what the service has, too. Edits and files that never reached it wait for their user's next log-in. */
export function removeSentUserstorage(): void {
  const keys = localStore.keys()
  const isAnyUnsent = keys.filter(isUserstorageKey).some(isUnsent)
  const isSent = (key: string) => key.includes(".server-run.") || (!isAnyUnsent && isUserstorageKey(key))
  localStore.bulkRemove(keys.filter(isSent))
}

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
    const { id: userId, dateJoined } = getAppState().user
    // Nobody recognised (-1) may be a misread reply: wiping then would lose the user's unsent edits.
    const formerId = readUserstorage("user_id") ?? snapshotUser?.toString()
    const formerJoined = readUserstorage("user_joined") ?? undefined
    // After a loss of data, the service gives the same id to somebody else.
    const isOther = formerId !== String(userId) || (formerJoined && dateJoined && formerJoined !== dateJoined)
    if (userId !== -1 && isOther) {
      reportLog("Clearing userstorage because of new or different user_id")
      if (formerId) keepForReturn(nameOf(formerId, formerJoined))
      removeUserstorageKeys()
      // Earlier versions named them by the id alone.
      for (const name of [String(userId), nameOf(String(userId), dateJoined)]) takeBack(name)
      writeUserstorage("format_version", "3")
    }
    if (userId !== -1) {
      writeUserstorage("user_id", String(userId))
      if (dateJoined) writeUserstorage("user_joined", dateJoined)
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

const nameOf = (userId: string, joined = "") => userId + joined

const prefixFor = (user: string) => `absent.${user}.`

/** For a page that is about to clear the storage, though its user hasn't asked for that. */
export function keepUnsentForReturn(): void {
  const userId = readUserstorage("user_id")
  if (userId) keepForReturn(nameOf(userId, readUserstorage("user_joined") ?? undefined))
}

/** Keeps a user's storage while somebody else is logged in, if it holds edits or files that never reached the service. */
function keepForReturn(user: string): void {
  const keys = localStore.keys().filter(isUserstorageKey)
  if (!keys.some(isUnsent)) return
  for (const key of keys) localStore.write(prefixFor(user) + key, localStore.read(key)!)
}

/** Whether the key tells of edits or of a file that never reached the service. */
const isUnsent = (key: string) =>
  stripUserstoragePrefix(key).startsWith(uploadPrefix) || (unsentQueueKey.test(key) && localStore.read(key) !== "0")

/** Keeps a value for a user who logs in next. */
export function keepForUser({ id, dateJoined }: { id: UserId; dateJoined?: string }, name: string, text: string): void {
  localStore.write(prefixFor(nameOf(String(id), dateJoined)) + prefix + name, text)
}

/** Puts back what was kept for a user. */
function takeBack(user: string): void {
  const keptPrefix = prefixFor(user)
  const keys = localStore.keys().filter(key => key.startsWith(keptPrefix))
  for (const key of keys) localStore.write(key.slice(keptPrefix.length), localStore.read(key)!)
  localStore.bulkRemove(keys)
}

/**
 * Another window has written the key. If somebody else has logged in there, the storage is theirs, and this page goes on
 * with one of its own.
 */
export async function handleUserstorageKeyChange(name: string): Promise<void> {
  if (name === "settings") reloadSettingsFromUserstorage()
  if (name !== "user_id" || readUserstorage(name) === String(getAppState().user.id)) return
  await localStore.keepInMemory()
  initUserstorage()
}

export function reloadSettingsFromUserstorage(): void {
  if (isAppStateInitialized() && readUserstorage("user_id") === String(getAppState().user.id)) reloadSettings()
}

/** Takes the settings that the service decides; for all others the value of this machine stays. */
export function storeServerSettings(settings: Record<string, unknown>): void {
  const options = settingsOptions()
  saveSettingsToUserstorage(
    Object.fromEntries(
      Object.entries(settings).filter(([name]) => {
        const option = options[name]
        return !option || (option.saveToServer && option.serverTakesPrecedence)
      }),
    ),
  )
  reloadSettingsFromUserstorage()
}

export function saveSettingsToUserstorage(settings: Record<string, unknown>): void {
  writeUserstorageJson("settings", { ...readUserstorageJson<object>("settings"), ...knownSettings(settings) })
}

/** Lays what this machine keeps over the settings in force. */
function reloadSettings() {
  const stored = readUserstorageJson("settings")
  if (stored) updateState({ settings: { ...getAppState().settings, ...knownSettings(stored) } })
}

function knownSettings(settings: Record<string, unknown>): Record<string, unknown> {
  const options = settingsOptions()
  return Object.fromEntries(Object.entries(settings).filter(([name]) => Object.hasOwn(options, name)))
}

function settingsOptions(): Record<string, SettingsOption> {
  return ioc.maybe("settings:options")?.all() ?? {}
}
