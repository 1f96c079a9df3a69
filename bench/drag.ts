/*
 * Measures two costs on the main thread: moving the pointer while an item is dragged, and typing
 * while the left bar lists 10,000 pages. The moves are held against a letter typed on the bare
 * page with as many rows, the left bar against the same page before the bar was opened. Both parts
 * start a browser of their own, one after the other, and their samples end in one table.
 */
import type { Page } from "playwright"
import { type Floor, openFloor } from "./floor"
import { nextFrame, openMeasured } from "./measured-page"
import { makeOutline } from "./outline"
import { printTable, type Sample } from "./table"
import { withBrowser } from "./with-browser"

declare const floor: Floor

const ROWS = ".page .project"
const TOP_LEVEL_ITEMS = 10_000

/** Measures a pointer move while an item is dragged, and what the open left bar adds to editing. */
export async function benchDrag(size: number, runs: number): Promise<void> {
  const samples = [...(await measureMoves(size, runs)), ...(await measureLeftBar(runs))]
  printTable(`Dragging among ${size.toLocaleString("en")} items, and the left bar, main thread time`, samples)
}

async function measureMoves(size: number, runs: number): Promise<Sample[]> {
  const samples: Sample[] = []
  await withBrowser(size, async ({ context, address }) => {
    // The bare page reads the outline from IndexedDB, which belongs to an origin. So it gets an
    // empty document under the app's own address.
    await context.route("**/floor", route => route.fulfill({ contentType: "text/html", body: "<!doctype html><body>" }))
    const { page, cost } = await openMeasured(context, address)
    await page.waitForSelector(`${ROWS} .content`, { timeout: 120_000 })
    // Until the outline is kept, for the bare page to read.
    await page.waitForTimeout(4000)

    for (const rows of [100, 1000]) {
      while ((await page.locator(ROWS).count()) < rows) {
        await page.evaluate(() => window.scrollBy(0, 2000))
        await nextFrame(page)
      }
      // Scrolling may draw more rows than asked for, so the bare page gets the real count.
      const drawn = await page.locator(ROWS).count()
      const id = await leafInTheMiddle(page)
      await page.locator(`[projectid="${id}"] > .name > .bullet`).hover()
      await page.mouse.down()
      // Up and down between the zones that scroll, to another row with every third move or so.
      let step = 0
      // The height moves by 9 pixels a step and stays between 250 and 650: step 1 gives 250 + |9 -
      // 400| = 641, step 44 gives 254, and step 45 turns back to 255.
      const moves = await cost(runs, () =>
        page.mouse.move(400 + (++step % 7), 250 + Math.abs(((step * 9) % 800) - 400)),
      )
      await page.keyboard.press("Escape")
      await page.mouse.up()

      const bare = await openFloor(context, address, drawn)
      await bare.page.mouse.move(550, 450)
      await bare.page.evaluate(id => floor.edit(id), id)
      const letter = await bare.cost(runs, () => bare.page.keyboard.press("a"))
      await bare.page.close()
      samples.push({ name: `a pointer move, ${drawn} rows`, runs: moves, floor: letter, most: 2 })
    }
  })
  return samples
}

/** Against the same page with the bar closed. */
async function measureLeftBar(runs: number): Promise<Sample[]> {
  const items = makeOutline(TOP_LEVEL_ITEMS)
  // The loop reaches the items it appends, so all of them end up side by side at the top level,
  // without children.
  for (const item of items) items.push(...(item.ch?.splice(0) ?? []))
  const samples: Sample[] = []
  await withBrowser(items, async ({ context, address }) => {
    const { page, cost } = await openMeasured(context, address)
    await page.waitForSelector(`${ROWS} .content`, { timeout: 120_000 })
    await page.waitForTimeout(3000)
    const press = (key: string) => () => page.keyboard.press(key)
    const measure = async () => {
      await page.locator(`[projectid="${await leafInTheMiddle(page)}"] > .name > .content`).click()
      const letter = await cost(runs, press("a"))
      await page.waitForTimeout(800)
      // Control+z runs as `after`: it takes back the new row without being timed, so the outline
      // doesn't grow from run to run. 60 runs give 30 here, and fewer than 10 still give 5.
      return { letter, enter: await cost(Math.max(5, runs / 2), press("Enter"), press("Control+z")) }
    }
    // Has to come before the click that opens the bar, as both measurements use the same page.
    const closed = await measure()
    await page.getByLabel("Open the left bar").click()
    await page.waitForTimeout(500)
    const open = await measure()
    samples.push(
      { name: "a letter, bar of 10,000 pages", runs: open.letter, floor: closed.letter },
      { name: "Enter, bar of 10,000 pages", runs: open.enter, floor: closed.enter },
    )
  })
  return samples
}

const leafInTheMiddle = (page: Page) =>
  page.evaluate(() => {
    // Positions count from the top of the window, so this finds the first leaf below its upper
    // third, however far the page is scrolled.
    const leaves = [...document.querySelectorAll(".page .project.task")]
    return leaves.find(row => row.getBoundingClientRect().top > innerHeight / 3)!.getAttribute("projectid")!
  })
