import type { BrowserContext, CDPSession, Page } from "playwright"
import { median } from "./table"

export const WARM_UP = 12
const FRAME = 1000 / 60

/** Opens a page whose actions can be timed by what its main thread works. */
export async function openMeasured(context: BrowserContext, address: string) {
  const page = await context.newPage()
  await page.goto(address)
  const cdp = await context.newCDPSession(page)
  // The time of this thread alone: what else runs on the machine must not count.
  await cdp.send("Performance.enable", { timeDomain: "threadTicks" })
  /** The time of each run, the cost of measuring taken off. `after` puts things back and isn't measured. */
  const cost = async (runs: number, action: () => Promise<unknown>, after?: () => Promise<unknown>) => {
    // A page in the background gets no frames.
    await page.bringToFront()
    const idle: number[] = []
    for (let run = 0; run < 7; run++) idle.push(await busyTime(page, cdp, async () => {}))
    const times: number[] = []
    // The browser compiles what runs often: the first runs would measure that.
    for (let run = runs > 1 ? -WARM_UP : 0; run < runs; run++) {
      const time = await busyTime(page, cdp, action)
      if (run >= 0) times.push(Math.max(0.01, time - median(idle)))
      await after?.()
      // At any moment between two frames. In step with them, one page would always pay for a frame more than the other.
      await page.waitForTimeout((after ? 40 : 5) + Math.random() * FRAME)
    }
    return times
  }
  return { page, cdp, cost }
}

export async function taskTime(cdp: CDPSession): Promise<number> {
  const { metrics } = await cdp.send("Performance.getMetrics")
  return metrics.find(metric => metric.name === "TaskDuration")!.value * 1000
}

async function busyTime(page: Page, cdp: CDPSession, action: () => Promise<unknown>): Promise<number> {
  const before = await taskTime(cdp)
  await action()
  await nextFrame(page)
  return (await taskTime(cdp)) - before
}

export const nextFrame = (page: Page) =>
  page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))))
