/*
 * Leads one phone through a chain of screens, first in the default theme and then in the dark one,
 * and gathers the accessibility findings of each. The chain ends in the settings, where the first
 * round switches the theme for the second. The order of both screens and themes therefore matters.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { accessibilityFindings } from "../src/testing/app/accessibility-findings"
import { openPhone, type Phone } from "../src/testing/app/phone"

let phone: Phone
/**
 * Returns a function, since the table is built before beforeAll has opened the phone.
 */
const tap = (name: string) => () => phone.tap(name)

beforeAll(async () => {
  phone = await openPhone("", "android")
})
// The phone is undefined if opening it failed.
afterAll(() => phone?.outline.close())

/** Each screen follows from the one before, and has come when its sign is there. */
// biome-ignore format: a table
const screens: [string, () => Promise<unknown>, string][] = [
  ["the outline", () => phone.outline.set("line #tag{milk} / other"), "text=other"],
  ["the bar above the keyboard", () => phone.edit("milk"), "role=toolbar"],
  ["the actions of a row", () => phone.tap("Hide the keyboard").then(() => phone.swipe("other", -150)), "role=button[name='Duplicate']"],
  ["the menu of an item", tap("Item menu"), "role=menuitem[name='Move To...']"],
  ["the place to move it to", tap("Move To..."), "role=dialog >> input"],
  ["the more sheet", () => phone.outline.press("Escape").then(tap("More")), "text=Adjust Text Size"],
  ["the text size", tap("Adjust Text Size"), "text='Text size'"],
  ["the left bar", () => phone.tap("Close").then(tap("Open the left bar")), ".leftBar >> text=other"],
  ["the search box", () => phone.tap("Close the left bar").then(tap("Search")), "role=toolbar"],
  ["what was found", () => phone.outline.press("'milk' Enter"), "text=1 matching node"],
  ["settings", () => phone.tap("Clear the search").then(tap("More")).then(tap("Settings")), "text=Appearance"],
]

test.each(["Default", "Dark"])(
  "nothing serious in the theme %s",
  async theme => {
    // Findings are gathered by screen and compared at the end, so one failure shows the trouble of
    // all screens and not just the first.
    const found: Record<string, string[]> = {}
    for (const [name, open, sign] of screens) {
      await open()
      await phone.page.locator(sign).first().waitFor()
      const findings = await accessibilityFindings(phone.page)
      if (findings.length) found[name] = findings
    }
    expect(found).toEqual({})
    if (theme === "Default") await phone.page.getByText("Default", { exact: true }).first().tap().then(tap("Dark"))
    // The settings are still open here, and the next round has to begin at the outline.
    await phone.page.evaluate("ioc('dialogs').hide()")
    await phone.page.locator(".dialog-box").waitFor({ state: "detached" })
  },
  120_000,
)
