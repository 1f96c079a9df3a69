/*
 * Opens each menu, dialog and announcement of the outline in a real browser and checks what
 * assistive technology gets from it. All tests share one page with one set of items, made in
 * beforeAll; beforeEach closes what is open and puts the caret back at the end of "line". A test
 * that zooms or moves rows has to undo it, as the next one relies on the same outline. The tables
 * hold functions that open something and a sign to wait for before the findings are taken.
 */
import type { Page } from "playwright"
import sharp from "sharp"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { accessibilityFindings } from "../src/testing/app/accessibility-findings"
import { nameOf } from "../src/testing/app/mouse"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

let outline: OutlinePage
let page: Page

const button = (name: string) => page.getByRole("button", { name, exact: true })
/**
 * A string matches any part of an entry's name, whatever the case, so several entries may fit and
 * the first is taken.
 */
const entry = (name: string | RegExp) => page.getByRole("menuitem", { name }).first()
/**
 * Without void, evaluate would wait for a promise that the call returns, and a dialog's may stay
 * open as long as the dialog.
 */
const run = (code: string) => () => page.evaluate(`void ${code}`)
/**
 * Like run, more and search, this gives back a function: the tables are built before beforeAll has
 * set outline and page.
 */
const keys = (keys: string) => () => outline.press(keys)

async function caretAfter(name: string) {
  // The child selector keeps to the row's own text. The click may land anywhere in it, hence the
  // End that follows.
  await nameOf(page, name).locator("> .content").click()
  await outline.press("End")
}

async function slash(name: string, command: string) {
  await caretAfter(name)
  // Seven characters narrow the menu down, and the click then picks the entry by its full name:
  // "Add comment" is typed as "Add com".
  await outline.press(`' /${command.slice(0, 7)}'`)
  await entry(command).click()
}

async function itemMenu() {
  // The pointer is brought to the row before its menu button is clicked.
  await nameOf(page, "line").hover()
  await button("Item menu").click()
}

const more = (name: string) => async () => {
  await button("More").click()
  await entry(name).click()
}

const search = (query: string) => async () => {
  await page.locator("#srch-input").click()
  await page.keyboard.type(query)
}

async function shareByLink() {
  await itemMenu()
  // Anchored, because a plain "Share" would also match longer names that contain it.
  await entry(/^Share$/).click()
  await page.getByRole("switch", { name: "Share via secret link" }).click()
}

async function viewPicture() {
  // The first click only selects it.
  await page.locator(".page .image-viewer").click()
  await page.locator(".page .image-viewer").click()
}

beforeAll(async () => {
  const items = 'line / task / plan{soon{card}} / photo / #tag <a href="https://example.org">link</a> // note / talk'
  outline = await openOutline(items, { fullName: "Ann" })
  page = outline.page
  await slash("task", "To")
  await slash("plan", "Board")
  // The wait for the file chooser starts before the click that opens it, so the event can't slip
  // by.
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), slash("photo", "Upload file")])
  const picture = sharp({ create: { width: 120, height: 80, channels: 3, background: "teal" } })
  await chooser.setFiles({ name: "route.png", mimeType: "image/png", buffer: await picture.png().toBuffer() })
  // The picture counts as there once its address is one under /store/, and only then is the next
  // item edited.
  await page.locator(".page img[src^='/store/']").waitFor()
  await slash("talk", "Add comment")
  await page.locator(".comment .content:focus").waitFor()
  await outline.press("'hello'")
})
// If the outline failed to open there is nothing to close, and that first error stays the one
// reported.
afterAll(() => outline?.close())

const findings = () => accessibilityFindings(page)

/** Goes round by Tab and names the controls that look the same with the focus as without. */
async function withoutFocusMark(): Promise<string[]> {
  const unmarked = new Set<string>()
  // The visited elements are kept in the page, since DOM nodes can't be handed over to the test
  // and compared there.
  await page.evaluate(() => void Object.assign(globalThis, { visited: new Set() }))
  // At most 25 stops, which bounds the walk where the focus doesn't come round.
  for (let stops = 0; stops < 25; stops++) {
    await outline.press("Tab")
    const found = await page.evaluate(() => {
      const control = document.activeElement as HTMLElement
      const { visited } = globalThis as any
      // Three answers are possible: undefined when the round is complete, an empty string for a
      // control that shows its focus, and the start of its HTML for one that doesn't.
      if (visited.has(control)) return undefined
      visited.add(control)
      // A blinking caret is mark enough in a text field. Radio buttons and checkboxes are inputs
      // too but have no caret, so they need an outline.
      const hasCaret =
        control.isContentEditable || control.matches("input:not([type=radio], [type=checkbox]), textarea")
      const isRinged = (element: Element) =>
        [null, "::before"].some(pseudo => getComputedStyle(element, pseudo).outlineStyle !== "none")
      // The outline may be drawn on an element inside the control or on a ::before, so all of
      // these are looked at.
      return hasCaret || [control, ...control.querySelectorAll("*")].some(isRinged)
        ? ""
        : control.outerHTML.slice(0, 200)
    })
    if (found === undefined) break
    if (found) unmarked.add(found)
  }
  return [...unmarked]
}

