/*
 * Tests daily notes in real pages: a test opens an outline, gives an item the role, moves about,
 * types or turns the clock, and compares the outline written as text. In that text `{}` encloses
 * children, ` / ` parts siblings, `+` marks a collapsed item, `@` the one zoomed into and `|` the
 * caret. `show()` gives the view with caret and zoom, while `served()` leaves both out and is used
 * where changes must have reached the service. The tests share `outline`, which is closed after
 * each; further browsers are closed by the tests that open them.
 */
import { afterEach, expect, onTestFinished, test } from "vitest"
import { dateMarkup, daysFromNow } from "../../../testing/app/dates"
import { OutlinePage, openOutline, openPage } from "../../../testing/app/outline-page"
import { shareFirstItem } from "../../../testing/app/shared-list"

/**
 * Worked out once, when the module loads. Tests that turn the clock ahead still call the day of
 * the run `today`, even when the page has reached `tomorrow`.
 */
const today = dateMarkup(daysFromNow(0))
const yesterday = dateMarkup(daysFromNow(-1))
const tomorrow = dateMarkup(daysFromNow(1))
/**
 * Hours may lie outside the day: -12 is noon yesterday, 24.5 half past midnight tomorrow and 32
 * eight in the morning tomorrow, as long as no clock change lies between.
 */
const hoursFromMidnight = (hours: number) => new Date(daysFromNow(0).getTime() + hours * 3_600_000)

let outline: OutlinePage
afterEach(() => outline?.close())

/**
 * Sets the role through the service and not through the page, so the page has to hear of it first.
 * Without the wait at the end, a test could open the item before it has the role. The named item
 * must exist already, as its id goes into the root's metadata.
 */
async function giveRole(name: string) {
  await outline.client.push([
    [
      "edit",
      {
        projectid: "None",
        metadataPatches: [{ op: "add", path: ["dailyNotes"], value: { id: await outline.id(name) } }],
      },
    ],
  ])
  await outline.page.waitForFunction(() => (globalThis as any).PL.rootItem().data.metadata.dailyNotes)
}

/**
 * Calls a `PL` function with the top-level item of exactly this name; nested items aren't found.
 * The names travel as arguments because the inner function runs in the browser and can't see this
 * scope. The default for `on` is evaluated at each call, so it is the running test's outline.
 */
const run = (member: string, name: string, on = outline) =>
  on.page.evaluate(
    ([member, name]) => {
      const { PL } = globalThis as any
      PL[member!](
        PL.rootItem()
          .getChildren()
          .find((item: any) => item.getName() === name),
      )
    },
    [member, name],
  )

test("the chosen item gets today's entry, which goes when the choice is undone, and comes back with it", async () => {
  outline = await openOutline(`@ log{${yesterday}}`)
  await outline.page.getByRole("button", { name: "Change layout" }).first().click()
  await outline.page.getByText("Daily Notes").click()
  // The line made for today shows as a single blank, which stays behind the caret as one types:
  // `{| }` becomes `{new| }`. The same state read with `served()` has no caret, hence `{ }` here.
  const chosen = `log{${today}{ } / ${yesterday}}`
  await expect.poll(() => outline.show()).toBe(`@ log{${today}{| } / ${yesterday}}`)

  await outline.press("Control+z")
  // The fold mark is dropped, so that the comparison is about the entry alone.
  expect((await outline.served()).replace("+ ", "")).toBe(`log{${yesterday}}`)
  await outline.press("Control+Shift+z")
  expect(await outline.served()).toBe(chosen)
})

test("opening the item writes on in today's line and hinders no redo", async () => {
  outline = await openOutline(`a| / + log{${yesterday}}`)
  await giveRole("log")
  // Text in single quotes is typed, other words are keys. The undone letter waits for redo while
  // opening the item adds today's entry; if that counted as an edit of the user's, the later
  // Control+Shift+z would have nothing to bring back.
  await outline.press("'b'")
  await outline.show()
  await outline.press("Control+z")
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain(`log{${today}{| }`)
  await outline.press("Control+Shift+z")
  expect(await outline.show()).toContain("ab")

  await run("zoomTo", "log")
  // Typed at once, without waiting for the caret: the first letters must not get lost while the
  // item opens.
  await outline.page.keyboard.type("first words")
  expect(await outline.show()).toContain(`log{${today}{first words| } / ${yesterday}}`)
})

