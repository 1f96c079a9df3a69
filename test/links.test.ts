import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
  await outline.context.route("https://elsewhere.test/**", route => route.fulfill({ body: "elsewhere" }))
})
afterAll(() => outline?.close())

const link = (href: string) => `see <a href="${href}">there</a>`
const click = () => outline.page.click("text=there")

test("a link to an item zooms into it, and takes the letters typed before along", async () => {
  await outline.set("target{x}")
  const { address } = outline.client
  const short = (await outline.id("target")).slice(-12)
  await outline.press("Control+End Enter")
  await outline.page.evaluate(
    ([name]) => {
      const item = (document.activeElement as any).editor.item
      ;(globalThis as any).ioc("undo").batch.sync(() => item.applyLocalEdit(name))
    },
    [link(`${address}/#/${short}`)] as const,
  )
  await outline.press("End 'yz'")
  await click()
  await expect.poll(() => outline.page.title()).toContain("target")
  expect(await outline.show()).toContain("</a>yz")
})

test("a link to an item that is gone says so, stays, and can be taken away", async () => {
  await outline.set(`@ page{${link(`${outline.client.address}/#/0123456789ab`)}}`)
  await click()
  await outline.page.click("text=Unlink")
  expect(await outline.show()).toContain("@ page{see there")
})

test("any other address opens in a window of its own", async () => {
  await outline.set(link("https://elsewhere.test/a?b=1#c"))
  const [page] = await Promise.all([outline.context.waitForEvent("page"), click()])
  await page.waitForLoadState()
  expect(await page.innerText("body")).toBe("elsewhere")
  expect(await page.evaluate(() => opener)).toBeNull()
  await page.close()
})

test("an address that may start any program is shown first, and a script never runs", async () => {
  await outline.set(link("steam://run/1"))
  await click()
  await outline.page.waitForSelector("text=steam://run/1")
  await outline.page.keyboard.press("Escape")
  await outline.set(link("data:text/html,<script>opener.hacked=1</script>"))
  await click()
  expect(outline.context.pages()).toHaveLength(1)
})

test("a file is neither opened nor asked about", async () => {
  await outline.set(link("file:///etc/passwd"))
  await click()
  await outline.show()
  expect(await outline.page.getByText("Open this link?").count()).toBe(0)
  expect(outline.context.pages()).toHaveLength(1)
})