test("the page with left bar, board, to-do, picture and comment", async () => {
  await button("Open the left bar").press("Enter")
  await page.locator(".leftBar").getByText("talk").waitFor()
  await nameOf(page, "line").hover()
  expect(await findings()).toEqual([])
})

// Vitest gathers the hooks of a file before it runs a test, so this applies to the test above as
// well.
beforeEach(async () => {
  await outline.press("Escape Escape")
  await page.evaluate("ioc('dialogs').hide()")
  await page.locator(".dialog-box").waitFor({ state: "detached" })
  // Tests type into the first item, so its text is set back to "line" here. The caretAfter below
  // finds the row by that very name.
  await page
    .locator(".page .children .content")
    .first()
    .evaluate((content: any) => {
      content.blur()
      ;(globalThis as any).ioc("undo").batch.sync(() => content.editor.item.applyLocalEdit("line"))
    })
  await caretAfter("line")
})

// biome-ignore format: a table
test.each<[string, () => Promise<unknown>, string]>([
  ["the header's menu", () => button("More").click(), "role=menu"],
  ["the item menu", itemMenu, "role=menu"],
  ["the slash menu", keys("' /'"), "role=menu"],
  ["the offer of tags", keys("' #t'"), "text='#tag' >> nth=1"],
  ["the toolbar over selected text", () => nameOf(page, "line").locator("> .content").dblclick({ position: { x: 5, y: 8 } }), "role=toolbar"],
  ["the menu of selected items", keys("Shift+ArrowDown Shift+ArrowDown"), "role=menuitem[name=/Delete/]"],
  ["the link form", keys("Shift+Home Control+k"), "role=dialog"],
  ["the colour picker", keys("Shift+Home Control+Alt+h"), "role=dialog"],
  ["jump-to", keys("Control+k 'ta'"), "role=dialog >> text=talk"],
  ["a search", search("line"), "text=matching node"],
  ["the offer of search operators", search("is:"), "role=menu"],
  ["the offer of a date", keys("' tomorrow'"), "text=/tab/i"],
  ["the offer of links", keys("' [[ta'"), "role=menu"],
])("%s", async (_name, open, sign) => {
  await open()
  // The findings are worth something only once the opened part is there; before that they would
  // describe the bare page.
  await page.locator(sign).first().waitFor()
  expect(await findings()).toEqual([])
})

const help = (pane: string) => async () => {
  await page.evaluate("void ioc('help:dialog')()")
  await page.getByRole("dialog").getByText(pane, { exact: true }).first().click()
}

// biome-ignore format: a table
test.each<[string, () => Promise<unknown>, string]>([
  ["settings", more("Settings"), "text=Appearance"],
  ["export", more("Export all"), "text=task"],
  ["trash", more("Trash"), "h1"],
  ["report", more("Report a problem"), "textarea"],
  ["help", more("Help"), "text=Commands"],
  ["help's examples", help("Examples"), "text=Commands"],
  ["help's commands", help("Commands"), "text=Shortcuts"],
  ["help's support", help("Support"), "text=Plorin Support"],
  ["sharing", shareByLink, "role=button[name=/Access by the link/]"],
  ["templates", run("ioc('tpl-browser').showTemplateBrowser()"), "text=Choose a template"],
  ["custom CSS", run("ioc('dialogs').show('dialogs:custom-css')"), "textarea"],
  ["introduction", run("ioc('intro').show(() => {})"), "h1"],
  ["rating", run("ioc('rating').show()"), "h1"],
  ["weekly report", run("ioc('dialogs').show('dialogs:weekly-report')"), "text=Your past week"],
  ["alert without a title", run("ioc('dialogs').showAlert('Something happened.')"), "text=Something happened"],
  ["picture", viewPicture, "img"],
])("the dialog %s", async (_name, open, sign) => {
  await open()
  const dialog = page.getByRole("dialog")
  await dialog.locator(sign).first().waitFor()
  // The focus has to arrive in the dialog first, as the walk by Tab starts from wherever it is.
  await page.waitForFunction(() => document.activeElement?.closest("[role=dialog]"))
  expect(await findings()).toEqual([])
  // Comes after the findings, because the walk moves the focus through the dialog.
  expect(await withoutFocusMark()).toEqual([])
  // A video's own buttons keep all keys to themselves.
  await dialog.focus()
  await outline.press("Escape")
  await dialog.waitFor({ state: "detached" })
  // The body is the active element when the focus is lost, so a closed dialog must have handed it
  // to some element. This may happen a moment after the dialog is gone, hence the poll.
  await expect.poll(() => page.evaluate(() => document.activeElement!.tagName)).not.toBe("BODY")
})

