import type { BrowserContext, Page } from "playwright"
import type { ItemRecord } from "../src/doc/model/item-record"
import { type Floor, openFloor, scrollBoth, startFloor } from "./floor"
import { joined, nextFrame, openMeasured, type Times, taskTime, untilQuiet, WARM_UP } from "./measured-page"
import { addFeatures, makeOutline } from "./outline"
import { printTable, type Sample } from "./table"
import { withBrowser } from "./with-browser"

declare const floor: Floor

const ROWS = ".page .project"

/**
 * Measures the real page with an outline of any size, beside a bare page in the same browser that reads the same data
 * and draws the same rows. A time is what the main thread works: scripts, styles, layout and painting. The switches are
 * those of a new account, the left bar is open, and the pointer rests on a row.
 */
export function benchPage(size: number, runs: number): Promise<void> {
  return withBrowser(addFeatures(makeOutline(size)), async ({ context, address, outline }) => {
    await context.route("**/floor", route =>
      route.fulfill({ contentType: "text/html", body: "<!doctype html><title>Floor</title><body><p>Floor" }),
    )
    const bench = new PageBench(context, address, runs)
    await bench.keepOutline()
    await bench.start()
    for (const rows of [100, 1000]) await bench.edits(rows)
    await bench.farDown(Math.min(10_000, size / 2))
    await bench.jump()
    await bench.memory(outline)
    printTable(`The page with ${size.toLocaleString("en")} items, main thread time`, bench.samples)
  })
}

class PageBench {
  readonly samples: Sample[] = []

  constructor(
    private readonly context: BrowserContext,
    private readonly address: string,
    private readonly runs: number,
  ) {}

  /** The first start loads the outline from the service and keeps it. All others read what was kept. */
  async keepOutline() {
    const page = await this.context.newPage()
    await page.goto(this.address)
    await page.waitForSelector(`${ROWS} .content`, { timeout: 120_000 })
    // The bar stays open at later starts.
    await page.locator(".leftBarToggle").dispatchEvent("click")
    await page.waitForTimeout(4000)
    await page.close()
  }

  async start() {
    const mine: number[] = []
    const theirs: number[] = []
    for (let run = 0; run < Math.max(3, this.runs / 12); run++) {
      const { page, cdp } = await this.open("/floor")
      const before = await taskTime(cdp)
      await page.goto(this.address, { waitUntil: "commit" })
      // Not by Playwright's own waiting, which loads a program of its own into the page.
      await page.evaluate(async selector => {
        while (!document.querySelector(selector)) await new Promise(resolve => setTimeout(resolve, 10))
      }, `${ROWS} .content`)
      mine.push((await taskTime(cdp)) - before)
      const rows = await page.locator(ROWS).count()
      await page.close()

      const bare = await this.open("/floor")
      const bareBefore = await taskTime(bare.cdp)
      await bare.page.goto(`${this.address}/floor`)
      await bare.page.evaluate(`void (${startFloor})()`)
      await bare.page.evaluate(count => floor.start(count), rows)
      theirs.push((await taskTime(bare.cdp)) - bareBefore)
      await bare.page.close()
    }
    this.samples.push({ name: "start to first rows", runs: mine, floor: theirs, most: 3 })
  }