test("the first letter goes into today's line, also for somebody who was writing on another page", async () => {
  outline = await openOutline("a / b| / c / + log{x}")
  await giveRole("log")
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain("{| }")
  await outline.press("'new'")
  expect(await outline.show()).toBe(`a / b / c / @ + log{${today}{new| } / x}`)
})

test("whoever has copied items goes on in today's line, where they take the place of a new one", async () => {
  outline = await openOutline("|a / b / + log{x}")
  await giveRole("log")
  await outline.press("Shift+ArrowDown Shift+ArrowDown Shift+ArrowDown Control+c")
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain("{| }")
  // Enter leaves a blank line below "one", and the pasted items replace it. The caret ends behind
  // the last of them, so "!" joins "b".
  await outline.press("'one' Enter Control+v '!'")
  expect(await outline.show()).toBe(`a / b / @ + log{${today}{one / a / b!|} / x}`)
})

test("a collapsed item gets none, an expanded one keeps the caret where it is, a moved entry counts", async () => {
  outline = await openOutline("a| / + log{x}")
  await giveRole("log")
  // Neither zoomed into nor expanded, the item gets no entry from having the role alone.
  expect(await outline.served()).toBe("a / + log{x}")
  await run("expandItem", "log")
  await expect.poll(() => outline.show()).toBe(`a| / log{${today}{ } / x}`)

  await outline.place([])
  await outline.page.evaluate(() => {
    const { PL } = globalThis as any
    const log = PL.rootItem().getChildren()[1]
    // Puts the entry below "x". After the reload it must still be found there, or a second one
    // would appear at the top.
    PL.moveItems([log.getChildren()[0]], log, 2)
  })
  await outline.served()
  await outline.reload()
  // The page must know today's date before the check: until then a missing second entry would
  // prove nothing.
  await outline.page.waitForFunction(
    () => (globalThis as any).ioc("date:date-search-query").getDateTokens("now").length,
  )
  expect(await outline.served()).toBe(`a / log{x / ${today}{ }}`)
})

test("an entry that another device made while this one was closed is today's, also if it comes with a fresh copy", async () => {
  outline = await openOutline("+ log{x}")
  await giveRole("log")
  await outline.served()
  const parentid = await outline.id("log")
  const entry = { id: crypto.randomUUID(), nm: today, ch: [{ id: crypto.randomUUID(), nm: "early", ch: [] }] }
  await outline.reopen(async () => {
    await outline.client.push([
      ["bulk_create", { parentid, starting_priority: 0, project_trees: JSON.stringify([entry]) }],
    ])
    // Holds each exchange back for a second and then asks the page to take a fresh copy. The item
    // is thus opened while the page still lacks the other device's entry, which arrives in the
    // midst of it.
    await outline.context.route("**/push_and_poll", async route => {
      await new Promise(resolve => setTimeout(resolve, 1000))
      const response = await route.fetch()
      const reply = await response.json()
      reply.results[0].need_refreshed_project_tree = true
      await route.fulfill({ response, json: reply })
    })
  })
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain("early")
  await outline.press("'late'")
  expect(await outline.served()).toBe(`+ log{${today}{early / late } / x}`)
  await outline.context.unrouteAll({ behavior: "ignoreErrors" })
})

/** Another browser of the same user. */
async function openOtherDevice() {
  const { context, client } = outline
  const cookies = await context.cookies()
  // The cookies carry the login over. The empty `origins` leave local storage behind, so this
  // browser starts without what the first one has kept there.
  const other = await context.browser()!.newContext({ storageState: { cookies, origins: [] } })
  return new OutlinePage(other, await openPage(other, client.address), client)
}

/** Answers the id of the item with the days, too. */
async function openLogOffline() {
  outline = await openOutline("+ log{x}")
  const { page } = outline
  await giveRole("log")
  await outline.served()
  const parentid = await outline.id("log")
  // Cut off only after the role has been served. What the page does from here on stays on it until
  // the test lifts the route.
  await page.route("**/push_and_poll", route => route.abort())
  return { page, parentid }
}

