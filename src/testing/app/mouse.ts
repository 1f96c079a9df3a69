import type { Locator, Page } from "playwright"

/** The name of an item on the page. */
export const nameOf = (page: Page, text: string): Locator =>
  page.locator(".page .name").filter({ has: page.getByText(text, { exact: true }) })

/** Presses an item's bullet and pulls it far enough to start a drag. */
export async function grab(page: Page, text: string): Promise<void> {
  const bullet = (await nameOf(page, text).locator("> .bullet").boundingBox())!
  await page.mouse.move(bullet.x + 9, bullet.y + 9)
  await page.mouse.down()
  await page.mouse.move(bullet.x + 9, bullet.y + 14)
}

/** Carries the grabbed row so that its top edge lies on an item's name, `dx` px right of that item's edge. */
export async function carryBelow(page: Page, text: string, dx = 10): Promise<void> {
  const name = nameOf(page, text)
  const { x } = (await name.locator("..").boundingBox())!
  const { y, height } = (await name.boundingBox())!
  await page.mouse.move(x + dx, y + height + 4, { steps: 2 })
}
