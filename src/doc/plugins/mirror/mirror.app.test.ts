/*
 * Runs mirrors through a real page: their breadcrumbs, search, deletion, pasting and typing. The
 * tests share one page and run in order. The first two work on the tree that `beforeAll` builds,
 * and the second also on what the first typed, while the later ones begin by setting an outline of
 * their own. Results are polled, because the page draws them some time after the input.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("✓ old{|} / shelf{box{needle}} / desk{}")
  const box = await outline.id("box")
  await outline.page.evaluate(id => {
    const root = document.querySelector<any>(".page .content").editor.item.projectTree.rootProject
    const original = root.projectTree.getItemById(id)
    ;(globalThis as any).ioc("undo").batch.sync(() => {
      // The indexes point at old (0) and desk (2, twice), so box gets three mirrors beside its
      // original in shelf. That is why the first test expects "shelf" three times.
      for (const place of [0, 2, 2]) root.children[place].mirrorUnder([original], 0)
    })
  }, box)
})
// If opening the page failed, `outline` is still undefined, and the optional call keeps a second
// error from covering the first.
afterAll(() => outline?.close())

const origins = () => outline.page.locator(".mirrorOrigin nav").allInnerTexts()

test("a mirror names the place of its original, also after that was renamed while nothing could be saved", async () => {
  await expect.poll(origins).toEqual(["shelf", "shelf", "shelf"])
  // With the requests aborted, the new name can reach the breadcrumbs only from the page's own
  // state.
  await outline.page.route("**/push_and_poll", route => route.abort())
  await outline.page.locator(".page .content", { hasText: "shelf" }).click()
  await outline.press("End '!'")
  await expect.poll(origins).toEqual(["shelf!", "shelf!", "shelf!"])
  await outline.press("'?'")
  await expect.poll(origins).toEqual(["shelf!?", "shelf!?", "shelf!?"])
  // The page is shared, so the requests have to get through again for the tests that follow.
  await outline.page.unroute("**/push_and_poll")
})

test("a search finds a mirrored item in its own place, and in a mirror too when that place may be hidden", async () => {
  // Starts a search in the page and waits until the number of matching rows with this name is
  // right. `hasText` matches parts of a text, too.
  const found = async (query: string, name: string, times: number) => {
    await outline.page.evaluate(query => (globalThis as any).ioc("search").search(query), query)
    const rows = outline.page.locator(".page.searching .project.matches > .name > .content", { hasText: name })
    await expect.poll(() => rows.count()).toBe(times)
  }
  // Needle shows up in box and in its three mirrors, yet the search is to list it once.
  await found("needle", "needle", 1)
  await found("is:mirror", "box", 3)
  await found("", "box", 0)
  await outline.page.locator(".page .content", { hasText: "shelf" }).click()
  await outline.press("Control+Enter")
  // After Control+Enter on shelf, the place of the original, the same item is expected twice:
  // there and in one mirror.
  await found("needl", "needle", 2)
})

test("whoever deletes what a shared list mirrors is told that it is gone there, too, and can bring it back", async () => {
  await outline.set("list{a} / diary")
  await outline.page.evaluate(() => {
    const { ioc } = globalThis as any
    const [list, diary] = ioc("item").root.children
    ioc("undo").batch.sync(() => {
      list.applyLocalShare()
      list.mirrorUnder([diary], 0)
    })
  })
  const rows = outline.page.locator(".page .content", { hasText: "diary" })
  // Two rows read "diary": the mirror inside list comes first in the document, so index 1 is the
  // original.
  await rows.nth(1).click()
  await outline.press("Control+Shift+Backspace")
  await expect.poll(() => rows.count()).toBe(0)
  await outline.page.getByText("What was mirrored elsewhere is gone from there, too.").waitFor()
  await outline.page.getByRole("link", { name: "Undelete" }).click()
  await expect.poll(() => rows.count()).toBe(2)
})

test("a row inside a mirror becomes one more mirror, also where its code is pasted in front of a text", async () => {
  await outline.set("box{needle} / desk{x} / |hay")
  await outline.page.evaluate(() => {
    const { ioc } = globalThis as any
    const [box, desk] = ioc("item").root.children
    const [mirror] = ioc("undo").batch.sync(() => desk.mirrorUnder([box], 0))
    const clipboardData = new DataTransfer()
    // The code is that of needle as a child of the mirror in desk, not of the original in box.
    clipboardData.setData("text/plain", mirror.initChildrenIfNeeded()[0].mirrorCode)
    document.activeElement!.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }))
  })
  // The names come as a flat list in document order. The pasted mirror is the last "needle", after
  // "hay", whose text has to stay whole.
  const names = () => outline.page.locator(".page .project .project .content").allInnerTexts()
  await expect.poll(names).toEqual(["box", "needle", "desk", "box", "needle", "x", "hay", "needle"])
})

test("whoever has just typed in an item goes on in its mirror, where he clicks", async () => {
  await outline.set("needle| / desk")
  await outline.page.evaluate(() => {
    const { ioc } = globalThis as any
    const { root } = ioc("item")
    // Root has two children, so position 2 puts the mirror behind desk, and `rows.last()` is the
    // mirror.
    ioc("undo").batch.sync(() => root.mirrorUnder([root.children[0]], 2))
  })
  const rows = outline.page.locator(".page .project .project .content", { hasText: "needle" })
  await expect.poll(() => rows.count()).toBe(2)
  await rows.first().click()
  await outline.press("End '!'")
  // A click at the left edge puts the caret before the first letter, so "a " lands in front of
  // "needle!". Both rows must then show "a needle!".
  await rows.last().click({ position: { x: 1, y: 8 } })
  await outline.press("'a '")
  await expect.poll(() => rows.allInnerTexts()).toEqual(["a needle!", "a needle!"])
})
