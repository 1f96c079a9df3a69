/*
 * Checks how key presses get their names, which of them count as text, and which names a key table
 * refuses. Plain objects stand in for browser events. The platform flags are shared and
 * changeable, so the cases for Apple systems set them and a hook turns them off again.
 */
import { afterEach, expect, test } from "vitest"
import { platformFlags } from "../../../org/platform/flags"
import { entersText, shortcutFromEvent } from "./key-string"
import { buildKeyBindings } from "./key-table"

/**
 * The modifiers are found as substrings, with case: "AltGr" doesn't contain "alt", so it sets only
 * the AltGraph state.
 */
const keyEvent = (key: string, keyCode: number, modifiers = "") => ({
  key,
  keyCode,
  altKey: modifiers.includes("alt"),
  ctrlKey: modifiers.includes("ctrl"),
  metaKey: modifiers.includes("meta"),
  shiftKey: modifiers.includes("shift"),
  getModifierState: (name: string) => name === "AltGraph" && modifiers.includes("AltGr"),
})
const press = (key: string, keyCode: number, modifiers = "", more = {}) =>
  shortcutFromEvent({ ...keyEvent(key, keyCode, modifiers), ...more })

// Letters and digits go by key code, so "ф" with 65 is "a" and "*" with 56 is "8".
test.each([
  ["a", 65, "ctrl", "ctrl+a"],
  ["ф", 65, "ctrl", "ctrl+a"],
  ["*", 56, "ctrl shift", "ctrl+shift+8"],
  ["Enter", 13, "shift meta alt", "alt+meta+shift+return"],
  [">", 190, "meta shift", "meta+shift+."],
  ["ArrowUp", 38, "", "up"],
  ["Shift", 16, "shift", null],
])("%s (%i) with %s is %s", (key, code, modifiers, expected) => {
  expect(press(key, code, modifiers)).toBe(expected)
})

// The valid "alt+ctrl+p" comes first, so the error must name the second key. "ctrl+alt+p" fails
// because "alt+p" remains once "ctrl+" is stripped.
test.each(["ctrl+alt+p", "ctrl+P", "cmd+p", "ctrl+enter", "shift+"])("%s can never fire, so it can't be bound", key => {
  expect(() => buildKeyBindings([[() => {}, ["alt+ctrl+p", key]]])).toThrow(`never fire: ${key}`)
})

test("keys of an input method and characters made with AltGr are no shortcuts", () => {
  expect(press("Enter", 13, "", { isComposing: true })).toBeNull()
  expect(press("Process", 229)).toBeNull()
  expect(press("[", 56, "alt ctrl AltGr")).toBeNull()
})

// "м" with 86 counts as text because its name is "ctrl+v", which pastes.
test.each([
  ["é", 50, "", true],
  ["Dead", 221, "", true],
  ["[", 56, "alt ctrl AltGr", true],
  ["м", 86, "ctrl", true],
  ["-", 189, "ctrl", false],
  ["b", 66, "alt", false],
  ["Enter", 13, "", false],
])("whether %s (%i) with '%s' enters text: %s", (key, code, modifiers, expected) => {
  expect(entersText(keyEvent(key, code, modifiers))).toBe(expected)
})

// As Firefox reports Option. Other browsers don't call it AltGr.
test.each([
  ["ł", 76, "alt AltGr", null, true],
  ["Dead", 69, "alt AltGr", null, true],
  ["ArrowRight", 39, "alt AltGr", "alt+right", false],
  ["¡", 49, "alt meta AltGr", "alt+meta+1", false],
])("on a Mac and an iPad, %s (%i) with '%s' is the shortcut %s, and text: %s", (key, code, modifiers, name, isText) => {
  for (const system of ["macOS", "iOS"] as const) {
    Object.assign(platformFlags, { macOS: false, iOS: false, [system]: true })
    expect(press(key, code, modifiers)).toBe(name)
    expect(entersText(keyEvent(key, code, modifiers))).toBe(isText)
  }
})
// Runs after each test in the file, also after a failed one, so no Apple flag leaks into the next.
afterEach(() => void Object.assign(platformFlags, { macOS: false, iOS: false }))
