import { expect, onTestFinished, test } from "vitest"
import { openOutline } from "../../../testing/app/outline-page"
import { openPhone } from "../../../testing/app/phone"
import { shareFirstItem } from "../../../testing/app/shared-list"

const poll = <T>(read: () => Promise<T>) => expect.poll(read, { timeout: 15_000 })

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
})
