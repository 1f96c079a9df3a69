/*
 * Runs a list of cases in the browser, each on two pages, and puts the times of the second page
 * beside those of the first. One outline holds the pages of all cases, and a page is reached by
 * the end of its id. On each page a case may prepare, then its measured step and its restoring
 * step are repeated under a time limit. Small builders make the outlines, and helpers such as
 * `change` and `typing` supply the steps.
 */
import type { Page } from "playwright"
import type { ItemRecord } from "../src/doc/model/item-record"
import { generateGuid } from "../src/org/util/guid"
import { openMeasured } from "./measured-page"
import { printTable, type Sample } from "./table"
import { withBrowser } from "./with-browser"

/** The page's services by key. */
declare const ioc: (key: string) => any
declare const PL: any

/** The larger outline of a pair has so many times the items of the smaller one. */
const GROWTH = 4
/** What grows with the outline takes 4 times as long, what grows with its square 16 times. */
const MOST = 8
/**
 * In milliseconds, for all the runs on one page together, not for each.
 */
const TOO_LONG = 60_000

interface Case {
  name: string
  /** Two pages: the time that the second takes is divided by that of the first. */
  pages: [ItemRecord, ItemRecord]
  /**
   * The highest ratio, `MOST` if left out. Pairs of equal size but different content set their
   * own, since growth says nothing about them.
   */
  most?: number
  prepare?(page: Page, record: ItemRecord): Promise<unknown>
  act(page: Page, record: ItemRecord): Promise<unknown>
  /** Puts things back. It isn't measured. */
  after?(page: Page, record: ItemRecord): Promise<unknown>
}

/** Measures outlines that people tie together by mirrors, wide boards and very long texts, at two sizes each. */
export async function benchOdd(_size: number, runs: number): Promise<void> {
  const records = cases.map(({ name, pages }) => item(name, pages))
  await withBrowser(records, async ({ context, address }) => {
    // At least one run: 100 runs give 8, while 5 would round to 0.
    const few = Math.max(1, Math.round(runs / 12))
    const samples: Sample[] = []
    for (const { name, pages, most = MOST, prepare, act, after } of cases) {
      const [floor, times] = [[], []] as [number[], number[]]
      for (const [place, record] of pages.entries()) {
        const { page, cost } = await openMeasured(context, address + addressOf(record))
        await page.waitForSelector(".page .project .content", { timeout: 120_000 })
        await page.waitForTimeout(3000)
        await prepare?.(page, record)
        const measured = cost(
          few,
          () => act(page, record),
          async () => {
            await after?.(page, record)
            await page.waitForTimeout(100)
          },
        )
        ;(place ? times : floor).push(...(await answered(name, measured)))
        await page.close()
      }
      samples.push({ name, runs: times, floor, most })
    }
    printTable(`Odd outlines, each beside one a quarter as large, main thread time`, samples)
  })
}

/** A walk through mirrors of each other may never end. */
async function answered<T>(name: string, result: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  // This promise can only reject. The race doesn't stop a page that hangs; it lets an error with
  // the name of the case end the wait.
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`No end of “${name}”`)), TOO_LONG)
  })
  // Clearing the timer keeps it from holding the process open for the rest of the minute once the
  // result is in.
  return Promise.race([result, late]).finally(() => clearTimeout(timer))
}

const item = (nm: string, ch: ItemRecord[] = [], more: Partial<ItemRecord> = {}): ItemRecord => ({
  id: generateGuid(),
  nm,
  ch,
  ...more,
})
const many = <T>(count: number, make: (index: number) => T) => Array.from({ length: count }, (_, index) => make(index))
const atTwoSizes = (size: number, make: (size: number) => ItemRecord): Case["pages"] => [
  make(size),
  make(size * GROWTH),
]

