import { ioc } from "../../metal/registries"
import { getAppState, isAppStateInitialized, updateState } from "../../org/state/store"
import { readUserstorage, readUserstorageJson, writeUserstorageJson } from "./user-keys"

/** How a setting is kept. */
export interface SettingsOption {
  /** It travels to the service as "yes" or "no". */
  isFlag: boolean
  saveToServer: boolean
  serverTakesPrecedence: boolean
  /** The form field that tells the service of a change, where that is not simply the name and the new value. */
  encode?(before: unknown, after: unknown): [field: string, value: string]
}

/** The service "settings:options": only settings in its table are stored. */
export interface SettingsOptionTable {
  all(): Record<string, SettingsOption>
  add(options: Record<string, SettingsOption>): void
}

declare module "../../metal/keys" {
  interface Services {
    "settings:options": SettingsOptionTable
  }
}

/** Another window has written the key. */
export function handleUserstorageKeyChange(name: string): void {
  if (name === "settings") reloadSettingsFromUserstorage()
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
export function reloadSettings() {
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
