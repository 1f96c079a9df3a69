/*
 * Flips feature switches on one shared page and checks that it follows at once, or after a reload
 * for the last switch. A table row gives the outline to write, a script that prepares it and a
 * check of the page. The check is polled while the switch goes on, off and on again. Switches stay
 * as the last test left them.
 */
import type { Page } from "playwright"
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
  // Embedded pages come from outside.
  await outline.context.route(/^https:/, route => route.abort())
  await outline.page.getByRole("button", { name: "left bar" }).first().click()
})
afterAll(() => outline?.close())

/**
 * `evaluate` hands over a single argument, so the two travel as one tuple, which `as const` keeps
 * typed.
 */
const turn = (codename: string, on: boolean) =>
  outline.page.evaluate(([codename, on]) => (globalThis as any).feature(codename).toggle(on), [codename, on] as const)

/** Runs with the first item, as one step. */
const change = (script: string) =>
  outline.page.evaluate(`ioc("undo").batch.sync(() => { const item = ioc("item").root.children[0]; ${script} })`)

const typed = (mode: string) => `item.setMetadata(metadata => void (metadata.layoutMode = "${mode}"))`
/**
 * Looks once and doesn't wait, so callers have to poll it.
 */
const shows = (selector: string) => async (page: Page) => (await page.locator(selector).count()) > 0
const isWide = async (page: Page) =>
  (await page.locator(".page").evaluate(sheet => getComputedStyle(sheet).maxWidth)) === "none"
/**
 * An arrow can be hidden by its opacity or by a transparent colour, so it counts as shown only
 * when neither applies.
 */
const arrowShows = (page: Page) =>
  page.locator(".page .children .expand").evaluate(arrow => {
    const { color, opacity } = getComputedStyle(arrow)
    return opacity !== "0" && color !== "rgba(0, 0, 0, 0)"
  })
const date = '<time startYear="2020" startMonth="1" startDay="2">as written</time>'
const linkToFirst = `item.parent.createUnder([{ nm: '<a href="' + item.fullUrl + '">a</a>' }], 1)`

// biome-ignore format: a table
test.each<[codename: string, outline: string, script: string, isInForce: (page: Page) => Promise<boolean>]>([
  ["dynamic_dates", date, "", shows('.page time:has-text("2020")')],
  ["calendar", "a", "", shows(".calendar")],
  ["templates", "a #template", "", shows(".page .template")],
  ["bdl", "a{b}", linkToFirst, shows(".page .references")],
  ["dashboards", "@ a{b}", typed("dashboard"), shows(".dashboard-card")],
  ["check", "a", typed("todo"), shows(".page .checkmark")],
  ["keep_checkmarks_for_complex_item", "a", typed("todo"), shows(".keeps-bullet")],
  ["mirror_breadcrumbs", "a{b}", "item.parent.mirrorUnder(item.children, 1)", shows(".mirrorOrigin")],
  ["embedding_third_party", '<a href="https://youtu.be/abcdefghijk">a</a>', "", shows(".name--with-embedder")],
  ["full_width_page", "a", "", isWide],
  ["always_visible_controls", "a{b}", "", arrowShows],
  ["help_button", "a", "", shows(".help-button")],
])("the switch %s changes the page at once, both ways", async (codename, written, script, isInForce) => {
  // The switch goes on before the outline is written and prepared, so the script finds the feature
  // at work.
  await turn(codename, true)
  await outline.set(written)
  await change(script)
  // The first round confirms the state reached above. The next two test both directions.
  for (const on of [true, false, true]) {
    await turn(codename, on)
    await expect.poll(() => isInForce(outline.page), { message: `on: ${on}` }).toBe(on)
  }
})

test("the switch rich_tags takes effect at the next start, which begins from the stored outline", async () => {
  await outline.set("#a🙂b")
  // The edit must have reached the service before the page is loaded again.
  await outline.served()
  for (const on of [false, true]) {
    await turn("rich_tags", on)
    await outline.reload()
    expect((await outline.page.locator(".page .contentTag").allInnerTexts()).includes("#a🙂b")).toBe(on)
  }
})
