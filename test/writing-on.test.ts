/*
 * Drives a real browser page and checks where typed letters land when something moves, waits or
 * arrives from the server meanwhile. Tests usually set an outline written as one line of text,
 * act, type, and compare what the page shows in the same notation: a slash parts rows, braces hold
 * children, "|" is the caret, "@" marks the item that fills the page and a tick a completed row.
 * One outline and its page serve most tests, so these set their own text first; those on shared
 * lists open an owner and a follower instead. Changes by somebody else are pushed through the
 * outline's client, past the page, and a held route decides whether they come before or after the
 * page's own exchange.
 */
import type { Page } from "playwright"
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { pressByVoice } from "../src/testing/app/mouse"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"
import { shareFirstItem } from "../src/testing/app/shared-list"

/**
 * Assigned in beforeAll, which runs after the tables of test.each have been built. Whatever needs
 * the outline or the page in such a table is therefore wrapped in a function.
 */
let outline: OutlinePage
let page: Page
beforeAll(async () => {
  outline = await openOutline("a")
  page = outline.page
})
// The outline is still undefined if opening it failed, and then there is nothing to close.
afterAll(() => outline?.close())

/** As people type. What waits or moves meanwhile has time to end. */
const type = (text: string) => page.keyboard.type(text, { delay: 80 })

/** A place behind the text. A press on it doesn't wait until the page stands still. */
async function behind(text: string): Promise<[x: number, y: number]> {
  // The text also matches as part of a longer one, so the last match counts. An element that isn't
  // visible has no box, and the destructuring then throws.
  const { x, y, width, height } = (await page.locator(".page .content", { hasText: text }).last().boundingBox())!
  // Two pixels inside the right edge, at half height: a box at 100, 40 that is 300 wide and 20
  // high gives [398, 50].
  return [x + width - 2, y + height / 2]
}
const press = async (text: string) => page.mouse.click(...(await behind(text)))

const searchFor = async (text: string) => {
  await page.locator("#srch-input").click()
  await type(text)
}

describe("whoever goes on elsewhere writes there to the end", () => {
  test.each<[name: string, before: string, act: () => Promise<unknown>, after: string]>([
    [
      "while a search waits",
      "x / b",
      async () => {
        // Measured before anything is typed, so that the press goes to where the row stood and not
        // to where the results put it.
        const place = await behind("b")
        // Together: on a busy machine a click that waits for the letter comes after the search has begun.
        await page.locator("#srch-input").click()
        // insertText enters the letter without key events, and the press is sent without waiting
        // for its answer.
        await Promise.all([page.keyboard.insertText("x"), page.mouse.click(...place)])
      },
      "x / b and all that follows|",
    ],
    [
      "while the page zooms out",
      "a / @ c{d|} / b",
      () => page.getByRole("link", { name: "Home" }).click(),
      "a / c{d} / b and all that follows|",
    ],
    [
      "while a tag flies into the search box",
      "a #tag / b",
      async () => {
        // The place has to be known beforehand: measuring between the two clicks would give the
        // tag time to fly.
        const place = await behind("b")
        // Fires the event on the tag itself, without the checks and mouse moves of a real click,
        // so the press on b follows at once.
        await page.locator(".contentTag").dispatchEvent("click")
        await page.mouse.click(...place)
      },
      "a #tag / b and all that follows|",
    ],
  ])("%s", async (_name, before, act, after) => {
    await outline.set(before)
    await act()
    // For the zoom this is the first press on b. In the other cases act has pressed there already,
    // and this one measures anew where the row stands by now.
    await press("b")
    await type(" and all that follows")
    expect(await outline.show()).toBe(after)
  })
})

test.each([
  ["a button", ["Star"]],
  ["an entry of a menu", ["Change layout", "Bullets"]],
])("whoever presses %s by voice control goes on dictating where he was", async (_name, controls) => {
  // The page is a, and its single child is empty and holds the caret.
  await outline.set("@ a{|}")
  // It becomes a link when the text is left.
  await type("b.org")
  // The order counts: the entry "Bullets" can be pressed once "Change layout" has opened its menu.
  // The locator below takes either role, so one loop serves buttons and entries.
  for (const name of controls) {
    await pressByVoice(page.getByRole("button", { name }).or(page.getByRole("menuitem", { name })))
  }
  await type(" c")
  // Both halves matter: the link shows that the text was left in between, and " c|" behind it that
  // the caret came back to its end.
  expect(await outline.show()).toBe('@ a{<a href="http://b.org">b.org</a> c|}')
})

