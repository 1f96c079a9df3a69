/*
 * Colours two texts of a shared list from the page of its link, and expects the page to remember
 * the last colour while the owner's item gets no such metadata.
 */
import { expect, onTestFinished, test } from "vitest"
import { openOutline, openPage } from "../../testing/app/outline-page"
import { shareFirstItem } from "../../testing/app/shared-list"

test("on the page of a link a setting holds, but isn't written into the owner's item", async () => {
  const [owner, guest] = [await openOutline("list{ab / cd}"), await openOutline("own")]
  onTestFinished(async () => {
    await owner.close()
    await guest.close()
  })
  const { token } = await shareFirstItem(owner, guest)
  guest.page = await openPage(guest.context, `${guest.client.address}/s/list/${token}`)
  await guest.page.locator(".page .content", { hasText: "ab" }).click()
  // The first time it asks for the colour, the second time it repeats it.
  await guest.press("End Shift+Home Control+Shift+H Enter")
  await guest.page.locator(".page .content", { hasText: "cd" }).click()
  // Without Enter no colour is picked: cd turns red only if the page still knows the first choice.
  await guest.press("End Shift+Home Control+Shift+H")

  // The wait comes first: before the guest's edits have arrived, a missing setting would prove
  // nothing.
  await expect.poll(() => owner.client.show()).toContain('c-red">cd')
  const [list] = (await owner.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren
  expect(list.metadata?.latestColor).toBeUndefined()
})
