/*
 * Creates an item on one of two devices opened for "ann" and expects both outlines to match once
 * the world is calm, printing logs on the way.
 */
import { expect, test } from "vitest"
import { World } from "./world"

test("two devices", async () => {
  const world = await World.open()
  let a: any
  const w = world as any
  const origFirst = w.clock.first.bind(w.clock)
  let k = 0
  // The clock calls `first` through `this`, so this replacement is used; only calls 201 to 209 are
  // printed.
  w.clock.first = () => { const e = origFirst(); if (++k > 200 && k < 210) console.log(k, w.clock.now, e?.at, String(e?.run).slice(0, 200)); return e }
  // Runs on real time, so it prints before the 8000 ms limit even if virtual time stands still.
  setTimeout(() => console.log("STUCK", w.devices.length, w.clock.now, w.clock.events.size, w.serviceLog, world.devices.map(d => d.log.slice(-15))), 5000)
  try {
    a = await world.device("ann")
    const b = await world.device("ann")
    let n = 0
    const real = world.clock.after.bind(world.clock)
    // Counts from here on, so opening the devices uses up none of the 3000.
    world.clock.after = (d: number, r: any) => {
      if (++n > 3000) throw new Error("loop")
      return real(d, r)
    }
    const id = a.page.create("None", 0, "milk")
    await world.calm()
    console.log(a.log.join("\n").slice(-3000))
    console.log(id, a.page.outline(), b.page.outline())
    expect(b.page.outline()).toBe(a.page.outline())
  } catch (e) {
    console.log(world.serviceLog, world.devices[0]?.log.join("\n").slice(-6000))
    throw e
  }
  await world.close()
}, 8000)
