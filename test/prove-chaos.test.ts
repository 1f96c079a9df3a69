/*
 * Plays random edits, undos, lost connections, reloads and crashes on several devices of one
 * account, and expects that all end with the same outline. A seed fixes the choices, and each step
 * is logged so that a failure can be read. After the steps all devices go online and are compared
 * with each other and the service until they agree or time runs out. A new device and a restarted
 * one then have to show the same.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { crash, Devices, openTab } from "./devices"
import { OutlinePage } from "./outline-page"

let devices: Devices
beforeAll(async () => {
  devices = await Devices.open()
})
afterAll(() => devices?.close())

/**
 * Returns numbers from 0 up to but not including 1, the same row for the same seed. The state is
 * kept to 32 bits, and >>> 0 makes the result positive before it is divided by 2 ** 32.
 */
const random = (seed: number) => () => {
  seed = (seed + 0x6d2b79f5) | 0
  let t = Math.imul(seed ^ (seed >>> 15), 1 | seed)
  t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t
  return ((t ^ (t >>> 14)) >>> 0) / 4294967296
}
/**
 * SEEDS=3,7 runs two tests, with the seeds 3 and 7.
 */
const seeds = (process.env.SEEDS ?? "1").split(",").map(Number)
const steps = Number(process.env.STEPS ?? 60)

