import { platformFlags } from "../../../org/platform/flags"
import { isForInputMethod } from "../../../org/platform/input-method"

export interface KeyEvent {
  key: string
  keyCode: number
  altKey: boolean
  ctrlKey: boolean
  metaKey: boolean
  shiftKey: boolean
  isComposing?: boolean
  getModifierState?(modifier: any): boolean
}

const named: Record<number, string> = {
  8: "backspace",
  9: "tab",
  13: "return",
  27: "esc",
  32: "space",
  35: "end",
  36: "home",
  37: "left",
  38: "up",
  39: "right",
  40: "down",
  45: "insert",
  46: "del",
}
const punctuation = new Set([".", ",", "/", ";", "'", "[", "]", "*"])

// On the American layout, which names the keys whatever they write with Shift.
const punctuationCodes: Record<number, string> = {
  186: ";",
  188: ",",
  190: ".",
  191: "/",
  219: "[",
  221: "]",
  222: "'",
}

/**
 * Names a key press: the modifiers as "alt+ctrl+meta+shift+", then the key. Nothing for a key that belongs to an input
 * method, nor for one that AltGr or Option turns into a character.
 */
export function shortcutFromEvent(event: KeyEvent & { nativeEvent?: KeyEvent }): string | null {
  const source = event.nativeEvent ?? event
  if (isForInputMethod(source) || isChosenCharacter(source)) return null
  const key = keyName(source)
  if (!key) return null
  const { altKey, ctrlKey, metaKey, shiftKey } = source
  return `${altKey ? "alt+" : ""}${ctrlKey ? "ctrl+" : ""}${metaKey ? "meta+" : ""}${shiftKey ? "shift+" : ""}${key}`
}

/** Whether the key writes a character, begins one, or pastes. */
export function entersText(event: KeyEvent): boolean {
  if (/^(ctrl|meta)\+(shift\+)?v$/.test(shortcutFromEvent(event) ?? "")) return true
  return !isCommand(event) && (event.key.length === 1 || /^(Dead|Process)$/.test(event.key))
}

/** Whether the modifiers that are held make the key a command. */
export function isCommand(event: KeyEvent): boolean {
  return (event.altKey || event.ctrlKey || event.metaKey) && !isChosenCharacter(event)
}

/** Whether AltGr chooses the character, or Option on a Mac or an iPad. Firefox on a Mac calls every Option AltGr. */
function isChosenCharacter(event: KeyEvent): boolean {
  const { key, altKey, ctrlKey, metaKey } = event
  if (!platformFlags.macOS && !platformFlags.iOS) return event.getModifierState?.("AltGraph") ?? false
  return altKey && !ctrlKey && !metaKey && (key.length === 1 || key === "Dead")
}

/** Whether any key press has this name. The modifiers have one order, and only some keys have a name. */
export function canFire(shortcut: string): boolean {
  const key = shortcut.replace(/^(alt\+)?(ctrl\+)?(meta\+)?(shift\+)?/, "")
  return /^[a-z0-9]$/.test(key) || punctuation.has(key) || Object.values(named).includes(key)
}

function keyName({ key, keyCode }: KeyEvent): string | undefined {
  const name = named[keyCode]
  if (name) return name
  // By their code, so that letters and digits work in every alphabet, and "8" stays "8" with Shift.
  if ((keyCode >= 48 && keyCode <= 57) || (keyCode >= 65 && keyCode <= 90)) {
    return String.fromCharCode(keyCode).toLowerCase()
  }
  if (punctuation.has(key)) return key
  return punctuationCodes[keyCode]
}
