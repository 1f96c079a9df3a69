import { afterAll, beforeAll, expect, test } from "vitest"
import { Devices, openTab, crash } from "./devices"
import { OutlinePage } from "./outline-page"

let devices: Devices
beforeAll(async () => { devices = await Devices.open() })
afterAll(() => devices?.close())
const requests = ({ pathname }: URL) => !/^\/($|assets|media|global)/.test(pathname)

test("full", { timeout: 60000 }, async () => {
  const a = await devices.add("ann@example.org")
  await a.set("one / two|")
  await a.served()
  a.page.on("console", m => { if (m.type() === "error") console.log("C", m.type(), m.text()) })
  a.page.on("pageerror", e => console.log("ERR", e))
  await a.page.evaluate(() => { IDBObjectStore.prototype.put = () => { throw new DOMException("full", "QuotaExceededError") } })
  await a.press("Enter 'three'")
  await a.page.waitForTimeout(2000)
  await a.page.screenshot({ path: "/tmp/prove/full1.png" })
  console.log(await a.served())
  await a.page.keyboard.press("Escape")
  await a.page.waitForTimeout(500)
  await a.page.click("text=three")
  await a.press("End Enter 'four'")
  await a.page.waitForTimeout(1500)
  await a.page.screenshot({ path: "/tmp/prove/full2.png" })
  console.log(await a.served())
  await a.reload()
  await a.page.waitForTimeout(1000)
  await a.page.screenshot({ path: "/tmp/prove/full3.png" })
  console.log(await a.show())
  await a.context.close()
})

test("blocked", { timeout: 60000 }, async () => {
  for (const block of [
    () => { IDBFactory.prototype.open = () => { throw new DOMException("denied", "SecurityError") } },
    () => { IDBFactory.prototype.open = () => { throw new DOMException("denied", "SecurityError") }; Object.defineProperty(window, "localStorage", { get() { throw new DOMException("denied", "SecurityError") } }) },
    () => { Object.defineProperty(window, "localStorage", { get() { throw new DOMException("denied", "SecurityError") } }) },
  ]) {
    const a = await devices.add("ann@example.org")
    await a.context.addInitScript(block)
    a.page.on("console", m => { if (m.type() === "error") console.log("C", m.type(), m.text()) })
    a.page.on("pageerror", e => console.log("ERR", e))
    await a.page.reload()
    await a.page.waitForTimeout(2500)
    await a.page.screenshot({ path: `/tmp/prove/block${Math.random().toString().slice(2, 5)}.png` })
    await a.page.keyboard.press("Escape")
    await a.page.waitForTimeout(400)
    await a.page.mouse.click(400, 142)
    await a.press("'typed' Enter 'more'")
    console.log(await a.served(), await a.page.evaluate(() => (globalThis as any).FULL_OFFLINE_ENABLED))
    await a.page.screenshot({ path: `/tmp/prove/blocked${Math.random().toString().slice(2, 5)}.png` })
    await a.context.close()
  }
})
