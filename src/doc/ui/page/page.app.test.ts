/*
 * Drives the whole app in a browser and checks what the reader sees: places on the screen,
 * scrolling, focus, titles and print colours. The tests share one page, and each begins by writing
 * its own outline into it. In that notation " / " separates siblings, braces hold children, "|" is
 * the caret, "✓ " marks a completed item and "* " a selected one. Since rows are drawn and moved
 * over several frames, the helpers wait for frames or poll before they measure.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { generateGuid } from "../../../org/util/guid"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
// When opening failed there is nothing to close, and an error here would only add to the first
// one.
afterAll(() => outline?.close())

/**
 * For example, rows(3) gives "row 0 / row 1 / row 2".
 */
const rows = (count: number, write = (index: number) => `row ${index}`) =>
  Array.from({ length: count }, (_, index) => write(index)).join(" / ")
/**
 * The first callback still runs before its frame is painted; by the second, that frame is done.
 */
const settled = () =>
  outline.page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))))
const text = (name: string) => outline.page.getByText(name, { exact: true })

/** The name at a height of the window, with its top. */
async function nameAt(y: number) {
  // Name and top are compared together: the name shows a jump by whole rows, the top a shift by a
  // few pixels.
  await settled()
  return outline.page.evaluate(y => {
    const name = document.elementFromPoint(innerWidth / 2, y)?.closest(".name")
    return { name: name?.textContent, top: name?.getBoundingClientRect().top }
  }, y)
}

async function scrollInto(written: string, top: number) {
  await outline.set(written)
  // A browser cuts a scroll off at the end of the document, so the height must be there first: for
  // a top of 40,000 the document has to be more than 45,000 px high.
  await expect
    .poll(() => outline.page.evaluate(() => document.documentElement.scrollHeight))
    .toBeGreaterThan(top + 5000)
  await outline.page.evaluate(top => scrollTo(0, top), top)
  await settled()
}

// Safari has no scroll anchoring, and the others' may choose any element.
describe.each(["auto", "none"])("with overflow-anchor: %s, the reader keeps the place", anchoring => {
  beforeAll(() => outline.page.evaluate(value => void (document.body.style.overflowAnchor = value), anchoring))

  test("when items arrive above, and when the top one is moved away", async () => {
    await scrollInto(rows(3000), 40_000)
    await outline.served()
    const before = await nameAt(400)
    const added = Array.from({ length: 200 }, (_, index) => ({ id: generateGuid(), nm: `new ${index}` }))
    // Takes the item two rows before the one near the window's top, so "row 1430" gives "row
    // 1428". Its removal and the 200 new items at the start both change the height above the
    // reader, while position 3100 lies far below.
    const projectid = await outline.id((await nameAt(60)).name!.replace(/\d+/, number => `${Number(number) - 2}`))
    await outline.client.push([
      ["bulk_create", { parentid: "None", starting_priority: 0, project_trees: JSON.stringify(added) }],
      ["bulk_move", { projectids_json: JSON.stringify([projectid]), parentid: "None", priority: 3100 }],
    ])
    // Until the item is there the lookup may reject; turned into an empty string, that lets the
    // poll go on.
    await expect.poll(() => outline.id("new 0").catch(() => "")).not.toBe("")
    expect(await nameAt(400)).toEqual(before)
  })

  test("when completed items are hidden and shown", async () => {
    // At about 28 px a row, 40,000 px down is near row 1430. Rows 1401 to 1599 are all left open,
    // so the rows in view survive the hiding while half of those far above them go.
    await scrollInto(
      rows(3000, index => `${index % 2 || (index > 1400 && index < 1600) ? "" : "✓ "}row ${index}`),
      40_000,
    )
    const before = await nameAt(400)
    for (const isShown of [false, true]) {
      await outline.press("Control+o")
      await expect.poll(() => outline.page.locator(".page.showCompleted").count()).toBe(Number(isShown))
      await expect.poll(() => nameAt(400)).toEqual(before)
    }
  })

  test("on long steps of the wheel", async () => {
    await scrollInto(rows(3000), 0)
    await outline.page.mouse.move(500, 400)
    for (let step = 1; step <= 5; step++) {
      await outline.page.mouse.wheel(0, 1200)
      await expect.poll(() => outline.page.evaluate(() => Math.round(scrollY / 100))).toBe(12 * step)
      await settled()
    }
    // After five steps the page has scrolled 6000 px, and the pointer's 400 make 6400. With 100 px
    // taken off for what stands above the first row, 6300 / 28 gives row 225. A precision of -1.3
    // allows about 10 rows either way.
    expect(Number((await nameAt(400)).name!.slice(4))).toBeCloseTo(6300 / 28, -1.3)
  })

  test("while a selection is dragged upwards through rows that weren't drawn", async () => {
    await scrollInto(
      rows(2000, index => `row ${index}${" and more".repeat(30)}`),
      30_000,
    )
    await outline.page.mouse.move(500, 400)
    await outline.page.mouse.down()
    await outline.page.mouse.move(500, 2, { steps: 5 })
    // How far the rows move in each frame, beyond what the greatest speed explains.
    const excess = await outline.page.evaluate(async () => {
      let most = 0
      // Runs until the rows have moved 4000 px in total, however many frames that takes. A step of
      // 40 px in 16 ms counts as 40 - 1.25 * 16 = 20 px of excess.
      for (let moved = 0; moved < 4000; ) {
        const row = document.querySelector(".addedToSelection")!
        const [top, time] = [row.getBoundingClientRect().top, Date.now()]
        await new Promise(requestAnimationFrame)
        const step = Math.abs(row.getBoundingClientRect().top - top)
        most = Math.max(most, step - 1.25 * (Date.now() - time))
        moved += step
      }
      return most
    })
    await outline.page.mouse.up()
    await outline.press("Escape")
    expect(excess).toBeLessThan(600)
  })
})