test("two devices that each made today's entry write on in one, each in its line", async () => {
  outline = await openOutline("+ log{x}")
  await giveRole("log")
  const other = await openOtherDevice()
  const devices = [outline, other]
  // Both are cut off before either opens the item. Otherwise the second would find the first one's
  // entry and make none of its own.
  for (const device of devices) await device.page.route("**/push_and_poll", route => route.abort())
  for (const device of devices) {
    await run("zoomTo", "log", device)
    await expect.poll(() => device.show()).toContain("| ")
  }
  await outline.press("'one' Control+s")
  // One after the other: the first device's entry is with the service by the time the second one
  // sends its own.
  for (const device of devices) {
    await device.page.unroute("**/push_and_poll")
    await device.press("Control+s")
    await device.served()
  }
  // Both lines survive in one entry, and each device keeps its caret in the line that it made. The
  // typing that follows shows that the carets work and don't merely look right.
  await expect.poll(() => other.show()).toBe(`@ + log{${today}{one  / | } / x}`)
  await expect.poll(() => outline.show()).toBe(`@ + log{${today}{one|  /  } / x}`)
  await other.press("'two'")
  await outline.press("'!'")
  await outline.served()
  await other.served()
  expect(await outline.served()).toContain(`log{${today}{one!  / two } / x}`)
  await other.context.close()
})

test.each(["open", "closed"])(
  "notes of days offline join the earliest ones of other devices, with the page %s meanwhile",
  async state => {
    const { page, parentid } = await openLogOffline()
    // The page lives through two days without a connection: noon yesterday for "first", noon today
    // for "second". The second text is typed with the caret still in yesterday's line and must go
    // to a new entry.
    await page.clock.setSystemTime(hoursFromMidnight(-12))
    await run("zoomTo", "log")
    await expect.poll(() => outline.show()).toContain(`${yesterday}{| }`)
    await page.keyboard.type("first")
    await page.clock.setSystemTime(hoursFromMidnight(12))
    await page.keyboard.type("second")
    await expect.poll(() => outline.show()).toContain(`${today}{second| }`)
    await page.evaluate(() => {
      const { ioc } = globalThis as any
      // An ordinary item with the same name as one from another device. It must stay double in the
      // result, since only entries of days are joined.
      ioc("undo").batch.sync(() => ioc("item").root.children[0].createUnder([{ nm: "tea" }], 0))
    })

    // Each goes in at the top, so the later one stands higher: today's "b" ends up above today's
    // "a". The offline notes must still join "a", the earlier of the two, and not the first that
    // is found from above. "tea" has no line and so no children.
    for (const [nm, line] of [[yesterday, "a"], [today, "a"], [today, "b"], ["tea"]]) {
      const ch = line ? [{ id: crypto.randomUUID(), nm: line, ch: [] }] : []
      const project_trees = JSON.stringify([{ id: crypto.randomUUID(), nm, ch }])
      await outline.client.push([["bulk_create", { parentid, starting_priority: 0, project_trees }]])
    }
    // The notes must be in the page's own storage before the reload, as the service hasn't got
    // them yet.
    if (state === "closed") {
      await outline.hasStored("second")
      await outline.reload()
    }
    await page.unroute("**/push_and_poll")
    await outline.press("Control+s")
    const joined = `${today}{b} / ${today}{a / second } / ${yesterday}{a / first } / x`
    await expect.poll(async () => (await outline.served()).replaceAll("+ ", "")).toBe(`log{tea / tea / ${joined}}`)
    // Whoever saw his notes still does.
    expect((await outline.show()).replace("|", "")).toContain(` / ${today}{a / second } / ${yesterday}{a / first }`)
  },
)

test("notes of a day offline stay out of an entry that was shared meanwhile", async () => {
  outline = await openOutline("+ log{x}")
  await giveRole("log")
  const other = await openOtherDevice()
  onTestFinished(() => other.context.close())
  await other.page.route("**/push_and_poll", route => route.abort())
  for (const device of [outline, other]) {
    await run("zoomTo", "log", device)
    await expect.poll(() => device.show()).toContain("| ")
  }
  await outline.press("'for all'")
  // The caret is in the line below the date, so its parent is the entry, which is shared here.
  await outline.page.evaluate(() => {
    const { item } = document.querySelector<any>(".content:focus").editor
    ;(globalThis as any).ioc("undo").batch.sync(() => item.parent.applyLocalShare())
  })
  await outline.served()
  await other.press("'for me'")
  await other.page.unroute("**/push_and_poll")
  await other.press("Control+s")
  await other.served()
  // The same date stands twice on purpose: joining would have shown the private line to everybody
  // who has the shared entry.
  expect((await other.served()).replaceAll("+ ", "")).toBe(`log{${today}{for me } / ${today}{for all } / x}`)
})

