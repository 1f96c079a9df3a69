import { ioc } from "../../metal/registries"
import { shell } from "../../org/ports/shell"
import { getAppState, updateState } from "../../org/state/store"
import { initializationDataStore } from "../../org/storage/persistent-stores"
import { fetchUserData } from "../../org/user/fetch-user-data"
import { expectServerSettings } from "../settings/settings-requests"

/** Asks who the user is by now, keeps the answer for offline starts and shows it. */
export async function refreshUserData(): Promise<void> {
  const receiveSettings = expectServerSettings()
  const data = await fetchUserData(true)
  if (!data) return
  ioc.maybe("user")?.recognize(data)
  const { user, features, globals, settings } = data
  await initializationDataStore.runInTransaction([
    ["set", "user", user],
    ["set", "features", features],
    ["set", "globals", globals],
  ])
  receiveSettings(settings ?? {})
  const state = getAppState()
  updateState({ user: { ...state.user, ...user }, features: features ?? state.features })
  await shell.rerenderApp()
}
