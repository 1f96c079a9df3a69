import type { BrowserContext, CDPSession, Page } from "playwright"
import { median } from "./table"

export const WARM_UP = 12
const FRAME = 1000 / 60

/** Milliseconds of the main thread, one a run, and the part of each that scripts took. */
export interface Times {
  runs: number[]
  script: number[]
}

/** Opens a page whose actions can be timed by what its main thread works. */
export async function openMeasured(context: BrowserContext, address: string) {
  const page = await context.newPage()
  await page.goto(address)
  const cdp = await context.newCDPSession(page)
  // The time of this thread alone: what else runs on the machine must not count.
  await cdp.send("Performance.enable", { timeDomain: "threadTicks" })
  /** The time of each run, the cost of measuring taken off. `after` puts things back and isn't measured. */
  const measure = async (runs: number, action: () => Promise<unknown>, after?: () => Promise<unknown>) => {
    // A page in the background gets no frames.
    await page.bringToFront()
    const idle: Busy[] = []
    for (let run = 0; run < 7; run++) idle.push(await busyTime(page, cdp, async () => {}))
    const net = (time: Busy, part: keyof Busy) => Math.max(0.01, time[part] - median(idle.map(each => each[part])))
    const times: Times = { runs: [], script: [] }
    // The browser compiles what runs often: the first runs would measure that.
    for (let run = runs > 1 ? -WARM_UP : 0; run < runs; run++) {
      const time = await busyTime(page, cdp, action)
      if (run >= 0) {
        times.runs.push(net(time, "task"))
        times.script.push(net(time, "script"))
      }
      await after?.()
      // At any moment between two frames. In step with them, one page would always pay for a frame more than the other.
      await page.waitForTimeout((after ? 40 : 5) + Math.random() * FRAME)
    }
    return times
  }
  const cost = async (...given: Parameters<typeof measure>) => (await measure(...given)).runs
  return { page, cdp, measure, cost }
}

export const taskTime = async (cdp: CDPSession): Promise<number> => (await busySoFar(cdp)).task

/** The styles and layouts that a script forces aren't in its time. */
interface Busy {
  task: number
  script: number
}

async function busySoFar(cdp: CDPSession): Promise<Busy> {
  const { metrics } = await cdp.send("Performance.getMetrics")
  const read = (name: string) => metrics.find(metric => metric.name === name)!.value * 1000
  return { task: read("TaskDuration"), script: read("ScriptDuration") }
}

async function busyTime(page: Page, cdp: CDPSession, action: () => Promise<unknown>): Promise<Busy> {
  const before = await busySoFar(cdp)
  await action()
  await nextFrame(page)
  const after = await busySoFar(cdp)
  return { task: after.task - before.task, script: after.script - before.script }
}

export const nextFrame = (page: Page) =>
  page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))))