test("whoever has zoomed into today's entry goes on in that of another device, and its note comes along", async () => {
  const { page, parentid } = await openLogOffline()
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain(`${today}{| }`)
  // Step by step: writes "gone" and "own", goes up and deletes "gone", goes up to the date itself
  // and gives it the note "mood". So the entry has a deletion to undo, a line and a note before it
  // meets the other one.
  await outline.press("'gone' Enter 'own' ArrowUp Control+Shift+Backspace ArrowUp End Shift+Enter 'mood'")
  await page.locator(".page .project .project > .name > .bullet").first().click()
  await expect.poll(() => outline.show()).toContain(`@ ${today}`)
  await page.locator(".page .content", { hasText: "own" }).click()
  // Typed with Tab, a date has a blank behind it.
  const plan = { id: crypto.randomUUID(), nm: `${today} `, no: "sun", ch: [{ id: crypto.randomUUID(), nm: "a" }] }
  const place = { parentid, starting_priority: 0, project_trees: JSON.stringify([plan]) }
  await outline.client.push([["bulk_create", place]])
  await page.unroute("**/push_and_poll")
  await outline.press("End Control+s")
  await expect.poll(() => outline.show()).toContain("a / own")
  await outline.press("'!'")
  // The other device's note comes first and the own one follows on a new line. "!" stands after a
  // blank because End goes behind the one that today's line was made with.
  expect(await outline.show()).toBe(`+ log{@ ${today}  // sun\nmood{a / own !|} / x}`)
  await page.getByRole("button", { name: "Back" }).click()
  await expect.poll(() => outline.show()).toContain("@ + log")
  // Undo reaches back beyond the joining: the deleted line returns, and it does so in the entry
  // that is left.
  await outline.press("Control+z Control+z Control+z")
  expect((await outline.show()).replace("|", "")).toContain("{gone / a / own }")
})

test("a device that only opens today's entry adds nothing to it", async () => {
  outline = await openOutline("+ log{x}")
  await giveRole("log")
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain(`${today}{| }`)
  // The other device has to find the entry on its first load, otherwise it would rightly make one.
  await outline.served()
  const other = await openOtherDevice()
  await run("zoomTo", "log", other)
  await expect.poll(() => other.show()).toBe(`@ + log{${today}{| } / x}`)
  await other.context.close()
})

// The caret goes to the end of the last line that is still open: into "written" below "plan" and
// not to "plan", and past "done", which is completed. An entry that is completed itself still
// takes the notes of its day.
test.each([
  { road: "its bullet", entry: `${today}{plan{written}}`, after: `${today}{plan{written new|}}` },
  { road: "the list of places", entry: `✓ ${today}{written }`, after: `✓ ${today}{written new| }` },
  { road: "the start", entry: `+ ${today}{written / ✓ done}`, after: `${today}{written new| / ✓ done}` },
])("whoever comes by $road writes for today, not where he last wrote: $entry", async ({ road, entry, after }) => {
  outline = await openOutline(`log{${entry} / ${yesterday}{old}} / z|`)
  const { page } = outline
  await giveRole("log")
  await outline.press("Control+o")
  const id = await outline.id("log")
  // Leaves a fresh trace in yesterday's line, so that there is a wrong place to return to. By the
  // bullet the item is opened for the first time and has no such place.
  if (road !== "its bullet") {
    await run("zoomTo", "log")
    await page.locator(".page .content", { hasText: "old" }).click()
    await outline.press("End '!'")
    // By then the place has been noted.
    await outline.pause(600)
  }
  if (road !== "its bullet" && road !== "the start") {
    await page.locator("header a[href='/']").first().click()
    await expect.poll(() => outline.show()).not.toContain("@")
    await outline.pause(400)
  }

  if (road === "its bullet") await page.locator(`.project[projectid="${id}"] > .name > .bullet`).click()
  if (road === "the start") await outline.reload()
  if (road === "the list of places") {
    await outline.press("Control+k 'log'")
    await page.getByRole("option", { name: "log" }).first().waitFor()
    await outline.press("Enter")
  }
  // Waits for the caret before typing, as the test is about where it lands.
  await expect.poll(() => outline.show()).toContain("written|")
  await outline.press("' new'")
  expect(await outline.show()).toContain(`@ log{${after} / `)
})

