import type { Provider } from "../../metal/app"
import { reactor } from "../../metal/registries"
import { account } from "../../org/ports/account"
import { getAppState, subscribeToAppState } from "../../org/state/store"
import { localStore } from "../../org/storage/local-store"
import { isLoggedIn } from "../../org/user/user-readers"
import { readUserstorageJson, saveSettingsToUserstorage, userstorageIsEnabled } from "../storage/userstorage"
import { changeSettings } from "./change-settings"
import { SettingsOptions } from "./settings-options"
import { fetchSettings, sendUnsentSettings } from "./settings-requests"

const DEFAULT_FONT_SIZE = 19

/** Keeps the user's settings the same in the application state, on this machine and at the service. */
const settingsProvider: Provider = {
  name: "doc/settings",

  register(app) {
    app.resolver("settings:options", () => new SettingsOptions())
    account.bind({ changeSettings })
    reactor.plug({ reactor: { PushPoll: { succeeded: () => void sendUnsentSettings() } } })
  },
}

export default settingsProvider

export function initSettings(): void {
  initFontSize()
  if (!isLoggedIn()) return
  keepLooks()
  setTimeout(catchUp, 1)

  // The signals that tell of changes on other devices were missed meanwhile.
  let wasOffline = false
  subscribeToAppState(({ isOffline }) => {
    const isBack = wasOffline && !isOffline
    wasOffline = isOffline
    if (isBack) void catchUp()
  })
}

async function catchUp() {
  await sendUnsentSettings()
  await fetchSettings()
}

/** Stores the looks that this device has started with: a theme chosen elsewhere would replace them at a later start. */
function keepLooks() {
  if (!userstorageIsEnabled()) return
  const options = new SettingsOptions().all()
  const stored = readUserstorageJson<object>("settings") ?? {}
  const isUnstored = (name: string) =>
    options[name]?.saveToServer && !options[name].serverTakesPrecedence && !Object.hasOwn(stored, name)
  const looks = Object.entries(getAppState().settings).filter(([name]) => isUnstored(name))
  if (looks.length) saveSettingsToUserstorage(Object.fromEntries(looks))
}

/** Earlier versions kept the size for the whole machine. */
function initFontSize() {
  const former = localStore.read("FONT_SIZE")
  if (former) {
    changeSettings({ font_size: Number.parseInt(former, 10) })
    localStore.remove("FONT_SIZE")
  } else if (!getAppState().settings.font_size) {
    changeSettings({ font_size: DEFAULT_FONT_SIZE })
  }
}
