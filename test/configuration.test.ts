import { expect, onTestFinished, test } from "vitest"
import { cnf } from "../src/doc/start/config-defaults"
import type { Configuration } from "../src/metal/keys"
import { openOutline } from "../src/testing/app/outline-page"
import { openPhone } from "../src/testing/app/phone"

// Menus and bars skip a key that nobody serves, so a misspelt one would go unnoticed.
const config = (await cnf()) as unknown as Configuration

test("every key of the menus has its service, and every section of the left bar is drawn", async () => {
  const outline = await openOutline("a")
  onTestFinished(() => outline.close())
  const { page } = outline
  const keys = [
    ...config["layout.mouse.more-menu.groups"].flat(),
    ...config["item-type-picker"],
    ...config["item-selection-menu"],
    ...config["help.dialog.panes"],
    ...config.slash.menu.flatMap(({ cmds }) => cmds),
    ...config.ui.append!.flatMap(([, services]) => services),
  ]
  const unserved = await page.evaluate(keys => keys.filter(key => !(globalThis as any).ioc.maybe(key)), keys)
  // It keeps a place for a user's plug-in: Plorin itself makes dashboards by the type picker alone.
  expect(unserved).toEqual(["slash.commands:dashboard"])

  await page.evaluate(() => (globalThis as any).ioc("starred:toggle-current")())
  await page.getByRole("button", { name: "left bar" }).first().click()
  await expect
    .poll(() => page.locator("section > button[aria-expanded]").count())
    .toBe(config["left-bar"].sections.length)
})

test("every key of a phone's keyboard bar and more sheet has its control", async () => {
  const phone = await openPhone("@ a{b}", "android")
  onTestFinished(() => phone.outline.close())
  const { page } = phone

  await phone.tap("More")
  // These two wait for something unread.
  const keys = config["mobile-more.menu.groups"].flat().filter(key => key !== "updates" && key !== "mentions")
  // "undo-redo" has two entries.
  await expect.poll(() => page.locator("[role^=menuitem]").count()).toBe(keys.length + 1)
  await phone.tap("Expand all")

  await phone.edit("b")
  // By cells: "color" has two buttons.
  const controls = page.getByRole("toolbar").locator("> :has(button, [role=button])")
  await expect.poll(() => controls.count()).toBe(config["mobile-accessory:controls"].length)
})
