/*
 * Measures where the page is scrolled and where the focused row stands after keys, clicks, undo,
 * zooming and changes of the window. A single page serves all the tests: each sets its own text,
 * brings caret and scroll position into a starting state, acts, and then compares boxes in pixels
 * with the header and the window's height of 800. Since rows far from the window may not be in the
 * document, `wheelTo` scrolls until the wanted one appears. Tests that change the window's size or
 * the reduced motion put it back at their end, as the next ones rely on it.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

/**
 * The height in pixels at the top of the window that a row must stay clear of.
 */
const HEADER = 48
const rows = Array.from({ length: 300 }, (_, index) => `row ${index}`)

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

/**
 * The focused text as a whole; in a long note this says nothing about the line the caret is in.
 */
const caret = () => outline.page.locator(".content:focus")
const scrolled = () => outline.page.evaluate(() => scrollY)
const scrollTo = (y: number) => outline.page.evaluate(top => window.scrollTo(0, top), y)

/** The row's place in the window, after it was scrolled there as a wheel does. */
async function wheelTo(name: string) {
  const row = outline.page.getByText(name, { exact: true })
  // Steps of 700 are less than the window's 800, so no row is jumped over, and the short wait lets
  // new rows be drawn. The search goes downwards from the present position, so a row above it that
  // isn't in the document is never found.
  while (!(await row.count())) {
    await scrollTo((await scrolled()) + 700)
    await outline.page.waitForTimeout(20)
  }
  await row.scrollIntoViewIfNeeded()
  return { row, top: (await row.boundingBox())!.y }
}

async function expectCaretInSight(name: string) {
  // The focus may arrive late and is waited for, but the place is then measured once, so the page
  // must have scrolled by the time the caret is there.
  await vi.waitFor(async () => expect(await caret().textContent()).toBe(name))
  const { y, height } = (await caret().boundingBox())!
  expect(y).toBeGreaterThan(HEADER)
  expect(y + height).toBeLessThan(800)
}

test("the caret stays in sight, below the header and above the window's edge", async () => {
  await outline.set(["row 0|", ...rows.slice(1)].join(" / "))
  await outline.press("ArrowDown ".repeat(60))
  await expectCaretInSight("row 60")
  // The way down is checked at its end, the way up at each row from 59 to 21, since the caret
  // meets the header there.
  for (let row = 59; row > 20; row--) {
    await outline.press("ArrowUp")
    await expectCaretInSight(`row ${row}`)
  }
})

test.each([
  ["Alt+Shift+ArrowDown", `mover| / a{${rows.join(" / ")}} / b`],
  ["Alt+Shift+ArrowUp", `a{${rows.join(" / ")}} / b / mover|`],
])("the page follows an item that %s takes past a long list", async (key, text) => {
  await outline.set(text.replace("|", ""))
  // The first `.content` is the hidden name of the home page, so index 1 is the first item,
  // `mover` or `a`.
  await outline.page.locator(".content").nth(1).click()
  // In the second case the click lands in `a`, and Control+End goes on to `mover` at the end. The
  // first press takes it above `b`, and the one below then past `a` with its 300 rows.
  if (!text.startsWith("mover")) await outline.press(`Control+End ${key}`)
  await outline.press(key)
  await expectCaretInSight("mover")
})

test("an item moved with a long open list stays in sight by its name", async () => {
  // Without motion the places measured are the final ones.
  await outline.page.emulateMedia({ reducedMotion: "reduce" })
  // With 60 rows inside, the item is too tall to be shown whole, so its name is what must be seen.
  await outline.set(`a / b / mover|{${rows.slice(0, 60).join(" / ")}}`)
  await outline.press("Alt+Shift+ArrowUp")
  await expectCaretInSight("mover")
  await outline.page.emulateMedia({ reducedMotion: null })
})

test("a key shows the caret though it stays in its row", async () => {
  await outline.set(["row 0|", ...rows.slice(1)].join(" / "))
  // The caret is still in `row 0`, now far above the window. Control+Home doesn't take it to
  // another row, so a page that scrolls just when the row changes would stay here.
  await scrollTo(1500)
  await outline.press("Control+Home")
  await expectCaretInSight("row 0")
})