test("Back leads to where one was writing, and on a new day to its line", async () => {
  outline = await openOutline(`log{${today}{sentence / other} / ${yesterday}{old}}`)
  const { page } = outline
  await giveRole("log")
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain("other|")
  const lookInto = async (name: string) => {
    const id = await outline.id(name)
    await page.locator(`.project[projectid="${id}"] > .name > .bullet`).click()
    await expect.poll(() => outline.show()).not.toContain("@ log")
    await outline.pause(400)
  }
  const back = async () => {
    await page.getByRole("button", { name: "Back" }).click()
    await expect.poll(() => outline.show()).toContain("@ log")
    await outline.pause(100)
  }
  // Types "1", looks into another item, comes back and types "2" without clicking. Only a caret
  // that has returned to its old place gives "12" in one piece.
  const goOnAfterLook = async (text: string) => {
    await page.locator(".page .content").getByText(text, { exact: true }).click()
    await outline.press("End '1'")
    await lookInto("other")
    await back()
    await page.keyboard.type("2", { delay: 80 })
  }
  await goOnAfterLook("sentence")
  // Yesterday's line counts as well: Back restores the place even though today has an entry.
  await goOnAfterLook("old")
  const lines = await outline.show()
  expect(lines).toContain("{sentence12 / ")
  expect(lines).toContain("{old12|}")

  await lookInto("other")
  // Eight in the morning of the next day. The remembered place is now out of date, and Back has to
  // lead to the new day's line instead.
  await page.clock.setFixedTime(hoursFromMidnight(32))
  await back()
  await expect.poll(() => outline.show()).toContain(`@ log{${tomorrow}{| } / ${today}`)
})

/**
 * The two outcomes after midnight. In both the new day gets its entry; they differ in whether the
 * typing moves there or stays in the line where the caret was.
 */
const inNewDay = `${tomorrow}{new| } / ${today}{late / last} / ideas`
const inFormerDay = `${tomorrow}{ } / ${today}{latenew| / last} / ideas`

// `left` and `back` are hours from today's midnight. Ten hours away (22 to 32) or seven and a half
// (24.5 to 32) lead to the new day, while two hours or less (23 to 25, 36 to 38, 23.8 to 24.2)
// leave the writer in his line. No new entry is due from 0.5 to 8, which is one day, and a caret
// beside the days is never moved.
test.each([
  { name: "over night", left: 22, back: 32, row: "late", after: inNewDay },
  { name: "over night and erases first", left: 22, back: 32, row: "late", key: "Delete", after: inNewDay },
  { name: "after midnight", left: 24.5, back: 32, row: "late", after: inNewDay },
  { name: "in its own line", left: 0.5, back: 8, row: "late", after: `${today}{latenew| / last} / ideas` },
  { name: "for a moment at midnight", left: 23.8, back: 24.2, row: "late", after: inFormerDay },
  { name: "for two hours at midnight", left: 23, back: 25, row: "late", after: inFormerDay },
  { name: "for lunch, in yesterday's line", left: 36, back: 38, row: "late", after: inFormerDay },
  {
    name: "beside the days",
    left: 22,
    back: 32,
    row: "ideas",
    after: `${tomorrow}{ } / ${today}{late / last} / ideasnew|`,
  },
])("whoever leaves the open item $name goes on where he means to", async ({ left, back, row, key = "", after }) => {
  outline = await openOutline(`log{${today}{late / last} / ideas}`)
  const { page } = outline
  await giveRole("log")
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain("last|")
  // Fixes the time before the click, so that the page takes this hour for the last activity in the
  // row. Setting the second time stands for the absence; nothing really waits.
  await page.clock.setFixedTime(hoursFromMidnight(left))
  await page.locator(".page .content", { hasText: row }).click()
  await outline.press("End")
  await page.clock.setFixedTime(hoursFromMidnight(back))
  // An empty key presses nothing. Delete at the end of "late" would pull "last" up to it, but in
  // the result both lines are whole.
  await outline.press(key)
  await page.keyboard.type("new", { delay: 60 })
  await expect.poll(() => outline.show()).toBe(`@ log{${after}}`)
  // One undo takes back the typed word alone: the new day's entry stays, and so does the caret's
  // place.
  await outline.press("Control+z")
  expect(await outline.show()).toBe(`@ log{${after.replace("new", "")}}`)
})

test("whoever has flown east goes on under the day that it is there", async () => {
  // Months count from zero, so this is 3 and 4 March 2025.
  const [monday, tuesday] = [3, 4].map(day => dateMarkup(new Date(2025, 2, day)))
  outline = await openOutline("+ log{x}")
  const { page } = outline
  await giveRole("log")
  const devtools = await outline.devtools()
  const arrive = async (timezoneId: string, time: string) => {
    await devtools.send("Emulation.setTimezoneOverride", { timezoneId })
    await page.clock.setFixedTime(time)
  }
  await arrive("America/New_York", "2025-03-03T22:30:00-05:00")
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain(`log{${monday}{| }`)
  await page.keyboard.type("gate")
  // Seven and a half hours after the first time: 22:30 in New York is 4:30 of the next morning in
  // Berlin.
  await arrive("Europe/Berlin", "2025-03-04T12:00:00+01:00")
  await page.keyboard.type("landed")
  await expect.poll(() => outline.show()).toBe(`@ + log{${tuesday}{landed| } / ${monday}{gate } / x}`)
})