// biome-ignore format: a table
test.each([
  ["the slash menu", "' /'", "Board", "'to'", "To-do"],
  ["the offer of tags", "' #'", "#tag", "Escape Escape ArrowDown", "Jump to"],
  ["the offer of links", "' [['", "Notes", "'tal'", "talk, Home"],
  ["the choice of a place", "Alt+Control+m", "Notes", "'tal'", "talk, Home"],
  ["jump-to", "Control+k 'soo'", "soon, plan", "Control+a 'tal'", "talk"],
  ["the search box's helpers", "Escape ArrowDown", "Jump to", "ArrowRight", "#TAGS"],
  ["the offer of search operators", "Escape 'is:'", "Complete", "'m'", "Mirror"],
])("%s says which entry is selected, also when the list changes under the selection", async (_, open, first, keys, next) => {
  // The status region directly under the body holds the text of the last announcement. In the case
  // of jump-to, typing 'soo' puts "soon, plan" there, and replacing the query by 'tal' has to
  // change it to "talk" without an arrow key.
  const said = () => page.locator("body > [role=status]").textContent()
  // A list that opens under the pointer is the pointer's.
  await page.mouse.move(0, 0)
  await outline.press(open)
  await expect.poll(said).toBe(first)
  await outline.press(keys)
  await expect.poll(said).toBe(next)
})

test("an entry's shortcut is a word of its own", async () => {
  await outline.press("Shift+F10")
  // Has an effect each time: it moves one entry down and reads what was said, so polling it walks
  // the menu until Complete is reached.
  const step = async () => {
    await outline.press("ArrowDown")
    return page.locator("body > [role=status]").textContent()
  }
  // The pause between two steps gives an announcement time to appear before the next key moves on.
  await expect.poll(step, { interval: 500 }).toBe("Complete, Ctrl+Enter")
})

test("what happens by itself is told in regions that were there before", async () => {
  // Marks the regions present now. As heard looks only at marked ones, a message in a region that
  // was added together with its text doesn't count.
  const noteRegions = () =>
    page.evaluate(() => {
      for (const region of document.querySelectorAll("[role=status]")) region.classList.add("known")
    })
  // Attached is enough, since such a region need not be visible on the screen.
  const heard = (text: string) => page.locator(".known", { hasText: text }).waitFor({ state: "attached" })
  await noteRegions()
  await outline.press("Escape 'line'")
  await heard("1 matching node.")
  await outline.press("Escape")
  await page.evaluate("PL.showMessage('Hello')")
  await heard("Hello")
  await outline.press("Control+k")
  await page.getByPlaceholder("Jump to...").waitFor()
  // Marks again, so that regions which came with jump-to count too, but still before the query
  // that causes the message.
  await noteRegions()
  await outline.press("'zebra'")
  await heard("No matches.")
})

test("selected items are read aloud, and framed where high contrast leaves their colour out", async () => {
  // Forced colours stand for the high contrast mode, in which the browser replaces the page's own
  // colours.
  await page.emulateMedia({ forcedColors: "active" })
  await outline.press("Shift+ArrowDown")
  await page.getByText("line, 1 item selected").waitFor()
  await outline.press("Shift+ArrowDown")
  await page.getByText("task, 2 items selected").waitFor()
  const frame = () => getComputedStyle(document.querySelector(".addedToSelection")!, "::before").outlineStyle
  expect(await page.evaluate(frame)).toBe("solid")
  // Ends the emulation for the tests that follow, and shows that the frame is there for high
  // contrast alone.
  await page.emulateMedia({ forcedColors: null })
  expect(await page.evaluate(frame)).toBe("none")
})

