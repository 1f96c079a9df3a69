/*
 * Checks how item types are set and taken away: by shortcut, slash command, selection menu and the
 * bar over selected text, and how the check box completes an item. Each test resets one shared
 * page. show() tells the content and the selection, while looks() tells the types, which that text
 * leaves out.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

/**
 * One word for each row in order, "-" for a row without a type: "checkmark checkmark -" for two
 * to-dos and a plain item.
 */
const looks = () =>
  outline.page.$$eval(".page .children .project", rows =>
    rows.map(row => /\b(checkmark|header\d|paragraph)\b/.exec(row.className)?.[0] ?? "-").join(" "),
  )

test.each([
  ["Alt+Control+9", "checkmark checkmark -"],
  ["Alt+Control+1", "header1 header1 -"],
])("%s makes a mixed selection alike, then plain, each in one step", async (key, alike) => {
  await outline.set("a| / b / c")
  // The first press gives "a" alone the type. Two presses of Shift+ArrowDown then select "a" and
  // "b", a mixed selection.
  await outline.press(`${key} Shift+ArrowDown Shift+ArrowDown`)
  await expect.poll(() => outline.show()).toBe("* a / * b / c")
  await outline.press(key)
  await expect.poll(looks).toBe(alike)
  await outline.press(key)
  await expect.poll(looks).toBe("- - -")
  // One undo brings back the type of both items, so the toggle was a single step.
  await outline.press("Control+z")
  await expect.poll(looks).toBe(alike)
})

test("an item that is plain again joins with plain ones", async () => {
  await outline.set("a| / b")
  await outline.press("Alt+Control+9 Alt+Control+9 ArrowDown Backspace")
  expect(await outline.show()).toBe("a|b")
})

test("older forms of a type show, and go when it is toggled", async () => {
  await outline.set("a / b|")
  await outline.served()
  const patch = async (name: string, key: string, value: string): Promise<[string, object]> => [
    "edit",
    { projectid: await outline.id(name), metadataPatches: [{ op: "add", path: [key], value }] },
  ]
  // Written to the server directly, since these are forms of the type that the page is only
  // expected to read.
  await outline.client.push([await patch("a", "fmt", "h1"), await patch("b", "layoutMode", "check")])
  await expect.poll(looks).toBe("header1 checkmark")
  // The slash command sees "b" as a to-do despite its older form and makes it plain.
  await outline.press("' /todo' Enter")
  await expect.poll(looks).toBe("header1 -")
  await outline.press("ArrowUp Alt+Control+1")
  await expect.poll(looks).toBe("- -")
})

test("the box completes and uncompletes, and keys go on in the outline", async () => {
  await outline.set("a| / c")
  // The item made with Enter takes over the type, so "b" gets a box too.
  await outline.press("Alt+Control+9 Enter 'b'")
  await expect.poll(looks).toBe("checkmark checkmark -")
  const box = outline.page.getByRole("checkbox", { name: "Completed" }).first()
  await box.check()
  expect(await outline.show()).toBe("✓ a / b| / c")
  await box.uncheck()
  expect(await outline.show()).toBe("a / b| / c")
  // Takes back the unchecking alone, so the box is checked again.
  await outline.press("Control+z")
  await expect.poll(() => box.isChecked()).toBe(true)
})

test("the selection's menu and the bar over selected text set types too", async () => {
  await outline.set("a| / b / word")
  await outline.press("Shift+ArrowDown Shift+ArrowDown")
  await outline.page.locator(".selection-menu").getByText("Paragraph").click()
  await expect.poll(looks).toBe("paragraph paragraph -")
  await outline.page.getByText("word").dblclick({ position: { x: 10, y: 10 } })
  await outline.page.getByRole("button", { name: "Heading 2" }).click()
  await expect.poll(looks).toBe("paragraph paragraph header2")
})
