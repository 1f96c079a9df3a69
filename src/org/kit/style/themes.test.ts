/*
 * Checks that a name from the settings leads to a usable theme or font set whatever it is, and
 * that themes built in layers keep the values of the lower layers.
 */
import { afterEach, expect, test } from "vitest"
import { platformFlags } from "../../platform/flags"
import { COLOR_GRAY_6 } from "./colors"
import { getFont, SYSTEM_FONT } from "./font-metrics"
import { DEFAULT_THEME, getTheme, THEME_OPTIONS, THEMES } from "./themes"

afterEach(() => {
  // The flags are one object shared by these tests, and getTheme reads it at each call, so the
  // mobile layout would otherwise leak into the next test.
  platformFlags.mobileLayout = false
})

test("every offered theme exists; unknown names give the default one", () => {
  for (const { name } of THEME_OPTIONS) expect(getTheme(name)).toBe(THEMES[name])
  // "constructor" is a name that plain objects inherit, so a bare lookup would find a function
  // there.
  for (const name of [undefined, null, "", "embed", "constructor"]) expect(getTheme(name)).toBe(DEFAULT_THEME)
})

test("the mobile layout knows the dark and the default theme only", () => {
  platformFlags.mobileLayout = true
  expect(getTheme("dark")).toBe(THEMES.dark)
  expect(getTheme("wood")).toBe(DEFAULT_THEME)
})

test("later builders keep what they don't name", () => {
  // The text colour comes from the palette, the check box colour from what buildDarkTheme lays
  // over it.
  expect(getTheme("hacker")).toMatchObject({ defaultFontColor: "#0f0", checkBoxColor: COLOR_GRAY_6, gray8: "#000" })
  expect(getTheme("steel")).toMatchObject({
    background: "#ccc",
    headerBackground: "rgba(0, 0, 0, 0.7)",
    backgroundImageSet: "media/i/themes/steel.jpg 1440w, media/i/themes/steel_big.jpg 2560w",
  })
})

test("a font set by name, the system's for others", () => {
  expect(getFont("helvetica_light")).toEqual({ ...getFont("helvetica"), fontWeight: 300 })
  for (const name of [undefined, "comic", "toString"]) expect(getFont(name)).toBe(SYSTEM_FONT)
})