test("a shared entry of a former day, to which others have given today's date, gets none of today's notes", async () => {
  outline = await openOutline("a / + log{old{x}}")
  await outline.page.evaluate(() => {
    const { ioc } = globalThis as any
    const [old] = ioc("item").root.children[1].children
    ioc("undo").batch.sync(() => old.applyLocalShare())
  })
  // Sent through the service, so that the new name reaches the page as a change from elsewhere and
  // not as its own edit.
  await outline.client.push([["edit", { projectid: await outline.id("old"), name: tomorrow }]])
  await giveRole("log")
  // Noon tomorrow, which makes the date just given to the shared item the current one when the
  // page loads again.
  await outline.page.clock.install({ time: daysFromNow(1).getTime() + 12 * 3_600_000 })
  await outline.reload()
  await run("zoomTo", "log")
  // Two entries with one date: the notes get a new one, and the shared item keeps just its "x".
  await expect.poll(() => outline.show()).toContain(`log{${tomorrow}{| } / ${tomorrow}{x}}`)
})

test("nor does a list shared today that has got its date from others and stands above the entry", async () => {
  outline = await openOutline(`+ log{plans{x} / ${today}{ }}`)
  await outline.page.evaluate(() => {
    const { ioc } = globalThis as any
    const [plans] = ioc("item").root.children[0].children
    ioc("undo").batch.sync(() => plans.applyLocalShare())
  })
  await outline.served()
  await outline.client.push([["edit", { projectid: await outline.id("plans"), name: today }]])
  await giveRole("log")
  await run("zoomTo", "log")
  // The shared list stands first and bears the right date, yet the caret is in the entry below it,
  // and no third one has been made.
  await expect.poll(() => outline.show()).toBe(`@ + log{${today}{x} / ${today}{| }}`)
})

test("a followed list that bears today's date gets none of today's notes", async () => {
  const friend = await openOutline(`${today}{x}`)
  onTestFinished(() => friend.close())
  outline = await openOutline("a")
  await shareFirstItem(friend, outline)
  // No item is zoomed into, so the choice applies to the outline's root, and the entry appears at
  // the top level beside the friend's list.
  await outline.page.getByRole("button", { name: "Change layout" }).first().click()
  await outline.page.getByText("Daily Notes").click()
  await expect.poll(() => outline.show()).toBe(`${today}{| } / + ${today}{x} / a`)
})

test("neither does a mirror of a friend's row that bears it", async () => {
  const friend = await openOutline(`plans{${today}}`)
  onTestFinished(() => friend.close())
  outline = await openOutline("+ log{x}")
  await shareFirstItem(friend, outline)
  await outline.page.evaluate(() => {
    const { ioc } = globalThis as any
    // The shared item stands above the user's own, hence this order. The friend's row is then
    // mirrored to the top of the log, where an entry would be looked for first.
    const [plans, log] = ioc("item").root.children
    ioc("undo").batch.sync(() => log.mirrorUnder(plans.children, 0))
  })
  await giveRole("log")
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain(`log{${today}{| } / ${today} / x}`)
})

test.each(["cmnt", "cmnt-c"])("nor does what a friend has written in a shared journal as %s", async layoutMode => {
  const friend = await openOutline("")
  onTestFinished(() => friend.close())
  outline = await openOutline("log{x}")
  // The other way round than above: here the user shares and the friend writes into his list.
  await shareFirstItem(outline, friend)
  await friend.page.evaluate(
    ([nm, layoutMode]) => {
      const { ioc } = globalThis as any
      const [log] = ioc("item").root.children
      ioc("undo").batch.sync(() => log.createUnder([{ nm, metadata: { layoutMode } }], 0))
    },
    [today, layoutMode],
  )
  // The friend's row has to be there before the role is given; otherwise the entry could be made
  // with nothing to mistake for it.
  await expect.poll(() => outline.show()).toContain(today)
  await giveRole("log")
  await run("zoomTo", "log")
  await expect.poll(() => outline.show()).toContain(`log{${today}{| } / ${today} / x}`)
})
