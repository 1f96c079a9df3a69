/*
 * Drives the menus, the selection toolbar and their dialogs through real mouse and key events in
 * one page that the tests share. A test writes an outline as text, acts on it, and reads the
 * outline back in the same notation: `|` is the caret, braces hold children, `+` marks a folded
 * item and `*` a selected one. Because the page lives on from test to test, what a test opens or
 * intercepts has to be closed or released before the next one relies on it. The helpers that open
 * a menu by mouse therefore wait until no other menu is left.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
// If opening failed, `outline` is still undefined, and the `?.` keeps the teardown from adding a
// second error.
afterAll(() => outline?.close())

/**
 * Repeats the read until the matcher accepts it or time runs out. It has to be awaited, or the
 * test goes on without the check.
 */
const eventually = expect.poll
/**
 * Exact, so that "a" doesn't also find "ab". Mirrors share their text, so callers pick one with
 * `nth` or `last`.
 */
const nameOf = (text: string) => outline.page.locator(".name > .content").getByText(text, { exact: true })
/**
 * Matches the start, as a shortcut or a subtext may follow the label. The name goes into a
 * pattern, which lets a caller ask for `(Pin|New version)` at once.
 */
const entry = (name: string) => outline.page.getByRole("menuitem", { name: new RegExp(`^${name}`) })
/**
 * Drops the caret for tests that care about structure: `a| / b` reads `a / b`.
 */
