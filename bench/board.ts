/*
 * Times a typed letter and a scroll step in the first and the last column of a board, and holds
 * both against a plain page of the same shape. `makePlan` builds both outlines, and `measure`
 * opens one in a new page and closes it again. The plain page's times become the floor in the
 * printed table. The measurements run one after another, so no two of these pages are open at
 * once.
 */
import type { Page } from "playwright"
import type { ItemRecord } from "../src/doc/model/item-record"
import { openMeasured } from "./measured-page"
import { makeOutline } from "./outline"
import { printTable } from "./table"
import { withBrowser } from "./with-browser"

const COLUMNS = 20
const CARDS = 500
const STEP = 700

/** Measures a board of 20 columns with 500 cards each, beside the same items as a plain page. */
export function benchBoard(_size: number, runs: number): Promise<void> {
  const board = { ...makePlan(1), metadata: { layoutMode: "board" } }
  const plain = makePlan(2)
  return withBrowser([board, plain], async ({ context, address }) => {
    const measure = async ({ id }: ItemRecord, scroller: string, prepare?: (page: Page) => Promise<unknown>) => {
      const { page, cost } = await openMeasured(context, `${address}/#/${id.slice(-12)}`)
      await page.waitForSelector(".project.root .task", { timeout: 120_000 })
      await page.waitForTimeout(3000)
      await prepare?.(page)
      // `.boardColumn > .children` matches every column, and `last` picks the final one, which
      // `prepare` has scrolled to by then.
      const box = page.locator(scroller).last()
      await box.locator(".task .content").nth(3).click()
      const letter = await cost(runs, () => page.keyboard.press("a"))
      await page.waitForTimeout(800)
      const element = (await box.elementHandle())!
      const scroll = await cost(8, () => element.evaluate((list, step) => list.scrollBy(0, step), STEP))
      await page.close()
      return { letter, scroll }
    }
    const floor = await measure(plain, "html")
    const near = await measure(board, ".boardColumn:first-child > .children")
    const far = await measure(board, ".boardColumn > .children", async page => {
      await page.locator(".board > .children").evaluate(strip => strip.scrollBy(strip.scrollWidth, 0))
      await page.waitForTimeout(1000)
    })
    printTable(
      `A board of ${COLUMNS} columns with ${CARDS} cards each, against a plain page`,
      Object.entries({ first: near, last: far }).flatMap(([column, { letter, scroll }]) => [
        { name: `a letter, ${column} column`, runs: letter, floor: floor.letter, most: 2 },
        { name: `a scroll step, ${column} column`, runs: scroll, floor: floor.scroll, most: 2 },
      ]),
    )
  })
}

function makePlan(seed: number): ItemRecord {
  const items = makeOutline(1 + COLUMNS * (1 + CARDS), seed)
  // The loop also visits what it appends, so the nested outline ends as one flat list with each
  // `ch` empty.
  for (const item of items) items.push(...item.ch!.splice(0))
  // Of 10,021 items, 20 become columns and 20 times 500 their cards. The one left over becomes the
  // root.
  const ch = items.splice(0, COLUMNS).map(column => ({ ...column, ch: items.splice(0, CARDS) }))
  return { ...items[0]!, ch }
}
