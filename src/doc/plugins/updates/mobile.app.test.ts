import { expect, onTestFinished, test } from "vitest"
import { openOutline } from "../../../testing/app/outline-page"
import { openPhone } from "../../../testing/app/phone"
import { shareFirstItem } from "../../../testing/app/shared-list"

const { poll } = expect

test("on a phone a swipe marks an update read without completing it, and ends the hint for good", async () => {
  const ann = await openOutline("list{milk / eggs}")
  const bob = await openPhone("own", "iphone")
  onTestFinished(() => bob.outline.close().then(() => ann.close()))
  await shareFirstItem(ann, bob.outline)
  const { page } = bob
  const names = () => page.locator(".root .project > .name > .content").allTextContents()
  const hints = () => page.locator(".swipe-right-example").count()

  await bob.tap("More")
  await bob.tap("All updates")
  await poll(names).toEqual(["list", "milk", "eggs"])
  expect(await hints()).toBe(1)
  await bob.swipe("eggs", 150)
  await poll(names).toEqual(["list", "milk"])
  expect(await hints()).toBe(0)

  await bob.outline.served()
  await bob.outline.reload()
  await poll(names).toEqual(["list", "milk"])
  expect(await hints()).toBe(0)
  await bob.tap("Mark as read")
  await poll(names).toEqual([])

  await bob.tap("Clear the search")
  await bob.name("list").locator(".expand").tap()
  await bob.edit("milk")
  await bob.outline.press("'!'")
  await poll(() => ann.client.show()).toBe("list{milk! / eggs}")

  // A tapped mention can be answered.
  const { user } = await bob.outline.client.data()
  await ann.page.evaluate(id => {
    const rows = [...document.querySelectorAll<any>(".page .name > .content")]
    const { item } = rows.find(({ textContent }) => textContent.includes("eggs")).editor
    ;(globalThis as any)
      .ioc("item")
      .edit(item, { name: `<mention class="mention" id="${id}" by="0" ts="0"> </mention> eggs?` })
  }, user.id)
  await bob.name("eggs?").waitFor()
  await page.evaluate(() => void (location.hash = "#?q=%40%3Ame%20is%3Aunread"))
  await page.getByRole("toolbar", { name: "Unread mentions" }).waitFor()
  await bob.edit("eggs?")
  await page.getByRole("button", { name: "tap to comment" }).tap()
  await page.locator(".comment .content:focus").waitFor()
  await bob.outline.press("'six'")
  await poll(() => ann.client.show()).toContain("six")
})
