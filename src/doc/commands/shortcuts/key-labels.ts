import { platformFlags } from "../../../org/platform/flags"

/** How keys are written for the user: as signs on macOS, as words elsewhere. */
const label = (sign: string, word: string) => (platformFlags.macOS ? sign : word)

export const KEY_CTRL = label("⌃", "Ctrl")
export const KEY_ALT = label("⎇", "Alt")
export const KEY_COMMAND = "⌘"
export const KEY_SHIFT = label("⇧", "Shift")
export const KEY_BACKSPACE = label("⌫", "Backspace")
export const KEY_ENTER = label("↵", "Enter")
export const KEY_TAB = label("⇥", "Tab")
export const KEY_PRIMARY_MODIFIER = platformFlags.macOS ? KEY_COMMAND : KEY_CTRL

export const joinShortcutKeys = (keys: readonly string[]): string => keys.join(platformFlags.macOS ? "" : "+")