test("the focused text says what its row shows", async () => {
  // Reading the attribute fails if several elements match, so this also demands that just one
  // element at a time carries a description.
  const described = () => page.locator("[aria-description]").getAttribute("aria-description")
  await outline.press("Control+Enter ArrowUp")
  expect(await described()).toBe("level 1, completed")
  // Takes the completion back: the description loses that part, and the item is open again for
  // later tests.
  await outline.press("Control+Enter")
  expect(await described()).toBe("level 1")
  await caretAfter("#tag link")
  expect(await described()).toBe("level 1, with a note")
  await caretAfter("task")
  expect(await described()).toBe("level 1, to-do")
  // The comment was written in beforeAll by the user whose full name was given there as Ann.
  await caretAfter("hello")
  expect(await described()).toBe("comment by Ann, level 3")
  await caretAfter("talk")
  await outline.press("Alt+ArrowRight")
  // Polled, because the title of the page changes only once the zoom has got that far.
  await expect.poll(() => page.locator(".page .project.root .content").first().innerText()).toContain("talk")
  await page.locator(".page .project.root > .name > .content").click()
  expect(await described()).toBe("level 1")
  // Zooms out again. Otherwise beforeEach would take the first row below "talk" for the first item
  // and rename it.
  await outline.press("Alt+ArrowLeft")
})

test("a row that moves under the caret tells where it is", async () => {
  const said = () => page.locator("body > [role=status]").textContent()
  await outline.press("Alt+Shift+ArrowDown")
  await expect.poll(said).toBe("below task, level 1")
  // The way back is checked and also restores the order, with "line" as the first row, on which
  // beforeEach depends.
  await outline.press("Alt+Shift+ArrowUp")
  await expect.poll(said).toBe("below Home, level 1")
})

test("while a page zooms the focus is on what takes letters, or readers and extensions took them for commands", async () => {
  // Not awaited here: the watch has to be running in the page before the key starts the zoom, and
  // its result is collected afterwards.
  const holders = page.evaluate(async () => {
    const names = new Set<string | null>()
    while (!names.has("Title")) {
      const active = document.activeElement as HTMLElement
      // What takes letters is noted by its label, anything else by its tag name. If the focus fell
      // to the body for a single observed frame, "BODY" would join the list and the comparison
      // would fail.
      names.add(active.isContentEditable || active.matches("select") ? active.ariaLabel : active.tagName)
      // One look per animation frame, until the title has the focus. The set keeps each name once,
      // in the order of its first appearance.
      await new Promise(requestAnimationFrame)
    }
    return [...names]
  })
  await outline.press("Alt+ArrowRight")
  expect(await holders).toEqual(["Item", "line", "Title"])
  await outline.press("Alt+ArrowLeft")
})

test("after a start Tab leads to each control of the page's header, and to none that would change the outline", async () => {
  await outline.served()
  await page.reload()
  await page.locator(".page .project").first().waitFor()
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  const names: (string | null)[] = []
  // Ends at More, the last control of interest, or after 50 stops, so that a missing button fails
  // the test and doesn't keep it going.
  while (names.length < 50 && names.at(-1) !== "More") {
    await outline.press("Tab")
    names.push(await page.evaluate(() => document.activeElement!.getAttribute("aria-label")))
  }
  // Other stops in between are allowed; these three must be among them.
  expect(names).toEqual(expect.arrayContaining(["Search", "Show completed", "More"]))
  expect(names).not.toContain("Add an item")
})

test("the set-up of two factors", async () => {
  await more("Settings")()
  await page.getByRole("switch", { name: "MFA" }).click()
  await button("Setup MFA").click()
  await button("Download").click()
  // Looks at the step after the download, and again below once the QR code is shown. The set-up is
  // left there unfinished, and the next beforeEach hides the dialog.
  expect(await findings()).toEqual([])
  await button("Next").click()
  await page.getByRole("img", { name: "QR code" }).waitFor()
  expect(await findings()).toEqual([])
})

test("the card of shortcuts", async () => {
  await outline.press("Control+/")
  await page.getByText("Zoom in").first().waitFor()
  expect(await findings()).toEqual([])
})

test("the log-in screen", async () => {
  // Without its cookies the reloaded page asks for a log-in. This test has to stay last, since
  // beforeEach needs an outline to work on.
  await outline.context.clearCookies()
  await page.reload()
  await page.locator("input[name=email]").waitFor()
  expect(await findings()).toEqual([])
})