test.each(seeds)("seed %s", { timeout: 300_000 }, async seed => {
  const next = random(seed)
  const pick = <T>(list: T[]): T => list[Math.floor(next() * list.length)]!
  // Each seed has its own account, so one run doesn't find the outline of another.
  const email = `chaos${seed}@example.org`
  const log: string[] = []
  const errors: string[] = []
  const a = await devices.add(email)
  const b = await devices.add(email)
  const c = await devices.add(email)
  // The tab lives in the browser context of a and shares its storage and connection. That is why
  // neither of the two is taken offline or crashed below.
  const tab = new OutlinePage(a.context, await openTab(a.context, devices.service.address), a.client)
  const all: Record<string, OutlinePage> = { a, b, c, tab }
  const listen = (name: string, page: OutlinePage) => {
    page.page.on("pageerror", e => errors.push(`${name}: ${e.stack}`))
    page.page.on("console", m => {
      const text = m.text()
      // Failed requests are expected while a device is offline, so they don't count as errors.
      if (m.type() === "error" && !/Failed to load resource|net::/.test(text))
        errors.push(`${name} console: ${text.slice(0, 600)}`)
    })
  }
  for (const [name, page] of Object.entries(all)) listen(name, page)
  await a.set(
    "one{two / three{four / a{b{c / d} / e}}} / five / six{seven / eight{nine / x1 / x2 / x3}} / ten{y1 / y2{y3 / y4}} / eleven / twelve",
  )
  await a.served()
  let count = 0
  const offline = new Set<string>()
  const rowKeys = [
    "Tab",
    "Shift+Tab",
    "Enter",
    "Enter 'N'",
    "'T'",
    "End Enter 'N'",
    "Home 'T'",
    "Alt+Shift+ArrowUp",
    "Alt+Shift+ArrowDown",
    "Control+Enter",
    "Backspace",
    "Delete",
    "Control+Space",
    "Shift+Enter 'T'",
    "End Backspace Backspace",
    "Shift+ArrowDown Tab",
    "Shift+ArrowDown Control+Shift+Backspace",
    "Control+Shift+ArrowUp",
    "Control+Shift+ArrowDown",
  ]
  for (let step = 0; step < steps; step++) {
    const name = pick(["a", "a", "b", "b", "c", "c", "tab"])
    const device = all[name]!
    // Below 0.7 come keys in a row, below 0.82 undo and redo, below 0.88 the connection, below
    // 0.93 a reload or crash, and above that a wait. What a device may not do falls through: 0.85
    // reloads a, and 0.9 makes an offline b wait.
    const kind = next()
    try {
      if (kind < 0.7) {
        const rows = await device.page.locator(".page .project .name .content").all()
        const visible = rows.slice(1)
        if (!visible.length) {
          log.push(`${name} no rows`)
          continue
        }
        const place = Math.floor(next() * visible.length)
        // The count grows with each row step, even if the keys hold neither mark, because the
        // arguments are worked out anyway. The first step can type n1 or t1.
        const keys = pick(rowKeys).replace("'N'", `'n${++count}'`).replace("'T'", `'t${count}'`)
        log.push(`${name} row ${place}: ${keys}`)
        await visible[place]!.evaluate((content: any) => {
          content.focus()
          getSelection()!.collapse(content, 0)
        })
        await device.press(keys)
      } else if (kind < 0.82) {
        const keys = pick(["Control+z", "Control+z Control+z", "Control+y", "Control+z Control+z Control+z Control+y"])
        log.push(`${name}: ${keys}`)
        await device.press(keys)
      } else if (kind < 0.88 && name !== "tab" && name !== "a") {
        // delete tells whether the name was in the set, so one line both asks and switches the
        // device back.
        if (offline.delete(name)) {
          log.push(`${name} online`)
          await device.context.setOffline(false)
        } else {
          offline.add(name)
          log.push(`${name} offline`)
          await device.context.setOffline(true)
        }
      } else if (kind < 0.93 && !offline.has(name)) {
        const how = pick(["reload", "crash"])
        log.push(`${name} ${how}`)
        if (how === "crash" && name !== "tab" && name !== "a") {
          await device.page.waitForTimeout(600)
          await crash(device)
          // The new page goes into the same object, so the entry in all stays valid.
          device.page = await openTab(device.context, devices.service.address)
        } else if (name === "tab") {
          await device.served()
          await device.reload()
        } else await device.reload()
        // The page opened after a crash has no listeners yet.
        listen(name, device)
      } else {
        const time = Math.floor(next() * 900)
        log.push(`wait ${time}`)
        await device.page.waitForTimeout(time)
      }
    } catch (error) {
      console.log(log.join("\n"), errors.join("\n"))
      throw error
    }
  }
  // A device left offline could never agree with the others.
  for (const name of offline) await all[name]!.context.setOffline(false)
  const deadline = Date.now() + 25_000
  let shown: Record<string, string> = {}
  for (;;) {
    // Leaves the row being edited, on every round, before the texts are read.
    for (const device of Object.values(all)) await device.page.evaluate(() => (document.activeElement as any)?.blur())
    shown = {}
    for (const [name, device] of Object.entries(all))
      shown[name] = (await device.show()).replace(/\|/g, "").replace(/\+ /g, "").replace(/\* /g, "")
    shown.service = (await a.client.show()).replace(/\+ /g, "")
    const busy = await Promise.all(Object.values(all).map(d => d.page.evaluate("apphooks.haveUnsavedChanges()")))
    if (!busy.includes(true) && new Set(Object.values(shown)).size === 1) break
    if (Date.now() > deadline) {
      // This extra entry equals no outline, so the set below has more than one value and the test
      // fails, even if all the texts agree.
      shown.busy = busy.join()
      break
    }
    await a.page.waitForTimeout(200)
  }
  const mistakes = (await Promise.all(Object.values(all).map(async d => d.mistakes()))).flat()
  // A device that joins now knows only what the service has kept, while the reloaded b shows what
  // it comes back with after a restart.
  const fresh = await devices.add(email)
  shown.fresh = (await fresh.show()).replace(/\+ /g, "")
  await b.reload()
  shown.restarted = (await b.show()).replace(/\+ /g, "")
  const ok = new Set(Object.values(shown)).size === 1 && !mistakes.length && !errors.length
  if (!ok) console.log(seed, log.join("\n"), "\n", shown, mistakes, [...new Set(errors)].slice(0, 8).join("\n"))
  else console.log(seed, shown.fresh)
  for (const device of [a, b, c, fresh]) await device.context.close()
  expect(ok).toBe(true)
})