test.each([
  ["tags open", "' #'", ".autocompleteList .menu"],
  ["the link form opens", "Shift+ArrowLeft Control+k", "[role=dialog]"],
  ["the colours open", "Shift+ArrowLeft Control+Alt+h", "[role=dialog]"],
  ["the item's menu opens", "Shift+F10", ".menu[role=menu]"],
])("in the last row that shows, %s: inside the window, and the page stays there", async (_name, keys, popup) => {
  // The two tags give the completion something to offer.
  await outline.set(["#tag", "#other", ...rows].join(" / "))
  const { row, top } = await wheelTo("row 60")
  // Brings the row's top to 767, which leaves 33 pixels below it. A row at 400 needs the page
  // scrolled by 400 - 767 = -367, that is, upwards.
  await scrollTo((await scrolled()) + top - 767)
  const { x, y, width } = (await row.boundingBox())!
  // The mouse is used directly because a locator's `click` may scroll the page first. The right
  // end of the row puts the caret behind the text.
  await outline.page.mouse.click(x + width - 1, y + 10)
  const before = await scrolled()
  await outline.press(keys)
  const isInside = async () => {
    const { y, height } = (await outline.page.locator(popup).boundingBox())!
    return y >= 0 && y + height <= 800
  }
  // The popup may be moved or resized after it appears, so its place is asked for repeatedly.
  await expect.poll(isInside).toBe(true)
  await outline.press("Escape")
  // A key in the text brings its line away from the edge.
  expect((await scrolled()) - before).toBeLessThan(40)
})

test("in a low window a picker shrinks instead of covering what is typed", async () => {
  const { page } = outline
  await page.setViewportSize({ width: 1000, height: 500 })
  // Six rows above and one below leave little room on either side of the empty row in a window 500
  // high.
  await outline.set([...rows.slice(0, 6), "|", "last"].join(" / "))
  await outline.press("'[[row'")
  const picker = page.getByRole("dialog")
  // Waits for the matches, since an empty picker would be small enough to fit anyway.
  await picker.getByText("row 3").waitFor()
  const typed = (await page.locator(".content:focus").boundingBox())!
  const isBeside = async () => {
    const { y, height } = (await picker.boundingBox())!
    // It must lie wholly below or wholly above the line. With a line from 300 to 324, it starts at
    // 324 or later, or ends at 300 or earlier.
    return y >= typed.y + typed.height || y + height <= typed.y
  }
  await expect.poll(isBeside).toBe(true)
  await outline.press("Escape")
  await page.setViewportSize({ width: 1000, height: 800 })
})

test("a field that floats beside a row keeps the keys when that row is scrolled away", async () => {
  await outline.set(["row 0|", ...rows.slice(1)].join(" / "))
  await outline.press("Control+Alt+m")
  const field = outline.page.getByRole("dialog").getByRole("textbox")
  await field.waitFor()
  await scrollTo(3000)
  // The box follows in the next frames.
  await outline.pause(200)
  // The keys go to whatever has the focus, so the `x` arrives in the field only if the scrolling
  // hasn't taken the focus away.
  await outline.press("'x'")
  expect(await field.inputValue()).toBe("x")
  expect((await field.boundingBox())!.y).toBeGreaterThan(0)
  await outline.press("Escape")
})

test("a window that grows is filled with rows", async () => {
  await outline.set(rows.join(" / "))
  // The rows for the small window are drawn first, so that what comes later is owed to its growth.
  await outline.pause(600)
  await outline.page.setViewportSize({ width: 1000, height: 2400 })
  await expect.poll(() => outline.page.getByText("row 75", { exact: true }).count()).toBe(1)
  await outline.page.setViewportSize({ width: 1000, height: 800 })
})

test("a list that closes leaves no hole", async () => {
  await outline.page.emulateMedia({ reducedMotion: "reduce" })
  // A hundred rows before the list, a hundred in it and a hundred after it: closing it takes away
  // all that fills the window below its name.
  await outline.set(
    [...rows.slice(0, 100), `list{${rows.slice(100, 200).join(" / ")}}`, ...rows.slice(200)].join(" / "),
  )
  await (await wheelTo("list")).row.click()
  await outline.press("Control+ArrowUp")
  // The bottom edge of the lowest name in the document, whether in sight or not.
  const lowest = () =>
    outline.page.evaluate(() =>
      Math.max(...[...document.querySelectorAll(".page .name")].map(name => name.getBoundingClientRect().bottom)),
    )
  // Asked once, without waiting: the window must be full as soon as the key is done.
  expect(await lowest()).toBeGreaterThan(800)
  // The rows that the next turn of the wheel shows follow by themselves.
  await expect.poll(lowest).toBeGreaterThan(1200)
  await outline.page.emulateMedia({ reducedMotion: null })
})

