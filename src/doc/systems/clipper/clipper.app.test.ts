import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"
import type { ExtensionRuntime, TabReply } from "."

let outline: OutlinePage

beforeAll(async () => {
  outline = await openOutline("a")
  // Init scripts run only on later navigations, so this has to precede `goto`.
  await outline.page.addInitScript(standInForExtension)
  await outline.page.goto(`${outline.client.address}/?chrome_extension`)
  await outline.page.locator(".page .content").first().waitFor()
})
afterAll(() => outline.close())

/**
 * Playwright sends the source of this function to the page, so it can't use variables of this
 * module.
 */
function standInForExtension() {
  let tab: TabReply = { tabInfo: { url: "https://example.org/", title: "First" } }
  let listener: Parameters<ExtensionRuntime["onMessage"]["addListener"]>[0]
  const runtime: ExtensionRuntime = {
    id: "own",
    onMessage: { addListener: given => (listener = given) },
    sendMessage: ({ type }, reply) => reply(type === "get_current_tab_info" ? tab : undefined),
  }
  // The tab is set first because the listener asks for it through `sendMessage` in turn.
  const clip = (shown: TabReply, id: string) => {
    tab = shown
    listener({ type: "clip_here" }, { id })
  }
  Object.assign(globalThis, { chrome: { runtime }, clip })
}

/**
 * Evaluated as a string, since `clip` is a global of the page; JSON turns both arguments into
 * literals.
 */
const clip = (tab: TabReply, sender = "own") =>
  outline.page.evaluate(`clip(${JSON.stringify(tab)}, ${JSON.stringify(sender)})`)

const tabInfo = { url: "", pendingUrl: "https://www.example.org/", title: "1 < 2 & 3" }
const link = '<a href="https://www.example.org/">1 &lt; 2 &amp; 3 - example.org</a>'

test("the start offers to clip the tab", async () => {
  await outline.page.getByText("First", { exact: true }).waitFor()
  await outline.page.getByRole("button", { name: "Clip here!" }).click()
  await expect.poll(() => outline.served()).toBe('<a href="https://example.org/">First - example.org</a> / a')
  await outline.set("a")
})

test("without a focused item the clip is the page's first, with the selection below it", async () => {
  await clip({ tabInfo, selectedText: "<b>" })
  await expect.poll(() => outline.served()).toBe(`${link}{&lt;b&gt;} / a`)
})

test("the link joins the focused item's name, and one undo takes the whole clip back", async () => {
  await outline.set("a|{b}")
  await outline.press("'x'")
  await clip({ tabInfo, selectedText: "said" })
  expect(await outline.served()).toBe(`ax${link}{"said" / b}`)
  await outline.press("Control+z")
  expect(await outline.served()).toBe("ax{b}")
})

// The first case has a valid tab, so only the sender's id can stop it; the other two come from the
// right sender and fail on the address.
test.each([
  ["another extension asks", { tabInfo }, "other"],
  ["the tab shows no web page", { tabInfo: { url: "javascript:alert(1)" } }, "own"],
  ["the tab has no address", { tabInfo: { url: "", pendingUrl: "" } }, "own"],
])("nothing is clipped when %s", async (_, tab, sender) => {
  await outline.set("a|")
  await clip(tab, sender)
  expect(await outline.served()).toBe("a")
})
