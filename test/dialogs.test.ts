/*
 * Opens dialogs, menus and fields over an outline and checks that the caret, the selection and the
 * text behind them stay as they were. The tests share one page and set its text themselves. Before
 * keys are pressed in a dialog, a test waits until the focus has moved there, since earlier keys
 * would go to the outline. Escape or the Close button then gives the focus back, and show() tells
 * whether anything has changed.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { launchBrowser, OutlinePage, openOutline, openPage } from "../src/testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline.close())

test("keys and clipboard of an open dialog leave what is selected behind it alone", async () => {
  const { page } = outline
  await outline.set("a / b| / c / d")
  await outline.press("Shift+ArrowDown Shift+ArrowDown")
  const selected = "a / * b / * c / d"
  expect(await outline.show()).toBe(selected)

  await page.evaluate("ioc('dialogs').showAlert('2 items', 'An alert')")
  await page.waitForFunction(() => document.activeElement?.matches(".dialog-box"))
  // In the outline these keys would delete, complete, cut, move or undo. The Backspace after
  // Escape then proves that the selection still works, as it removes b and c.
  await outline.press("Backspace Delete Control+Shift+Backspace Control+Enter Control+x ArrowUp Control+z")
  await outline.press("Tab")
  expect(await page.evaluate("document.activeElement.getAttribute('aria-label')")).toBe("Close")
  expect(await outline.show()).toBe(selected)

  await outline.press("Escape Backspace")
  expect(await outline.show()).toBe("a| / d")
})

test("a double click that closes a dialog leaves the caret where it was", async () => {
  await outline.set("a| / b / c")
  await outline.page.evaluate("ioc('dialogs').showAlert('done')")
  // The first click closes the dialog, so the second lands on whatever lies behind it.
  await outline.page.getByRole("button", { name: "Close" }).dblclick()
  await expect.poll(() => outline.show()).toBe("a| / b / c")
})

test.each(["Control+k", "Alt+Control+m"])(
  "undo in the field that %s opens leaves the text behind it alone",
  async key => {
    await outline.set("a|")
    await outline.press(`'b' ${key}`)
    await outline.page.waitForFunction(() => document.activeElement?.matches("input"))
    // The first undo takes back the 'x' and the second finds nothing more in the field. It must
    // not go on to the 'b' that was typed in the outline.
    await outline.press("'x' Control+z Control+z")
    expect(await outline.page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe("")
    await outline.press("Escape")
    await expect.poll(() => outline.show()).toBe("ab|")
  },
)

test("nothing moves sideways when the page's scroll bar comes or goes, as it does at every dialog", async () => {
  // Playwright hides scroll bars in a headless browser. Without that flag a bar takes up width,
  // which is what could push the page sideways.
  const browser = await launchBrowser([], { ignoreDefaultArgs: ["--hide-scrollbars"] })
  const context = await browser.newContext({ storageState: await outline.context.storageState() })
  const page = await openPage(context, outline.client.address)
  const withBar = new OutlinePage(context, page, outline.client)
  const look = () =>
    page.evaluate(() => ({
      hasBar: document.documentElement.clientWidth < innerWidth,
      places: ["[projectid] [projectid] .content", ".gearMenu"].map(
        selector => document.querySelector(selector)!.getBoundingClientRect().x,
      ),
    }))
  await withBar.set("a")
  const { hasBar, places } = await look()
  expect(hasBar).toBe(false)
  await withBar.set(`a|${" / b".repeat(60)}`)
  expect(await look()).toEqual({ hasBar: true, places })
  await withBar.press("Control+k")
  await page.waitForFunction(() => document.activeElement?.matches("input"))
  // The open dialog takes the bar away although the list is still too long for the window, and the
  // places must equal those measured with one short row.
  expect(await look()).toEqual({ hasBar: false, places })
  await browser.close()
})

test.each([
  ["a dialog", "Control+k", () => outline.page.waitForFunction(() => document.activeElement?.matches("input"))],
  ["a menu", "", () => outline.page.locator(".gearMenu").click()],
])(
  "the caret comes back from %s to its letter, though another device has written in front of it",
  async (_name, keys, open) => {
    await outline.set("by me|lon / b")
    await outline.press(keys)
    await open()
    await outline.served()
    // The caret stands behind 5 letters, "by me". The new name has 6 more in front, "eaten ", so
    // the caret must come back behind the 11th.
    await outline.client.push([["edit", { projectid: await outline.id("by melon"), name: "eaten by melon" }]])
    await expect.poll(() => outline.show()).toContain("eaten")
    await outline.press("Escape")
    await expect.poll(() => outline.show()).toBe("eaten by me|lon / b")
  },
)

test("with the rule of ad blockers, an item called Ads shows in the left bar and can be shared", async () => {
  await outline.set("Ads|")
  const { page } = outline
  // The rule hides a div that carries this label. As waitFor() wants a visible element, the tree
  // item and the dialog must get the name "Ads" in another way.
  await page.addStyleTag({ content: 'div[aria-label="Ads"] { display: none !important }' })
  await page.getByRole("button", { name: "Open the left bar" }).click()
  await page.getByRole("treeitem", { name: "Ads" }).waitFor()
  await page.getByRole("link", { name: "Zoom in" }).hover()
  await page.getByRole("button", { name: "Item menu" }).click()
  await page.getByRole("menuitem", { name: "Share" }).click()
  await page.getByRole("dialog", { name: "Ads" }).waitFor()
})
