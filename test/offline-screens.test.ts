/*
 * Checks what happens to screens that are loaded on demand when the connection or their files are
 * missing. The first test waits until the files have been fetched ahead of use, goes offline and
 * opens the screens. The second makes the files unavailable and reads the messages. Each test
 * opens its own page and closes it at the end, even after a failure, because both change the
 * network.
 */
import { expect, onTestFinished, test } from "vitest"
import { openOutline } from "../src/testing/app/outline-page"

test("export, settings and help open for the first time while offline", async () => {
  const outline = await openOutline("milk")
  onTestFinished(() => outline.close())
  const { page } = outline
  const files = (await page.locator("meta[name=on-demand-files]").getAttribute("content"))!.split(" ")
  expect(files.join()).not.toMatch(/guide|welcome|mobile|plorin|libraries/)
  // Every listed file must have been requested before the connection is cut, otherwise the dialogs
  // would have nothing to open from.
  await page.waitForFunction(
    files => files.every(file => performance.getEntriesByName(`${location.origin}/${file}`).length),
    files,
  )

  await outline.context.setOffline(true)
  for (const [entry, sign] of [
    ["Export all", "milk"],
    ["Settings", "Appearance"],
    ["Help", "Commands"],
  ] as const) {
    await page.getByRole("button", { name: "More" }).click()
    await page.getByRole("menuitem", { name: entry }).click()
    await page.getByRole("dialog").getByText(sign).first().waitFor()
    await page.keyboard.press("Escape")
    // The old dialog has to be gone, or the next round could find its text in the wrong one.
    await page.getByRole("dialog").waitFor({ state: "detached" })
  }
})

test("a page whose screens are gone since an update asks for a reload, and offline for the connection", async () => {
  const outline = await openOutline("milk")
  onTestFinished(() => outline.close())
  const { page } = outline
  // Answers as a server does that no longer has the dialog files.
  await page.route(/assets\/.*-dialog/, route => route.fulfill({ status: 404 }))
  const open = async (entry: string) => {
    await page.getByRole("button", { name: "More" }).click()
    await page.getByRole("menuitem", { name: entry }).click()
  }
  await open("Settings")
  await page.getByText("The settings could not be loaded. Please reload the page.").waitFor()
  await outline.context.setOffline(true)
  await open("Help")
  const failure = page.getByText("The help could not be loaded. Please check your connection and try again.")
  await failure.waitFor()
  // Trash opens in spite of the missing files and connection, and the earlier message disappears.
  await open("Trash")
  await page.getByRole("dialog").waitFor()
  await failure.waitFor({ state: "detached" })
})
