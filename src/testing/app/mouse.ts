import { isDeepStrictEqual } from "node:util"
import type { Locator, Page } from "playwright"

/** The name of an item on the page. */
export const nameOf = (page: Page, text: string): Locator =>
  page.locator(".page .name").filter({ has: page.getByText(text, { exact: true }) })

/** The place where an element comes to rest: rows glide when a list unfolds, which begins only some frames later. */
export async function boxAtRest(element: Locator): Promise<{ x: number; y: number; width: number; height: number }> {
  let box = await element.boundingBox()
  for (let unmoved = 0; unmoved < 3; ) {
    await element.page().evaluate(() => new Promise(requestAnimationFrame))
    const next = await element.boundingBox()
    unmoved = isDeepStrictEqual(next, box) ? unmoved + 1 : 0
    box = next
  }
  return box!
}

/** As voice control does: in one task the control gets the focus, and then the events of a mouse. */
export const pressByVoice = (control: Locator): Promise<void> =>
  control.evaluate(async element => {
    element.focus()
    for (const type of ["mousedown", "mouseup", "click"]) {
      // The page draws between them.
      await null
      element.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1 }))
    }
  })

/** Presses an item's bullet and pulls it far enough to start a drag. */
export async function grab(page: Page, text: string): Promise<void> {
  const bullet = await boxAtRest(nameOf(page, text).locator("> .bullet"))
  await page.mouse.move(bullet.x + 9, bullet.y + 9)
  await page.mouse.down()
  await page.mouse.move(bullet.x + 9, bullet.y + 14)
}

/** Carries the grabbed row so that its top edge lies on an item's name, `dx` px right of that item's edge. */
export async function carryBelow(page: Page, text: string, dx = 10): Promise<void> {
  const name = nameOf(page, text)
  const { x } = (await name.locator("..").boundingBox())!
  const { y, height } = await boxAtRest(name)
  await page.mouse.move(x + dx, y + height + 4, { steps: 2 })
}
