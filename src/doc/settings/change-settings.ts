import type { UserSettings } from "../../org/state/app-state"
import { getAppState, updateState } from "../../org/state/store"
import { saveSettingsToUserstorage, userstorageIsEnabled } from "../storage/userstorage"
import { type SettingsOption, SettingsOptions } from "./settings-options"
import { sendSettings } from "./settings-requests"

/** Puts settings in force at once, keeps them on this machine, and sends those that the service stores. */
export function changeSettings(change: Partial<UserSettings>): void {
  const options = new SettingsOptions().all()
  const before = getAppState().settings
  const names = Object.keys(change) as (keyof UserSettings & string)[]
  const unknown = names.find(name => !Object.hasOwn(options, name))
  if (unknown) throw new Error(`No such setting: ${unknown}`)
  if (!names.length) return

  const sent = names.filter(name => options[name]!.saveToServer)
  const fields = settingsForm(change, before)
  updateState({ settings: { ...before, ...change } })
  if (userstorageIsEnabled()) saveSettingsToUserstorage(change)
  if (sent.length) void sendSettings("/change_settings", fields, sent)
}

/** The form that tells the service of all those settings which it stores. */
export function settingsForm(
  settings: Partial<UserSettings>,
  before: Partial<UserSettings> = {},
): Record<string, string> {
  const options = new SettingsOptions().all()
  const sent = (Object.keys(settings) as (keyof UserSettings & string)[]).filter(name => options[name]?.saveToServer)
  return Object.fromEntries(sent.map(name => formField(name, options[name]!, before[name], settings[name])))
}

export function changeSetting<Name extends keyof UserSettings>(name: Name, value: UserSettings[Name]): void {
  changeSettings({ [name]: value })
}

/** Each device keeps this choice for itself; the service's copy is what a new device starts with. */
export function saveShowCompleted(shown: boolean): void {
  void sendSettings("/change_settings", { show_completed: yesOrNo(shown) }, [])
}

function formField(name: string, option: SettingsOption, before: unknown, after: unknown): [string, string] {
  if (option.encode) return option.encode(before, after)
  if (option.isFlag) return [name, yesOrNo(after)]
  return [name, typeof after === "object" ? JSON.stringify(after) : String(after)]
}

const yesOrNo = (value: unknown) => (value ? "yes" : "no")
