/*
 * Tests links inside item names: how an address follows its text, where a click leads, and how an
 * item lists the links that point to it. The usual path is to set markup, type or click, and read
 * the result back, with a bar for the caret both in what is set and in what is shown. The tests
 * share one outline, whose context itself answers for the outside address. The last test starts
 * services of its own, because it has to stop one and start another on the same data.
 */
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { startService } from "../src/service"
import { built } from "../src/testing/app/build"
import { dateMarkup } from "../src/testing/app/dates"
import { OutlineClient, OutlinePage, openOutline, openPage } from "../src/testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
  // Set on the context and not on the page, so it also answers in windows that a link opens.
  await outline.context.route("https://elsewhere.test/**", route => route.fulfill({ body: "elsewhere" }))
})
afterAll(() => outline?.close())

/**
 * The label is the one that click looks for, so the two have to change together.
 */
const link = (href: string) => `see <a href="${href}">there</a>`
const click = () => outline.page.click("text=there")

/**
 * A link whose label is its address without the scheme, the form in which a typed address ends up.
 */
const own = (text: string) => `<a href="http://${text}">${text}</a>`

// Each row gives the start, the keys and the expected markup. An m after example.co belongs to the
// address, and the link ends before the comma, while an s after example.com stays outside. The
// secure link keeps https though its text doesn't show it. In the last row the address differs
// from the label, so only the label changes.
test.each([
  ["a letter put in", '<a href="http://exmple.com">ex|mple.com</a>', "'a'", own("example.com")],
  ["a letter taken out", '<a href="http://exxample.com">ex|xample.com</a>', "Delete", own("example.com")],
  ["a letter added", `${own("example.co")}|`, "'m, or'", `${own("example.com")}, or`],
  ["a new ending", `${own("example.com")}|`, "Backspace Backspace Backspace 'org '", `${own("example.org")} `],
  ["one just typed", "|", `'exmple.com ' Home ArrowRight ArrowRight 'a'`, `${own("example.com")} `],
  [
    "a secure one",
    '<a href="https://exmple.com/">ex|mple.com</a>',
    "'a'",
    '<a href="https://example.com">example.com</a>',
  ],
  ["words after it", `${own("example.com")}|`, "'s x'", `${own("example.com")}s x`],
  ["a label", '<a href="http://a.org/b">ex|mple.com</a>', "'a'", '<a href="http://a.org/b">example.com</a>'],
])("a link that shows its address follows its text, and no other: %s", async (_name, before, keys, after) => {
  await outline.set(before)
  await outline.press(keys)
  // Where the caret ends up isn't compared, so its mark is taken out.
  expect((await outline.show()).replace("|", "")).toBe(after)
  expect(await outline.mistakes()).toEqual([])
})

test("a link to an item zooms into it, and takes the letters typed before along", async () => {
  await outline.set("target")
  const { address } = outline.client
  // Links name an item by the last twelve characters of its id.
  const short = (await outline.id("target")).slice(-12)
  await outline.press("Control+End Enter")
  await outline.page.evaluate(
    ([name]) => {
      const item = (document.activeElement as any).editor.item
      ;(globalThis as any).ioc("undo").batch.sync(() => item.applyLocalEdit(name))
    },
    [link(`${address}/#/${short}`)] as const,
  )
  // The click follows the typing without a wait, so the zoom happens while yz may not have been
  // saved yet.
  await outline.press("End 'yz'")
  await click()
  await expect.poll(() => outline.page.title()).toContain("target")
  expect(await outline.show()).toContain("</a>yz")
  // The heading of the backlinks, the only row there, takes no text.
  await outline.page.locator(".root > .name > .content:focus").waitFor()
  await outline.press("'!'")
  expect(await outline.show()).toContain("!|target")
  // Nor does it count as a result into which Tab leads from the search box.
  await outline.press("Escape 'none' Tab 'x'")
  expect(await outline.served()).toMatch(/^\+ !target/)
  await outline.press("Escape")
})

