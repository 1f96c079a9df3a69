/*
 * Opens the outline under the names of different systems and checks that keys, clicks and touch
 * controls follow the habits of each. The system is set by the user agent when a page opens, so
 * each one gets its own page. Most cases are rows of a table that checkKeys plays. The tests after
 * it cover what needs a device, the mouse or events made by hand.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { checkKeys } from "../src/testing/app/key-case"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

const agent = (system: string) => `Mozilla/5.0 (${system}) AppleWebKit/537.36 Chrome/156.0.0.0 Safari/537.36`

// Each row holds a name, the outline before, the keys, the outline after and sometimes a number of
// steps. In the outlines | is the caret, [ the other end of a selection, * a selected row and @
// the open item.
describe.each([
  {
    system: "Macintosh; Intel Mac OS X 10_15_7",
    rows: [
      ["zooms by Ctrl", "a|{b}", "Control+ArrowRight", "@ a{|b}"],
      ["walks by Ctrl+N and Ctrl+P", "a| / b / c", "Control+n Control+n Control+p", "a / |b / c"],
      ["deletes by Ctrl+D", "a| / b", "Control+d", "a|b"],
      ["completes by Cmd", "a| / b", "Meta+Enter", "✓ a / |b"],
      ["duplicates by Cmd", "a|", "Meta+Shift+d", "a / |a #copy"],
      ["moves by Ctrl and by Cmd", "a| / b / c", "Control+Shift+ArrowDown Meta+Shift+ArrowDown", "b / c / a|", 2],
      ["leaves Ctrl+Shift+Left to the text of a note", "a // one two|", "Control+Shift+ArrowLeft", "a // one |two["],
      ["makes bold by Cmd", "[a|", "Meta+b", "<b>[a|</b>"],
      ["takes back by Cmd", "a|", "'b' Meta+z Meta+Shift+z", "ab|"],
    ],
  },
  {
    system: "iPad; CPU OS 17_5 like Mac OS X",
    rows: [["duplicates by Cmd, since Option writes letters", "a|", "Meta+Shift+d", "a / |a #copy"]],
  },
  {
    system: "Windows NT 10.0; Win64; x64",
    rows: [
      ["zooms by Alt", "a|{b}", "Alt+ArrowRight", "@ a{|b}"],
      ["moves by Alt", "a| / b", "Alt+Shift+ArrowDown", "b / a|"],
      ["indents by Alt", "a / b|", "Alt+Shift+ArrowRight", "a{b|}"],
      ["selects all by Ctrl", "a / b|", "Control+a Control+a", "* a / * b"],
      ["goes to the next page by Alt", "@ a|{b} / c{d}", "Alt+Shift+0", "a{b} / @ c{|d}"],
    ],
  },
  {
    system: "X11; Linux x86_64",
    rows: [
      ["selects words by Ctrl", "a / one two|", "Control+Shift+ArrowLeft", "a / one |two["],
      ["selects words forwards by Ctrl", "a / |one two", "Control+Shift+ArrowRight", "a / [one| two"],
      ["indents by Alt", "a / b|", "Alt+Shift+ArrowRight", "a{b|}"],
      ["goes to the next page by Alt, as the help says", "@ a|{b} / c{d}", "Alt+Shift+0", "a{b} / @ c{|d}"],
    ],
  },
] as { system: string; rows: [string, string, string, string, number?][] }[])("$system", ({ system, rows }) => {
  let outline: OutlinePage
  beforeAll(async () => {
    outline = await openOutline("a", { userAgent: agent(system) })
  })
  afterAll(() => outline?.close())

  // The steps are left out altogether when a row has none, so that checkKeys doesn't get the key
  // with undefined in it.
  test.each(rows)("%s", async (_name, before, keys, after, steps) =>
    checkKeys(outline, { before, keys, after, ...(steps !== undefined && { steps }) }),
  )
})

test.each([
  ["a large Android tablet", true],
  ["a laptop with a touch screen", false],
])("%s has an ARM processor, too, and calls itself a Linux desktop", async (_, isTablet) => {
  // Both devices have the same user agent, platform and number of touch points. Only hasTouch
  // differs, so the page can't tell them apart by the other three.
  const outline = await openOutline("a", {
    userAgent: agent("X11; Linux x86_64"),
    // Its first pointer is a finger.
    device: { hasTouch: isTablet },
    prepare: () => {
      // These are read-only getters on the prototype, so assigning would change nothing.
      // Properties on navigator itself hide them.
      Object.defineProperties(navigator, { platform: { value: "Linux aarch64" }, maxTouchPoints: { value: 10 } })
    },
  })
  // The button for zooming in stands for the touch layout: the tablet has it and the laptop does
  // not.
  expect(await outline.page.getByRole("button", { name: "Zoom in" }).count()).toBe(isTablet ? 1 : 0)
  await outline.close()
})

test("on a Mac, the menu of Ctrl+click acts on the selected rows", async () => {
  const outline = await openOutline("a / b", { userAgent: agent("Macintosh; Intel Mac OS X 10_15_7") })
  const name = outline.page.locator(".page .name .content").getByText("a", { exact: true })
  await name.click({ modifiers: ["Alt"] })
  // On a Mac this click opens the context menu. The selection made by the click before has to
  // outlive it.
  await name.click({ modifiers: ["Control"] })
  await expect.poll(() => outline.show()).toBe("* a / b")
  await outline.close()
})

test("on a Mac, undo refuses a correction and leaves the sentence, with the caret behind it", async () => {
  const outline = await openOutline("| / z", { userAgent: agent("Macintosh; Intel Mac OS X 10_15_7") })
  await outline.served()
  // Asked for now, because the item is found by its name and the push below renames it.
  const z = await outline.id("z")
  await outline.press("'I met '")
  // What others change meanwhile saves the half sentence.
  await outline.client.push([["edit", { projectid: z, name: "heard" }]])
  await expect.poll(() => outline.page.locator(".page").innerText(), { interval: 10 }).toContain("heard")
  await outline.press("'Jhon'")
  // The browser tells a moment later where the last letter has put the caret.
  const toldCaret = () => outline.page.evaluate(() => (document.activeElement as any).editedText.caret.caret.end)
  await expect.poll(toldCaret, { interval: 10 }).toBe("I met Jhon".length)
  // The system selects the word and replaces it in one go.
  await outline.page.evaluate(() => {
    const data = "John"
    // The loop only counts: "John" has four letters, and so has the "Jhon" that gets selected
    // backwards.
    for (const _ of data) getSelection()!.modify("extend", "backward", "character")
    // An event made by a script changes no text. It tells the editor that a replacement is coming,
    // and execCommand then does the replacing.
    const event = new InputEvent("beforeinput", { inputType: "insertText", data, bubbles: true })
    document.activeElement!.dispatchEvent(event)
    for (const text of [data, " "]) document.execCommand("insertText", false, text)
  })
  await outline.press("Meta+z")
  expect(await outline.show()).toBe("I met Jhon| / heard")
  // One more undo and its redo have to come back to the same text and caret.
  await outline.press("Meta+z Meta+Shift+z")
  expect(await outline.show()).toBe("I met Jhon| / heard")
  await outline.close()
})
