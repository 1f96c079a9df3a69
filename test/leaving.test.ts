/*
 * Checks that letters typed just before a page goes away still reach the service, whichever way it
 * is left. All tests work on one outline and run in order, so each sets its own text before it
 * types. The page's view is read through the outline and the service's through its client, which
 * is polled where a push may still be on its way. Several tests wait until earlier changes are
 * served before they disturb the page or the network, so that only the last letters are at stake.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline, openPage, press } from "../src/testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

/**
 * The child combinators keep to the arrow in the item's own row, since the items nested inside it
 * have arrows too.
 */
const arrowOf = async (name: string) => outline.page.locator(`[projectid="${await outline.id(name)}"] > .name .expand`)

/** Each begins in the same breath as the last letter. */
const roads: [name: string, leave: () => Promise<unknown>][] = [
  ["the home key", () => outline.press("Control+'")],
  ["the browser's way back", () => outline.page.goBack()],
  ["a zoom out", () => outline.press("Alt+ArrowLeft")],
  ["a click on another row", () => outline.page.click("text=other")],
  ["closing the list around it", async () => (await arrowOf("inner")).click()],
  ["a reload", () => outline.reload()],
  ["closing the window", () => outline.reopen()],
]

test.each(roads)("%s doesn't lose the last letters", async (_name, leave) => {
  await outline.set("home")
  // The caret stands after te, so typing abc gives teabcxt. Nothing is awaited between the last
  // key and the leaving.
  await outline.set("@ page{inner{te|xt} / other}")
  await outline.press("'abc'")
  await leave()
  await expect.poll(() => outline.client.show()).toContain("teabcxt")
  expect(await outline.show()).toContain("teabcxt")
  expect(await outline.mistakes()).toEqual([])
})

test("letters typed into a mirror outlive a page that goes away unasked", async () => {
  await outline.set("text")
  await outline.page.evaluate(() => {
    const { root } = (globalThis as any).ioc("item")
    ;(globalThis as any).ioc("undo").batch.sync(() => root.mirrorUnder(root.children, 1))
  })
  // The mirror itself has to be saved first, so that only the letters typed into it depend on the
  // leaving.
  await outline.served()
  await outline.page.locator(".page .children .name > .content").last().click()
  // The letters are there only for that moment, so no ordinary save can take them.
  await outline.page.evaluate(() => {
    // dispatchEvent runs its listeners before it returns, so they find textabc in the row. The old
    // text is back before any later task can look.
    const content = document.activeElement!
    content.textContent = "textabc"
    dispatchEvent(new Event("pagehide"))
    content.textContent = "text"
  })
  await outline.reload()
  await expect.poll(() => outline.client.show()).toContain("textabc")
})

test("the last letters are sent when the page is put away, as for another app on a phone", async () => {
  await outline.set("text|")
  await outline.served()
  await outline.page.evaluate(() => {
    // No input event tells of them, so no ordinary save can take them.
    document.activeElement!.textContent = "textabc"
    // An own property hides the getter that document inherits. It must be configurable, because
    // deleting it afterwards brings the real value back for the tests that follow.
    Object.defineProperty(document, "hidden", { value: true, configurable: true })
    document.dispatchEvent(new Event("visibilitychange"))
    Reflect.deleteProperty(document, "hidden")
  })
  await expect.poll(() => outline.client.show()).toBe("textabc")
})

test("a second tab keeps nothing on this machine, and sends its last letters though nobody is asked", async () => {
  await outline.set("text")
  await outline.served()
  const tab = await openPage(outline.context, outline.client.address)
  // Keeps later handlers on the window from asking whether to leave; such a question would hold
  // the tab open.
  await tab.evaluate(() => addEventListener("beforeunload", event => event.stopImmediatePropagation(), true))
  // The tab ends before the answer to its first push.
  const session = await outline.context.newCDPSession(tab)
  // Two seconds of delay for this tab alone; -1 sets no limit on the throughput.
  const slow = { offline: false, latency: 2_000, downloadThroughput: -1, uploadThroughput: -1 }
  await session.send("Network.emulateNetworkConditions", slow)
  const pushing = tab.waitForRequest("**/push_and_poll")
  await tab.click("text=text")
  await press(tab, "End Enter 'new'")
  // Waits for the request and not for its answer, so abc is typed while the first push is still
  // open.
  await pushing
  await press(tab, "Enter 'abc'")
  // By default Playwright closes a page without running its beforeunload handlers.
  await tab.close({ runBeforeUnload: true })
  await expect.poll(() => outline.client.show()).toBe("text / new / abc")
  // Heard of later, they would stand in the next test's outline.
  await expect.poll(() => outline.show()).toBe("text / new / abc")
})

test("without a connection the letters wait on this machine", async () => {
  await outline.set("te|xt")
  await outline.served()
  await outline.context.setOffline(true)
  await outline.press("'abc'")
  // The connection returns through the callback, so the letters can't have been sent while the
  // typing went on.
  await outline.reopen(() => outline.context.setOffline(false))
  expect(await outline.show()).toBe("teabcxt")
  expect(await outline.served()).toBe("teabcxt")
})

test("letters outlive the page though the site's data were cleared while it was open", async () => {
  await outline.set("te|xt")
  await outline.served()
  await outline.context.setOffline(true)
  await outline.press("'abc'")
  // Without this wait the data could be cleared before there was anything to lose.
  await outline.hasStored("teabcxt")
  const origin = outline.client.address
  const session = await outline.devtools()
  // Cookies aren't among the cleared kinds, so the log-in remains. The one letter typed next must
  // bring the whole text along: teabc, d and xt give teabcdxt.
  await session.send("Storage.clearDataForOrigin", { origin, storageTypes: "indexeddb,local_storage" })
  await outline.press("'d'")
  await outline.reopen(() => outline.context.setOffline(false))
  expect(await outline.served()).toBe("teabcdxt")
})

test("a new page goes on when the answer to the push that made it was lost", async () => {
  await outline.served()
  // The service receives the push and acts on it, but the page sees a failure. Since this holds
  // for one request, earlier changes have to be served first.
  await outline.page.route("**/push_and_poll", route => route.fetch().then(() => route.abort()), { times: 1 })
  const lost = outline.page.waitForEvent("requestfailed")
  await outline.set("@ page{other / text|}")
  await lost
  await outline.press("'abc' Shift+ArrowDown")
  expect(await outline.served()).toBe("page{other / textabc}")
  expect(await outline.mistakes()).toEqual([])
  // Moving the row shows that items made in the lost push can still be worked with.
  await outline.press("Tab")
  expect(await outline.show()).toBe("@ page{other{* textabc}}")
})