// In an empty row the picture takes the row itself and the letters become its caption. In a row
// with text it goes into a child, shown as braces with nothing in them, and the letters stay at
// the caret.
test.each([
  ["an empty row, as its caption", "a / | / z", "a / caption| / z"],
  ["a text", "a / te|xt / z", "a / tecaption|xt{} / z"],
])("what is typed while a pasted picture is read stays in %s", async (_name, before, after) => {
  await outline.set(before)
  await page.evaluate(async () => {
    const { arrayBuffer } = Blob.prototype
    // Delays one reading by 300 ms and then puts the original method back, so that later readings
    // run at their usual speed. The seven letters of "caption" take about 7 × 80 = 560 ms, so the
    // reading ends in the midst of them. It has to be a function with its own this, the blob that
    // is read.
    Blob.prototype.arrayBuffer = async function () {
      await new Promise(resolve => setTimeout(resolve, 300))
      Blob.prototype.arrayBuffer = arrayBuffer
      return arrayBuffer.call(this)
    }
    const canvas = new OffscreenCanvas(9, 9)
    canvas.getContext("2d")
    const picture = await canvas.convertToBlob()
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([picture], "image.png", { type: picture.type }))
    // The event goes to the focused element, as a real paste does, and bubbles so that listeners
    // further up hear it. The dispatch doesn't wait for the picture, so typing starts while it is
    // being read.
    document.activeElement!.dispatchEvent(
      new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
    )
  })
  await type("caption")
  await page.locator(".page .project img").waitFor()
  expect(await outline.show()).toBe(after)
})

test("the page of an address that comes late leaves a writer where he is", async () => {
  await outline.set("a / b")
  await outline.served()
  // The page starts from its stored outline, and the item comes with the first exchange.
  await page.goto("about:blank")
  // Chosen here, so that the address can be built before the page has heard of the item.
  const id = crypto.randomUUID()
  const project_trees = JSON.stringify([{ id, nm: "late", ch: [] }])
  // Priority 2 places it behind a (0) and b (1), hence "late" at the end of the expected outline.
  // The trees are a JSON string within the command.
  await outline.client.push([["bulk_create", { parentid: "None", starting_priority: 2, project_trees }]])
  // Holds exchanges back for 1.5 seconds, time enough to press b and Enter while the item of the
  // address is still unknown.
  await page.route("**/push_and_poll", async route => {
    await new Promise(resolve => setTimeout(resolve, 1500))
    await route.continue()
  })
  // The address ends in the last twelve characters of the id. Coming from about:blank this loads
  // the app anew, which a change behind the # alone would not do.
  await page.goto(`${outline.client.address}/#/${id.slice(-12)}`)
  await page.waitForFunction(() => document.querySelector(".page .project"))
  // Listening starts before the press, since a response that came during the next two steps would
  // otherwise be missed.
  const exchange = page.waitForResponse("**/push_and_poll")
  await press("b")
  await outline.press("Enter")
  await exchange
  await type("all that follows")
  // Polled, as the response can be there before the page has taken it in.
  await expect.poll(() => outline.show()).toBe("a / b / all that follows| / late")
  // The page is shared, so the delay must not stay for later tests. A handler may still be in its
  // wait, and what it throws afterwards is ignored.
  await page.unrouteAll({ behavior: "ignoreErrors" })
})

test("a template that loses its only child stays a text while the caret is in it", async () => {
  await outline.set("a / t #template{b|}")
  // Deletes b, which leaves the caret at the end of its parent, right behind the tag.
  await outline.press("Control+Shift+Backspace")
  await type(" x y")
  expect(await outline.show()).toBe("a / t #template x y|")
})

test("scripts that change items one after the other keep every text", async () => {
  await outline.set("a|")
  // Passed as a string, because PL exists in the page and not for TypeScript. Every item is
  // created at index 0, above the one before, so the names end up as 3 / 2 / 1.
  await page.evaluate(`for (const name of ["1", "2", "3"]) PL.setItemName(PL.createItem(PL.rootItem(), 0), name)`)
  expect((await outline.show()).replace("|", "")).toBe("3 / 2 / 1 / a")
})