test("the page follows a selection that is moved past a long list", async () => {
  await outline.set(`one| / two / list{${rows(1000)}} / last`)
  for (const name of ["one", "two"]) await text(name).click({ modifiers: ["Alt"] })
  await outline.press("Alt+Shift+ArrowDown")
  // While "one" isn't drawn the height counts as -1, which fails the range and keeps the poll
  // going.
  await expect
    .poll(async () => ((await text("one").count()) ? (await text("one").boundingBox())?.y : -1))
    .toSatisfy(y => y > 48 && y < 780)
  expect(await outline.show()).toContain("row 999} / * one / * two / last")
  await outline.press("Escape")
})

test("the page slides sideways to a caret in a deep row, and back", async () => {
  // Each level holds the next: three of them would be "level 0|{level 1{level 2}}", with one
  // closing brace fewer than there are levels.
  await outline.set(
    `${Array.from({ length: 25 }, (_, level) => `level ${level}${level ? "" : "|"}`).join("{")}${"}".repeat(24)}`,
  )
  const left = async (name: string) => (await text(name).boundingBox())!.x
  const home = await left("level 0")
  await outline.press("ArrowDown ".repeat(24))
  expect(await left("level 24")).toBeLessThan(900)
  await outline.press("ArrowUp ".repeat(24))
  await expect.poll(() => left("level 0")).toBe(home)
})

