/*
 * Checks that whoever opens a menu, dialog or sheet and closes it again can write on at once: x
 * and y must land right behind the caret's old place. A typical test sets a small outline in a
 * text notation where | is the caret, opens something, closes it, types, and compares what the
 * outline shows. The openers sit in tables as functions and run when their test does. The helpers
 * work on one shared variable, which the desktop block and the phone blocks fill before their
 * tests. The tests of a block share that page, so each sets its own content.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { dateMarkup } from "../../testing/app/dates"
import { type OutlinePage, openOutline } from "../../testing/app/outline-page"
import { openPhone, type Phone } from "../../testing/app/phone"

/**
 * Filled by beforeAll in whichever block is running. The helpers read it when they are called,
 * since it is still undefined while the tables are built.
 */
let outline: OutlinePage

/** What lies over the page, but not the menu beside selected items, which takes no keys. */
const opened = () =>
  outline.page.locator("[role=dialog], [role=menu]:not(.selection-menu)").filter({ visible: true }).count()
/**
 * A string matches any part of the accessible name, whatever its case, so "Export" would fit
 * "Export all" too; first() settles on one element where several fit.
 */
const entry = (name: string) => outline.page.getByRole("menuitem", { name }).first()
const button = (name: string) => outline.page.getByRole("button", { name }).first()
const keys = (keys: string) => () => outline.press(keys)

/**
 * Walks the open menu with ArrowDown until the wanted entry is active, then presses Enter. It
 * waits for the entry first, because an arrow pressed before the menu is there would not move
 * through it.
 */
async function chooseByKeys(name: string) {
  await entry(name).waitFor()
  const step = async () => {
    await outline.press("ArrowDown")
    return outline.page.locator(".menuItem.active").allInnerTexts()
  }
  // Each attempt of the poll presses ArrowDown once. The list of one also demands that exactly one
  // entry is active. The poll stops at the first match, so Enter meets that entry and not the one
  // after it.
  await expect.poll(step, { interval: 1 }).toEqual([expect.stringContaining(name)])
  await outline.press("Enter")
}
/** Waits for what the entry opens: until then the menu may still be fading out. */
const following = (name: string) =>
  (name === "Bullets" ? entry("Dashboard") : outline.page.getByRole("dialog").first()).waitFor()
const byKeys = (menu: string, name: string) => async () => {
  await outline.press(menu)
  await chooseByKeys(name)
  await following(name)
}

const openMoreMenu = () => outline.page.locator(".gearMenu").click()
/**
 * The hover is needed: the button is looked up by its label alone, so the pointer's row is what
 * ties it to the named item.
 */
async function openItemMenu(name: string) {
  await outline.page.locator(".page .name > .content").getByText(name, { exact: true }).hover()
  await button("Item menu").click()
}
const byMouse = (openMenu: () => Promise<void>, name: string) => async () => {
  await openMenu()
  await entry(name).click()
  await following(name)
}

/** Right after the last key, as somebody does who doesn't wait for what fades away. */
async function closeAndWriteOn(escapes = 1) {
  // Without this wait Escape could come before anything is open, and the last check for zero would
  // pass although nothing had been closed.
  await expect.poll(opened).toBeGreaterThan(0)
  // A list inside a dialog takes two: one Escape for the list, one for the dialog.
  for (let press = 0; press < escapes; press++) await outline.press("Escape")
  // The x follows Escape at once and the y about 80 ms later, so a caret that came back late would
  // lose or misplace a letter.
  await outline.page.keyboard.type("xy", { delay: 80 })
  await expect.poll(opened).toBe(0)
}