test("what is pasted or moved among the results of a search shows there", async () => {
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
  await outline.set("cut| / match 1 / match 2 / other")
  // A function, so that each poll reads the rows again.
  const results = () => page.locator(".page .project .project > .name .content").allInnerTexts()
  // Going down and back up selects the row as a whole, so Control+x takes the item and not just
  // text.
  await outline.press("Shift+ArrowDown Shift+ArrowUp Control+x")
  await searchFor("match")
  await expect.poll(results).toEqual(["match 1", "match 2"])
  await press("match 1")
  await outline.press("Control+v")
  // "cut" doesn't match the search and shows nevertheless, because it was pasted among the
  // results.
  await expect.poll(results).toEqual(["match 1", "cut", "match 2"])
  await outline.press("Escape")
  expect((await outline.show()).replace("|", "")).toBe("match 1 / cut / match 2 / other")
})

test.each([
  ["Enter", () => outline.press("Enter")],
  ["a click", () => page.getByRole("option").first().click()],
])("whoever jumps back to a page by %s goes on where he was writing there", async (_name, choose) => {
  await outline.set("@ first{one|} / second{two}")
  // The choice takes the first option, whatever it is, so the wait for one with the wanted name
  // has to come before it.
  const jumpTo = async (name: string) => {
    await outline.press("Control+k")
    await type(name)
    await page.getByRole("option", { name }).first().waitFor()
    // By now the page has noted its place, while the dialog has the focus.
    await outline.pause(600)
    await choose()
    await outline.pause(100)
  }
  await jumpTo("second")
  await type("2 ")
  await jumpTo("first")
  await type(" more")
  // On the first visit to second the caret stands at the start, hence "2 two". On the way back it
  // is where it was left, behind "one".
  expect(await outline.show()).toBe("@ first{one more|} / second{2 two}")
})

