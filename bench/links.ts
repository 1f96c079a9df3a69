import { openMeasured } from "./measured-page"
import { printTable, type Sample } from "./table"
import { withBrowser } from "./with-browser"

/** Measures a letter typed between "[[" and "]]", beside a plain letter in the same row. */
export function benchLinks(size: number, runs: number): Promise<void> {
  return withBrowser(size, async ({ context, address }) => {
    const { page, cost } = await openMeasured(context, address)
    await page.locator(".page .project.task > .name > .content").first().click({ timeout: 120_000 })
    await page.waitForTimeout(3000)
    const press = (key: string) => () => page.keyboard.press(key)
    const letter = (key: string) => cost(runs, press(key), press("Backspace"))
    await page.keyboard.press("End")
    const floor = await letter("a")
    const samples: Sample[] = []

    await page.keyboard.type(" [[river")
    await page.waitForSelector(".locationEntry b", { timeout: 120_000 })
    // A blank adds no word: the picker reads the text again, and its list stays as it is.
    samples.push({ name: "a letter with “[[” open, same list", runs: await letter("Space"), floor, most: 2 })
    await page.keyboard.type(" sto")
    samples.push({ name: "the same with a search and a new list", runs: await letter("n"), floor })
    await page.close()

    printTable(`Links with ${size.toLocaleString("en")} items, main thread time`, samples)
  })
}
