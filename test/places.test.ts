/*
 * Checks how addresses, page titles and the browser's history fit the item that is open in the
 * outline. All tests use one page, so each sets the outline it needs before it starts. Navigation
 * goes through real loads, the hash or the history, and the result is read back as the outline's
 * text, with @ before the open item and | at the caret.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

const shows = (text: string) => vi.waitFor(async () => expect(await outline.show()).toBe(text))
/**
 * An address carries only the last 12 characters of an item's id.
 */
const addressOf = async (name: string) => `/#/${(await outline.id(name)).slice(-12)}`
const path = () => outline.page.evaluate("location.pathname + location.hash")
const open = (address: string) => outline.page.goto(outline.client.address + address)

describe("an address", () => {
  beforeEach(() => outline.set("a{b{c}} / d"))

  test("of an item opens the page there, also after a reload", async () => {
    const address = await addressOf("b")
    await outline.served()
    await open(address)
    // Going to an address that differs only in its hash doesn't load the page anew, so the reload
    // makes sure that a fresh start finds the place too.
    await outline.reload()
    await shows("a{@ b{c}} / d")
    expect(await path()).toBe(address)
    expect(await outline.page.title()).toBe("b - Plorin")
  })

  test("typed over the old one leads there without a reload", async () => {
    // A reload would make a new global object without this mark.
    await outline.page.evaluate("globalThis.sameWindow = true")
    const address = await addressOf("b")
    // The slice turns "/#/0123456789ab" into "/0123456789ab", and the browser puts the # before
    // it.
    await outline.page.evaluate(hash => {
      location.hash = hash
    }, address.slice(2))
    await shows("a{@ b{|c}} / d")
    expect(await outline.page.evaluate("globalThis.sameWindow")).toBe(true)
  })

  // An id that no item has, a text that is no id, a percent sign that can't be decoded, and a hash
  // without a slash.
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

test("the last letters are saved before the next page is made", async () => {
  await outline.set("a{b|} / c")
  const address = await addressOf("b")
  // In one task: a moment later the pause after typing, or the row's leaving, would have saved them too.
  const title = await outline.page.evaluate(address => {
    document.execCommand("insertText", false, "eans")
    history.pushState(null, "", address)
    // pushState fires no popstate by itself, so the event that makes the page follow the address
    // is sent by hand.
    dispatchEvent(new PopStateEvent("popstate"))
    return document.title
  }, address)
  expect(title).toBe("beans - Plorin")
  await shows("a{@ |beans} / c")
})

test("back leads to where one was, or into the row of the page that one leaves", async () => {
  await outline.set("a{b} / c|d")
  await outline.press("Alt+ArrowRight")
  await shows("a{b} / @ c|d")
  await outline.page.goBack()
  await shows("a{b} / c|d")

  // This time there is no caret before the item is opened, so there is none to return to, and back
  // puts it at the start of the row that was left.
  await outline.set("a{b} / c")
  await outline.page.locator(".project .project .bullet").first().click()
  await shows("@ a{|b} / c")
  await outline.page.goBack()
  await shows("|a{b} / c")
})