describe("somebody else", () => {
  // Sends a command for the named row together with an edit that renames z to "heard". Once that
  // word shows, the command before it has arrived too. The outline needs a row z, and as it loses
  // that name, push works once after each set.
  const push = async (type: string, name: string, more: object = {}) => {
    await outline.served()
    await outline.client.push([
      [type, { projectid: await outline.id(name), ...more }],
      ["edit", { projectid: await outline.id("z"), name: "heard" }],
    ])
    await expect.poll(() => outline.show()).toContain("heard")
  }

  /** In an outline without completed rows: these would slide, and move the caret when the next case has begun. */
  const toggleCompleted = async () => {
    await outline.set("a|")
    await outline.press("Control+o")
  }

  test("completes the item below which a list is being written: it leaves after the caret", async () => {
    await toggleCompleted()
    await outline.set("list{one| / two} / b / z")
    await push("complete", "list")
    await type(" more")
    await outline.press("Enter")
    await type("next")
    // The caret goes on to "two", still below the completed list, so the list has to stay.
    await outline.press("ArrowDown End")
    await type("!")
    expect(await outline.show()).toBe("✓ list{one more / next / two!|} / b / heard")
    await outline.press("ArrowDown")
    // Before the caret left there were six rows: the list, its three children, b and the former z.
    // With the list gone, two remain. The outline compared next still contains it, though the page
    // no longer shows it.
    await expect.poll(() => page.locator(".page .project .project").count()).toBe(2)
    expect(await outline.show()).toBe("✓ list{one more / next / two!} / |b / heard")
    await toggleCompleted()
  })

  test("completes the row from which a menu was opened: the writer goes on there", async () => {
    await toggleCompleted()
    await outline.set("a / tw|o / b / z")
    await outline.press("F10")
    await push("complete", "two")
    await outline.press("Escape")
    await type("xy")
    expect(await outline.show()).toBe("a / ✓ twxy|o / b / heard")
    await toggleCompleted()
  })

  // A deleted row can't take the letters, so they get a new row in its place. A completed one
  // takes them at the old caret, between "tw" and "o".
  test.each([
    ["deletes", "delete", "first / a / xy| / b / heard"],
    ["completes", "complete", "first / a / ✓ twxy|o / b / heard"],
  ])("%s the row that was left for the search box: the writer goes on there", async (_name, change, after) => {
    await toggleCompleted()
    await outline.set("first / a / tw|o / b / z")
    await searchFor("b")
    await push(change, "two")
    await outline.press("Escape")
    await type("xy")
    expect(await outline.show()).toBe(after)
    await toggleCompleted()
  })

  test.each([
    ["tags", "#"],
    ["dates", "tomorrow"],
    ["commands", "/"],
    ["items to link to", "[[b"],
  ])(
    "deletes the row in which a list of %s is open: Escape and the next letters spare its neighbour",
    async (_name, typed) => {
      await outline.set("#kind / a / | / b / z")
      await outline.served()
      // Read before typing, which changes the name the row is looked up by.
      const id = await outline.id("")
      await type(typed)
      await page.locator(".flyout").first().waitFor()
      await outline.client.push([["delete", { projectid: id }]])
      // No renamed row announces this change. That it has come is seen from the count: five rows
      // were set, four are left.
      await expect.poll(() => page.locator(".page .project .project").count()).toBe(4)
      await outline.press("Escape")
      await type("xy")
      // Leaves open what else stands in the new row, such as the typed sign, as long as it has no
      // blank. The rows around it must match exactly, so a letter that slipped into b would fail.
      expect(await outline.show()).toMatch(/^#kind \/ a \/ \S*xy\|\S* \/ b \/ z$/)
    },
  )

  test.each([
    ["menu", "Shift+F10", "Escape", "twxy|o / c"],
    ["menu", "Shift+F10", "Escape ArrowDown", "two / xy|c"],
    ["choice of colours", "Alt+Control+h", "Escape", "twxy|o / c"],
    ["link form", "Shift+End Control+k", "Escape", "twoxy| / c"],
  ])("moves the row into a closed list while its %s is open: after %s %s, the writer goes on there", async (...row) => {
    // The first column is needed for the title alone.
    const [, open, keys, after] = row
    await outline.set("a / tw|o / + b{c} / z")
    await outline.press(open)
    await page.locator(".flyout").waitFor()
    // Priority 0 puts the row before c. The expected b has lost its "+", so the closed list has
    // been opened around the caret.
    await push("move", "two", { parentid: await outline.id("b"), priority: 0 })
    await outline.press(keys)
    await type("xy")
    expect(await outline.show()).toBe(`a / b{${after}} / heard`)
  })

  test("deletes the row with an open list: once that has been seen, an arrow moves the caret", async () => {
    await outline.set("#kind / a / | / b / z")
    await outline.served()
    const projectid = await outline.id("")
    await type("#")
    await page.locator(".flyout").waitFor()
    await outline.client.push([["delete", { projectid }]])
    await expect.poll(() => page.locator(".page .project .project").count()).toBe(4)
    // Sets this case apart from the one with Escape above: after two seconds the arrow leads to
    // the start of b, and the letters join its text instead of getting a new row.
    await outline.pause(2_000)
    await outline.press("ArrowDown")
    await type("xy")
    expect(await outline.show()).toBe("#kind / a / xy|b / z")
  })

  test("deletes the page under an open popup: the next letters stand in a new row", async () => {
    await outline.set("@ p{a / tw|o} / z")
    await outline.press("Control+Alt+h")
    await page.getByRole("dialog").waitFor()
    await push("delete", "p")
    await type("xy")
    // The new row stands where p was, and there is no "@", as the page that was shown is gone.
    expect(await outline.show()).toBe("xy| / heard")
  })

  // Reaches into the running app to end the sharing of the first top-level item. It starts from
  // the root of the tree and not from the page, so it finds the outer list even while the owner
  // has zoomed into it.
  const closeFirstList = async (owner: OutlinePage) => {
    await owner.page.evaluate(() => {
      const { projectTree } = document.querySelector<any>(".page .content").editor.item
      const [list] = projectTree.rootProject.children
      ;(globalThis as any).ioc("undo").batch.sync(() => projectTree.applyLocalUnshare(list))
    })
    await owner.served()
  }

  test("closes the shared list that fills the page under a menu: the next letters stand in a new row", async () => {
    const owner = await openOutline("list{one}")
    const follower = await openOutline("mine")
    await shareFirstItem(owner, follower)
    await follower.page.locator(".addedShared .bullet").first().click()
    await follower.page.locator(".page .project .project .content", { hasText: "one" }).click()
    await follower.press("F10")
    await closeFirstList(owner)
    await expect.poll(() => follower.show()).toContain("removed by owner")
    await follower.press("Escape")
    await follower.page.keyboard.type("xy", { delay: 80 })
    expect(await follower.show()).toBe("xy| / <i>(removed by owner)</i> / mine")
    await Promise.all([owner.close(), follower.close()])
  })

  test("closes a shared list around another one: whoever writes there goes on in the inner one, with all his words", async () => {
    const owner = await openOutline("outer{inner{milk}}")
    const follower = await openOutline("mine")
    await shareFirstItem(owner, follower)
    await follower.page.locator(".page .project .project .content", { hasText: "outer" }).click()
    await follower.press("Control+ArrowDown")
    // With outer filling the owner's page, the first item there is inner, and the same helper now
    // shares that one.
    await owner.page.locator(".page .project .project .bullet").first().click()
    await expect.poll(() => owner.show()).toContain("@")
    await shareFirstItem(owner, follower)
    // Inner shows twice: within outer and as a shared list of its own.
    await expect.poll(() => follower.show()).toMatch(/inner.*inner/)
    await follower.page.locator(".page .project .project .content", { hasText: "milk" }).click()
    await follower.press("End")
    // The promise's executor runs at once, so release is the real function before anybody can call
    // it.
    let release = () => {}
    const held = new Promise<void>(resolve => (release = resolve))
    // Keeps " and" from the server until the owner has closed the outer list. The follower then
    // learns of the closing with words of his own still unsent.
    await follower.page.route("**/push_and_poll", route => held.then(() => route.continue()))
    await follower.page.keyboard.type(" and", { delay: 80 })
    await closeFirstList(owner)
    release()
    await expect.poll(() => follower.show()).toContain("removed by owner")
    await follower.page.keyboard.type(" eggs", { delay: 80 })
    expect(await follower.show()).toBe("inner{milk and eggs|} / <i>(removed by owner)</i> / mine")
    await Promise.all([owner.close(), follower.close()])
  })

  test("moves or deletes the row that is being written in, also in a mirror: no word is missing", async () => {
    const owner = await openOutline("list{milk / tea / rice} / other")
    const follower = await openOutline("mine")
    const find = ({ page }: OutlinePage, hasText: string) => page.locator(".page .project .content", { hasText }).last()
    await shareFirstItem(owner, follower)
    await find(owner, "list").click()
    // Moves list below other, which makes other the first item and so the next one to be shared.
    await owner.press("Alt+Shift+ArrowDown")
    await shareFirstItem(owner, follower)
    await expect.poll(() => follower.show()).toMatch(/other.*list/)
    await find(follower, "list").click()
    await follower.press("Control+ArrowDown")
    // Gives the follower's own item mirrors of tea and rice. Milk is left out by slice(1), so the
    // cases below cover a row without a mirror as well as rows with one.
    await follower.page.evaluate(() => {
      const { item } = document.querySelector<any>(".content:focus").editor
      const mine = item.nextSibling
      ;(globalThis as any).ioc("undo").batch.sync(() => mine.mirrorUnder(item.children.slice(1), 0))
      mine.isExpanded = true
    })

    // Lets the follower write " and" with his exchanges held, the owner move or delete the same
    // row, and the follower go on with " more". Names must come in the order of the list, since
    // the change is taken to have arrived when the list no longer begins with that name.
    const writeWhile = async (name: string, change: string) => {
      await follower.served()
      await find(follower, name).click()
      await follower.press("End")
      let release = () => {}
      const held = new Promise<void>(resolve => (release = resolve))
      await follower.page.route("**/push_and_poll", route => held.then(() => route.continue()))
      await follower.page.keyboard.type(" and", { delay: 80 })
      await find(owner, name).click()
      await owner.press(change)
      await owner.served()
      release()
      // Waits for the held handlers, so it has to follow release, or it would never end.
      await follower.page.unrouteAll({ behavior: "wait" })
      await expect.poll(() => follower.show()).not.toContain(`list{${name}`)
      await follower.page.keyboard.type(" more", { delay: 80 })
      return follower.show()
    }
    const toOtherList = "Alt+Shift+ArrowUp"
    // Milk has no mirror, so the caret follows it into the other list. For tea the caret goes to
    // the mirror in mine, while the words show in both places. Rice is deleted together with its
    // mirror, and what was written gets a new row: "and more".
    expect(await writeWhile("milk", toOtherList)).toMatch(/^other{milk and more\|} /)
    expect(await writeWhile("tea", toOtherList)).toMatch(/ tea and more} .* mine{tea and more\| /)
    expect(await writeWhile("rice", "Control+Shift+Backspace")).toMatch(/ mine{tea and more \/ and more\| /)
    await Promise.all([owner.close(), follower.close()])
  })

  test("reads a mirror of a private item, which is emptied: the next row stands behind it", async () => {
    await outline.set("@ list{a} / private / z")
    // Puts a mirror of the private item at the top of list and then shares list, so that others
    // can see it there.
    await page.evaluate(() => {
      const { item } = document.querySelector<any>(".page .project.root .content").editor
      ;(globalThis as any).ioc("undo").batch.sync(() => {
        item.mirrorUnder([item.nextSibling], 0)
        item.applyLocalShare()
      })
    })
    await page.locator(".page .project .project .content", { hasText: "private" }).click()
    // Empties the mirror, opens a row behind it and writes there. The original is emptied with it,
    // which the blank between the last two slashes shows.
    await outline.press("Home Shift+End Delete Enter 'x'")
    expect(await outline.show()).toBe("@ list{ / x| / a} /  / z")
  })

  test("deletes the mirror that is being written in: the next letter leads to its original, on another page", async () => {
    await outline.set("@ list{a} / private / z")
    const projectid: string = await page.evaluate(() => {
      const { item } = document.querySelector<any>(".page .project.root .content").editor
      // The id returned is that of the mirror, so the deletion further down spares the original.
      const [mirror] = (globalThis as any).ioc("undo").batch.sync(() => item.mirrorUnder([item.nextSibling], 1))
      return mirror.id
    })
    await page.locator(".page .project .project .content", { hasText: "private" }).click()
    await outline.press("End")
    await type(" and")
    await outline.served()
    await outline.client.push([["delete", { projectid }]])
    // Until something is typed the page stays and the caret waits in a. The next letter opens the
    // page of the original, where the writing goes on.
    await expect.poll(() => outline.show()).toBe("@ list{a|} / private and / z")
    await type(" more")
    expect(await outline.show()).toBe("list{a} / @ private and more| / z")
  })

  test("deletes what a mirror in a shared list shows: whoever was writing there goes on where others can't read it", async () => {
    await outline.set("@ list{a} / private{secret} / z")
    const projectid: string = await page.evaluate(() => {
      const { item } = document.querySelector<any>(".page .project.root .content").editor
      const [secret] = item.nextSibling.children
      ;(globalThis as any).ioc("undo").batch.sync(() => {
        item.mirrorUnder([secret], 1)
        item.applyLocalShare()
      })
      // This time it is the original's id, so the deletion hits what the mirror shows.
      return secret.id
    })
    await page.locator(".page .project .project .content", { hasText: "secret" }).click()
    await outline.press("End")
    await outline.served()
    let release = () => {}
    const held = new Promise<void>(resolve => (release = resolve))
    await page.route("**/push_and_poll", route => held.then(() => route.continue()))
    await type(" and")
    await outline.client.push([["delete", { projectid }]])
    release()
    await page.unrouteAll({ behavior: "wait" })
    // The original has gone from below private once this shows.
    await expect.poll(() => outline.show()).toContain("private / z")
    await type(" more")
    // The shared list keeps "secret" without the new words. These stand in a new row under the
    // private item, both those typed before the deletion came and those after.
    expect(await outline.show()).toBe("list{a / secret} / @ private{and more|} / z")
  })

  test("moves the row that is being written in to another page: its words stand only there", async () => {
    await outline.set("a / @ p{c / b|} / z")
    await outline.served()
    // Read before typing, as b is about to change its name. The edit of z tells again when the
    // move has come.
    const [b, parentid, z] = [await outline.id("b"), await outline.id("a"), await outline.id("z")]
    let release = () => {}
    const held = new Promise<void>(resolve => (release = resolve))
    await page.route("**/push_and_poll", route => held.then(() => route.continue()))
    await type(" mine")
    await outline.client.push([
      ["move", { projectid: b, parentid, priority: 0 }],
      ["edit", { projectid: z, name: "heard" }],
    ])
    release()
    await page.unrouteAll({ behavior: "wait" })
    await expect.poll(() => outline.show()).toContain("heard")
    await type("more")
    // Whether a shows as closed doesn't matter here, so its "+" is taken out. " mine" went along
    // with the moved row, and "more", typed afterwards, begins a new row on the old page.
    expect((await outline.show()).replace("+ ", "")).toBe("a{b mine} / @ p{c / more|} / heard")
  })
})

test("undoing the deletion of a tag by a press brings the caret back with it", async () => {
  await outline.set("a #tag b / c")
  await page.locator(".contentTag").click({ modifiers: ["Alt"] })
  // The blank behind the tag goes with it.
  expect(await outline.show()).toBe("a |b / c")
  await outline.press("Control+z")
  expect(await outline.show()).toBe("a |#tag b / c")
})
