import type { UserSettings } from "../../org/state/app-state"

declare module "../../metal/keys" {
  interface Services {
    "settings:options": SettingsOptions
  }
}

declare module "../../org/state/app-state" {
  interface UserSettings {
    theme?: string
    font?: string
    /** Pixels; only the touch layout reads it. */
    font_size?: number
    show_keyboard_shortcuts?: boolean
    unsubscribe_from_summary_emails?: boolean
    display_image_previews_as_thumbnails?: boolean
    same_color_for_links?: boolean
    backup_to_dropbox?: boolean
    /** The starred locations, as JSON text. */
    saved_views_json?: string
    email?: string
    username?: string
    ignore_youtube?: boolean
    ignore_twitter?: boolean
    mfa?: { enabled: boolean }
  }
}

/** The settings that are on or off. */
export type FlagName = {
  [Name in keyof UserSettings]-?: NonNullable<UserSettings[Name]> extends boolean ? Name : never
}[keyof UserSettings]

/** How a setting is kept. */
export interface SettingsOption {
  /** It travels to the service as "yes" or "no". */
  isFlag: boolean
  saveToServer: boolean
  serverTakesPrecedence: boolean
  /** The form field that tells the service of a change, where that is not simply the name and the new value. */
  encode?(before: unknown, after: unknown): [field: string, value: string]
}

/** The rules of every setting: no others are stored. Features add theirs, or replace those of a built-in one. */
export class SettingsOptions {
  all(): Record<string, SettingsOption> {
    return { ...builtIn, ...added }
  }

  add(options: Record<string, SettingsOption>): void {
    Object.assign(added, options)
  }
}

const added: Record<string, SettingsOption> = {}

/** Sent, but only as the value that a new device starts with. */
const perDevice = { saveToServer: true, serverTakesPrecedence: false }
/** The same on every device. */
const perAccount = { saveToServer: true, serverTakesPrecedence: true }

const builtIn: Record<string, SettingsOption> = {
  theme: { isFlag: false, ...perDevice },
  font: { isFlag: false, ...perDevice },
  font_size: { isFlag: false, saveToServer: false, serverTakesPrecedence: false },
  show_keyboard_shortcuts: { isFlag: true, ...perDevice },
  unsubscribe_from_summary_emails: { isFlag: true, ...perAccount },
  display_image_previews_as_thumbnails: { isFlag: true, ...perAccount },
  same_color_for_links: { isFlag: true, ...perAccount },
  backup_to_dropbox: { isFlag: true, ...perAccount },
  saved_views_json: { isFlag: false, ...perAccount },
  email: { isFlag: false, saveToServer: false, serverTakesPrecedence: true },
  username: { isFlag: false, saveToServer: false, serverTakesPrecedence: true },
  features: { isFlag: false, ...perAccount },
  ignore_youtube: { isFlag: true, ...perDevice },
  ignore_twitter: { isFlag: true, ...perDevice },
  mfa: { isFlag: false, ...perAccount },
}
