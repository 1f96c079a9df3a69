/*
 * Walks through the whole program in one test, started by its own command in an installation made
 * for it: signing up, writing, searching, a board, an upload, sharing with a second account, a
 * stop and a second start. Each step builds on the outline the former ones left, so their order is
 * fixed. Script errors of all three watched pages gather in one list that must be empty at the
 * end.
 */
import type { Page } from "playwright"
import sharp from "sharp"
import { expect, onTestFinished, test } from "vitest"
import { addressOf, Installation, signUpByForm } from "../src/testing/app/command"
import { carryBelow, grab, nameOf } from "../src/testing/app/mouse"
import { launchBrowser, press } from "../src/testing/app/outline-page"

/**
 * The selector narrows which rows are read, such as the board's columns. Trimming matters because
 * some names are typed with a space at the end.
 */
const names = async (page: Page, rows = ".children .project") =>
  (await page.locator(`.page ${rows} > .name > .content`).allTextContents()).map(name => name.trim())

async function writeAfter(page: Page, name: string, text: string) {
  await nameOf(page, name).locator("> .content").click()
  await page.keyboard.press("End")
  await page.keyboard.type(text)
}

/**
 * Types only the first five letters, as in " /Uploa" for "Upload file", then picks the entry with
 * the exact name.
 */
async function slash(page: Page, name: string, command: string) {
  await writeAfter(page, name, ` /${command.slice(0, 5)}`)
  await page.getByRole("menuitem", { name: command, exact: true }).click()
}

/**
 * The natural width is 0 until the picture has loaded, so the right width shows that its data
 * arrived and not just its element.
 */
const pictureWidth = (page: Page) =>
  page.locator(".page img[src^='/store/']").evaluate((picture: HTMLImageElement) => picture.naturalWidth)

test("from the first start to the second, with nothing but keys and mouse", async () => {
  const installation = new Installation()
  // Registered at once, so the installation is removed even when a later step fails.
  onTestFinished(() => installation.remove())
  const errors: string[] = []
  // Registering a listener returns the page itself, so this can wrap the expression that opens
  // one.
  const watch = (page: Page) => page.on("pageerror", error => errors.push(`${error.stack}`))

  const first = installation.start("npm", ["start", "--silent"])
  const address = await addressOf(first)
  const ann = watch(await installation.window())
  await signUpByForm(ann, "ann@example.org")

  // The first guide ends with the caret on an empty line of its page.
  await ann.locator("#guideTooltip > span").waitFor()
  expect(await names(ann, ".root")).toEqual(["Welcome to Plorin"])
  // Tab goes one level deeper and Shift+Tab one back. With the next line this gives Trip{Pack{tent
  // #gear / map} / Done{boots #gear}}.
  await press(ann, "'Trip' Enter Tab 'Pack' Enter Tab 'tent #gear ' Enter 'map' Enter Shift+Tab")
  await press(ann, "'Done' Enter Tab 'boots #gear '")
  // The bullet makes Trip the root of the page, so from here on names gives only what is below it.
  await nameOf(ann, "Trip").locator("> .bullet").click()
  await expect.poll(() => names(ann)).toEqual(["Pack", "tent #gear", "map", "Done", "boots #gear"])

  await ann.locator("#srch-input").click()
  await ann.keyboard.type("#gear")
  // Four rows show for two matches, because Pack and Done stay as the parents of the rows found.
  await expect.poll(() => names(ann)).toEqual(["Pack", "tent #gear", "Done", "boots #gear"])
  await ann.getByText("2 matching nodes.").waitFor()
  await ann.keyboard.press("Escape")
  await expect.poll(() => names(ann)).toContain("map")

  await slash(ann, "Trip", "Board")
  await expect.poll(() => names(ann, ".boardColumn")).toEqual(["Pack", "Done"])
  await grab(ann, "map")
  await carryBelow(ann, "Done")
  await ann.mouse.up()
  await expect.poll(() => names(ann, ".boardCard")).toEqual(["tent #gear", "map", "boots #gear"])
  // The list of all cards reads the same before and after the move, so only the cards within Done
  // prove that map changed columns.
  const inDone = ".boardColumn:has(> .name :text-is('Done')) .boardCard"
  await expect.poll(() => names(ann, inDone)).toEqual(["map", "boots #gear"])

  const picture = await sharp({ create: { width: 120, height: 80, channels: 3, background: "teal" } })
    .png()
    .toBuffer()
  // The wait for the file chooser must begin before the click that opens it, or the event could be
  // missed.
  const [chooser] = await Promise.all([ann.waitForEvent("filechooser"), slash(ann, "map", "Upload file")])
  await chooser.setFiles({ name: "route.png", mimeType: "image/png", buffer: picture })
  await expect.poll(() => pictureWidth(ann)).toBe(120)

  await ann.getByRole("button", { name: "Share", exact: true }).click()
  const dialog = ann.getByRole("dialog")
  await dialog.getByRole("switch", { name: "Share via secret link" }).click()
  await dialog.getByRole("button", { name: "Access by the link" }).click()
  // Bob needs the right to edit, as he renames a column later.
  await ann.getByRole("menuitem", { name: /^Can edit/ }).click()
  const link = await dialog.getByLabel("Secret link", { exact: true }).inputValue()
  await ann.keyboard.press("Escape")
  // The outline has to be stored before Bob opens the link.
  await saved(ann)

  // The second account lives in an ordinary browser.
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const bob = watch(await browser.newPage())
  await bob.goto(address)
  await signUpByForm(bob, "bob@example.org")
  await bob.locator("#guideTooltip > span").waitFor()
  await saved(bob)
  await bob.goto(link)
  await bob.getByRole("button", { name: "Follow this doc" }).click()
  await bob.waitForURL(/:\d+\/#\/\w+$/)
  await expect.poll(() => pictureWidth(bob)).toBe(120)
  await writeAfter(bob, "Pack", " first")
  await expect.poll(() => names(ann, ".boardColumn")).toEqual(["Pack first", "Done"])

  // Ann closes the window in the middle of a word, and Bob writes on while there is no service.
  await writeAfter(ann, "Done", " alrea")
  await ann.close()
  // Closing the window must also end the command, and with code 0.
  expect(await first.code).toBe(0)
  // This is typed with the service down, so until the second start it exists only in Bob's open
  // page.
  await writeAfter(bob, "Pack first", "!")

  // The port must be the old one, because Bob's page stays open and knows only that address.
  await addressOf(installation.start("npm", ["start", "--silent"], { PLORIN_PORT: new URL(address).port }))
  const again = watch(await installation.window())
  for (const page of [again, bob]) {
    // Both pages must end up with Ann's half word and Bob's offline "!". The long timeout leaves
    // Bob's page time to find the service again.
    await expect.poll(() => names(page, ".boardColumn"), { timeout: 90_000 }).toEqual(["Pack first!", "Done alrea"])
    expect(await names(page, ".boardCard")).toEqual(["tent #gear", "map", "boots #gear"])
    await expect.poll(() => pictureWidth(page)).toBe(120)
  }
  expect(errors).toEqual([])
})

/**
 * Waits until the page itself reports that nothing is left to save.
 */
const saved = (page: Page) => page.waitForFunction(() => !(globalThis as any).apphooks.haveUnsavedChanges())