const items = async () => (await outline.show()).replace(/[|[]/g, "")
const closed = () => eventually(() => outline.page.getByRole("menu").count()).toBe(0)

async function openItemMenu(name: string, nth = 0) {
  await closed()
  // Leaves the row first, so that the hover is a real movement even if the pointer already rested
  // on that name.
  await outline.page.mouse.move(0, 0)
  await nameOf(name).nth(nth).hover()
  await outline.page.getByRole("button", { name: "Item menu" }).click()
}

async function openItemMenuByKey() {
  // An entry that opens under the pointer would be where the arrow keys start from.
  await outline.page.mouse.move(0, 0)
  await outline.press("Shift+F10")
}

async function openMoreMenu() {
  await closed()
  await outline.page.locator(".gearMenu").click()
}

/**
 * Walks down the menu until the active entry starts with the name, then presses Enter. Waiting for
 * the entry first keeps the arrow keys from going to the outline before the menu is there.
 */
async function chooseByKeys(name: string) {
  await entry(name).waitFor()
  const step = async () => {
    await outline.press("ArrowDown")
    return outline.page.locator(".menuItem.active").allInnerTexts()
  }
  // Every poll presses the key once more, and polling ends at the first match, so the walk can't
  // overshoot. An empty list, while nothing is active, just leads to another step.
  await expect.poll(step, { interval: 1 }).toEqual([expect.stringMatching(`^${name}`)])
  await outline.press("Enter")
}

describe("an item's menu", () => {
  // The entry, the outline before and the outline after. Expanding and collapsing reach down the
  // whole subtree but leave siblings alone: in the first "Expand all" case `b` opens along with
  // `a`, while `d` stays folded.
  const cases = [
    ["Complete", "a| / b", "✓ a / b"],
    ["Uncomplete", "✓ a| / b", "a / b"],
    ["Duplicate", "a|{c} / b", "a{c} / a #copy{c} / b"],
    ["Expand all", "+ a|{+ b{c}} / + d{e}", "a{b{c}} / + d{e}"],
    ["Collapse all", "a|{b{c}} / d{e}", "+ a{+ b{c}} / d{e}"],
    ["Collapse all", "@ a|{b{c}}", "@ a{+ b{c}}"],
    ["Delete", "a|{c} / b", "b"],
  ]

  test.each(cases)("%s by mouse in %s", async (name, before, after) => {
    await outline.set(before)
    await openItemMenu("a")
    await entry(name).click()
    await eventually(items).toBe(after)
  })

  test.each(cases)("%s by keyboard in %s, which keeps a caret", async (name, before, after) => {
    await closed()
    await outline.set(before)
    await openItemMenuByKey()
    await chooseByKeys(name)
    await eventually(items).toBe(after)
    // Holds for "Delete" too, where the caret's own item is gone and another one must have
    // received it.
    await eventually(() => outline.show()).toContain("|")
  })

  test("takes a double click as one, and leaves alone what lies below", async () => {
    // "Expand all" changes nothing on a childless item, so any difference must come from the
    // second click hitting one of the rows below. The comparison includes the caret for that
    // reason.
    const before = `a| / ${"b / ".repeat(20)}c`
    await outline.set(before)
    await openItemMenu("a")
    await entry("Expand all").dblclick({ delay: 60 })
    await closed()
    expect(await outline.show()).toBe(before)
  })

  test("exists for one row only, and stays with it while open", async () => {
    await outline.set("a / b / c")
    await openItemMenu("b")
    // Passing over another row must not take the button away from `b` while its menu is open.
    await nameOf("a").hover()
    const owners = outline.page.locator(".project.highlighted > .name:has(> .itemMenu)")
    expect([await outline.page.locator(".itemMenu").count(), await owners.innerText()]).toEqual([1, "b"])
    await outline.served()
    // The delete is pushed through the client instead of the menu, so the item vanishes beneath
    // its open menu, which has to close with it.
    await outline.client.push([["delete", { projectid: await outline.id("b") }]])
    await outline.press("Control+s")
    await eventually(items).toBe("a / c")
    await closed()
    await openItemMenu("c")
    await entry("Add note").click()
    await outline.press("'note'")
    await eventually(() => outline.show()).toBe("a / c // note|")
  })

  test("shows all of itself in a low window, and leaves its dots free", async () => {
    const { page } = outline
    await page.setViewportSize({ width: 1280, height: 720 })
    await outline.set(`${"a / ".repeat(9)}b${" / c".repeat(40)}`)
    await openItemMenu("b")
    const menu = page.getByRole("menu")
    // How much of the list would need scrolling; zero means that every entry fits.
    const hidden = () => menu.evaluate(list => list.scrollHeight - list.clientHeight)
    await eventually(hidden).toBe(0)
    const { x, y, width, height } = (await menu.boundingBox())!
    const dots = (await page.getByRole("button", { name: "Item menu" }).boundingBox())!
    expect(y).toBeGreaterThanOrEqual(0)
    expect(y + height).toBeLessThanOrEqual(720)
    // The menu lies wholly to the left or wholly to the right of the button.
    expect(x + width <= dots.x || x >= dots.x + dots.width).toBe(true)
    await outline.press("Escape")
    // The size outlasts this test, so it is set again for the ones that follow.
    await page.setViewportSize({ width: 1000, height: 800 })
  })

  test("takes the keys that would scroll the page, and none once the wheel has scrolled it out of sight", async () => {
    const { page } = outline
    await outline.set(`a|${" / b".repeat(80)}`)
    await openItemMenuByKey()
    await entry("Delete").waitFor()
    // End must go to the last entry, which is "Delete", and not to the outline.
    await outline.press("End")
    expect(await page.locator(".menuItem.active").innerText()).toMatch(/^Delete/)
    await page.mouse.move(500, 400)
    await page.mouse.wheel(0, 1500)
    await entry("Delete").waitFor({ state: "hidden" })
    // With the menu scrolled away, Enter must not run the entry that was active. Had it done so,
    // `a` would be gone and the outline would start with `b`.
    await outline.press("Enter")
    await closed()
    expect(await items()).toMatch(/^a \/ b/)
  })

  test("leads to the layouts, and by keyboard back to the caret", async () => {
    await closed()
    // The caret stands inside the word, so its return can be told from a caret put at the start or
    // the end.
    await outline.set("a|b{c}")
    await openItemMenuByKey()
    await chooseByKeys("Bullets")
    await chooseByKeys("Board")
    await outline.page.locator(".boardColumn").waitFor()
    await eventually(() => outline.show()).toBe("a|b{c}")
    await openItemMenu("ab")
    // The entry carries the name of the present layout, so what read "Bullets" before now reads
    // "Board".
    await entry("Board").click()
    await outline.page.locator(".bullets-item-type").click()
    await outline.page.locator(".boardColumn").waitFor({ state: "detached" })
  })

  test("is the only one that its key opens, in browsers that have a menu of their own for it", async () => {
    await outline.set("a|")
    const browserMenuOpens = () =>
      outline.page.evaluate(() => {
        const event = new MouseEvent("contextmenu", { bubbles: true, cancelable: true })
        // `dispatchEvent` returns false when a handler prevented the default, which here means
        // that the browser's own menu stays shut. This works only for a cancelable event.
        return document.activeElement!.dispatchEvent(event)
      })
    // The keys go down and up separately so that the event can be sent while they are held.
    await outline.page.keyboard.down("Shift")
    await outline.page.keyboard.down("F10")
    expect(await browserMenuOpens()).toBe(false)
    await outline.page.keyboard.up("F10")
    await outline.page.keyboard.up("Shift")
    // Once the keys are up, the event must pass again.
    await eventually(browserMenuOpens).toBe(true)
    await outline.press("Escape")
  })

  test("makes, counts, detaches and deletes mirrors", async () => {
    await outline.set("a / b / c")
    await openItemMenu("a")
    await entry("Mirror").click()
    // Pastes a mirror below `b` and another below `c`, which gives `a / b / a / c / a`.
    for (const name of ["b", "c"]) {
      await nameOf(name).click()
      await outline.press("End Enter Control+v")
    }
    await eventually(() => nameOf("a").count()).toBe(3)
    // The last of the three is detached, which leaves two that belong together. "Delete all" then
    // removes those two, and the detached `a` survives at the end: `b / c / a`.
    await openItemMenu("a", 2)
    await outline.page.getByText("Node has 3 mirrors.").waitFor()
    await entry("Detach Mirror").click()
    await openItemMenu("a", 1)
    await entry("See them").click()
    await outline.page.getByRole("heading", { name: '"a" has 2 mirrors.' }).waitFor()
    await outline.page.getByRole("button", { name: "Delete all" }).click()
    expect(await outline.served()).toBe("b / c / a")
    await outline.page.getByRole("dialog").waitFor({ state: "detached" })
  })

  test("redo detaches a mirror again and leaves the caret in it", async () => {
    await outline.set("spare")
    // Makes the mirror through the app's services, right after the original.
    await outline.page.evaluate(() => {
      const { root } = (globalThis as any).ioc("item")
      ;(globalThis as any).ioc("undo").batch.sync(() => root.mirrorUnder([root.children[0]], 1))
    })
    await nameOf("spare").last().click()
    await outline.press("End")
    await openItemMenu("spare", 1)
    await entry("Detach Mirror").click()
    await closed()
    await outline.press("Control+z Control+y 'x'")
    // Only the second item gets the `x`. Were it still a mirror, both would read `sparex`.
    await eventually(() => outline.show()).toBe("spare / sparex|")
  })

  test("lists the places of an item with a hundred mirrors, and draws those that show", async () => {
    await outline.set("a / b")
    await outline.page.evaluate(() => {
      // The original and 99 mirrors of it make the hundred in the heading.
      const { root } = (globalThis as any).ioc("item")
      ;(globalThis as any).ioc("undo").batch.sync(() => root.mirrorUnder(Array(99).fill(root.children[0]), 2))
    })
    await openItemMenu("a", 0)
    await entry("See them").click()
    const dialog = outline.page.getByRole("dialog")
    await dialog.getByRole("heading", { name: '"a" has 100 mirrors.' }).waitFor()
    // Fewer elements than places shows that the list draws just a part; the hundredth appears
    // after scrolling to the end.
    expect(await dialog.getByRole("navigation").count()).toBeLessThan(100)
    await dialog.getByRole("button", { name: "Delete all" }).scrollIntoViewIfNeeded()
    await dialog
      .getByRole("listitem")
      .filter({ hasText: /^100\.\s*a$/ })
      .waitFor()
    await outline.press("Escape")
  })

  test("says that a link is copied only when it is", async () => {
    await outline.set("a")
    // The function becomes a property of the document itself and hides the inherited one, so
    // deleting it later brings the real one back.
    await outline.page.evaluate("document.execCommand = () => false")
    await openItemMenu("a")
    await entry("Copy internal link").click()
    await outline.page.getByText("couldn't be copied").waitFor()
    await outline.page.evaluate("delete document.execCommand")
    await openItemMenu("a")
    await entry("Copy internal link").click()
    await outline.page.getByText("The link is copied.").waitFor()
  })
})

test.each([
  ["an item's menu", () => openItemMenu("b"), "Export"],
  ["the header's menu", openMoreMenu, "Settings"],
])("typing goes on after %s and its dialog were used by mouse", async (_name, open, name) => {
  await outline.set("a| / b")
  await open()
  await entry(name).click()
  await outline.page.getByRole("dialog").getByRole("button", { name: "Close" }).click()
  await outline.page.getByRole("dialog").waitFor({ state: "detached" })
  // The caret was in `a`, and typing must go on there even though the first menu was opened on
  // `b`.
  await outline.press("'!'")
  expect(await outline.show()).toBe("a!| / b")
})

describe("the header's menu", () => {
  test("undoes, redoes and folds the whole page", async () => {
    await outline.set("a{b|{c}}")
    // Gives "Undo" something to take back. Each step of the loop starts from the outline that the
    // previous one left.
    await outline.press("'x'")
    for (const [name, after] of [
      ["Undo", "a{b{c}}"],
      ["Redo", "a{bx{c}}"],
      ["Collapse all", "+ a{+ bx{c}}"],
      ["Expand all", "a{bx{c}}"],
    ] as const) {
      await openMoreMenu()
      await chooseByKeys(name)
      await eventually(items).toBe(after)
    }
  })

  test("follows the saving while it is open", async () => {
    await outline.set("a|")
    let answer = () => {}
    // The executor runs at once, so `answer` is the real resolver before any request arrives.
    // Pushes wait for it, which holds the page in "Saving..." for as long as the test needs.
    const isHeld = new Promise<void>(resolve => (answer = resolve))
    await outline.page.route("**/push_and_poll", route => isHeld.then(() => route.continue()))
    await outline.press("'x'")
    await openMoreMenu()
    await outline.page.getByText("Saving...").waitFor()
    answer()
    await outline.page.getByText("Autosaved").waitFor()
    await outline.page.unroute("**/push_and_poll")
    await outline.press("Escape")
  })

  test("is reached from the outline by keys, like the rest of the header", async () => {
    await closed()
    await outline.set("@ a{b|c{d}}")
    await outline.page.mouse.move(0, 0)
    await outline.press("'x' F10")
    await chooseByKeys("Collapse all")
    await closed()
    await eventually(() => outline.show()).toBe("@ a{+ bx|c{d}}")
    // From the outline, two steps back with Shift+Tab reach a control of the header, and Enter
    // there leads away from `@ a`.
    await outline.press("Escape Shift+Tab Shift+Tab Enter")
    await eventually(items).toBe("a{+ bxc{d}}")
  })

  test("has separators only between groups that show something", async () => {
    await openMoreMenu()
    await entry("Log out").waitFor()
    // One letter per row, `m` for a menu item and `s` for a separator, such as `mmsmsmm`. The
    // pattern rejects a separator at either end and two in a row; children without a role add
    // nothing.
    const roles = await outline.page.$$eval("[role=menu] > *", rows => rows.map(row => row.role?.[0]).join(""))
    expect(roles).toMatch(/^m+(sm+)+$/)
    expect(await entry("(Pin|New version|Sign up|Log in)").count()).toBe(0)
    await outline.press("Escape")
  })

  test("keeps a report until the help desk has it, and thanks only then", async () => {
    const { page } = outline
    // Fails the first request only, so the second attempt gets through.
    await page.route("**/requests.json", route => route.fulfill({ status: 500 }), { times: 1 })
    const report = async (keys: string) => {
      await openMoreMenu()
      await entry("Report a problem").click()
      await page.locator("textarea:focus").waitFor()
      await outline.press(keys)
    }
    // Closes the dialog without sending. The next opening types no text, so what is sent there is
    // what was kept.
    await report("'It broke' Escape")
    await page.getByRole("dialog").waitFor({ state: "detached" })
    await report("Tab Enter")
    await page.getByRole("heading", { name: "Something went wrong" }).waitFor()
    await page.getByRole("button", { name: "Back to your report" }).click()
    // Listening starts before the click, since a request sent earlier than the wait would be
    // missed.
    const sent = page.waitForRequest("**/requests.json")
    await page.getByRole("button", { name: "Send" }).click()
    expect((await sent).postDataJSON().request).toMatchObject({ subject: "Bug report", comment: { body: "It broke" } })
    await page.getByRole("heading", { name: "Thank you!" }).waitFor()
    await page.getByText(/your report is a file in .+outbox/).waitFor()
    await outline.press("Escape")
    await page.getByRole("dialog").waitFor({ state: "detached" })
  })
})

test("the toolbar comes with selected text, formats it and goes with it", async () => {
  const toolbar = outline.page.getByRole("toolbar")
  await outline.set("one two")
  // Five pixels in lies the first word, so the double click selects `one` and not the whole name.
  await nameOf("one two").dblclick({ position: { x: 5, y: 8 } })
  await toolbar.waitFor()
  const labels = await toolbar.getByRole("button").evaluateAll(all => all.map(each => each.ariaLabel!.split(/\s/)[0]))
  expect(labels.slice(0, 4)).toEqual(["Bold", "Underline", "Italic", "Link"])
  await toolbar.getByRole("button", { name: "Bold" }).click()
  await eventually(items).toBe("<b>one</b> two")
  await toolbar.waitFor({ state: "detached" })
  // What is typed next doesn't replace the word, also after redo.
  await outline.press("Control+z Control+y 's'")
  expect(await outline.show()).toBe("<b>ones|</b> two")
  await nameOf("ones two").dblclick({ position: { x: 5, y: 8 } })
  // The second click comes when the first has already acted, and must not move the caret: the `!`
  // still lands behind `ones`.
  await toolbar.getByRole("button", { name: "Heading 1" }).dblclick({ delay: 60 })
  await outline.press("'!'")
  expect(await outline.show()).toBe("<b>ones!|</b> two")

  await outline.press("End Shift+Home")
  await outline.page.mouse.move(300, 100)
  await toolbar.waitFor()
  // On its rim.
  await toolbar.click({ position: { x: 2, y: 2 } })
  // ArrowRight ends the selection at its right edge, so the `?` comes last. Without a selection
  // left by the press on the rim, the toolbar would have nothing to go with.
  await outline.press("ArrowRight '?'")
  await toolbar.waitFor({ state: "detached" })
  expect(await outline.show()).toBe("<b>ones!</b> two?|")
})

test("the selection's menu counts the items, and a press on it leaves them selected", async () => {
  await outline.set("a| / b / c")
  // The first press selects `a` itself and the second adds `b`, hence two items.
  await outline.press("Shift+ArrowDown Shift+ArrowDown")
  await outline.page.locator(".selection-menu").getByText("2 items").click()
  expect(await outline.show()).toBe("* a / * b / c")
  await nameOf("c").click({ position: { x: 2, y: 8 } })
  await closed()
})

test("the selection's menu opens upwards at the window's lower edge", async () => {
  // Twenty rows above and more than twenty below put the selection far down the window.
  await outline.set(`${"a / ".repeat(20)}b| / c${" / d".repeat(20)}`)
  await outline.press("Shift+ArrowDown Shift+ArrowDown")
  const menu = outline.page.locator(".selection-menu")
  await menu.getByText("2 items").waitFor()
  const { y, height } = (await menu.boundingBox())!
  expect(y + height).toBeLessThan(outline.page.viewportSize()!.height)
  await nameOf("b").click({ position: { x: 2, y: 8 } })
  await closed()
})

test("logging out of a browser without the service explains the way by hand, and leaves the user in", async () => {
  await outline.set("a|")
  // Used for both ways to fail: no network at all, and a server that answers with an error. Either
  // must end in the same explanation.
  const failToLogOut = async () => {
    await openMoreMenu()
    await entry("Log out").click()
    await outline.page.getByRole("heading", { name: "Logging out while offline" }).waitFor()
    await outline.press("Escape")
  }
  await outline.context.setOffline(true)
  await failToLogOut()
  await outline.context.setOffline(false)
  await outline.page.route("**/ajax_logout", route => route.fulfill({ status: 502 }), { times: 1 })
  await failToLogOut()
  // An edit that still reaches the server shows that the user stayed logged in.
  await outline.set("b|")
  expect(await outline.served()).toBe("b")
})

test("whoever writes on when a log-out would lose something says no by that", async () => {
  const pushes = "**/push_and_poll"
  await outline.set("a|")
  await outline.served()
  // Pushes fail from here on, so `bc` stays unsaved and logging out has something to lose.
  await outline.page.route(pushes, route => route.abort())
  await outline.press("'bc'")
  await openMoreMenu()
  await entry("Log out").click()
  await outline.page.getByText("Log out anyway?").waitFor()
  await outline.press("'and '")
  await outline.page.getByRole("dialog").waitFor({ state: "detached" })
  await outline.page.unroute(pushes)
  // The saved text is `abc`: the unsaved letters arrive once pushes pass, and the keys that
  // dismissed the question are not part of it.
  expect(await outline.served()).toBe("abc")
})

test("a desktop window offers its update, and pinning only if it can stay on top", async () => {
  const { page } = outline
  // Stands in for the desktop host: `sent` records the channels the page uses, and `heard` keeps
  // its handlers so that the test can call them. The script takes effect at the next load, hence
  // the reload.
  await page.addInitScript(() => {
    const [sent, heard] = [[] as string[], {} as Record<string, unknown>]
    const send = (channel: string) => sent.push(channel)
    const on = (channel: string, handler: unknown) => Object.assign(heard, { [channel]: handler })
    Object.assign(globalThis, { hostMessenger: { sent, heard, send, on } })
  })
  await outline.reload()
  const lastSent = () => page.evaluate("hostMessenger.sent.at(-1)")
  await openMoreMenu()
  await entry("Print").waitFor()
  expect(await entry("(Pin|New version)").count()).toBe(0)

  // Calls the page's handler as the host would, while the menu is still open.
  await page.evaluate("hostMessenger.canStayOnTop = true; hostMessenger.heard['show-new-version-message']()")
  await page.locator(".gearMenu .blue-circle").waitFor()
  // The order matters: choosing "Pin" turns the same entry into "Unpin" for the next turn.
  for (const [name, message] of [
    ["Pin as top window", "always-on-top--true"],
    ["Unpin as top window", "always-on-top--false"],
    ["New version ready", "quit-and-install"],
  ] as const) {
    await entry(name).click()
    expect(await lastSent()).toBe(message)
    // Opens the menu for the next entry, after waiting for the old one to close.
    await openMoreMenu()
  }
})
