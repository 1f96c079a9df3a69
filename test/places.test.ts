import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest"
import { type OutlinePage, openOutline } from "./outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

const shows = (text: string) => vi.waitFor(async () => expect(await outline.show()).toBe(text), { timeout: 2000 })
const addressOf = async (name: string) => `/#/${(await outline.id(name)).slice(-12)}`
const path = () => outline.page.evaluate("location.pathname + location.hash")
const open = (address: string) => outline.page.goto(outline.client.address + address)

describe("an address", () => {
  beforeEach(() => outline.set("a{b{c}} / d"))

  test("of an item opens the page there, also after a reload", async () => {
    const address = await addressOf("b")
    await outline.served()
    await open(address)
    await outline.reload()
    await shows("a{@ b{c}} / d")
    expect(await path()).toBe(address)
    expect(await outline.page.title()).toBe("b - Plorin")
  })

  test("typed over the old one leads there without a reload", async () => {
    await outline.page.evaluate("globalThis.sameWindow = true")
    const address = await addressOf("b")
    await outline.page.evaluate(hash => {
      location.hash = hash
    }, address.slice(2))
    await shows("a{@ b{|c}} / d")
    expect(await outline.page.evaluate("globalThis.sameWindow")).toBe(true)
  })

  test.each(["/#/0123456789ab", "/#/nothing-like-an-id", "/#/%", "/#?"])(
    "%s shows the whole outline",
    async address => {
      await outline.served()
      await open(address)
      await outline.reload()
      await shows("a{b{c}} / d")
      expect(await outline.page.title()).toBe("Plorin - Organize your brain.")
    },
  )
})

test("the last letters are saved on the way elsewhere", async () => {
  await outline.set("a{b|} / c")
  await outline.page.keyboard.type("eans")
  const address = await addressOf("c")
  await outline.page.evaluate(hash => {
    location.hash = hash
  }, address.slice(2))
  await shows("a{beans} / @ |c")
})

test("back returns to where the page was scrolled", async () => {
  await outline.set(Array.from({ length: 300 }, (_, index) => `row ${index}`).join(" / "))
  const row = outline.page.getByText("row 200", { exact: true })
  const scroll = (y: number) => outline.page.evaluate(y => scrollTo(0, y), y)
  while (!(await row.count())) {
    await scroll(await outline.page.evaluate(() => scrollY + 700))
    await outline.page.waitForTimeout(20)
  }
  await row.scrollIntoViewIfNeeded()
  const place = (await row.boundingBox())!.y
  await outline.page.locator(".project", { has: row }).last().locator(".bullet").click()
  await outline.page.waitForSelector(".project.root .content:focus")
  expect(await outline.page.evaluate(() => scrollY)).toBe(0)

  await outline.page.goBack()
  await vi.waitFor(async () => expect((await row.boundingBox())?.y).toBe(place))
})

test("zooming out leads to the item, however far down it stands", async () => {
  const rows = Array.from({ length: 300 }, (_, index) => `row ${index}`)
  await outline.set(`a{${rows.map(name => (name === "row 200" ? `@ ${name}|` : name)).join(" / ")}}`)
  await outline.press("Alt+ArrowLeft")
  const caret = outline.page.locator(".content:focus")
  await vi.waitFor(async () =>
    expect([await caret.textContent(), await outline.page.title()]).toEqual(["row 200", "a - Plorin"]),
  )
  const { y } = (await caret.boundingBox())!
  expect(y > 48 && y < 780).toBe(true)
})