function mirrorOf(original: ItemRecord): ItemRecord {
  // The link is kept on both sides: the mirror names its original, and the original lists the ids
  // of its mirrors. So each call changes the original too.
  const mirror = item("", [], { metadata: { mirror: { originalId: original.id, isMirrorRoot: true } } })
  // Creates the list for the first mirror, and later calls add to it. An original that brings
  // metadata of its own must already have `mirror` in it.
  original.metadata ??= { mirror: { mirrorRootIds: {} } }
  Object.assign((original.metadata.mirror as { mirrorRootIds: object }).mirrorRootIds, { [mirror.id]: true })
  return mirror
}

const plainList = (size: number) =>
  item("Plain", [
    item(
      "List",
      many(size, index => item(`Item ${index}`)),
    ),
  ])
function mirrorList(size: number): ItemRecord {
  const original = item("Original")
  return item("Mirrors", [
    original,
    item(
      "List",
      many(size, () => mirrorOf(original)),
    ),
  ])
}

/** Each of the lists holds mirrors of the four after it, so every one is inside every other. */
function tiedLists(size: number): ItemRecord {
  const lists = many(size, list =>
    item(
      `List ${list}`,
      many(16, index => item(`Task ${list}-${index}`)),
    ),
  )
  for (const [place, list] of lists.entries()) {
    // The remainder closes the ring: of 20 lists, the one at place 18 gets mirrors of 19, 0, 1 and
    // 2. With 5 lists these are all the others; with fewer, a list would hold a mirror of itself.
    // `unshift` puts the mirrors above the 16 tasks.
    for (let next = 1; next <= 4; next++) list.ch!.unshift(mirrorOf(lists[(place + next) % size]!))
  }
  return item("Lists", lists)
}

/** The first item is a place to go to and come back from. */
const board = (size: number) =>
  item("Page", [
    item("Aside"),
    item(
      "Board",
      many(size, column =>
        item(
          `Column ${column}`,
          many(20, card => item(`Card ${column}-${card}`)),
        ),
      ),
      {
        metadata: { layoutMode: "board" },
      },
    ),
  ])
const longNote = (size: number) => item("Long note", [], { no: "Some words that make a long line.\n".repeat(size) })
const links = (size: number) =>
  item(many(size, index => `<a href="https://example.org/${index}">link ${index}</a>`).join(" "))

type Change = "duplicate" | "delete" | "complete" | "open" | "close" | "export"

/** Changes the zoomed item's last child, or all below the item. */
const change = (what: Change) => (page: Page, record: ItemRecord) =>
  page.evaluate(
    ([id, what]) => {
      // Runs inside the page, where nothing of this module's scope exists, so the id and the kind
      // of change come in as arguments.
      const zoomed = ioc("item").root.projectTree.getItemById(id)
      const list = zoomed.children.at(-1)
      if (what === "export") {
        // Once is over before the clock has moved.
        for (let time = 0; time < 100; time++) PL.exportOPML([PL.currentItem()])
        return
      }
      if (what === "open" || what === "close") {
        // As the menu does it: the model alone wouldn't be drawn, and its time is next to nothing.
        ioc(`more-menu.view.${what === "open" ? "expand" : "collapse"}-all`).onSelect()
        return
      }
      // One batch for the whole change, since the `undo` that takes it back is called just once.
      ioc("undo").batch.sync(() => {
        if (what === "duplicate") zoomed.duplicateUnder([list], 0)
        else if (what === "delete") list.applyLocalDelete()
        else for (const item of list.children) item.applyLocalComplete()
      })
    },
    [record.id, what] as const,
  )
const undo = (page: Page) => page.evaluate(() => ioc("undo").undo())

const search = (page: Page, query: string) =>
  page.evaluate(async query => {
    ioc("search").search(query)
    // Waits in the page until the search is over, so that its whole work falls within the measured
    // step.
    while (ioc("search:ui:state").isSearchInProgress) await new Promise(resolve => setTimeout(resolve, 10))
  }, query)

/**
 * The last 12 characters of the id, behind `/#/`. `zoom` drops the leading slash and assigns the
 * rest to `location.hash`, which changes the view without loading the page again.
 */
