import type { BrowserContext, CDPSession, Page } from "playwright"
import { median } from "./table"

export const WARM_UP = 12
const FRAME = 1000 / 60

/** Milliseconds of the main thread, one a run, and the part of each that scripts took. */
export interface Times {
  runs: number[]
  script: number[]
}

export const joined = (all: Times[]): Times => ({
  runs: all.flatMap(times => times.runs),
  script: all.flatMap(times => times.script),
})

export type MeasuredPage = Awaited<ReturnType<typeof openMeasured>>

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
    // What comes off each run must be as well known as the runs, and the first after a switch of pages are dearer.
    const idle: Busy[] = []
    for (let run = -3; run < Math.max(7, runs); run++) {
      const time = await busyTime(page, cdp, async () => {})
      if (run >= 0) idle.push(time)
    }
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

/** Waits until the work that follows a start is over: it would be taken for the cost of measuring, and taken off. */
export async function untilQuiet(page: Page, cdp: CDPSession): Promise<void> {
  for (let tries = 0; tries < 60; tries++) {
    const before = await taskTime(cdp)
    await page.waitForTimeout(1000)
    if ((await taskTime(cdp)) - before < 3) return
  }
}

/**
 * For moments in the middle of the page's work, when it can't be asked: how many milliseconds its main thread had worked
 * at each `console.timeStamp` of the action, by label.
 */
export async function timeStamps(page: Page, action: () => Promise<unknown>): Promise<(label: string) => number[]> {
  const browser = page.context().browser()!
  await browser.startTracing(page, { categories: ["devtools.timeline"] })
  await action()
  const events: TraceEvent[] = JSON.parse(String(await browser.stopTracing())).traceEvents
  return label => {
    const stamps = events.filter(({ name, args }) => name === "TimeStamp" && args.data?.message === label)
    if (!stamps.length || stamps.some(({ tts }) => !tts)) throw new Error(`The trace has no thread time for “${label}”`)
    return stamps.map(({ tts }) => tts / 1000).sort((a, b) => a - b)
  }
}

interface TraceEvent {
  name: string
  /** The thread's own clock, in microseconds. */
  tts: number
  args: { data?: { message?: string } }
}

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