test("a board's place and the path of a mirror survive unfolding, which scales what they are measured by", async () => {
  await outline.set(
    `board|{${rows(14, index => `column ${index}{card}`)}} / A project with a name{A section of it{Part{original}}} / list{x}`,
  )
  // The chain of first children leads from the project through its section and "Part" to
  // "original", which gets a mirror in the list. The path shown at the mirror thus has three
  // links.
  await outline.page.evaluate(() => {
    const top = document.querySelector<any>(".page .content").editor.item.projectTree.rootProject
    const [board, project, list] = top.ch
    board.setMetadata((draft: any) => (draft.layoutMode = "board"))
    list.mirrorUnder([project.ch[0].ch[0].ch[0]], 0)
  })
  const strip = outline.page.locator(".project.board > .children")
  await strip.evaluate(strip => (strip.scrollLeft = 900))
  // Text and left edge go into one string, so a column that is missing and one that has moved both
  // show in the comparison.
  const shown = () =>
    outline.page.evaluate(() => {
      const elements = [...document.querySelectorAll(".boardColumn, .mirrorOrigin a")]
      return elements.map(element => `${element.textContent} ${element.getBoundingClientRect().left}`)
    })
  await expect.poll(shown).toContainEqual(expect.stringContaining("column 5"))
  // The strip's place is kept once it has stood still.
  await outline.pause(300)
  const before = await shown()
  for (const name of ["board", "list", "board", "list"]) {
    // On the ancestor axis, [1] is the nearest match, so this is the arrow of the row's own name
    // and not of a parent's.
    const arrow = text(name).locator("xpath=ancestor::*[contains(@class, 'name')][1]").locator(".expand")
    for (const isOpen of [false, true]) {
      await arrow.click()
      // What is measured while the rows move shows when they have come to rest.
      await outline.pause(700)
      // Closing the board takes away its 6 drawn columns, of 14 in all, and closing the list the 3
      // links of the path.
      await expect
        .poll(async () => (await shown()).length)
        .toBe(isOpen ? before.length : before.length - (name === "board" ? 6 : 3))
    }
    expect(await shown()).toEqual(before)
  }
})

test("each entry of the browser's history has the name of its place", async () => {
  await outline.set("over{|under}")
  // The page itself can read only its current title; the browser's protocol lists the title of
  // each entry.
  const browser = await outline.page.context().newCDPSession(outline.page)
  for (const name of ["under", "over"]) {
    await outline.press(name === "under" ? "Alt+ArrowRight" : "Alt+ArrowLeft")
    await expect.poll(() => outline.page.title()).toBe(`${name} - Plorin`)
  }
  const { entries } = await browser.send("Page.getNavigationHistory")
  expect(entries.slice(-3).map(entry => entry.title)).toEqual([
    "Plorin - Organize your brain.",
    "under - Plorin",
    "over - Plorin",
  ])
  // One more step outwards, from "over", so that the next test doesn't start inside it.
  await outline.press("Alt+ArrowLeft")
})

test.each([
  ["that brings the user back to the window", "blur"],
  ["that a busy page hears together with the one before it", "mouseup"],
])("a click %s leaves the focus in the text", async (_name, before) => {
  await outline.set("a| / b")
  const isFocused = outline.page
    .locator(".page .content")
    .last()
    .evaluate((content: HTMLElement, before) => {
      if (before === "blur") (document.activeElement as HTMLElement).blur()
      // The browser does all at once.
      content.focus()
      if (before === "mouseup") content.dispatchEvent(new MouseEvent("mouseup", { bubbles: true }))
      // A dispatched event has no default action, so if the focus goes, a handler of the page has
      // moved it.
      content.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }))
      return document.activeElement === content
    }, before)
  expect(await isFocused).toBe(true)
})

test("Hebrew runs from the right, and the arrows leave it at the matching ends", async () => {
  await outline.set("a / |שלום! / b")
  expect(await outline.page.evaluate(() => getComputedStyle(document.activeElement!).direction)).toBe("rtl")
  await outline.press("ArrowLeft")
  expect(await outline.show()).toBe("a / ש|לום! / b")
  // In text that runs from the right, ArrowRight goes back: the first press returns to the start
  // of the word, the second leaves it for the end of "a".
  await outline.press("ArrowRight ArrowRight")
  expect(await outline.show()).toBe("a| / שלום! / b")
})

// Changes the theme and the medium of the shared page and leaves them so; no test comes after it.
test("a dark theme prints dark text on the bare paper", async () => {
  await outline.set("a")
  await outline.page.evaluate(`ioc("settings:dialog")()`)
  await outline.page.getByRole("button", { name: "Theme" }).click()
  await outline.page.getByRole("menuitem", { name: "Dark", exact: true }).click()
  const look = () =>
    outline.page.locator(".page").evaluate(page => {
      const { color, backgroundColor } = getComputedStyle(page)
      return { color, backgroundColor }
    })
  await expect.poll(async () => (await look()).color).not.toBe("rgb(42, 49, 53)")
  await outline.page.emulateMedia({ media: "print" })
  expect(await look()).toEqual({ color: "rgb(42, 49, 53)", backgroundColor: "rgba(0, 0, 0, 0)" })
})
