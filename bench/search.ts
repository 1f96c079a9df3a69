/*
 * Times searches, the jump-to dialog and typing in the real page, and holds most figures against
 * cheaper work done in that same page. A rare word is first written into the outline and saved, so
 * that pages opened later load with it. The helpers that these pages call are left on their
 * globalThis, so openOutline has to run before a search and installFloor before searchFloor. Steps
 * in benchSearch build on each other: focus, an open list or a result left by one is what the next
 * one types into. The collected samples are printed together at the end.
 */
import type { BrowserContext, Page } from "playwright"
import { openMeasured, timeStamps, untilQuiet } from "./measured-page"
import { printTable, type Sample } from "./table"
import { withBrowser } from "./with-browser"

/**
 * These are globals of the page, used only inside functions that run there. The last two exist
 * once installSearchByBox and installFloor have run in that page.
 */
declare const ioc: (key: string) => any
declare const apphooks: { saveImmediately(): void; haveUnsavedChanges(): boolean }
declare const searchByBox: (text: string) => void
declare const searchFloor: (word: string) => number

const RARE = "zeppelin"
const FREQUENT = "river"
const TAG = "#river "
/** As a prefix it finds about half of all items. */
const HALF = "a"

/** Measures searches in the real page, beside a bare loop over the same texts. The pause for typing is left out. */
export function benchSearch(size: number, runs: number): Promise<void> {
  return withBrowser(size, async ({ context, address }) => {
    const few = Math.max(5, runs / 4)
    await plantRareWord(context, address)
    const { page, cdp, cost } = await openOutline(context, address)
    await page.evaluate(installFloor)
    await untilQuiet(page, cdp)
    const floor = await cost(few, () => page.evaluate(word => searchFloor(word), RARE))
    // Brings back the whole outline, so that the next query starts from the same state as the one
    // before.
    const leave = async () => {
      await searchToEnd(page, "")
      await page.waitForSelector(".page:not(.searching)")
      // The rows of the whole outline are counted again meanwhile.
      await page.waitForTimeout(200)
    }
    const samples: Sample[] = []

    const rare = await cost(few, () => searchToEnd(page, RARE), leave)
    samples.push({ name: "a rare word, walked and counted", runs: rare, floor, most: 3 })
    const first: number[] = []
    // A page can give only one first search, so each figure needs a page of its own: 60 runs open
    // five pages, and there are never fewer than three.
    for (let run = 0; run < Math.max(3, runs / 12); run++) {
      const fresh = await openOutline(context, address)
      first.push(...(await fresh.cost(1, () => searchToEnd(fresh.page, RARE))))
      await fresh.page.close()
    }
    samples.push({ name: "the same, first after a start", runs: first, floor, most: 6 })

    // Other pages were opened meanwhile, and browsers hold back animation frames in a page that is
    // hidden. watchSearch waits for such frames.
    await page.bringToFront()
    const gaps: number[] = []
    for (const query of [FREQUENT, TAG, HALF, "has:note"]) {
      const toRows: number[] = []
      for (let run = 0; run < few; run++) {
        const at = await timeStamps(page, () => page.evaluate(watchSearch, query))
        toRows.push(at("rows")[0]! - at("start")[0]!)
        const frames = at("frame")
        // slice(1) shifts the places by one, so frames[before] is the frame just before time.
        // Stamps at 0, 16 and 50 give gaps of 16 and 34.
        gaps.push(...frames.slice(1).map((time, before) => time - frames[before]!))
        await leave()
      }
      // The other two queries only add to the gaps between frames.
      if (query === FREQUENT || query === TAG)
        samples.push({ name: `“${query}”, to first rows`, runs: toRows, floor, most: 2 })
    }
    samples.push({ name: "longest stretch without a frame", runs: [Math.max(...gaps)], most: 50 })

    await page.keyboard.press("Control+k")
    // Each run adds the letter and then takes it away again with Backspace, so “ri” becomes “riv”
    // and every run starts from the same text.
    const jump = async (typed: string, letter: string) => {
      await page.fill(".dialog-box input", "")
      await typeIntoSwitcher(page, typed)
      const runs = await cost(
        few,
        () => typeIntoSwitcher(page, letter),
        () => typeIntoSwitcher(page, null),
      )
      samples.push({ name: `jump-to, “${typed}${letter}” to its list`, runs, floor, most: 2 })
    }
    await jump("ri", "v")
    await jump("river sto", "n")
    await page.keyboard.press("Escape")

    const letters = async (selector: string) => {
      await page.locator(selector).first().click()
      await page.waitForTimeout(500)
      return cost(runs, () => page.keyboard.press("a"))
    }
    const plain = await letters(".page .project.task > .name > .content")
    // "#summer" is all that the list holds with this letter and without it, so the list itself isn't drawn again.
    await page.keyboard.type(" #su")
    await page.waitForSelector(".autocompleteList", { state: "attached" })
    const press = (key: string) => () => page.keyboard.press(key)
    // The text goes from "#su" to "#sum" and back. The floor is the same kind of key press without
    // a list.
    const inTag = await cost(runs, press("m"), press("Backspace"))
    samples.push({ name: "a letter with the tag list open", runs: inTag, floor: plain, most: 2 })
    await page.keyboard.press("Space")
    await searchToEnd(page, HALF)
    // Read after searchToEnd, when the counter has the full number.
    const total = await page.evaluate(() => ioc("search:counter").total())
    // The search is still on, so the same selector now finds the first row of the result.
    const inResult = await letters(".page .project.task > .name > .content")
    samples.push({ name: `a letter in one of ${total} results`, runs: inResult, floor: plain, most: 2 })
    samples.push({ name: "a letter in the search box", runs: await letters("#srch-input"), floor: plain, most: 2 })
    await page.close()

    printTable(`Search with ${size.toLocaleString("en")} items, main thread time`, samples)
  })
}

