/*
 * Times edits, pastes, indents, deletions and rebuilds through a program started inside the real
 * page, then merges of changes that a second client pushes. The former go through a local
 * `measure`, which turns the returned times into two table rows; merges are timed from outside, as
 * the difference between two readings. All share one page, so later measurements meet what earlier
 * ones left behind.
 */
import type { Page } from "playwright"
import type { ItemRecord } from "../src/doc/model/item-record"
import { Client, edit } from "./client"
import { taskTime } from "./measured-page"
import { countDrawings, type ModelProgram, startModelProgram, type Times } from "./model-program"
import { makeOutline } from "./outline"
import { printTable, type Sample } from "./table"
import { withBrowser } from "./with-browser"

declare const model: ModelProgram
declare const counter: { drawings: number }

/** Measures changes of the outline in the real page, with its features, its storage and its drawing: script time only. */
export function benchModel(size: number, runs: number): Promise<void> {
  return withBrowser(size, async ({ context, address, outline }) => {
    const page = await context.newPage()
    await page.addInitScript(countDrawings)
    await page.goto(address)
    await page.waitForSelector(".page .project .content", { timeout: 120_000 })
    await page.waitForLoadState("networkidle")
    // The function travels as source text, so it can use nothing from this module's scope. `void`
    // drops its result, so `evaluate` doesn't wait for a promise it might return.
    await page.evaluate(`void (${startModelProgram})()`)

    const samples: Sample[] = []
    // May be a fraction: 100 runs give 8.33, and both loops that use it then make nine rounds.
    const few = Math.max(3, runs / 12)
    const measure = async (name: string, most: number | undefined, times: number, run: () => Promise<Times>) => {
      const results: Times[] = []
      for (let left = times; left > 0; left--) results.push(await run())
      samples.push({ name, runs: results.map(({ change }) => change), most })
      samples.push({ name: "… and drawing", runs: results.map(({ drawing }) => drawing) })
      // Waits outside the timed runs until the changes are saved, so that saving doesn't leak into
      // the next measurement.
      await page.waitForFunction(() => model.isSaved(), undefined, { timeout: 120_000 })
    }
    await measure("one edit", 1, runs, () => page.evaluate(() => model.edit()))

    const client = await Client.start(address)
    const merges: Merge[] = []
    for (let run = 0; run < few; run++) merges.push(await merge(page, client, outline, `Merge ${run}`))
    samples.push({ name: "merging 100 operations of others, drawn", runs: merges.map(({ time }) => time), most: 50 })
    samples.push({ name: "… in drawings", runs: merges.map(({ drawings }) => drawings), most: 1, unit: "" })

    const many = Math.round(Math.min(10_000, size / 10))
    const records = makeOutline(many, 2)
    await measure(`pasting ${many} items`, undefined, few, () => page.evaluate(list => model.paste(list), records))
    await measure(`indenting an item with ${many} below it`, 50, few, () => page.evaluate(() => model.indent()))
    const half = Math.round(size / 2)
    await measure(`deleting ${half} items`, undefined, few, () => page.evaluate(least => model.remove(least), half))
    await measure(`building ${size} items`, undefined, few, () => page.evaluate(() => model.build()))
    printTable(`The model with ${size.toLocaleString("en")} items, script time in the page`, samples)
  })
}

interface Merge {
  time: number
  drawings: number
}

/** Another page of the account pushes; this one hears of it, asks, merges and draws. */
async function merge(page: Page, client: Client, outline: ItemRecord[], name: string): Promise<Merge> {
  const cdp = await page.context().newCDPSession(page)
  await cdp.send("Performance.enable", { timeDomain: "threadTicks" })
  const measure = async () => ({ time: await taskTime(cdp), drawings: await page.evaluate(() => counter.drawings) })
  // Takes up to 100 ids from the third level. At least one has to exist there, as the loop below
  // waits for the last of them.
  const ids = outline.flatMap(item => item.ch!.flatMap(child => child.ch!.map(({ id }) => id))).slice(0, 100)
  const before = await measure()
  await client.push(ids.map(id => edit(id, name)))
  // The last id stands for the whole push: once it has the new name, the merge counts as arrived.
  // This needs a name that differs from the previous merge's, hence the run number in it.
  for (let tries = 0; (await page.evaluate(id => model.nameOf(id), ids.at(-1)!)) !== name; tries++) {
    if (tries === 100) throw new Error("The page hears of no change by others")
    await page.waitForTimeout(100)
  }
  await page.waitForTimeout(100)
  const after = await measure()
  await cdp.detach()
  return { time: after.time - before.time, drawings: after.drawings - before.drawings }
}