test("back returns to where the page was scrolled", async () => {
  await outline.set(rows.join(" / "))
  const { row, top } = await wheelTo("row 200")
  // The page's own `.project` contains the row as well; the last match is the innermost, the row's
  // own.
  await outline.page.locator(".project", { has: row }).last().locator(".bullet").click()
  await outline.page.waitForSelector(".project.root .content:focus")
  expect(await scrolled()).toBe(0)

  await outline.page.goBack()
  // Exactly the same place is expected. The row may not be visible at first, hence `?.` and the
  // repeated tries.
  await vi.waitFor(async () => expect((await row.boundingBox())?.y).toBe(top))
})

test("zooming out leads to the item, however far down it stands", async () => {
  await outline.set(`a{${rows.map(name => (name === "row 200" ? `@ ${name}|` : name)).join(" / ")}}`)
  await outline.press("Alt+ArrowLeft")
  // On its own page the item is focused under the same name, so the title has to tell first that
  // the page is now that of `a`.
  await vi.waitFor(async () => expect(await outline.page.title()).toBe("a - Plorin"))
  await expectCaretInSight("row 200")
})

test("undo shows what it changes", async () => {
  await outline.set(rows.join(" / "))
  const { row } = await wheelTo("row 250")
  await row.click()
  await outline.press("End '!'")
  // Scrolled to the top and with the caret in `row 3`, nothing but the undo can lead back to `row
  // 250`.
  await scrollTo(0)
  await outline.page.getByText("row 3", { exact: true }).click()
  await outline.press("Control+z")
  await expectCaretInSight("row 250")
})

// The first way goes up from `milk` over `list` to `other` and closes that; the second searches
// for `other`, which leaves `milk` out.
test.each([
  { way: "opens the lists closed since", hide: "ArrowUp ArrowUp Control+ArrowUp End" },
  { way: "ends a search that hides it", hide: "Escape 'other' Enter Tab End" },
])("undo $way", async ({ hide }) => {
  await outline.set("other{list{milk| / eggs}}")
  // The `s` makes `milks`, and Control+z takes it back from wherever the keys between have led.
  // The lists must be open again to show the caret there.
  await outline.press(`'s' ${hide} Control+z`)
  expect(await outline.show()).toBe("other{list{milk| / eggs}}")
  await expectCaretInSight("milk")
})

test("undo in a note longer than the window leaves the caret's line in sight", async () => {
  // The caret is at the end of a note of 2500 words, far below the item's name. Scrolling to the
  // top of the item or of its note would miss the caret's line by more than the 100 pixels
  // allowed.
  await outline.set(`a // ${"word ".repeat(2500)}| / b`)
  await outline.press("'x'")
  const before = await scrolled()
  expect(before).toBeGreaterThan(800)
  await outline.press("Control+z")
  await vi.waitFor(async () => expect(Math.abs((await scrolled()) - before)).toBeLessThan(100))
})

test("undo leads up to a change in a long note whose end is still in sight", async () => {
  // Here the change is at the note's beginning, while the caret goes to `b` below it. Part of the
  // note is still in the window, so it isn't enough to ask whether the note is in sight.
  await outline.set(`@ a // begin| ${"word ".repeat(2500)}{b}`)
  await outline.press("'x'")
  await outline.page.getByText("b", { exact: true }).click()
  expect(await scrolled()).toBeGreaterThan(800)
  await outline.press("Control+z")
  await vi.waitFor(async () => expect(await scrolled()).toBeLessThan(100))
})

test("the row with the caret stays in sight when all lists open", async () => {
  const lists = Array.from({ length: 20 }, (_, index) => `+ list ${index}{a / b / c}`).join(" / ")
  await outline.set(`here| / ${lists}`)
  // Eight steps from `here` lead to `list 7`. Opening all lists then puts three new rows into each
  // of the seven lists above it, 21 in all, which would push it down.
  await outline.press("ArrowDown ArrowDown ArrowDown ArrowDown ArrowDown ArrowDown ArrowDown ArrowDown F10")
  await outline.page.getByRole("menuitem", { name: "Expand all" }).click()
  await outline.page.getByText("a", { exact: true }).first().waitFor()
  await expectCaretInSight("list 7")
})

test("the row below a long note is in sight when the note's item is completed", async () => {
  // The note is taller than the window, so `row 0` starts out far from the item's name.
  await outline.set(`long // ${"word ".repeat(2500)}| / ${rows.join(" / ")}`)
  await outline.press("Control+Enter")
  await expectCaretInSight("row 0")
})
