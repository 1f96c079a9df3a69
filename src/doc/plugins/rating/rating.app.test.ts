/*
 * Moves the page's clock forward to check when the rating dialog shows and that it doesn't come
 * back.
 */
import { expect, onTestFinished, test } from "vitest"
import { openOutline } from "../../../testing/app/outline-page"

test("a device that starts from its stored outline is asked once, after ten days and after the weekly report", async () => {
  const outline = await openOutline("a")
  onTestFinished(() => outline.close())
  const dialogs = async () => {
    await outline.reload()
    return outline.page.getByRole("dialog").allInnerTexts()
  }
  expect(await dialogs()).toEqual([])

  await outline.page.clock.setSystemTime(Date.now() + 11 * 86_400_000)
  await outline.reload()
  // The weekly report comes first after the jump and holds the rating back, so it takes another
  // start to see it.
  await outline.page.getByText("Your past week").waitFor()
  await outline.reload()
  await outline.page.getByText("What do you think of Plorin?").waitFor()
  // `dialogs` reloads by itself, so this looks at a fresh start with the mark already stored.
  expect(await dialogs()).toEqual([])
})
