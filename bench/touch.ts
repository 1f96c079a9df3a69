import { type BrowserContext, devices } from "playwright"
import { startFloor } from "./floor"
import { openMeasured, untilQuiet, WARM_UP } from "./measured-page"
import { printTable } from "./table"
import { withBrowser } from "./with-browser"

declare const floor: { start(rows: number): Promise<void>; edit(id: string): void; append(ids: string[]): void }

const ROWS = ".page .project"
const SLOWDOWN = 4
const STEP = 700

/** The touch layout on an emulated phone with a slow processor, beside a bare page on the same phone. */
export function benchTouch(size: number, runs: number): Promise<void> {
  return withBrowser(size, async ({ context: desktop, address }) => {
    const storageState = await desktop.storageState()
    const context = await desktop
      .browser()!
      .newContext({ ...devices["Pixel 7"], storageState, reducedMotion: "reduce" })
    const body = '<!doctype html><meta name="viewport" content="width=device-width"><title>Floor</title><body>'
    await context.route("**/floor", route => route.fulfill({ contentType: "text/html", body }))

    const real = await openMeasured(context, address)
    await real.page.waitForSelector(`${ROWS} .content`, { timeout: 120_000 })
    // The floor reads the outline that this start keeps, and the start's idle work must not count as a letter's.
    await real.page.waitForTimeout(4000)
    await untilQuiet(real.page, real.cdp)
    const ids = () => real.page.locator(ROWS).evaluateAll(rows => rows.map(row => row.getAttribute("projectid")!))
    const bare = await openFloor(context, address, (await ids()).length)
    for (const { cdp } of [real, bare]) await cdp.send("Emulation.setCPUThrottlingRate", { rate: SLOWDOWN })

    const leaf = real.page.locator(`${ROWS}.task`).first()
    await real.page.bringToFront()
    await leaf.locator("> .name > .content").tap({ position: { x: 1, y: 8 } })
    await real.page.keyboard.press("End")
    await real.page.getByRole("toolbar").waitFor()
    await bare.page.evaluate(id => floor.edit(id), (await leaf.getAttribute("projectid"))!)
    const samples = []
    for (const [name, type] of Object.entries({ "a letter": press, "a letter of a composed word": compose })) {
      const [mine, theirs] = [await real.cost(runs, type(real)), await bare.cost(runs, type(bare))]
      samples.push({ name, runs: mine, floor: theirs, most: 1.5 })
    }
    for (const { page } of [real, bare]) await page.evaluate(() => (document.activeElement as HTMLElement).blur())

    const steps = { name: "a scroll step", runs: [] as number[], floor: [] as number[], most: 2 }
    let known = new Set(await ids())
    for (let step = -WARM_UP; step < Math.max(10, runs / 2); step++) {
      const time = await real.cost(1, () => real.page.evaluate(by => void window.scrollBy(0, by), STEP))
      const all = await ids()
      const fresh = all.filter(id => !known.has(id))
      known = new Set(all)
      if (!fresh.length) continue
      const scroll = ([list, by]: readonly [string[], number]) => {
        floor.append(list)
        window.scrollBy(0, by)
      }
      const bareTime = await bare.cost(1, () => bare.page.evaluate(scroll, [fresh, STEP] as const))
      if (step < 0) continue
      steps.runs.push(...time)
      steps.floor.push(...bareTime)
    }
    printTable(`A phone with ${size.toLocaleString("en")} items, main thread time`, [...samples, steps])
  })
}

type Measured = Awaited<ReturnType<typeof openMeasured>>

const press =
  ({ page }: Measured) =>
  () =>
    page.keyboard.press("a")

/** As Android's keyboards type: the word grows, and after five letters a blank ends it. */
function compose({ cdp }: Measured) {
  let text = ""
  return () => {
    if (text.length === 5) return cdp.send("Input.insertText", { text: `${text} ` }).finally(() => (text = ""))
    text += "b"
    return cdp.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length })
  }
}

async function openFloor(context: BrowserContext, address: string, rows: number) {
  const opened = await openMeasured(context, `${address}/floor`)
  await opened.page.evaluate(`(${startFloor})()`)
  await opened.page.evaluate(count => floor.start(count), rows)
  return opened
}
