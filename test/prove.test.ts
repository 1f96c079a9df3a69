/*
 * Presses the delete keys in twelve rows one by one while requests to push_and_poll fail, reloads
 * or reopens the page after each, and prints what is left.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { Devices, openTab, crash } from "./devices"
import { OutlinePage } from "./outline-page"

let devices: Devices
beforeAll(async () => { devices = await Devices.open() })
afterAll(() => devices?.close())

test("last moment", { timeout: 60000 }, async () => {
  const a = await devices.add("ann@example.org")
  await a.set("x1 / x2 / x3 / x4 / x5 / x6 / x7 / x8 / x9 / x10 / x11 / x12 / jobs{a / b}")
  await a.served()
  // From here on these requests are aborted, so a change can't reach the service through them
  // before the page goes away.
  await a.context.route("**/push_and_poll", route => route.abort())
  const tab = await openTab(a.context, devices.service.address)
  void tab
  for (let i = 0; i < 12; i++) {
    const name = `x${i + 1}`
    // The pattern is anchored at both ends, as "x1" would also match x10, x11 and x12.
    await a.page.locator(".page .content", { hasText: new RegExp(`^${name}$`) }).click()
    await a.press("Control+Shift+Backspace")
    if (i % 2) await a.reload()
    else await a.reopen()
    console.log(i, i % 2 ? "reload" : "close", await a.page.evaluate(() => (globalThis as any).FULL_OFFLINE_ENABLED), await a.show())
  }
  await a.context.close()
})