async function openOutline(context: BrowserContext, address: string) {
  const opened = await openMeasured(context, address)
  await opened.page.waitForSelector(".page .project .content", { timeout: 120_000 })
  await opened.page.evaluate(installSearchByBox)
  await opened.page.waitForTimeout(3000)
  return opened
}

/** Into the deepest item of each branch at the top. */
async function plantRareWord(context: BrowserContext, address: string) {
  const { page } = await openOutline(context, address)
  await page.evaluate(word => {
    for (let item of ioc("item").root.children) {
      // Follows the first child at each level: in A > B > C the word goes to C. An item without
      // children gets it itself.
      while (item.children.length) item = item.children[0]
      ioc("item").edit(item, { name: `${item.name} ${word}` })
    }
    apphooks.saveImmediately()
  }, RARE)
  // Closing the page before the save is through could lose the word, and the rare search would
  // then find nothing.
  await page.waitForFunction(() => !apphooks.haveUnsavedChanges())
  await page.waitForTimeout(2000)
  await page.close()
}

/** As a paste into the box, with Enter in the place of the pause. */
function installSearchByBox() {
  const searchByBox = (text: string) => {
    const input = document.querySelector("#srch-input")!
    // Takes the prototype's setter, which goes past any value property that a script has put on
    // the input itself.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(input, text)
    input.dispatchEvent(new Event("input", { bubbles: true }))
    input.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }))
  }
  Object.assign(globalThis, { searchByBox })
}

/**
 * The texts are gathered once, so searchFloor times the bare loop alone. It lowers the texts but
 * not the word, which must come in lower case, and doesn't see later edits.
 */
function installFloor() {
  const texts: string[] = []
  ioc("item").root.forEachItemInSubtree((item: { nameInPlainText: string; noteInPlainText: string }) => {
    texts.push(item.nameInPlainText, item.noteInPlainText)
  })
  const searchFloor = (word: string) => {
    let found = 0
    for (const text of texts) if (text.toLowerCase().includes(word)) found += 1
    return found
  }
  Object.assign(globalThis, { searchFloor })
}

function searchToEnd(page: Page, query: string): Promise<void> {
  return page.evaluate(async text => {
    searchByBox(text)
    // Looks at the state right after Enter, so it counts on the search being marked as running by
    // then.
    while (ioc("search:ui:state").isSearchInProgress) await new Promise(resolve => setTimeout(resolve, 10))
  }, query)
}

/** Types letters, or Backspace, and waits until the list marks the field's last word. */
async function typeIntoSwitcher(page: Page, letters: string | null) {
  await (letters === null ? page.keyboard.press("Backspace") : page.keyboard.type(letters))
  await page.evaluate(async () => {
    const word = document.querySelector<HTMLInputElement>(".dialog-box input")!.value.split(" ").at(-1)
    // After “river ston” a mark must read exactly “ston”, so a list still marked for “sto” doesn't
    // count. The typed word needs a match, or the wait goes on without end.
    const isMarked = () => [...document.querySelectorAll(".switcherName b")].some(mark => mark.textContent === word)
    while (!isMarked()) await new Promise(resolve => setTimeout(resolve, 10))
  })
}

/** Runs in the page. The first rows count as there once they are laid out. */
async function watchSearch(query: string): Promise<void> {
  const frame = () => new Promise(requestAnimationFrame).then(() => console.timeStamp("frame"))
  await frame()
  // Puts the start into a task of its own, after the callbacks of that frame.
  await new Promise(resolve => setTimeout(resolve))
  console.timeStamp("start")
  const drawn = new Promise<void>(resolve => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector(".page .project.matches")?.getBoundingClientRect()) return
      console.timeStamp("rows")
      observer.disconnect()
      resolve()
    })
    // Watches attributes too, since a row that is already there may only gain the class.
    observer.observe(document.querySelector(".page")!, { subtree: true, childList: true, attributes: true })
  })
  searchByBox(query)
  // Some frames more: the rows are counted after the search has ended.
  for (let left = 10; left > 0; left -= ioc("search:ui:state").isSearchInProgress ? 0 : 1) await frame()
  await drawn
}
