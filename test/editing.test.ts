import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "./outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a{b|} / c")
})
afterAll(() => outline?.close())

test("first", async () => {
  expect(await outline.show()).toBe("a{b|} / c")
  console.log(await outline.client.show())
  await outline.press("Enter 'x' Tab")
  console.log(await outline.show(), await outline.mistakes())
  const t = performance.now()
  await outline.set("@ a <b>b</b> // no|te{b / + c{d}} / e")
  console.log(performance.now() - t)
  console.log(await outline.show(), await outline.mistakes())
  console.log(performance.now() - t)
  console.log(await outline.served())
  await outline.page.screenshot({ path: "/tmp/keys/a.png" })
})