describe("with a mouse and a keyboard", () => {
  beforeAll(async () => {
    outline = await openOutline("a")
  })
  // The question mark covers a page that failed to open, when there is nothing to close.
  afterAll(() => outline?.close())

  const inHeader = ["Use template", "Share", "Export all", "Settings", "Help", "Report a problem", "Trash"]
  const ofItem = ["Bullets", "Move To...", "Share", "Export"]
  // The number in third place is how often Escape is needed, 1 if left out. To the 15 rows written
  // out, the 7 header entries add 14, by key and by mouse, and the 4 item entries add 8: 37 cases.
  const cases: [name: string, open: () => Promise<unknown>, escapes?: number][] = [
    ["the header's menu, by key", keys("F10")],
    ["the header's menu, by mouse", openMoreMenu],
    ["an item's menu, by key", keys("Shift+F10")],
    ["the menu of the item, by mouse", () => openItemMenu("two")],
    ["the menu of another item, by mouse", () => openItemMenu("four")],
    ["the page's layouts", () => button("Change layout").click()],
    ["Share, from its button", () => outline.page.locator(".header").getByRole("button", { name: "Share" }).click()],
    ["one menu after another, by mouse", () => openMoreMenu().then(() => openItemMenu("four"))],
    ["what hangs under the pointer", () => button("Show completed").hover()],
    ["jump-to", keys("Control+k")],
    ["move-to", keys("Control+Alt+m")],
    ["the colours", keys("Control+Alt+h")],
    ["the colours of a tag, by mouse", () => outline.page.hover(".contentTag").then(() => button("Tag color").click())],
    ["the menu of a date", () => outline.page.click(".page .content time")],
    ["a list in a dialog", () => byMouse(openMoreMenu, "Settings")().then(() => button("Theme").click()), 2],
    ...inHeader.flatMap((name): typeof cases => [
      [`${name}, from the header's menu by key`, byKeys("F10", name)],
      [`${name}, from the header's menu by mouse`, byMouse(openMoreMenu, name)],
    ]),
    ...ofItem.flatMap((name): typeof cases => [
      [`${name}, from the item's menu by key`, byKeys("Shift+F10", name)],
      [`${name}, from another item's menu by mouse`, byMouse(() => openItemMenu("four"), name)],
    ]),
  ]

  test.each(cases)("the next letters follow the last ones after %s", async (_name, open, escapes) => {
    // The pointer is still where the previous case left it, so it is first taken to the left edge,
    // away from what it might hover.
    await outline.page.mouse.move(0, 700)
    await outline.set(`@ page{tw|o{three} / four / #tag ${dateMarkup(new Date(2099, 0, 6))}}`)
    await open()
    await closeAndWriteOn(escapes)
    // From tw|o the two letters make twxy|o. The comparison stops short of the tag and the date,
    // which play no part in where the caret is.
    expect(await outline.show()).toContain("{twxy|o{three} / four /")
  })

  // Both points are fixed, so they count on the window's size and on nothing that opens reaching
  // that far.
  const besideAll = () => outline.page.mouse.click(980, 780)
  const belowRows = () => outline.page.mouse.click(500, 700)
  const atClose = () => outline.page.getByRole("dialog").getByRole("button", { name: "Close" }).click()
  test.each<[name: string, open: () => Promise<unknown>, close: () => Promise<unknown>]>([
    ["the header's menu, by a press beside it", keys("F10"), besideAll],
    ["an item's menu, by a press beside it", keys("Shift+F10"), besideAll],
    ["an item's menu, by a press below the last row", keys("Shift+F10"), belowRows],
    ["the page's layouts, by a press beside them", () => button("Change layout").click(), besideAll],
    ["move-to, by a press beside it", keys("Control+Alt+m"), besideAll],
    ["the colours, by a press beside them", keys("Control+Alt+h"), besideAll],
    ["jump-to, by a press beside it", keys("Control+k"), besideAll],
    ["the menu of a date, by a press beside it", () => outline.page.click(".page .content time"), besideAll],
    ["Settings, by its cross", byMouse(openMoreMenu, "Settings"), atClose],
  ])("the next letters follow the last ones after closing %s", async (_name, open, close) => {
    await outline.page.mouse.move(0, 700)
    await outline.set(`@ page{tw|o{three} / four / ${dateMarkup(new Date(2099, 0, 6))}}`)
    await open()
    // The press must find something open: a click on the bare page could move the caret instead of
    // closing anything.
    await expect.poll(opened).toBeGreaterThan(0)
    await close()
    // Nobody's hand gets from the mouse to the keys sooner.
    await outline.pause(80)
    await outline.page.keyboard.type("xy", { delay: 80 })
    expect(await outline.show()).toContain("{twxy|o{three} / four /")
  })

  test("a press beside the link editor leaves the linked text as it was", async () => {
    // The bracket and the caret enclose the w. With text selected Control+k leads to the link
    // editor, where with a bare caret it is jump-to. The caret ends behind the w, which is neither
    // lost nor typed over.
    await outline.set("t[w|o")
    await outline.press("Control+k 'a.org'")
    await besideAll()
    await outline.pause(80)
    await outline.page.keyboard.type("xy", { delay: 80 })
    expect(await outline.show()).toBe("twxy|o")
  })

  // Unlike byMouse it waits for nothing to open, because entries such as Complete and Duplicate
  // act at once.
  const fromMenu = (name: string) => async () => {
    await openItemMenu("four")
    await entry(name).click()
  }
  // With 101 children Delete asks a question first; the test further down with 10 gets none. The
  // row passes them as its fourth value, which puts them into four.
  const manyItems = Array(101).fill("i").join(" / ")
  test.each<[name: string, act: () => Promise<unknown>, after: string, inside?: string]>([
    ["completed", fromMenu("Complete"), "twxy|o{three} / ✓ four / five"],
    ["duplicated", fromMenu("Duplicate"), "twxy|o{three} / four / four #copy / five"],
    ["deleted", fromMenu("Delete"), "twxy|o{three} / five"],
    [
      "deleted after a question",
      () => fromMenu("Delete")().then(() => button("Delete Nodes").click()),
      "twxy|o{three} / five",
      manyItems,
    ],
    [
      "moved",
      async () => {
        await fromMenu("Move To...")()
        await outline.page.keyboard.type("five", { delay: 80 })
        // Letters that come after Enter, but before the list for all that was typed, would change the search.
        await outline.page
          .locator(".menuItem b", { hasText: /^five$/ })
          .first()
          .waitFor()
        await outline.press("Enter")
      },
      "twxy|o{three} / + five{four}",
    ],
  ])(
    "an item is %s from its menu: whoever writes elsewhere stays there, and nobody else gets the caret",
    async (...row) => {
      const [, act, after, inside] = row
      // Runs the row twice, with the caret in two and without any caret. The expected text is
      // written for the first run. For the second, xy| is taken out of it, so "twxy|o{three} /
      // five" becomes "two{three} / five", and the letters must not turn up anywhere.
      for (const [caret, typed] of [
        ["|", "xy|"],
        ["", ""],
      ] as const) {
        await outline.page.mouse.move(0, 700)
        await outline.set(`@ page{tw${caret}o{three} / ${inside ? `+ four{${inside}}` : "four"} / five}`)
        await act()
        await outline.page.keyboard.type("xy", { delay: 80 })
        expect(await outline.show()).toBe(`@ page{${after.replace("xy|", typed)}}`)
      }
    },
  )

  test("whoever has gone on elsewhere stays there when he brings back what he had deleted", async () => {
    const items = Array(10).fill("i").join(" / ")
    await outline.page.mouse.move(0, 700)
    await outline.set(`@ page{tw|o / + four{${items}} / five}`)
    await fromMenu("Delete")()
    // With four deleted, ArrowDown goes from two to five, where x is typed. Undelete puts four
    // back between them, yet y has to follow the x in five.
    await outline.press("ArrowDown 'x'")
    await outline.page.getByRole("link", { name: "Undelete" }).click()
    await outline.page.keyboard.type("y", { delay: 80 })
    expect(await outline.show()).toBe(`@ page{two / + four{${items}} / xy|five}`)
  })

  test("the next letters follow the last ones after an export that was closed before its list was written", async () => {
    await outline.set("tw|o")
    // While the dialog fades out.
    await outline.page.evaluate("idle = requestIdleCallback, requestIdleCallback = action => setTimeout(action, 200)")
    await byKeys("Shift+F10", "Export")()
    await closeAndWriteOn()
    // Puts the page's function back, as later tests use the same page. Without void the string
    // would evaluate to a function, which Playwright calls instead of returning.
    await outline.page.evaluate("void (requestIdleCallback = idle)")
    expect(await outline.show()).toBe("twxy|o")
  })

  test.each([
    ["the header's menu", "F10"],
    ["the colours", "Control+Alt+h"],
    ["jump-to", "Control+k"],
    ["move-to", "Control+Alt+m"],
  ])("no key takes the selected items from behind %s, and they stay selected", async (_name, key) => {
    await outline.page.mouse.move(0, 700)
    await outline.set("a| / b / c")
    await outline.press(`Shift+ArrowDown Shift+ArrowDown ${key}`)
    await expect.poll(opened).toBeGreaterThan(0)
    // If they reached the outline, these keys would delete, cut or move the selected a and b.
    // Escape comes last, and must close what is open without ending the selection.
    await outline.press("Backspace Delete Control+x Alt+Shift+ArrowDown Escape")
    await expect.poll(opened).toBe(0)
    expect(await outline.show()).toBe("* a / * b / c")
  })

  test("F10 leads to the header's other controls, too, and back to the caret", async () => {
    await outline.set("@ page{tw|o}")
    await outline.press("F10 Shift+Tab")
    expect(await outline.page.evaluate(() => document.activeElement?.ariaLabel)).toBe("Change layout")
    // The second F10 leads out of the header again, so xy goes in at the old caret.
    await outline.press("Enter Escape F10 'xy'")
    expect(await outline.show()).toBe("@ page{twxy|o}")
  })

  // The first row proves that the caret itself is back, since ArrowRight moves it from tw|o to
  // two| before the letters. In the second no key but the x leads from the star to the text.
  test.each([
    ["a layout was chosen: the caret is back", "Shift+Tab Enter ArrowDown Enter ArrowRight 'xy'", "twoxy|"],
    ["the star was pressed: a letter leads back", "Shift+Tab Shift+Tab Shift+Tab Enter 'xy'", "twxy|o"],
  ])("whoever goes through the header by keys writes on when %s", async (_name, keys, after) => {
    await outline.set("@ page{tw|o}")
    await outline.press(`F10 ${keys}`)
    expect(await outline.show()).toBe(`@ page{${after}}`)
  })

  test("a letter at a button is lost once a search has hidden the text", async () => {
    await outline.set("@ page{tw|o / zebra}")
    await outline.press("F10")
    await outline.page.locator("#srch-input").focus()
    await outline.press("'zebra'")
    // Until two is hidden, the caret's item is still there to take a letter, and the test would
    // prove nothing.
    await outline.page.getByText("two", { exact: true }).waitFor({ state: "hidden" })
    await outline.page.getByRole("button", { name: "Show completed" }).focus()
    await outline.press("'x'")
    expect(await outline.show()).toBe("@ page{two / zebra}")
    // Empties the search, which would otherwise stay on the page that the block shares.
    await outline.page.locator("#srch-input").focus()
    await outline.press("Control+a Backspace Escape")
  })
})

