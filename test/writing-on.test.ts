import type { Page } from "playwright"
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

let outline: OutlinePage
let page: Page
beforeAll(async () => {
  outline = await openOutline("a")
  page = outline.page
})
afterAll(() => outline?.close())

/** As people type. What waits or moves meanwhile has time to end. */
const type = (text: string) => page.keyboard.type(text, { delay: 80 })

/** A place behind the text. A press on it doesn't wait until the page stands still. */
async function behind(text: string): Promise<[x: number, y: number]> {
  const { x, y, width, height } = (await page.locator(".page .content", { hasText: text }).last().boundingBox())!
  return [x + width - 2, y + height / 2]
}
const press = async (text: string) => page.mouse.click(...(await behind(text)))

const searchFor = async (text: string) => {
  await page.locator("#srch-input").click()
  await type(text)
}

describe("whoever goes on elsewhere writes there to the end", () => {
  test.each<[name: string, before: string, act: () => Promise<unknown>, after: string]>([
    ["while a search waits", "x / b", () => searchFor("x"), "x / b and all that follows|"],
    [
      "while the page zooms out",
      "a / @ c{d|} / b",
      () => page.getByRole("link", { name: "Home" }).click(),
      "a / c{d} / b and all that follows|",
    ],
    [
      "while a tag flies into the search box",
      "a #tag / b",
      async () => {
        const place = await behind("b")
        await page.locator(".contentTag").dispatchEvent("click")
        await page.mouse.click(...place)
      },
      "a #tag / b and all that follows|",
    ],
  ])("%s", async (_name, before, act, after) => {
    await outline.set(before)
    await act()
    await press("b")
    await type(" and all that follows")
    expect(await outline.show()).toBe(after)
  })
})

test("the page of an address that comes late leaves a writer where he is", async () => {
  await outline.set("a / b")
  await outline.served()
  // The page starts from its stored outline, and the item comes with the first exchange.
  await page.goto("about:blank")
  const id = crypto.randomUUID()
  const project_trees = JSON.stringify([{ id, nm: "late", ch: [] }])
  await outline.client.push([["bulk_create", { parentid: "None", starting_priority: 2, project_trees }]])
  await page.route("**/push_and_poll", async route => {
    await new Promise(resolve => setTimeout(resolve, 1500))
    await route.continue()
  })
  await page.goto(`${outline.client.address}/#/${id.slice(-12)}`)
  await page.waitForFunction(() => document.querySelector(".page .project"))
  const exchange = page.waitForResponse("**/push_and_poll")
  await press("b")
  await outline.press("Enter")
  await exchange
  await type("all that follows")
  await expect.poll(() => outline.show()).toBe("a / b / all that follows| / late")
  await page.unrouteAll({ behavior: "ignoreErrors" })
})

test("a template that loses its only child stays a text while the caret is in it", async () => {
  await outline.set("a / t #template{b|}")
  await outline.press("Control+Shift+Backspace")
  await type(" x y")
  expect(await outline.show()).toBe("a / t #template x y|")
})

test("scripts that change items one after the other keep every text", async () => {
  await outline.set("a|")
  await page.evaluate(`for (const name of ["1", "2", "3"]) PL.setItemName(PL.createItem(PL.rootItem(), 0), name)`)
  expect((await outline.show()).replace("|", "")).toBe("3 / 2 / 1 / a")
})

test("what is pasted or moved among the results of a search shows there", async () => {
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
  await outline.set("cut| / match 1 / match 2 / other")
  const results = () => page.locator(".page .project .project > .name .content").allInnerTexts()
  await outline.press("Shift+ArrowDown Shift+ArrowUp Control+x")
  await searchFor("match")
  await expect.poll(results).toEqual(["match 1", "match 2"])
  await press("match 1")
  await outline.press("Control+v")
  await expect.poll(results).toEqual(["match 1", "cut", "match 2"])
  await outline.press("Escape")
  expect((await outline.show()).replace("|", "")).toBe("match 1 / cut / match 2 / other")
})

test("undoing the deletion of a tag by a press brings the caret back with it", async () => {
  await outline.set("a #tag b / c")
  await page.locator(".contentTag").click({ modifiers: ["Alt"] })
  expect(await outline.show()).toBe("a |b / c")
  await outline.press("Control+z")
  expect(await outline.show()).toBe("a |#tag b / c")
})