test("a link to an item that is gone says so, stays, and can be taken away", async () => {
  // It has the length of a short id but belongs to no item.
  await outline.set(`@ page{${link(`${outline.client.address}/#/0123456789ab`)}}`)
  await click()
  await outline.page.click("text=Unlink")
  // The label directly after see, with no tag between them, shows that the link is gone and its
  // words have stayed.
  expect(await outline.show()).toContain("@ page{see there")
})

test("so does one to an item that was deleted a moment ago", async () => {
  await outline.set("gone| / page{x}")
  // The link is built before the deletion, while the item can still be found by its name.
  const name = link(`${outline.client.address}/#/${(await outline.id("gone")).slice(-12)}`)
  const [page, x] = [await outline.id("page"), await outline.id("x")]
  await outline.press("Control+Shift+Backspace")
  // The markup stands between single quotes here, which works because link puts double quotes
  // around the address.
  await outline.page.evaluate(`PL.setItemName(PL.getItemById("${x}"), '${name}'), PL.zoomTo(PL.getItemById("${page}"))`)
  await click()
  await outline.page.click("text=Unlink")
  expect(await outline.show()).toContain("@ page{")
})

test("a link into somebody's shared list isn't broken for naming an item of theirs", async () => {
  // The address begins with the service's own and ends like the link to a lost item above, but the
  // path before the hash names a shared list. It has to open a window instead of a complaint.
  await outline.set(link(`${outline.client.address}/s/list/token#/0123456789ab`))
  const [page] = await Promise.all([outline.context.waitForEvent("page"), click()])
  await page.close()
})

test("Alt+Enter opens the link at the caret, also where the name has a date", async () => {
  await outline.set(`<a href="https://elsewhere.test/">th|ere</a> ${dateMarkup(new Date(2025, 0, 6))}`)
  const opened = outline.context.waitForEvent("page")
  await outline.press("Alt+Enter")
  await (await opened).close()
})

test("links that lead away take the quiet colour as soon as the setting asks for it", async () => {
  await outline.set(`${link("https://elsewhere.test/")} / ${link(outline.client.address)}`)
  // Collects the distinct computed colours: two while outside and inside links differ, one when
  // the setting has made them alike.
  const colours = async () =>
    new Set(await outline.page.locator(".contentLink").evaluateAll(all => all.map(one => getComputedStyle(one).color)))
  expect((await colours()).size).toBe(2)
  await outline.page.evaluate(`ioc("settings:dialog")()`)
  await outline.page.getByRole("button", { name: "External link style" }).click()
  await outline.page.getByRole("menuitem", { name: "Gray" }).click()
  await expect.poll(async () => (await colours()).size).toBe(1)
  await outline.page.getByRole("button", { name: "Close" }).click()
  // The next test clicks in the outline, which an open dialog would cover.
  await outline.page.locator(".dialog-box").waitFor({ state: "detached" })
})

test("any other address opens in a window of its own, and whoever comes back writes on", async () => {
  await outline.set(`${link("https://elsewhere.test/a?b=1#c")} x|`)
  const [page] = await Promise.all([outline.context.waitForEvent("page"), click()])
  await page.waitForLoadState()
  expect(await page.innerText("body")).toBe("elsewhere")
  // The new window gets no handle on the outline that opened it.
  expect(await page.evaluate(() => opener)).toBeNull()
  await page.close()
  // No click comes before the key, so the caret must have stayed after the x.
  await outline.press("'y'")
  expect(await outline.show()).toContain("</a> xy|")
})

test("an address that may start any program is shown first, and a script never runs", async () => {
  await outline.set(link("steam://run/1"))
  await click()
  await outline.page.waitForSelector("text=steam://run/1")
  await outline.page.keyboard.press("Escape")
  await outline.set(link("data:text/html,<script>opener.hacked=1</script>"))
  await click()
  // One page in the context means that the click opened no window for the data address.
  expect(outline.context.pages()).toHaveLength(1)
})

test("a file is neither opened nor asked about", async () => {
  await outline.set(link("file:///etc/passwd"))
  await click()
  // The count below doesn't wait for anything, so this round trip gives a question time to appear
  // first.
  await outline.show()
  expect(await outline.page.getByText("Open this link?").count()).toBe(0)
  expect(outline.context.pages()).toHaveLength(1)
})

test("a new account sees the backlinks of an item, and where they stand after a rename elsewhere", async () => {
  // The empty child of shelf is where the address is typed. The space after the address ends it
  // and makes it a link.
  await outline.set("target / shelf{|}")
  const address = `${outline.client.address}/#/${(await outline.id("target")).slice(-12)}`
  await outline.press(`'${address} '`)
  // The link must be saved before the page goes to another address.
  await outline.served()
  await outline.page.goto(address)
  await outline.page.getByText("1 Backlink").waitFor()
  await outline.page.locator(".references > .name > .expand").click()
  await outline.page.locator(".references nav", { hasText: "shelf" }).waitFor()
  // The rename comes through the client, so the open page has to learn of it from the service.
  await outline.client.push([["edit", { projectid: await outline.id("shelf"), name: "desk" }]])
  await outline.page.locator(".references nav", { hasText: "desk" }).waitFor()
})

// The third column is what must follow directly after the opening of the backlinks. With two of
// them, see and other, deleting the first leaves the caret at the start of the second, so an x
// gives xother there.
test.each([
  ["Enter at its end begins its first child", "End Enter 'next'", "see there{next|}"],
  ["Enter in its middle does nothing", "Home ArrowRight Enter 'x'", "sx|ee there"],
  ["without its link it stays while one writes there", "End Control+Backspace 'x' Control+s 'y'", "see xy|"],
  ["the next one follows when it is deleted", "Control+Shift+Backspace 'x'", "x|other there"],
])("words written in a backlink stay in an item of the outline: %s", async (_name, keys, after) => {
  await outline.set("@ page{target / see / other}")
  const target = await outline.id("target")
  // Both items point to the target, which gives the list two entries to move between.
  for (const name of ["other", "see"]) {
    const markup = `${name} <a href="/#/${target.slice(-12)}">there</a>`
    await outline.page.evaluate(`PL.setItemName(PL.getItemById("${await outline.id(name)}"), '${markup}')`)
  }
  await outline.page.evaluate(`PL.zoomTo(PL.getItemById("${target}"))`)
  await outline.page.locator(".references > .name > .expand").click()
  await outline.page.locator(".references .children .content").first().click()
  await outline.press(keys)
  const shown = (await outline.show()).replace(/<a [^>]*>|<\/a>/g, "")
  // The heading is singular or plural depending on how many links remain, so both forms are made
  // alike. No closing brace is compared, since other entries may follow.
  expect(shown.replace("Backlinks", "Backlink")).toContain(`Backlink{${after}`)
})

test("links between items outlive a move of the service to another port", async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), "plorin-moved-"))
  // Port 0 lets the system choose a free port. Both starts use the same folder, so the second
  // service finds the accounts and outlines of the first.
  const start = () => startService({ port: 0, dataFolder, pageFolder: built("page"), passwordCost: 4 })
  const former = await start()
  const context = await outline.context.browser()!.newContext()
  const client = new OutlineClient(context, former.address)
  await client.signUp("moved@example.org")
  const before = new OutlinePage(context, await openPage(context, former.address), client)
  await before.set("target{x} / |")
  const id = (await before.id("target")).slice(-12)
  // The brackets open a list of suggestions. The first Enter takes the entry and the second begins
  // the row that receives the old link.
  await before.press("'new [[targ'")
  await before.page.locator(".popper-container .locationEntry").first().waitFor()
  await before.press("Enter Enter")
  // As former versions stored them.
  const old = `old <a href="${former.address}/#/${id}">there</a>`
  await before.page.evaluate(name => {
    const item = (document.activeElement as any).editor.item
    ;(globalThis as any).ioc("undo").batch.sync(() => item.applyLocalEdit(name))
  }, old)
  expect(await before.show()).toContain(`new <a href="/#/${id}">target</a>`)
  // The service must hold both links before it is closed, as nothing could be sent to it
  // afterwards.
  await expect.poll(() => client.show()).toContain(old)
  await before.page.close()
  await former.close()

  const service = await start()
  // With the same port, the old full address would still work and the rest would prove nothing.
  expect(service.address).not.toBe(former.address)
  const page = await openPage(context, service.address)
  // One label belongs to the link stored without a host, the other to the one that still names the
  // former port.
  for (const text of ["target", "there"]) {
    const link = page.locator(".page > .project > .children .contentLink", { hasText: text }).last()
    // With Control the item opens in another window, and the plain click below zooms in place.
    // Both must lead to the new address, and going back returns to the list for the next pass.
    const [opened] = await Promise.all([context.waitForEvent("page"), link.click({ modifiers: ["Control"] })])
    await opened.waitForURL(`${service.address}/#/${id}`)
    await opened.close()
    await link.click()
    await expect.poll(() => page.url()).toBe(`${service.address}/#/${id}`)
    await page.goBack()
  }
  await context.close()
  await service.close()
  // The folder goes last, after the service that uses it has closed.
  rmSync(dataFolder, { recursive: true, force: true, maxRetries: 20 })
})
