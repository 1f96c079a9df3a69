/*
 * Times typing and scrolling on an emulated phone, in the real page and in a bare one, and prints
 * both with their ratio. The phone is a second context in the browser that is already running, and
 * it takes over the login from the desktop context. The real page has to load and fall quiet
 * first, because the bare page is set up from the outline it keeps and from its number of rows.
 */
import { devices } from "playwright"
import { type Floor, openFloor, scrollBoth } from "./floor"
import { type MeasuredPage, openMeasured, untilQuiet } from "./measured-page"
import { printTable } from "./table"
import { withBrowser } from "./with-browser"

declare const floor: Floor

const ROWS = ".page .project"
const SLOWDOWN = 4

/** The touch layout on an emulated phone with a slow processor, beside a bare page on the same phone. */
export function benchTouch(size: number, runs: number): Promise<void> {
  return withBrowser(size, async ({ context: desktop, address }) => {
    const storageState = await desktop.storageState()
    const context = await desktop
      .browser()!
      .newContext({ ...devices["Pixel 7"], storageState, reducedMotion: "reduce" })
    const body = '<!doctype html><meta name="viewport" content="width=device-width"><title>Floor</title><body>'
    // Has to be in place before openFloor, so that the bare page can be answered from here.
    await context.route("**/floor", route => route.fulfill({ contentType: "text/html", body }))

    const real = await openMeasured(context, address)
    await real.page.waitForSelector(`${ROWS} .content`, { timeout: 120_000 })
    // The floor reads the outline that this start keeps, and the start's idle work must not count as a letter's.
    await real.page.waitForTimeout(4000)
    await untilQuiet(real.page, real.cdp)
    const bare = await openFloor(context, address, await real.page.locator(ROWS).count())
    // Set only now, so that both pages load at full speed. Both get the same rate, or the ratio
    // would mean nothing.
    for (const { cdp } of [real, bare]) await cdp.send("Emulation.setCPUThrottlingRate", { rate: SLOWDOWN })

    const leaf = real.page.locator(`${ROWS}.task`).first()
    await real.page.bringToFront()
    await leaf.locator("> .name > .content").tap({ position: { x: 1, y: 8 } })
    // Wherever the tap put the caret, the letters now go to the end of the text.
    await real.page.keyboard.press("End")
    await real.page.getByRole("toolbar").waitFor()
    // Opens the same item in the bare page, so that both type into the same text.
    await bare.page.evaluate(id => floor.edit(id), (await leaf.getAttribute("projectid"))!)
    const samples = []
    for (const [name, type] of Object.entries({ "a letter": press, "a letter of a composed word": compose })) {
      const [mine, theirs] = [await real.cost(runs, type(real)), await bare.cost(runs, type(bare))]
      samples.push({ name, runs: mine, floor: theirs, most: 1.8 })
    }
    for (const { page } of [real, bare]) await page.evaluate(() => (document.activeElement as HTMLElement).blur())

    const steps = await scrollBoth(real, bare, Math.max(10, runs / 2))
    samples.push({ name: "a scroll step", ...steps, most: 2 })
    printTable(`A phone with ${size.toLocaleString("en")} items, main thread time`, samples)
  })
}

const press =
  ({ page }: MeasuredPage) =>
  () =>
    page.keyboard.press("a")

/** As Android's keyboards type: the word grows, and after five letters a blank ends it. */
function compose({ cdp }: MeasuredPage) {
  let text = ""
  return () => {
    // Five calls grow the word from “b” to “bbbbb”, the sixth commits it with a blank, and the
    // seventh starts anew. So one run in six is a commit.
    if (text.length === 5) return cdp.send("Input.insertText", { text: `${text} ` }).finally(() => (text = ""))
    text += "b"
    return cdp.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length })
  }
}
