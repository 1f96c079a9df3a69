/*
 * Drives the Custom CSS dialog in a real page through a failed save, a good one, a reload and a
 * removal. The sheet hides the body, so one computed style tells whether it is applied, and the
 * dialog has to stay usable despite it.
 */
import { expect, onTestFinished, test } from "vitest"
import { openOutline } from "../../../testing/app/outline-page"

test("a saved sheet applies at once and at the next start, and can be removed even if it hides everything", async () => {
  const outline = await openOutline("a")
  onTestFinished(() => outline.close())
  const { page } = outline
  const open = () => page.evaluate(`ioc("dialogs").show("dialogs:custom-css")`)
  const isHidden = () => page.evaluate(() => getComputedStyle(document.body).display === "none")
  const broken = "body { display: none !important }"

  await open()
  await page.getByRole("textbox", { name: "Custom CSS" }).fill(broken)
  // The closing `0` keeps the evaluated string from yielding the function just assigned, which
  // Playwright would call.
  await page.evaluate(`ioc("user.storage-sync").set = () => Promise.reject(new Error("Full")); 0`)
  await page.getByRole("button", { name: "Save" }).click()
  await page.getByText("🐞 Error: Full").waitFor()
  await page.evaluate(`delete ioc("user.storage-sync").set`)
  // The failed save has kept the typed text, so nothing is filled in again.
  await page.getByRole("button", { name: "Save" }).click()
  await expect.poll(isHidden).toBe(true)

  await outline.served()
  await page.reload()
  await expect.poll(isHidden).toBe(true)
  await open()
  await page.getByText("✅ CSS is saved").waitFor()
  await outline.press("Escape")
  await expect.poll(isHidden).toBe(true)

  await open()
  await page.getByRole("button", { name: "Remove" }).click()
  await outline.press("Escape")
  await outline.served()
  // Removing stores an empty text under the same id; the entry itself stays in the list.
  expect((await outline.client.data()).rootProjectMetadata.customCss).toEqual({ all: [{ _id: "default", text: "" }] })
  expect(await isHidden()).toBe(false)
})