  /** After so many rows were scrolled through. The bare page keeps them all. */
  async edits(rows: number) {
    const real = await this.openOutline(rows)
    const { drawn } = real
    const leaf = await findRow(real.page, "task")
    const parent = await findRow(real.page, "open")
    const bare = await this.openFloor(drawn)
    const few = Math.max(5, this.runs / 4)
    const add = (name: string, most: number, mine: Times, theirs: number[]) =>
      this.samples.push({ name: `${name}, ${drawn} rows`, ...mine, floor: theirs, most })
    const press = (key: string) => () => real.page.keyboard.press(key)

    await focus(real.page, leaf)
    const letter = await real.measure(this.runs, press("a"))
    await real.page.waitForTimeout(800)
    const enter = await real.measure(few, press("Enter"), press("Control+z"))
    const tab = await real.measure(few, press("Tab"), press("Shift+Tab"))
    await focus(real.page, parent)
    const inside = await real.page.locator(`[projectid="${parent}"] .project`).count()
    const collapse: Times[] = []
    const expand: Times[] = []
    for (let run = 0; run < few + WARM_UP; run++) {
      collapse.push(await real.measure(1, press("Control+ArrowUp")))
      expand.push(await real.measure(1, press("Control+ArrowDown")))
    }
    // To a few rows, where breadcrumbs and history weigh most, and to as many as fill the window.
    const zooms = []
    for (const { id, most } of [
      { id: parent, most: 3 },
      { id: await ancestorOf(real.page, parent, 2), most: 2.5 },
    ]) {
      let count = 0
      const edit = () => real.page.locator(nameOf(id)).evaluate(name => name.focus({ preventScroll: true }))
      await edit()
      const times = await real.measure(few, press("Alt+ArrowRight"), async () => {
        count = await real.page.locator(ROWS).count()
        await real.page.goBack()
        await real.page.waitForSelector(".mainTreeRoot")
        // Coming back draws only the rows around the place.
        await scrollTo(real.page, 0)
        await scrollUntilDrawn(real.page, rows)
        await edit()
        await real.page.waitForTimeout(100)
      })
      zooms.push({ id, most, count, times })
    }
    await real.page.close()

    const { page } = bare
    const strike = (key: string) => () => page.keyboard.press(key)
    await page.evaluate(id => floor.edit(id), leaf)
    add("a letter", 1.7, letter, await bare.cost(this.runs, () => page.keyboard.press("a")))
    await page.evaluate(id => floor.onKey(() => floor.enter(id)), leaf)
    add("Enter", 2.5, enter, await bare.cost(few, strike("Enter")))
    await page.evaluate(id => floor.onKey(() => floor.indent(id)), leaf)
    add("Tab", 2.5, tab, await bare.cost(few, strike("Tab"), () => page.evaluate(id => floor.outdent(id), leaf)))
    const bareCollapse: number[] = []
    const bareExpand: number[] = []
    for (let run = 0; run < few + WARM_UP; run++) {
      await page.evaluate(id => floor.onKey(() => floor.collapse(id)), parent)
      bareCollapse.push(...(await bare.cost(1, strike("Control+ArrowUp"))))
      await page.evaluate(([id, count]) => floor.onKey(() => floor.expand(id, count)), [parent, inside] as const)
      bareExpand.push(...(await bare.cost(1, strike("Control+ArrowDown"))))
    }
    add("collapse", 2.5, joined(collapse.slice(WARM_UP)), bareCollapse.slice(WARM_UP))
    add("expand", 2, joined(expand.slice(WARM_UP)), bareExpand.slice(WARM_UP))
    for (const { id, most, count, times } of zooms) {
      await page.evaluate(([id, rows]) => floor.onKey(() => floor.zoom(id, rows)), [id, count] as const)
      const home = async () => {
        await page.evaluate(rows => floor.home(rows), drawn)
        await page.evaluate(id => floor.edit(id), id)
      }
      await home()
      add(`zoom to ${count} rows`, most, times, await bare.cost(few, strike("Alt+ArrowRight"), home))
    }
    await page.close()
  }

  /** Scrolls through many rows, then types there. */
  async farDown(rows: number) {
    const near = await this.openOutline(1)
    await focus(near.page, await findRow(near.page, "task"))
    const letterNear = await near.cost(this.runs, () => near.page.keyboard.press("a"))
    await near.page.close()

    const far = await this.openOutline(1)
    const bare = await this.openFloor(1)
    const ids = () =>
      far.page.evaluate(
        selector => [...document.querySelectorAll(selector)].map(row => row.getAttribute("projectid")!),
        ROWS,
      )
    this.samples.push({ name: "a scroll step", ...(await scrollBoth(far, bare, 20)), most: 2 })
    await bare.page.close()

    for (const seen = new Set<string>(); seen.size < rows; ) {
      await scrollTo(far.page, (await far.page.evaluate(() => scrollY)) + 2000)
      const before = seen.size
      for (const id of await ids()) seen.add(id)
      if (seen.size === before && (await far.page.evaluate(() => scrollY + innerHeight >= document.body.scrollHeight)))
        break
    }
    await far.page.waitForTimeout(1000)
    await focus(far.page, await findRow(far.page, "task"))
    const letterFar = await far.cost(this.runs, () => far.page.keyboard.press("a"))
    this.samples.push({ name: `a letter after ${rows} rows`, runs: letterFar, floor: letterNear, most: 3 })
    await far.page.close()
  }

