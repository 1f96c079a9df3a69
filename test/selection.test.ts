/*
 * Checks how items are selected by keyboard and mouse, and what becomes of the selection when they
 * are moved, mirrored, hidden, cut or copied. Most tests write an outline as text with `set`, act
 * on the page, and compare the text that `show` gives back, in which `* ` marks a selected item,
 * `|` the caret, `@ ` the item whose page is open and `+ ` a closed list. All share one page, so
 * each begins with its own text. For mirrors, `mirrorInto` changes the tree directly after that
 * text is set.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

describe("the keyboard", () => {
  // A star covers all that is inside the item, so nothing below it has one. In `a{|b} / c` the
  // first Shift+ArrowUp selects `b`, the second goes on to `a` and gives `* a{b}`; Shift+ArrowDown
  // then returns to `a{* b}`. Without Shift, an arrow ends the selection and puts the caret beside
  // it.
  test.each([
    ["selects all of a page", "@ a{b / c{d}} / e", "Control+a Control+a", "@ * a{b / c{d}} / e"],
    ["selects all at home", "a| / b{c}", "Control+a Control+a", "* a / * b{c}"],
    ["grows downwards", "a| / b / c", "Shift+ArrowDown Shift+ArrowDown", "* a / * b / c"],
    ["shrinks towards where it began", "a| / b / c", "Shift+ArrowDown Shift+ArrowDown Shift+ArrowUp", "* a / b / c"],
    ["grows upwards into the parent", "a{|b} / c", "Shift+ArrowUp Shift+ArrowUp", "* a{b} / c"],
    ["gives the child back", "a{|b} / c", "Shift+ArrowUp Shift+ArrowUp Shift+ArrowDown", "a{* b} / c"],
    ["jumps over what is inside", "a|{b} / c", "Shift+ArrowDown Shift+ArrowDown", "* a{b} / * c"],
    ["deletes what is selected", "a / b| / c", "Shift+ArrowDown Shift+ArrowDown Delete", "a|"],
    ["leaves to the left, before it", "a / b| / c", "Shift+ArrowDown Shift+ArrowDown ArrowLeft", "a / |b / c"],
    ["leaves to the right, behind what is inside", "a|{b} / c", "Shift+ArrowDown ArrowRight", "a{b|} / c"],
    ["leaves upwards", "a / b| / c", "Shift+ArrowDown ArrowUp", "|a / b / c"],
    ["leaves downwards, over what is inside", "a|{b} / c", "Shift+ArrowDown ArrowDown", "a{b} / |c"],
    ["stays in the last row", "a / b|{c}", "Shift+ArrowDown ArrowDown", "a / b{c|}"],
  ])("%s", async (_name, before, keys, after) => {
    await outline.set(before)
    await outline.press(keys)
    await vi.waitFor(async () => expect(await outline.show()).toBe(after))
  })
})

test.each([
  ["at home", ""],
  ["on a page", "@ "],
])("a selection follows its items into a mirror, inside it and out again, %s", async (_name, zoom) => {
  // With `@ ` the page shows `today` alone, so the original list is not on it, though it must
  // still change.
  await outline.set(`list{a / b} / ${zoom}today{c| / d}`)
  await mirrorInto("today", "list")
  // Tab puts `c` and `d` at the end of the mirror above them. They then appear in the original,
  // too, but are selected just in the mirror, where they were moved.
  const inside = `list{a / b / c / d} / ${zoom}today{list{a / b / * c / * d}}`
  const outside = `list{a / b} / ${zoom}today{list{a / b} / * c / * d}`
  await outline.press("Shift+ArrowDown Shift+ArrowDown")
  // Each step starts from the result of the one before. The last two undo and redo the Shift+Tab,
  // and the selection has to go along.
  for (const [keys, after] of [
    ["Tab", inside],
    ["Alt+Shift+ArrowUp", `list{a / c / d / b} / ${zoom}today{list{a / * c / * d / b}}`],
    ["Alt+Shift+ArrowDown", inside],
    ["Shift+Tab", outside],
    ["Control+z", inside],
    ["Control+Shift+z", outside],
  ] as const) {
    await outline.press(keys)
    await expect.poll(() => outline.show()).toBe(after)
  }
})

test("rows chosen in a list and in its mirror move out of the right places", async () => {
  await outline.set("list{a{b} / c{d}} / today{e}")
  await mirrorInto("today", "list")
  // Both letters are there twice. Index 0 takes the `d` of the original, index 1 the `b` of the
  // mirror.
  for (const row of ["text=d >> nth=0", "text=b >> nth=1"]) {
    await outline.page.click(`.page .name > .content >> ${row}`, { modifiers: ["Alt"] })
  }
  await outline.press("Shift+Tab")
  // Both moves change the same list, so `b` and `d` have left their parents in both places. Each
  // is selected only where it was clicked.
  await expect.poll(() => outline.show()).toBe("list{a / b / c / * d} / today{list{a / * b / c / d} / e}")
})

test("where the browser has nowhere to take the caret, Shift+Down selects the item", async () => {
  await outline.set("a|b / c")
  // As on Windows, in the last line of a text.
  await outline.page.evaluate(() => {
    // Cancelling the key's default keeps the browser from moving the caret. The listener runs in
    // the capture phase, ahead of the page's own handlers on the text, and goes away when a key is
    // released, so later tests don't meet it.
    const hold = (event: KeyboardEvent) => event.key === "ArrowDown" && event.preventDefault()
    addEventListener("keydown", hold, true)
    addEventListener("keyup", () => removeEventListener("keydown", hold, true), { once: true })
  })
  await outline.press("Shift+ArrowDown")
  await vi.waitFor(async () => expect(await outline.show()).toBe("* ab / c"))
})

test("the home page can't be selected by its hidden name", async () => {
  await outline.set("a / b")
  await outline.page.locator(".project.root > .name > .content").click()
  await outline.press("Shift+ArrowDown")
  expect(await outline.page.locator(".addedToSelection").count()).toBe(0)
  // Alt and a click add a row to the selection elsewhere, so this way must be closed for the
  // hidden name as well.
  await outline.page.locator(".project.root > .name > .content").click({ modifiers: ["Alt"] })
  expect(await outline.page.locator(".addedToSelection").count()).toBe(0)
})

const chooseFromItemMenu = async (entry: string) => {
  // The button for the menu belongs to the row under the mouse, so the text must contain an item
  // `b`.
  await outline.page.locator(".page .content").getByText("b", { exact: true }).hover()
  await outline.page.getByRole("button", { name: "Item menu" }).click()
  await outline.page.getByRole("menuitem", { name: entry }).click()
}

const copyVersion = async () => {
  await outline.page.evaluate("ioc('settings:dialog')()")
  await outline.page.getByTitle("Copy the version").click()
  await outline.press("Escape")
}

// Each button writes a single text of its own. Were the selected items copied in its place, the
// patterns, which cover the whole clipboard, wouldn't match.
test.each([
  ["an item's address", () => chooseFromItemMenu("Copy internal link"), /^http.*#\/\w+$/],
  ["an item as a mirror", () => chooseFromItemMenu("Mirror"), /^\/mirror\/[\w-]+$/],
  ["the version", copyVersion, /^[\d.]+$/],
])("a button copies %s, though items are selected", async (_name, copy, copied) => {
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
  await outline.set("a / |b / c")
  // Selects `b` and `c`.
  await outline.press("Shift+ArrowDown Shift+ArrowDown")
  await copy()
  expect(await outline.page.evaluate(() => navigator.clipboard.readText())).toMatch(copied)
  // Copying must leave the selection as it was.
  expect(await outline.show()).toMatch(/\* b/)
})

test.each([
  ["a search", () => outline.page.evaluate("ioc('search').search('c')")],
  [
    "folding",
    async () => {
      await outline.page.locator(".gearMenu").click()
      await outline.page.getByRole("menuitem", { name: "Collapse all" }).click()
    },
  ],
])("items that %s takes off the page leave the selection", async (_name, hide) => {
  await outline.set("a{b| / d} / c")
  await outline.press("Shift+ArrowDown Shift+ArrowDown")
  await hide()
  // Delete may come only after the rows have gone, since before that it would rightly delete them.
  await expect.poll(() => outline.page.getByText("b", { exact: true }).count()).toBe(0)
  await outline.press("Delete")
  await outline.page.evaluate("ioc('search').search('')")
  // Collapsing leaves `+ ` before `a`, the search may leave a caret; one such mark is taken off.
  // `b` and `d` must both have survived the Delete.
  expect((await outline.show()).replace(/^\+ |\|/, "")).toBe("a{b / d} / c")
})

test("a large cut is taken back where the page tells of it", async () => {
  // Nine items stand at the top, and `b` inside `a` is the tenth. The message counts the nine and
  // speaks of the rest as descendants.
  const rows = "a{b} / c / d / e / f / g / h / i / j"
  await outline.set(`${rows}|`)
  await outline.press("Control+a Control+a Control+x")
  const message = outline.page.getByText("9 items (and their descendants) cut and added to clipboard.")
  await message.waitFor()
  await outline.page.click("text=Restore.")
  await message.waitFor({ state: "detached" })
  // Restored items may come back selected, so the stars are removed before comparing.
  expect((await outline.show()).replaceAll("* ", "")).toContain(rows)
})

test("a drag to the edge scrolls and selects on", async () => {
  const names = Array.from({ length: 120 }, (_, index) => `row ${index}`)
  await outline.set(names.join(" / "))
  const { mouse } = outline.page
  const box = (await outline.page.getByText("row 3", { exact: true }).boundingBox())!
  await mouse.move(box.x + 5, box.y + 8)
  await mouse.down()
  // A small move inside the row starts the drag before the long way down.
  await mouse.move(box.x + 9, box.y + 10)
  // Ends 5 pixels above the lower edge of the window and stays there; from then on the page has to
  // scroll without the mouse moving.
  await mouse.move(box.x + 20, 795, { steps: 8 })
  await vi.waitFor(async () => expect(await outline.page.evaluate(() => scrollY)).toBeGreaterThan(600))
  // Away from the edge the scrolling must stop, which the same position after 100 milliseconds
  // shows.
  await mouse.move(box.x + 20, 400, { steps: 4 })
  const scrolled = await outline.page.evaluate(() => scrollY)
  await outline.pause(100)
  expect(await outline.page.evaluate(() => scrollY)).toBe(scrolled)
  await mouse.up()

  // Gives the numbers of the selected rows; for the others the empty array adds nothing.
  const selected = (await outline.show()).split(" / ").flatMap((item, index) => (item.startsWith("* ") ? index : []))
  expect(selected[0]).toBe(3)
  expect(selected.length).toBeGreaterThan(25)
  // No row may be left out while scrolling: from row 3 on, the numbers must run 3, 4, 5 and so
  // forth.
  expect(selected).toEqual(selected.map((_, index) => index + 3))
})

test("a drag passes a board as one row, downwards and upwards", async () => {
  await outline.set("above / plan{one{a / b} / two{c / d / e}} / below")
  const { page } = outline
  // Turns `plan` into a board through its metadata, as one step of undo.
  await page.evaluate(
    id => {
      const { item } = document.querySelector<any>(".page .project .content").editor
      const board = item.projectTree.getItemById(id)
      ;(globalThis as any)
        .ioc("undo")
        .batch.sync(() => board.setMetadata((draft: { layoutMode: string }) => (draft.layoutMode = "board")))
    },
    await outline.id("plan"),
  )
  await page.waitForSelector(".boardColumn")
  const moveTo = async (text: string) => {
    // Ten steps make the pointer pass over the board on its way instead of leaping across it.
    const { x, y } = (await page.getByText(text, { exact: true }).boundingBox())!
    await page.mouse.move(x + 5, y + 10, { steps: 10 })
  }
  for (const [from, to] of [
    ["above", "below"],
    ["below", "above"],
  ] as const) {
    await moveTo(from)
    await page.mouse.down()
    await moveTo(to)
    await page.mouse.up()
    // One star before `plan` and none inside: the columns are never selected singly, whichever way
    // the drag went.
    expect(await outline.show()).toBe("* above / * plan{one{a / b} / two{c / d / e}} / * below")
  }
})

test.each([
  ["a cut", "Control+x Control+z", "a / * b / c"],
  ["a copy", "Control+c ArrowDown", "a / b / |c"],
])("a key right after %s counts, though a busy page runs its timers late", async (_name, keys, after) => {
  await outline.set("a / b| / c")
  await outline.press("Shift+ArrowDown")
  // Replaces the page's `setTimeout` by one that runs everything 300 milliseconds later. The
  // function handed back waits for such a late timer itself, so those set before it with no delay
  // of their own have run, and then restores the original.
  const runTimers = await outline.page.evaluateHandle(() => {
    const { setTimeout: original } = window
    const late = (action: () => void, time = 0) => original(action, time + 300)
    Object.assign(window, { setTimeout: late })
    return () => new Promise<void>(resolve => late(resolve)).then(() => Object.assign(window, { setTimeout: original }))
  })
  // The second key arrives while the timers of the cut or copy are still waiting. Control+z must
  // bring `b` back, and ArrowDown must leave the selection for `c`.
  await outline.press(keys)
  // Before comparing, the late timers get their turn, as they could still spoil the result; the
  // next tests then have ordinary ones.
  await runTimers.evaluate(async run => void (await run()))
  expect(await outline.show()).toBe(after)
})

/** Makes a mirror of a list the first child of another item, and opens it with what is in it. */
async function mirrorInto(parent: string, list: string) {
  await outline.page.evaluate(
    ids => {
      // The tree is reached through the editor of the first text on the page, so some text must be
      // there.
      const { projectTree } = document.querySelector<any>(".page .content").editor.item
      const [parent, list] = ids.map(id => projectTree.getItemById(id))
      ;(globalThis as any).ioc("undo").batch.sync(() => {
        // Position 0 puts the mirror before the parent's other children.
        const [mirror] = parent.mirrorUnder([list], 0)
        // The mirror and its direct children are opened, so that `show` and clicks reach what is
        // in them; anything deeper keeps its state.
        for (const item of [mirror, ...mirror.children]) item.isExpanded = true
      })
    },
    [await outline.id(parent), await outline.id(list)],
  )
}
