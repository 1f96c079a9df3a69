/*
 * Times how the page counts, lists and clears the changes of another user, and how much such a
 * change adds to a remote edit. The private outline has to be counted first, because the edits
 * pushed after it are in every page opened from then on. openOutline holds a page back until its
 * own count equals the expected one. A single page then serves the remaining series, in which
 * searches are cleared and markings undone between runs. No sample has a floor, so the limits are
 * plain milliseconds.
 */
import type { BrowserContext } from "playwright"
import { featureTime } from "../src/doc/collaboration/feature-time"
import type { ItemRecord } from "../src/doc/model/item-record"
import { Client } from "./client"
import { nextFrame, openMeasured, timeStamps, untilQuiet, WARM_UP } from "./measured-page"
import { median, printTable, type Sample } from "./table"
import { withBrowser } from "./with-browser"

declare const ioc: (key: string) => any

const UNREAD = 2000
const OTHER_USER = 999

/** Measures an outline in which another user has edited 2,000 items, spread evenly over it. */
export function benchUpdates(size: number, runs: number): Promise<void> {
  return withBrowser(size, async ({ context, address, outline }) => {
    const few = Math.max(5, runs / 4)
    const ids = idsOf(outline)
    const samples: Sample[] = [
      { name: "counting a private outline", runs: await countAfterStarts(context, address, 0) },
    ]

    // With 100,000 ids every 50th is taken, which makes 2,000. Rounding up can give fewer: 5,000
    // ids take every third, 1,667 in all. Later steps therefore use unread.length and not UNREAD.
    const unread = ids.filter((_, place) => place % Math.ceil(ids.length / UNREAD) === 0)
    const client = await Client.start(address)
    await client.push(unread.map(id => ({ ...editByOther(id, true), undo_data: {} })))
    samples.push({
      name: "counting at the start",
      runs: await countAfterStarts(context, address, unread.length),
      most: 150,
    })

    const { page, cdp, cost } = await openOutline(context, address, unread.length)
    await untilQuiet(page, cdp)
    // Each run pops one id, so no item is edited twice; a second edit would find the same name
    // already there. 60 runs take the last 280 ids for 120 edits and the warm-up, with some to
    // spare for the unread ones filtered out.
    const read = ids.slice(-3 * runs - 100).filter(id => !unread.includes(id))
    let edits = 0
    // By turns, without a stamp and with one: from one series to the next the machine varies by more than the limit.
    const times = await cost(2 * runs, () =>
      page.evaluate(
        operation => void ioc("item").root.projectTree.operationRunner.applyOperations([operation]),
        editByOther(read.pop()!, edits++ % 2 === 1),
      ),
    )
    // edits also counted the warm-up, whose times aren't in the list, so places are shifted by
    // WARM_UP. If that is odd, times[0] belongs to a stamped edit.
    const isStamped = (run: number) => (WARM_UP + run) % 2 === 1
    const floor = median(times.filter((_, run) => !isStamped(run)))
    const stamped = times.filter((_, run) => isStamped(run))
    // With a median of 3.0 ms without a stamp, a stamped edit of 3.4 ms counts as 0.4. Single
    // values can fall below zero.
    samples.push({ name: "a remote edit, more than without", runs: stamped.map(time => time - floor), most: 1 })

    const toRows: number[] = []
    for (let run = 0; run < few; run++) {
      const at = await timeStamps(page, () => page.evaluate(openUpdatesView))
      toRows.push(at("rows")[0]! - at("start")[0]!)
      await page.evaluate(() => ioc("search").search(""))
      await page.waitForTimeout(300)
    }
    samples.push({ name: "“is:unread”, to first rows", runs: toRows, most: 100 })

    await page.evaluate(openUpdatesView)
    // Marking starts from the finished result, so that no run also pays for the search.
    await page.waitForFunction(() => !ioc("search:ui:state").isSearchInProgress)
    const markAll = () => page.evaluate(() => document.querySelector<HTMLElement>(".root .commentHoverButton")!.click())
    const undo = async () => {
      await page.waitForSelector(".caughtUp")
      // Makes the items unread again, so that the next run has as many to mark.
      await page.evaluate(() => ioc("undo").undo())
      await nextFrame(page)
    }
    samples.push({ name: "marking all read", runs: await cost(few, markAll, undo), most: 100 })
    await page.close()

    printTable(`Updates with ${size.toLocaleString("en")} items, ${unread.length} of them unread`, samples)
  })
}

/**
 * Goes through all levels, each item before its children; an item without ch counts as a leaf.
 */
const idsOf = (items: ItemRecord[]): string[] => items.flatMap(({ id, ch = [] }) => [id, ...idsOf(ch)])

function editByOther(projectid: string, isStamped: boolean) {
  const value = { by: OTHER_USER, ts: featureTime.toFeatureTimestamp() - 1 }
  // The two kinds of edit differ only in this patch, so the difference in time is the stamp's.
  const metadataPatches = isStamped ? [{ op: "add", path: ["changes", "et"], value }] : []
  const data = { projectid, name: "What the other one wrote", metadataPatches, metadataInversePatches: [] }
  return { type: "edit", data, client_timestamp: 60 }
}

async function openOutline(context: BrowserContext, address: string, unread: number) {
  const opened = await openMeasured(context, address)
  await opened.page.waitForSelector(".page .project .content", { timeout: 120_000 })
  // The count must match exactly, and is 0 for the private outline. Otherwise the wait runs into
  // its timeout and the benchmark fails.
  await opened.page.waitForFunction(
    count => ioc("item").root.featured("updates").updatesCountToShow() === count,
    unread,
  )
  await opened.page.waitForTimeout(3000)
  return opened
}

/** The start's own count can't be told from the rest of it, so each fresh page is made to count once more. */
async function countAfterStarts(context: BrowserContext, address: string, unread: number): Promise<number[]> {
  const times: number[] = []
  for (let run = 0; run < 3; run++) {
    const { page } = await openOutline(context, address, unread)
    const at = await timeStamps(page, () => page.evaluate(countAnew))
    times.push(at("counted")[0]! - at("start")[0]!)
    await page.close()
  }
  return times
}

function countAnew() {
  const { root } = ioc("item")
  // Moves the bound that the count starts from, so that there is something to count anew. This
  // happens before the first stamp and isn't timed.
  ioc("undo").batch.sync(() => root.setMetadata((metadata: any) => (metadata.searchForChangesAfter -= 1)))
  console.timeStamp("start")
  root.featured("updates").updatesCountToShow()
  console.timeStamp("counted")
}

/** Runs in the page. The first rows count as there once they are laid out. */
function openUpdatesView(): Promise<void> {
  console.timeStamp("start")
  const drawn = new Promise<void>(resolve => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector(".page .annotations, .page .chunkBar")?.getBoundingClientRect()) return
      console.timeStamp("rows")
      observer.disconnect()
      resolve()
    })
    observer.observe(document.querySelector(".page")!, { subtree: true, childList: true })
  })
  // Called once the observer is watching, so that rows drawn during the call are noticed too.
  ioc("search").search("is:unread")
  return drawn
}
