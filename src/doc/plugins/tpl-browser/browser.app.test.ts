/*
 * Opens the template browser from the page's menu and checks loading, choosing, adding and
 * undoing. The list and the templates come from the service that the tested app talks to.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

const dialog = () => outline.page.getByRole("dialog")
const use = () => dialog().getByRole("button", { name: "Use this template" })

async function openBrowser() {
  await outline.page.locator(".header [aria-haspopup]").last().click()
  await outline.page.getByRole("menuitem", { name: "Use template" }).click()
}

test("says so when the list can't be loaded, and shows it once it can", async () => {
  // Fails the first request alone, so that opening the dialog a second time loads the list.
  await outline.page.route("**/api/g/pl", route => route.abort(), { times: 1 })
  await openBrowser()
  await dialog().getByText("There is no internet connection").waitFor()
  await outline.press("Escape")
  await openBrowser()
  await expect.poll(() => dialog().locator("[aria-pressed]").count()).toBeGreaterThanOrEqual(6)
  expect(await use().isDisabled()).toBe(true)
  // The second click must keep the card chosen and not release it.
  await dialog().getByText("Journal").click({ clickCount: 2 })
  expect(await use().isDisabled()).toBe(false)
  await outline.press("Escape")
})

test("a template is added to the page that is shown, also right after typing, and undone in one step", async () => {
  // "@" marks the page that is shown: the template has to go under "b", behind the "c" typed just
  // before.
  await outline.set("a / @ b{|}")
  await outline.press("'c'")
  await openBrowser()
  await dialog().getByText("Meeting notes").click()
  await use().click()
  await outline.page.getByRole("button", { name: "+ New Meeting" }).waitFor()
  await expect.poll(() => outline.page.locator(".root > .name .content").innerText()).toBe("Meeting notes")
  expect(await outline.served()).toMatch(/^a \/ b\{c \/ Meeting notes\{/)
  await outline.press("Control+z")
  await expect.poll(() => outline.served()).toBe("a / b{c}")
  // After the undo, typing goes on where it stopped, behind "c".
  await outline.press("'d'")
  expect(await outline.show()).toBe("a / @ b{cd|}")
})
