import { expect, test } from "vitest"
import { openOutline } from "../../../testing/app/outline-page"

test("deleted items are restored to their place, deleted for good, and emptied", async () => {
  const outline = await openOutline("keep{<b>one</b>{x / y} / two / three|}")
  const { page } = outline
  const rows = page.locator(".trashRow")
  const openTrash = async () => {
    await page.getByRole("button", { name: "More", exact: true }).click()
    await page.getByRole("menuitem", { name: "Trash" }).click()
  }
  await outline.press("Control+Shift+Backspace Control+Shift+Backspace ArrowUp ArrowUp Control+Shift+Backspace")
  expect(await outline.served()).toBe("keep")

  await openTrash()
  const one = rows.filter({ hasText: "one" })
  await expect.poll(() => rows.count()).toBe(3)
  expect((await one.innerText()).replace(/\s+/g, " ").trim()).toBe("keep one x • y")

  await rows.filter({ hasText: "two" }).getByRole("button", { name: "Delete permanently" }).press("Enter")
  await page.getByRole("button", { name: "Delete forever" }).waitFor()
  await outline.press("Tab Enter")
  await expect.poll(() => rows.count()).toBe(2)

  await one.getByRole("button", { name: "Restore" }).click()
  await one.getByRole("link", { name: "Restored" }).click()
  await expect.poll(() => outline.show()).toMatch(/^keep\{@ .*one.*\{\|?x \/ y\}\}$/)

  await openTrash()
  await page.getByRole("button", { name: "Empty Trash" }).first().click()
  await page.getByRole("button", { name: "Yes, delete everything" }).click()
  await page.getByText("Your trash is empty").waitFor()
  await outline.reload()
  await openTrash()
  await page.getByText("Your trash is empty").waitFor()
  expect(await outline.served()).toContain("x / y")
  await outline.close()
})