const addressOf = ({ id }: ItemRecord) => `/#/${id.slice(-12)}`
async function zoom(page: Page, record: ItemRecord) {
  await page.evaluate(address => {
    location.hash = address.slice(1)
  }, addressOf(record))
  await page.waitForSelector(`.project.root[projectid="${record.id}"]`)
}

const typing = (text: string): Omit<Case, "name" | "pages"> => ({
  async prepare(page) {
    // `text` is a class selector, for the name or the note. The click puts the focus there, which
    // `act` relies on, as it only presses a key. There is no `after`, so the letters stay and add
    // up.
    await page.locator(`.page .project.root > ${text} .content`).click({ position: { x: 5, y: 5 } })
    await page.waitForTimeout(800)
  },
  act: page => page.keyboard.press("a"),
})

/**
 * Where a name counts items, it means the second page: `atTwoSizes(400, mirrorList)` makes 400 and
 * 1,600 mirrors.
 */
const cases: Case[] = [
  {
    name: "duplicating 1,000 mirrors of one item, against plain items",
    pages: [plainList(1000), mirrorList(1000)],
    most: 10,
    act: change("duplicate"),
    after: undo,
  },
  {
    name: "deleting them, against plain items",
    pages: [plainList(1000), mirrorList(1000)],
    most: 10,
    act: change("delete"),
    after: undo,
  },
  {
    name: "duplicating 1,600 mirrors of one item",
    pages: atTwoSizes(400, mirrorList),
    act: change("duplicate"),
    after: undo,
  },
  {
    name: "the places of an item with 2,000 mirrors",
    pages: atTwoSizes(500, mirrorList),
    most: 3,
    async act(page) {
      await page.locator(".page .name .content", { hasText: "Original" }).first().hover()
      await page.getByRole("button", { name: "Item menu" }).click()
      await page.getByText("See them").click()
      await page.waitForSelector("[role=dialog] li")
    },
    async after(page) {
      await page.keyboard.press("Escape")
      // A dialog still open would lie over the row that the next run hovers.
      await page.waitForSelector("[role=dialog]", { state: "detached" })
    },
  },
  {
    name: "completing 10,000 items",
    pages: atTwoSizes(2500, plainList),
    act: change("complete"),
    after: undo,
  },
  {
    name: "opening 20 lists that mirror each other",
    pages: atTwoSizes(5, tiedLists),
    act: change("open"),
    after: change("close"),
  },
  {
    name: "closing them",
    pages: atTwoSizes(5, tiedLists),
    prepare: change("open"),
    act: change("close"),
    after: change("open"),
  },
  {
    name: "exporting them 100 times",
    pages: atTwoSizes(5, tiedLists),
    act: change("export"),
  },
  {
    name: "a search in them",
    pages: atTwoSizes(5, tiedLists),
    act: page => search(page, "task"),
    after: page => search(page, ""),
  },
  {
    name: "the way back to a board of 100 columns, seen to its end",
    pages: atTwoSizes(25, board),
    most: 2,
    // Scrolls the board sideways by up to 50 × 800 = 40,000 pixels, in steps that bring the
    // columns into view on the way, then leaves for the first child, `Aside`. From there `act`
    // zooms back to the page with the board.
    async prepare(page, record) {
      const strip = page.locator(".board > .children")
      for (let step = 0; step < 50; step++) {
        await strip.evaluate(strip => strip.scrollBy(800, 0))
        await page.waitForTimeout(30)
      }
      await page.waitForTimeout(500)
      await zoom(page, record.ch![0]!)
    },
    act: zoom,
    after: (page, record) => zoom(page, record.ch![0]!),
  },
  {
    name: "a letter in a note of 300,000 characters",
    pages: atTwoSizes(2500, longNote),
    ...typing(".notes"),
  },
  {
    name: "a letter in a name of 500 links",
    pages: atTwoSizes(125, links),
    ...typing(".name"),
  },
]
