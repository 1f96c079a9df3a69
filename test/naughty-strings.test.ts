/*
 * Feeds a list of awkward strings into the places where a page shows foreign text: shared items,
 * queries, jump-to and guides. Listeners on the one shared page gather whatever should not happen
 * in a common list, and a check after each test demands that the list is empty and that no
 * scripted markup stands in the page. The tests themselves mainly prove that the strings really
 * arrived and that the page still works afterwards.
 */
import type { Page } from "playwright"
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest"
import { escapeMarkupAttribute, escapeMarkupText } from "../src/doc/text/markup/escape-text"
import { generateGuid } from "../src/org/util/guid"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"
import { naughtyStrings as strings } from "../src/testing/naughty-strings"

describe("no script, error or outside request in the page", () => {
  let outline: OutlinePage
  let page: Page
  // Filled by the listeners below and emptied after each test, so a finding is charged to the test
  // during which it came up.
  const harm: string[] = []

  beforeAll(async () => {
    outline = await openOutline("a", { device: { viewport: { width: 1000, height: 4000 } } })
    page = outline.page
    page.on("pageerror", error => harm.push(`${error.stack}`))
    page.on("dialog", dialog => {
      // A beforeunload dialog belongs to leaving the page and does not count. Every dialog is
      // accepted, since an open one would block the page and the test with it.
      if (dialog.type() !== "beforeunload") harm.push(`${dialog.type()}: ${dialog.message()}`)
      void dialog.accept()
    })
    // The content policy's refusals are logged as errors too: markup that got that far is a fault.
    page.on("console", line => line.type() === "error" && harm.push(line.text()))
    page.on("response", response => response.status() >= 500 && harm.push(response.url()))
    page.on("request", request => {
      // Data addresses have no origin of their own and would otherwise count as requests to the
      // outside.
      const { origin, protocol } = new URL(request.url())
      if (protocol !== "data:" && origin !== outline.client.address) harm.push(request.url())
    })
  })
  afterEach(async () => {
    // Finds markup that could run a script even if it has not fired yet. The i makes the match on
    // "javascript:" ignore case.
    const scripted = await page.locator("body [onerror], body [onload], body iframe, a[href^='javascript:' i]").count()
    // The splice empties the list while reading it, and the set reports a repeated message once.
    expect({ harm: [...new Set(harm.splice(0))], scripted }).toEqual({ harm: [], scripted: 0 })
  })
  afterAll(() => outline?.close())

  /** Scrolls through the page, so that every row is drawn once, and counts the elements that the selector finds. */
  const countDrawn = (selector: string) =>
    page.evaluate(async selector => {
      const seen = new Set<string | null>()
      // Moves down by one window height at a time and reads the document's height anew at each
      // stop, because it may change as rows are drawn.
      for (let top = 0; top < document.documentElement.scrollHeight; top += innerHeight) {
        scrollTo(0, top)
        // Three frames give the page time to draw the rows at this position. Items are collected
        // by id, so one that is seen at two stops counts once.
        for (const _ of "123") await new Promise(requestAnimationFrame)
        for (const found of document.querySelectorAll(selector))
          seen.add(found.closest(".project")!.getAttribute("projectid"))
      }
      scrollTo(0, 0)
      return seen.size
    }, selector)

  const file = (text: string) => ({ isFile: true, fileName: text, fileType: text, objectFolder: "abc" })
  const mention = (id: string) => `<mention id="${id}" by="${id}" ts="${id}"> </mention>`

  // biome-ignore format: a table
  test.each<[string, string, (text: string, place: number) => object]>([
    ["files", ".belowName", text => ({ nm: "", metadata: { s3File: file(text) } })],
    ["links and dates", ".content", text => ({ nm: `<a href="${escapeMarkupAttribute(text)}">x</a> <time startYear="${escapeMarkupAttribute(text)}">y</time>` })],
    ["mentions", "mention", (text, place) => ({ nm: mention(`d_${place}`) + mention(escapeMarkupAttribute(text)) })],
    ["comments", ".commentAttribution", text => ({ nm: text, no: escapeMarkupText(text), metadata: { layoutMode: "cmnt" } })],
  ])("from %s that somebody else wrote", async (way, selector, write) => {
    await outline.set("")
    await outline.served()
    // Maps d_0 to the first string, d_1 to the second and so on. The mention with the same id thus
    // shows the string as a participant's name, while the second mention carries it in its
    // attributes.
    const participants = Object.fromEntries(strings.map((text, place) => [`d_${place}`, text]))
    const ch = strings.map((text, place) => ({ id: generateGuid(), ...write(text, place) }))
    const top = { id: generateGuid(), nm: way, metadata: { participants }, ch }
    // The tree must be created before it can be shared, so the two operations go in this order.
    await outline.client.push(
      [["bulk_create", { parentid: "None", starting_priority: 0, project_trees: JSON.stringify([top]) }], ["share", { projectid: top.id }]],
      { [top.id.slice(0, 8)]: true },
    )
    await page.locator(".page .content", { hasText: way }).waitFor()
    await page.evaluate(id => void (location.hash = `#/${id.slice(-12)}`), top.id)
    await page.locator(`.page .children ${selector}`).first().waitFor()
    // Some strings may yield no such element, hence not the full number. More than half still
    // proves that the page was not simply empty when nothing harmful was found.
    expect(await countDrawn(`.page ${selector}`)).toBeGreaterThan(strings.length / 2)
  })

  /** Puts each string into the focused field as a paste would, and lets the page answer. */
  const enterEach = (strings: string[]) =>
    page.evaluate(async strings => {
      const field = document.activeElement as HTMLElement
      for (const text of strings) {
        // The page may move the focus in answer to a string, so it is set again for each one.
        field.focus()
        document.execCommand("selectAll")
        document.execCommand("insertText", false, text)
        // Lets the page's waiting tasks run before the next string replaces this one.
        await new Promise(resolve => setTimeout(resolve))
      }
    }, strings)

  const few = `a <b>script</b> #alert // note / 1 / <a href="https://example.org">img</a>`

  test("from queries", async () => {
    await outline.set(few)
    await page.locator("#srch-input").click()
    const operators = ["is:", "has:", "changed:", "text:", "date:", "@", '-"', "a > "]
    // Each string is searched for plainly and behind an operator. The eight operators take turns:
    // the strings at places 0 and 8 both get "is:".
    await enterEach(strings.map((text, place) => `${text} OR ${operators[place % operators.length]}${text}`))
    // An ordinary query after all the odd ones shows that the search still works; only the first
    // item has this note.
    await outline.press("Control+a 'note'")
    await page.getByText("1 matching node").waitFor()
    await outline.press("Escape")
  })

  test("from jump-to", async () => {
    await outline.set(few)
    await outline.press("Control+k")
    await page.getByPlaceholder("Jump to...").click()
    await enterEach(strings)
    await outline.press("Control+a 'img'")
    await page.getByRole("dialog").getByText("img").waitFor()
    await outline.press("Escape")
  })

  test("from a guide that an address starts", async () => {
    await outline.set("a")
    const contentToInject = strings.map(text => ({ nm: text, no: text, gid: text }))
    const all = strings.join(" ")
    const reactions = [
      { actionType: "injectContent", contentToInject, transition: "instant" },
      { actionType: "tooltip", text: all, selector: ".page .name" },
    ]
    const data = [
      { headline: all, description: all, buttons: [all], triggers: [{ triggerType: "stepInitialized", reactions }] },
    ]
    // The answer must be in place before the page is opened, as the address makes it ask for the
    // guide while loading.
    await page.route("**/api/g/eve/own/", route => route.fulfill({ json: { data } }))
    await page.goto(`${outline.client.address}/?install=g/eve/own`)
    // Being in the page is enough here; whether the tooltip can be seen does not matter.
    await page.locator("#guideTooltip").waitFor({ state: "attached" })
    expect(await countDrawn(".page .content")).toBeGreaterThan(strings.length / 2)
  })
})
