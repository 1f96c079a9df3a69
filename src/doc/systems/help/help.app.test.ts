/*
 * Drives the help dialog in a real page, from the menu to each pane, and checks that the media
 * named in the lists are in the build. The tests share one page that is opened once, so what one
 * leaves behind is there for the next: watched videos, a changed global, a cookie. The check that
 * nothing of the help loads early therefore has to run before any test opens the dialog.
 */
import { readdirSync } from "node:fs"
import { afterAll, beforeAll, expect, test } from "vitest"
import { built } from "../../../testing/app/build"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"
import { featureGuide, featureVideos } from "./feature-lists"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline.close())

const dialog = () => outline.page.getByRole("dialog", { name: "Help" })
const button = (name: string) => dialog().getByRole("button", { name, exact: true })
const title = () => dialog().locator("h1").innerText()
const video = () => dialog().locator("video")
const fetched = () => outline.page.evaluate(() => performance.getEntriesByType("resource").map(({ name }) => name))

async function openHelp(pane?: string) {
  // Closes a dialog left open by an earlier step. Waiting until it is gone keeps the later
  // locators from finding the old one.
  await outline.page.keyboard.press("Escape")
  await dialog().waitFor({ state: "hidden" })
  await outline.page.getByRole("button", { name: /^More/ }).click()
  await outline.page.getByRole("menuitem", { name: "Help" }).click()
  await button(pane ?? "Features").click()
}

test("every video and picture that the help names comes with the page", () => {
  const named = [...featureVideos.map(({ videoId }) => `${videoId}.webm`), ...featureGuide.flatMap(({ pics }) => pics)]
  const there = readdirSync(built("page/media/help"))
  // Filters for the missing names instead of comparing counts, so a failure prints exactly which
  // files are absent.
  expect(named.filter(name => !there.includes(name))).toEqual([])
})

test("the videos load when asked for, can be wound on, and lead to the next that wasn't watched", async () => {
  expect((await fetched()).filter(name => /help/.test(name))).toEqual([])
  await openHelp()
  expect(await title()).toBe("Indenting")
  // Nothing plays until the user chooses an entry; the first player is mounted without autoplay.
  expect(await video().evaluate((element: HTMLVideoElement) => element.paused)).toBe(true)

  await dialog().getByRole("link", { name: "Zooming" }).click()
  // A struck-out name is the visible sign that the video has begun to play and was noted as
  // watched.
  await dialog().locator(".book-zoom s").waitFor()
  const isSeekable = (element: HTMLVideoElement) => element.seekable.length > 0 && element.seekable.end(0) > 0
  await expect.poll(() => video().evaluate(isSeekable)).toBe(true)
  // Jumps to a tenth of a second before the end, so that the button for the next video appears
  // without a full viewing.
  await video().evaluate((element: HTMLVideoElement) => void (element.currentTime = element.duration - 0.1))
  await button("Next Video ›").click()
  await dialog().locator(".book-indent s").waitFor()

  await openHelp()
  expect(await title()).toBe("Expand & collapse")
  // The names come in the order of the list, not of watching: "Zooming" was played first.
  expect(await dialog().locator("s").allInnerTexts()).toEqual(["Indenting", "Zooming"])
})

test("each example builds its outline at home, whatever page is open, as one step of undo", async () => {
  await openHelp("Examples")
  await button("Try this example").waitFor()
  // `allInnerTexts` doesn't wait for elements, hence the wait for the button above, which appears
  // only once the examples have loaded.
  const names = await dialog().locator("[class*=book-help-]").allInnerTexts()
  expect(names.length).toBeGreaterThan(1)
  for (const name of names) {
    await outline.set("@ a{b}")
    await openHelp("Examples")
    await button(name).click()
    await button("Try this example").click()
    // The new outline must stand beside `a{b}`, with a note and children. A `|` may follow the
    // name or not, so the pattern allows it, and the check after the undo strips it.
    await expect.poll(() => outline.show()).toMatch(new RegExp(`^a\\{b\\} / @ ${name}\\|? // .*\\{.+\\}`))
    await dialog().waitFor({ state: "hidden" })
    await outline.press("Control+z")
    await expect.poll(async () => (await outline.show()).replace("|", "")).toBe("@ a{b}")
  }
})

test("says so when there are no examples, and asks again when the pane comes back", async () => {
  // "other" lacks the "help-" prefix, so the reply counts as empty. With `times: 1` only the first
  // request is answered this way; the second, made when the pane is mounted again, gets the real
  // list.
  await outline.page.route("**/api/g/pl", route => route.fulfill({ json: { data: [{ slug: "other" }] } }), { times: 1 })
  await openHelp("Examples")
  await dialog().getByText("Examples are currently unavailable.").waitFor()
  await button("Commands").click()
  await button("Examples").click()
  await button("Try this example").waitFor()
})

test("support leads to the operator's portal, and without one to a report", async () => {
  await openHelp("Support")
  await button("Get support").click()
  await outline.page.getByRole("dialog", { name: "Report a problem" }).locator("textarea:focus").waitFor()

  await outline.page.evaluate(() => Object.assign(globalThis, { SUPPORT_URL: "https://example.org/help" }))
  await openHelp("Support")
  // Two, because the link in the text and the button both lead there.
  expect(await dialog().locator("a[href='https://example.org/help'][target=_blank][rel=noreferrer]").count()).toBe(2)
})

test("in its experiment the features are pictures with an index, which leaves the dialog open", async () => {
  const cookie = { name: "experiment__onboarding_help_features_with_gifs_a", value: "1", url: outline.client.address }
  await outline.context.addCookies([cookie])
  await outline.reload()
  await openHelp()
  await dialog().getByRole("link", { name: "Files & images" }).click()
  const picture = dialog().locator("#files_images img")
  // The picture loads lazily, so a width above zero also shows that the page came near it. Its
  // position is polled too, as scrolling may take a while.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
  await expect.poll(async () => (await picture.boundingBox())!.y).toBeLessThan(500)
})