  /** To the last row, past all the others. */
  async jump() {
    const { page, cost } = await this.openOutline(1)
    await focus(page, await findRow(page, "task"))
    const press = (key: string) => () => page.keyboard.press(key)
    const runs = await cost(Math.max(5, this.runs / 4), press("Control+End"), press("Control+Home"))
    this.samples.push({ name: "to the last row", runs })
    await page.close()
  }

  /** What the outline adds to the page's memory, without the texts themselves. */
  async memory(outline: ItemRecord[]) {
    let items = 0
    let texts = 0
    const waiting = [...outline]
    for (let item = waiting.pop(); item; item = waiting.pop()) {
      items += 1
      texts += (item.nm?.length ?? 0) + (item.no?.length ?? 0)
      waiting.push(...(item.ch ?? []))
    }
    const used = async (path: string, selector: string) => {
      const { page, cdp } = await this.open(path)
      await page.waitForSelector(selector, { timeout: 120_000 })
      await page.waitForTimeout(3000)
      await cdp.send("HeapProfiler.collectGarbage")
      const { usedSize } = await cdp.send("Runtime.getHeapUsage")
      await page.close()
      return usedSize
    }
    const bare = await used("/floor", "body")
    const full = await used("/", `${ROWS} .content`)
    const each = (full - bare - texts) / items / 1024
    this.samples.push({ name: "memory of an item", runs: [each], most: 0.5, unit: "KB" })
  }

  private async openOutline(rows: number) {
    const opened = await this.open("/")
    await opened.page.waitForSelector(`${ROWS} .content`, { timeout: 120_000 })
    await opened.page.waitForSelector(".leftBarPin")
    await untilQuiet(opened.page, opened.cdp)
    const drawn = await scrollUntilDrawn(opened.page, rows)
    await opened.page.mouse.move(550, 450)
    return { ...opened, drawn }
  }

  private async openFloor(rows: number) {
    const opened = await openFloor(this.context, this.address, rows)
    // The pointer rests on the rows here as well: the browser looks for what is under it after each change.
    await opened.page.mouse.move(550, 450)
    return opened
  }

  private open(path: string) {
    return openMeasured(this.context, this.address + path)
  }
}

async function scrollTo(page: Page, top: number) {
  await page.evaluate(top => window.scrollTo(0, top), top)
  await nextFrame(page)
}

/** Answers how many rows there were. Of a long page the far ones go once it is still, and that is how people use it. */
async function scrollUntilDrawn(page: Page, rows: number): Promise<number> {
  let drawn = 0
  for (let tries = 0; tries < 1000; tries++) {
    drawn = await page.locator(ROWS).count()
    if (drawn >= rows) break
    await page.evaluate(() => window.scrollBy(0, 2000))
    await nextFrame(page)
  }
  if (rows > 200) await page.waitForTimeout(1000)
  return drawn
}

/** The row nearest to the middle of the window that has another above it in its list. */
function findRow(page: Page, className: string): Promise<string> {
  return page.evaluate(name => {
    const distance = (row: Element) => Math.abs(row.getBoundingClientRect().top - innerHeight / 2)
    return [...document.querySelectorAll(`.page .project + .project.${name}`)]
      .map(row => ({ row, distance: distance(row) }))
      .reduce((nearest, other) => (other.distance < nearest.distance ? other : nearest))
      .row.getAttribute("projectid")!
  }, className)
}

/** The id of the row so many levels above another. */
function ancestorOf(page: Page, id: string, levels: number): Promise<string> {
  return page.locator(`[projectid="${id}"]`).evaluate((row: Element, levels) => {
    const above = (each: Element) => each.parentElement!.closest(".project:not(.root)") ?? each
    for (let level = 0; level < levels; level++) row = above(row)
    return row.getAttribute("projectid")!
  }, levels)
}

const nameOf = (id: string) => `.project[projectid="${id}"] > .name > .content`

const focus = (page: Page, id: string) => page.click(nameOf(id))