describe.each(["android", "iphone"] as const)("with a keyboard at an %s", kind => {
  let phone: Phone
  beforeAll(async () => {
    phone = await openPhone("", kind)
    // The helpers at the top go through this variable, so the phone's outline takes the desktop's
    // place.
    outline = phone.outline
  })
  afterAll(() => phone?.outline.close())

  // The row for the dialog waits until it is there: the sheet already counts as open, so Escape
  // could otherwise hit the sheet.
  test.each([
    ["the page's sheet", () => phone.tap("More")],
    [
      "a dialog that it opens",
      () => phone.tap("More").then(() => phone.tap("Settings").then(() => following("Settings"))),
    ],
    ["jump-to", keys("Control+k")],
    ["the colours", () => phone.tap("More colors")],
  ])("the next letters follow the last ones after %s", async (_name, open) => {
    await outline.set("a / tw|o")
    await open()
    await closeAndWriteOn()
    expect(await outline.show()).toBe("a / twxy|o")
  })

  test("Enter and letters do nothing behind a sheet", async () => {
    await outline.set("a / tw|o")
    await outline.press("'z'")
    await phone.tap("More")
    await outline.page.getByRole("menuitem", { name: "Undo" }).waitFor()
    // Keys that got through would show in the result: Backspace alone would take the z away again,
    // and so would an Enter that chose Undo.
    await outline.press("Enter 'q' Backspace")
    expect(await opened()).toBeGreaterThan(0)
    await closeAndWriteOn()
    expect(await outline.show()).toBe("a / twzxy|o")
  })

  test("Enter chooses the first item that the search for a link has found", async () => {
    await outline.set("alpha / |")
    await outline.press("'[[alp'")
    await entry("alpha").waitFor()
    // No arrow key comes before Enter, so the first find has to be active already.
    await outline.press("Enter")
    await expect.poll(() => outline.show()).toContain("Backlink")
  })
})
