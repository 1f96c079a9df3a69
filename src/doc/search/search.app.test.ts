/*
 * Drives the app's search by keyboard, mouse and at times a second client, and compares what the
 * page then shows. All tests share one outline page, opened before them and closed after them, so
 * many end by emptying the box. set writes an outline and show reads it back in one notation: a
 * slash parts rows, braces hold children, "|" is the caret, "+" a closed list, "✓" a completed
 * row, a star a selected one and "@" the open page. show includes rows that a search hides, while
 * shown lists the visible names. Results follow typing after a delay, hence the polling.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { dateMarkup, daysFromNow } from "../../testing/app/dates"
import { carryBelow, grab } from "../../testing/app/mouse"
import { type OutlinePage, openOutline } from "../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

const rows = () => outline.page.locator(".page .children .name > .content").allTextContents()
/**
 * Nesting is lost here: "fruit{apple}" reads "fruit / apple". The zero-width blank and the byte
 * order mark are removed because nobody would see them in a failed comparison that they had
 * caused.
 */
const shown = async () => (await rows()).join(" / ").replace(/[\u200b\ufeff]/g, "")
const box = () => outline.page.inputValue("#srch-input")
/**
 * textContent joins the parts without a blank, hence "3 matching nodes.2 completed" in the tests
 * below.
 */
const counter = () => outline.page.locator(".matching-node").textContent()
const suggestions = () => outline.page.locator(".searchValuesMenu .menuItem").allTextContents()
const isInBox = () => outline.page.evaluate(() => document.activeElement?.id === "srch-input")

test("Esc enters the box, typing filters, and Esc brings back the outline, the caret and the selection", async () => {
  const before = "+ fruit{apple / pear{core}} / + pie{apple{seed}} / br|ead"
  await outline.set(before)
  await outline.press("Escape 'apple'")
  await expect.poll(shown).toBe("fruit / apple / pie / apple")
  expect(await counter()).toBe("2 matching nodes.")
  // "fruit" alone is half open, since it still hides "pear". The only child of "pie" is shown, and
  // the second "apple" is a match itself, whose "seed" stays out of sight.
  const halfOpen = outline.page.locator(".children .halfOpenSearchMatchAncestorWhenCompletedVisible > .name")
  expect(await halfOpen.allTextContents()).toEqual(["fruit"])

  await outline.press("Escape")
  await expect.poll(box).toBe("")
  expect(await outline.show()).toBe(before)

  // Selected items too, whether there was a search or not.
  await outline.press("End Shift+ArrowDown")
  const selected = before.replace("br|ead", "* bread")
  // The first keys leave an empty box, the second a typed query, the third a query that was cut
  // out. Control+a and Control+x are pressed in the box, so they must act on its text and not on
  // the selected row behind it.
  for (const keys of ["Escape Escape", "Escape 'apple' Escape", "Escape 'x' Control+a Control+x Escape"]) {
    await outline.press(keys)
    expect(await outline.show()).toBe(selected)
  }
})

test("Ctrl+F enters the box as well; what is typed after it is a new search", async () => {
  await outline.set("one / t|wo")
  for (const word of ["one", "two"]) {
    await outline.press(`Control+f '${word}' Enter`)
    await expect.poll(shown).toBe(word)
  }
  await outline.press("Escape")
  expect(await outline.show()).toBe("one / t|wo")
})

/**
 * Writes a row among the results. "new" doesn't match, yet it stays in view, and from then on it
 * is the row that was written last.
 */
const inResult = async () => {
  await outline.page.getByText("hit", { exact: true }).click()
  await outline.press("End Enter 'new'")
  await expect.poll(shown).toBe("list / sub / hit #x / new")
}
const emptyBox = async () => {
  await outline.page.click("#srch-input")
  await outline.press("Control+a Backspace Escape")
}
const tag = () => outline.page.locator(".page .contentTag").click()
/**
 * Months count from 0, so this is 1 February 2020. A second call with the same day takes it out of
 * the query again, as a second click on a tag does.
 */
const day = () => outline.page.evaluate(() => (globalThis as any).ioc("date").search(new Date(2020, 1, 1)))

// In each case the search is left twice: first after a mere click on a result, which mustn't count
// as writing, then after a row was written there.
test.each<[string, ...(() => unknown)[]]>([
  ["Esc", () => outline.press("Escape")],
  ["the cross", () => outline.page.click(".searchClearButton")],
  ["emptying the box", emptyBox],
  ["Back", () => outline.page.goBack()],
  ["the crumb of the page", () => outline.page.click("header a[href='/']")],
  ["a double click on it", () => outline.page.dblclick("header a[href='/']", { delay: 60 })],
])("after a search that ends by %s, one goes on where one wrote last", async (_name, leave) => {
  const before = "first / w|x / + list{+ sub{hit #x} / y} / + other{z}"
  await outline.set(before)
  await outline.press("Escape 'hit' Enter")
  await expect.poll(shown).toBe("list / sub / hit #x")
  // A look at a result opens no list for good.
  await outline.page.getByText("hit", { exact: true }).click()
  // Longer than the page takes to note again where the user stands.
  await outline.pause(600)
  await leave()
  await outline.page.locator(".page .content:focus").waitFor()
  await outline.press("'!'")
  expect(await outline.show()).toBe(before.replace("w|", "w!|"))

  await outline.press("Escape 'hit' Enter")
  await inResult()
  await leave()
  await outline.page.locator(".page .content:focus").waitFor()
  await outline.press("'!'")
  // The caret is now behind "new", and "list" and "sub" have lost their "+", since a closed list
  // would hide the written row. "other" leads to nothing written and stays closed.
  expect(await outline.show()).toBe("first / w!x / list{sub{hit #x / new!|} / y} / + other{z}")
})

test.each([
  ["tag", tag],
  ["day", day],
])("a click that ends the search for a %s leads back to the written row, too", async (_name, click) => {
  await outline.set("first / w|x / #x")
  await click()
  await expect.poll(box).not.toBe("")
  await expect.poll(shown).not.toContain("wx")
  await click()
  await expect.poll(box).toBe("")
  await outline.press("'!'")
  expect(await outline.show()).toBe("first / w!|x / #x")
})

test("whoever clicks a tag writes on in his row if that matches, too", async () => {
  await outline.set("a #x| / b / #x")
  await outline.page.locator(".page .contentTag").first().click()
  await expect.poll(shown).toBe("a #x / #x")
  // The caret's own row is among the results here, so it keeps the caret and "!" goes in while the
  // search still runs. show also gives "b", which the search hides.
  await outline.press("'!'")
  expect(await outline.show()).toBe("a #x!| / b / #x")
  await outline.press("Escape")
})

test("Back to a search that was typed again doesn't lead to the row of an earlier visit", async () => {
  await outline.set("hit / other hit / list|")
  await outline.press("Escape 'hit' Enter Tab End 'x' Escape")
  expect(await outline.show()).toBe("hitx| / other hit / list")
  await outline.page.getByText("list").click()
  await outline.press("End Escape 'hit' Enter")
  // By now the search "hit" has been visited twice: the first visit was left from "hitx", the
  // second began in "list". Going back to the second must restore "list", although both have the
  // same query. The last match of the locator is the innermost, as hasText also accepts the
  // elements around a row.
  await outline.page.locator(".project", { hasText: "other hit" }).last().locator(".bullet").click()
  await expect.poll(box).toBe("")
  await outline.page.goBack()
  await expect.poll(shown).toBe("hitx / other hit")
  await outline.press("Escape")
  expect(await outline.show()).toBe("hitx / other hit / list|")
})

test("a key right after a click on a tag means nothing to a row that has gone by it", async () => {
  const errors: Error[] = []
  outline.page.on("pageerror", error => errors.push(error))
  await outline.set("#x / a|")
  await outline.page.locator(".page .contentTag").click()
  await outline.press("End")
  await expect.poll(shown).toBe("#x")
  await outline.press("Escape Escape")
  expect(errors).toEqual([])
})

test("whoever has only looked at a tag's results finds the page scrolled as it was", async () => {
  await outline.set(`a #x| / ${"more / ".repeat(60)}end #x`)
  const { page } = outline
  const scrolled = () => page.evaluate(() => window.scrollY)
  await page.evaluate(() => window.scrollTo(0, document.body.scrollHeight))
  await page.getByText("end").locator(".contentTag").click()
  await expect.poll(shown).toBe("a #x / end #x")
  await outline.press("Escape")
  // The caret is in the first row, so merely going back to it would show the top. The outline has
  // 62 rows and was scrolled to its end before the click; two results make a far shorter page, and
  // Escape has to restore the old place, more than 500 pixels down.
  await expect.poll(scrolled).toBeGreaterThan(500)
})

test("the cross clears the box before the search has begun, too", async () => {
  await outline.set("a / b|")
  await outline.press("Escape 'a'")
  await outline.page.mouse.click(5, 400)
  await outline.page.getByRole("button", { name: "Clear search" }).click()
  expect([await box(), await outline.show()]).toEqual(["", "a / b|"])
  // Longer than typed text waits: if clearing had left the search pending, only "a" would be shown
  // by now.
  await outline.pause(1200)
  expect(await shown()).toBe("a / b")
})

test("Tab goes into the results, where new items stay; the breadcrumbs end the search", async () => {
  await outline.set("|one / two")
  await outline.press("Escape 'two' Enter Tab End Enter 'new'")
  await expect.poll(shown).toBe("two / new")
  expect(await box()).toBe("two")
  expect(await counter()).toBe("1 matching node.")
  await outline.press("Enter 'two more'")
  await expect.poll(counter).toBe("2 matching nodes.")
  await outline.press("Control+Shift+Backspace")
  await expect.poll(counter).toBe("1 matching node.")

  await outline.page.click("header a[href='/']")
  await expect.poll(shown).toBe("one / two / new")
  expect(await box()).toBe("")
  await outline.press("Escape 'one' Enter")
  await expect.poll(shown).toBe("one")
})

test.each(["Tab", "Alt+Shift+ArrowUp"])(
  "a result that %s puts into an empty one is written on after the search",
  async key => {
    await outline.set("|x / hit a / list{y / hit b}")
    await outline.press("Escape 'hit' Enter")
    await expect.poll(counter).toBe("2 matching nodes.")
    await rowOf(key === "Tab" ? "list" : "hit b").click()
    // The "2" is typed after Escape, so it ends up behind the "1" only if the search leads back to
    // the moved row. "hit a" had no children before; it has to stay open, without a "+", or the
    // row would be hidden in it.
    await outline.press(`${key} End '1' Escape '2'`)
    expect(await outline.show()).toBe(key === "Tab" ? "x / hit a{list12|{y / hit b}}" : "x / hit a{hit b12|} / list{y}")
  },
)

test("Tab right after the last letter goes into the results, or stays in the box when there are none", async () => {
  await outline.set("|one / two")
  // Tab comes right after the letters, before their search has begun by itself, and still has to
  // find results to go to. The caret lands before the first letter, which gives "xtwo".
  await outline.press("Escape 'two' Tab")
  await expect.poll(isInBox).toBe(false)
  await outline.press("'x'")
  expect(await shown()).toBe("xtwo")
  await outline.press("Escape Escape 'none' Tab 'x'")
  expect([await box(), await isInBox()]).toEqual(["nonex", true])

  // Nor does the page's title take what is meant for the results.
  await outline.set("@ page{|one / two}")
  await outline.press("Escape 'two' Tab")
  await expect.poll(isInBox).toBe(false)
  await outline.press("'x' Escape Escape 'none' Tab 'x'")
  expect(await stored()).toBe("@ page{one / xtwo}")
})

test("whoever types a search types on there after he has looked at jump-to, ticked a box or closed a list", async () => {
  await outline.set("hit| / other / list{hit}")
  const jumpTo = outline.page.getByRole("textbox", { name: "Jump to" })
  await outline.press("Alt+Control+9 Escape 'hit' Control+k")
  await jumpTo.waitFor()
  // The search would begin.
  await outline.pause(1100)
  await outline.press("Escape")
  await jumpTo.waitFor({ state: "detached" })
  await expect.poll(shown).toBe("hit / list / hit")
  await outline.page.getByRole("checkbox", { name: "Completed" }).check()
  await outline.page.locator(".page .name", { hasText: "list" }).locator("> .expand").click()
  await expect.poll(shown).toBe("hit / list")
  await outline.press("'s'")
  expect([await box(), await isInBox()]).toEqual(["hits", true])

  // Back leads to his row, also if he went from the box to jump-to, and from there to another page.
  await outline.press("Escape Escape Control+k")
  await jumpTo.waitFor()
  // The page notes again where he stands.
  await outline.pause(600)
  await outline.press("'other' Enter")
  await expect.poll(() => outline.show()).toContain("@ |other")
  await outline.page.goBack()
  await outline.page.locator(".page .content:focus").waitFor()
  await outline.press("'!'")
  expect(await outline.show()).toContain("hit!| / other")
})

test("a completed match has its mark's colour", async () => {
  await outline.set("|hit / ✓ hit")
  await outline.press("Escape 'hit'")
  const marks = outline.page.locator(".children .contentMatch")
  await expect.poll(() => marks.count()).toBe(2)
  // A CSS filter changes everything that is drawn inside an element, marks included. So the
  // content around each mark, in the completed row as well, must have none.
  const filters = marks.evaluateAll(all => all.map(mark => getComputedStyle(mark.closest(".content")!).filter))
  expect(await filters).toEqual(["none", "none"])
  await outline.press("Escape")
})

test("undo in the box takes back a tick among the results before what was typed there, and redo ticks again", async () => {
  await outline.set("|buy milk / milk")
  // The browser may take back several letters in several steps.
  await outline.press("Alt+Control+9 Escape 'm' Enter")
  const ticked = () => outline.page.locator(".item-checkbox").isChecked()
  await outline.page.locator(".item-checkbox").click()
  // The order of the history counts: the tick came after the "m", so the first undo takes back the
  // tick alone and the query stays. Only when the tick is gone does a further undo, below, reach
  // the letter. The focus must remain in the box throughout, or the next key would go to a row.
  for (const [keys, isTicked] of [
    ["Control+z", false],
    ["Control+y", true],
    ["Control+z", false],
  ] as const) {
    await outline.press(keys)
    await expect.poll(ticked).toBe(isTicked)
    expect([await box(), await isInBox()]).toEqual(["m", true])
  }
  await outline.press("Control+z")
  expect([await box(), await ticked()]).toEqual(["", false])
  await outline.press("Escape")
})

test("the next key is for the rows that undo in the box selects again", async () => {
  await outline.set("a / b| / c")
  // Shift+ArrowDown selects "b", Control+Enter ticks it, and Escape moves to the box. Undo there
  // takes back the tick and selects "b" again, so Delete must remove that row and not act on the
  // box.
  await outline.press("Shift+ArrowDown Control+Enter Escape Control+z Delete")
  expect(await outline.show()).toBe("a| / c")
})

test("from the header, which Shift+Tab reaches from the empty box, one comes back to one's row", async () => {
  for (const keys of ["Escape Escape", "F10"]) {
    await outline.set("@ page{a / b|}")
    await outline.press(`Escape Shift+Tab ${keys} 'x'`)
    expect(await outline.show()).toBe("@ page{a / bx|}")
  }
})

test("undo in a dialog doesn't take back what was typed behind it", async () => {
  await outline.set("|one / two")
  await outline.press("Escape 'two' Enter")
  await expect.poll(shown).toBe("two")
  await outline.page.evaluate(() => (globalThis as any).ioc("dialogs").showAlert("Sure?"))
  await outline.page.waitForSelector("[role=dialog]:focus-within")
  await outline.press("Control+z")
  expect([await box(), await outline.page.locator("[role=dialog]").count()]).toEqual(["two", 1])
  await outline.press("Escape")
  await outline.page.waitForSelector("[role=dialog]", { state: "detached" })
})

test("deleted matches leave the count, and undo brings them back", async () => {
  await outline.set("|hit{hit / miss} / hit")
  await outline.press("Escape 'hit' Enter")
  await expect.poll(counter).toBe("3 matching nodes.")
  await outline.page.locator(".page .children .name > .content").first().click()
  await outline.press("Control+Shift+Backspace")
  await expect.poll(counter).toBe("1 matching node.")
  await outline.press("Control+Shift+Backspace")
  // With the last result deleted, the focus goes to the box. Undo pressed there has to bring back
  // rows, one deletion at a time: 1 match, then 3.
  await expect.poll(isInBox).toBe(true)
  await outline.press("Control+z")
  await expect.poll(counter).toBe("1 matching node.")
  await outline.press("Control+z")
  await expect.poll(counter).toBe("3 matching nodes.")
  await outline.page.click(".searchClearButton")
  await expect.poll(box).toBe("")
})

/** Without the caret and what the search has closed. */
const stored = async () => (await outline.show()).replaceAll("+ ", "").replace("|", "")
/**
 * Exact, or "x" would also be found in longer names. Tests further up may use this constant, since
 * their bodies run after the whole module has been evaluated.
 */
const rowOf = (name: string) => outline.page.locator(".page .content").getByText(name, { exact: true })

test.each([
  ["deleted", "hit", "Control+Shift+Backspace", "x{b} / y{d}"],
  ["ticked", "hit", "Control+Enter", "x{✓ hit a / b} / y{✓ hit c / d}"],
  ["ticked to-dos", "-is:complete hit", "Control+Enter", "x{✓ hit a / b} / y{✓ hit c / d}"],
])("results %s one after another leave the lists around them", async (_name, query, key, after) => {
  const before = "x{hit a / b} / y{hit c / d}"
  await outline.set(before)
  await outline.press(`Escape '${query}' Enter`)
  await expect.poll(counter).toBe("2 matching nodes.")
  await rowOf("hit a").click()
  // Four presses meet two results. The two left over must not touch "x", "y" or the rows beside
  // the results, nor untick what was just ticked.
  await outline.press(`${key} ${key} ${key} ${key}`)
  await expect.poll(isInBox).toBe(true)
  expect(await stored()).toBe(after)
  await outline.press("Control+z Control+z")
  await expect.poll(stored).toBe(before)
})

test.each([
  ["Delete Delete", "x{b} / z"],
  ["Control+x Control+x", "x{b} / z"],
  ["Control+Enter", "* x{a / b} / * y{c} / z"],
])("keys for all that a search has found spare what only leads there: %s", async (keys, after) => {
  await outline.set("x{✓ a / b} / ✓ y{c} / z")
  await outline.press("Escape 'is:complete' Enter")
  await expect.poll(counter).toBe("2 matching nodes.")
  await rowOf("a").click()
  // This selects "x" and "y", as the stars in the last case show. "x" is there only because it
  // leads to "a", so the keys spare it and its hidden "b", while "y" is a result and is deleted
  // together with "c".
  await outline.press(`Control+a Control+a ${keys}`)
  await expect.poll(stored).toBe(after)
  // Nor does the last key, pressed again, take the query.
  expect(await box()).toContain("is:complete")
})

const paste = async () => {
  await rowOf("friends #p").click()
  await outline.press("End Control+v")
}
const both = "beach #p / cake #p{slice}"
const left = "journal{diary} / plans{budget} / friends #p"
/**
 * The outline at the start. The search shows both lists because of the tagged rows and hides
 * "diary" and "budget", which have to stay behind whatever happens to the results; "slice" lies
 * below a result and goes with it. The constant left is the same outline without the two results.
 */
const kept = "journal{diary / beach #p} / plans{budget / cake #p{slice}} / friends #p"

// Each case gives the keys, the outline expected afterwards and further steps, if the keys alone
// don't finish the action or the notation can't show it. To-dos are such a case: their rows look
// the same in the notation, so the names that have a checkmark are compared as well.
test.each<[string, keys: string, after: string, goOn?: () => Promise<unknown>]>([
  ["copied", "Control+c", `${kept} / ${both}`, paste],
  ["mirrored", "Alt+Shift+m", `${kept} / ${both}`, paste],
  ["moved by keys", "Alt+Shift+ArrowDown", `${left}{* beach #p / * cake #p{slice}}`],
  ["formatted", "Control+b", `* ${kept.replace("plans", "* plans").replace(/(beach|cake) #p/g, "<b>$&</b>")}`],
  [
    "made to-dos",
    "Alt+Control+9",
    `* ${kept.replace("plans", "* plans")}`,
    () =>
      expect.poll(() => outline.page.locator(".checkmark > .name").allTextContents()).toEqual(["beach #p", "cake #p"]),
  ],
  [
    "moved by Move To",
    "Alt+Control+m 'friends'",
    `${left}{${both}}`,
    async () => {
      await outline.page.locator(".menuItem").getByText("friends #p").waitFor()
      await outline.press("Enter")
    },
  ],
  [
    "dragged",
    "",
    `${left} / * beach #p / * cake #p{slice}`,
    async () => {
      await grab(outline.page, "plans")
      await carryBelow(outline.page, "friends #p")
      await outline.page.mouse.up()
    },
  ],
])("selected rows that only lead to results stay when these are %s", async (_name, keys, after, goOn) => {
  await outline.set(kept)
  // The blank closes the tag. Without it the parser would take the last token for a prefix.
  await outline.press("Escape '#p ' Enter")
  await expect.poll(counter).toBe("3 matching nodes.")
  for (const name of ["journal", "plans"]) await rowOf(name).click({ modifiers: ["Alt"] })
  await outline.press(keys)
  await goOn?.()
  await expect.poll(stored).toBe(after)
  await outline.press("Control+z")
  // One undo is enough for the whole action. The stars are dropped because undo may leave rows
  // selected; to-dos, which the notation doesn't tell, are counted below.
  expect((await stored()).replaceAll("* ", "")).toBe(kept)
  expect(await outline.page.locator(".checkmark").count()).toBe(0)
})

test("a list that was folded in the search goes whole when it is selected itself, and else stays", async () => {
  await outline.set("x{journal{diary / beach #p} / cake #p} / z #p")
  await outline.press("Escape '#p ' Enter")
  await expect.poll(counter).toBe("3 matching nodes.")
  await rowOf("journal").click()
  await outline.press("Control+ArrowUp")
  await expect.poll(shown).toBe("x / journal / cake #p / z #p")
  // Both steps work on the same outline. With "x" selected, Delete takes "cake" but spares
  // "journal", whose result is folded away; with "journal" selected itself, it goes with "diary"
  // and all.
  for (const [name, after] of [
    ["x", "x{journal{diary / beach #p}} / z #p"],
    ["journal", "x / z #p"],
  ] as const) {
    await rowOf(name).click({ modifiers: ["Alt"] })
    await outline.press("Delete")
    expect(await stored()).toBe(after)
  }
})

test.each([
  ["goes whole once all of it is in sight", "x{diary / cake #p} / z #p", "z #p{x{diary / cake #p}}"],
  ["leaves what lists in it still hide", "x{y{diary / cake #p} / a} / z #p", "x{y{diary}} / z #p{cake #p / a}"],
])("a list that was opened in the search %s", async (_name, before, after) => {
  await outline.set(before)
  await outline.press("Escape '#p ' Enter")
  await expect.poll(counter).toBe("2 matching nodes.")
  await rowOf("x").click()
  // Shows the children of "x". In the first case nothing is hidden then, so "x" moves whole. In
  // the second "y" still hides "diary", so only "cake" and "a" move and "x{y{diary}}" stays.
  await outline.press("Control+ArrowDown")
  await rowOf("x").click({ modifiers: ["Alt"] })
  await outline.press("Control+Alt+m 'z'")
  await outline.page.locator(".menuItem").getByText("z #p").waitFor()
  await outline.press("Enter")
  await expect.poll(stored).toBe(after)
})

test("a list that was moved in the search keeps what it doesn't show when its results are deleted", async () => {
  await outline.set("x / list{diary / cake #p} / z #p")
  await outline.press("Escape '#p ' Enter")
  await expect.poll(counter).toBe("2 matching nodes.")
  await rowOf("list").click()
  // Here "list" was only clicked, not selected, so it moves whole, with the hidden "diary".
  // Selected afterwards, it loses just "cake" to Delete, as the move has brought nothing more of
  // it into view.
  await outline.press("Alt+Shift+ArrowDown")
  await rowOf("list").click({ modifiers: ["Alt"] })
  await outline.press("Delete")
  expect(await stored()).toBe("x / z #p / list{diary}")
})

test("of rows selected among a tag's results, these stay selected when the search ends", async () => {
  await outline.set("x{diary / beach #p} / z")
  await outline.page.locator(".page .contentTag").first().click()
  await expect.poll(counter).toBe("1 matching node.")
  await rowOf("x").click({ modifiers: ["Alt"] })
  await outline.press("Escape")
  // "x" was selected, but it only led to "beach". Once the search is over the selection rests on
  // the result, so that Delete doesn't take "diary" along.
  await expect.poll(stored).toBe("x{diary / * beach #p} / z")
  await outline.press("Delete")
  expect(await stored()).toBe("x{diary} / z")
})

test("all results of a page whose title matches, too, are deleted without the page", async () => {
  await outline.set("@ party #p{diary / cake #p} / z")
  await outline.press("Escape '#p ' Enter")
  await expect.poll(counter).toBe("2 matching nodes.")
  await rowOf("cake #p").click()
  await outline.press("Control+a Control+a Delete")
  expect(await stored()).toBe("@ party #p{diary} / z")
})

test("lines that are pasted or moved during a search are counted with all below them", async () => {
  await outline.set("|hit / ✓ done")
  await outline.press("Escape 'hit' Enter")
  await expect.poll(counter).toBe("1 matching node.")
  const change = (action: (root: any) => void) =>
    outline.page.evaluate(`ioc("undo").batch.sync(() => (${action})(ioc("item").root))`)
  await change(root => root.createUnder([{ nm: "new", ch: [{ nm: "hit", ch: [{ nm: "hit" }] }] }], 0))
  await expect.poll(counter).toBe("3 matching nodes.")
  // The children are now "new", "hit" and "done", so this puts "new" into the completed "done".
  // Both rows "hit" below it count as completed from then on, although neither is ticked.
  await change(root => root.children[2].moveUnder([root.children[0]], 0))
  await expect.poll(counter).toBe("3 matching nodes.2 completed")
})

test("the results follow edits, checkmarks and other devices", async () => {
  await outline.set("|hit / + box{hit / miss} / other{far}")
  await outline.press("Escape 'hit' Enter")
  await expect.poll(counter).toBe("2 matching nodes.")
  await outline.press("Tab End 's'")
  await expect.poll(counter).toBe("2 matching nodes.")
  await outline.press("Backspace Backspace Control+s")
  await expect.poll(counter).toBe("1 matching node.")
  // The line that is being edited stays.
  expect(await shown()).toBe("hi / box / hit")
  await outline.press("'t' Control+Enter")
  await expect.poll(counter).toBe("2 matching nodes.1 completed")

  await outline.served()
  const project_trees = JSON.stringify([{ id: crypto.randomUUID(), nm: "new hit", ch: [] }])
  await outline.client.push([
    ["edit", { projectid: await outline.id("far"), name: "far hit" }],
    ["bulk_create", { parentid: await outline.id("other"), starting_priority: 0, project_trees }],
  ])
  await outline.press("Control+s")
  // "far" now matches by its new name and brings its list "other" into view, where "new hit"
  // stands first because of priority 0. Both changes came from the other client and show after
  // Control+s.
  await expect.poll(shown).toBe("hit / box / hit / other / new hit / far hit")
  expect(await counter()).toBe("4 matching nodes.1 completed")
  await outline.page.click(".searchClearButton")
  await expect.poll(box).toBe("")
})

test("what another device takes out of completion shows up with all below it", async () => {
  await outline.set("|a / ✓ done{b{c}} / ✓ old{d}")
  await outline.press("Escape '-is:complete' Enter")
  await expect.poll(shown).toBe("a")
  await outline.served()
  const [done, d] = [await outline.id("done"), await outline.id("d")]
  await outline.client.push([
    ["uncomplete", { projectid: done }],
    ["move", { projectid: d, parentid: "None", priority: 0 }],
  ])
  await outline.press("Control+s")
  // "d" appears because it has left the completed "old" for the top of the outline, "b" and "c"
  // because "done" above them is no longer completed. "old" itself stays out.
  await expect.poll(shown).toBe("d / a / done / b / c")
  expect(await counter()).toBe("5 matching nodes.")
  await outline.page.click(".searchClearButton")
  await expect.poll(box).toBe("")
})

test("on a mirror's page the results follow changes of the original", async () => {
  await outline.set("|plan{hit / far}")
  const projectid = await outline.id("far")
  await outline.page.evaluate(() => {
    // Mirrors "plan" as the second row and opens the mirror's page. The later edit names the id
    // that was read from the original "far", so the results have to follow it into the mirror.
    const top = document.querySelector<any>(".page .content").editor.item.projectTree.rootProject
    location.hash = top.mirrorUnder([top.ch[0]], 1)[0].url.slice(1)
  })
  await outline.press("Escape 'hit' Enter")
  await expect.poll(shown).toBe("hit")
  await outline.served()
  await outline.client.push([["edit", { projectid, name: "far hit" }]])
  await outline.press("Control+s")
  await expect.poll(shown).toBe("hit / far hit")
  expect(await counter()).toBe("2 matching nodes.")
  await outline.page.click(".searchClearButton")
  await expect.poll(box).toBe("")
})

test("typed text that still waits is dropped by Esc and by going elsewhere", async () => {
  await outline.set("|one{inside} / two")
  await outline.press("Escape 'tw' Escape")
  await outline.pause(1100)
  expect([await box(), await shown()]).toEqual(["", "one / inside / two"])

  const { x, y } = (await outline.page.locator(".page .children .bullet").first().boundingBox())!
  await outline.press("Escape")
  // Together: on a busy machine a click that waits for the letters comes after the pause.
  await Promise.all([outline.page.keyboard.insertText("tw"), outline.page.mouse.click(x + 9, y + 9)])
  await outline.pause(1100)
  expect([await box(), await shown()]).toEqual(["", "inside"])
})

test("a click on a tag toggles it in the query", async () => {
  await outline.set("|x #a / x #ab / y #a")
  await outline.press("Escape 'x' Enter")
  const tag = outline.page.locator(".page .contentTag[data-val='#a']").first()
  await tag.click()
  await expect.poll(box).toBe("x #a ")
  expect(await shown()).toBe("x #a")
  await tag.click()
  await expect.poll(box).toBe("x ")
})

test("the counter tells of completed matches and shows or hides them", async () => {
  await outline.set("|hit / ✓ hit / ✓ done{hit}")
  await outline.press("Escape 'hit' Enter")
  await expect.poll(counter).toBe("3 matching nodes.2 completed")
  await outline.page.click(".complete-toggle")
  await expect.poll(shown).toBe("hit")

  // Completed rows are hidden at this point, yet the operator shows its match all the same. It
  // leaves out the "hit" below "done", which isn't ticked itself, hence the count of 1.
  await outline.page.fill("#srch-input", "hit is:complete ")
  await expect.poll(counter).toBe("1 matching node.")
  expect(await outline.page.locator(".page .project.done").count()).toBe(1)
  await outline.page.fill("#srch-input", "hit")
  await outline.page.click(".complete-toggle")
  await expect.poll(shown).toBe("hit / hit / done / hit")
})

test("operators and tags are completed, and the helper menu is worked by keys", async () => {
  await outline.set("|#plan / #play // note / #plan #play #pl")
  await outline.press("Escape '#p'")
  expect(await suggestions()).toEqual(["#plan", "#play", "#pl"])
  // What was typed is a tag itself now, and Enter takes the first.
  await outline.press("'l'")
  await expect.poll(suggestions).toEqual(["#pl", "#plan", "#play"])
  await outline.press("ArrowDown ArrowDown Enter 'has:n' Tab")
  expect([await box(), await isInBox()]).toEqual(["#play has:note ", true])

  // From the first icon around to the last, and into its values.
  await outline.press("ArrowDown ArrowLeft ArrowDown Enter")
  // A term that ends in a colon is put in without a blank, so its value can follow directly, and
  // the values are suggested next.
  expect(await box()).toBe("#play has:note is:")
  expect((await suggestions()).slice(0, 2)).toEqual(["Complete", "Shared"])

  await outline.page.fill("#srch-input", "changed:1h x ")
  await outline.page.getByRole("tab", { name: "CHANGES" }).click()
  await outline.page.getByRole("option", { name: "1 week" }).click()
  // The shortcuts for changes exclude each other, so "changed:1h" has gone. The label "1 week"
  // stands for the term "changed:7d".
  expect([await box(), await isInBox()]).toEqual(["x changed:7d ", true])
  await outline.page.click(".searchClearButton")
  await expect.poll(box).toBe("")
})

test("the box hands a phrase to jump-to, and stars what was typed", async () => {
  await outline.set("|red apple / apple red")
  // The double quotes are part of the query. A quoted text is also found across words and inside
  // them: "d app" lies in "red apple" but not in "apple red".
  await outline.press(`Escape '"d app"'`)
  const star = outline.page.getByRole("button", { name: "Star search" })
  await star.click()
  await expect.poll(() => star.getAttribute("aria-pressed")).toBe("true")
  expect(await shown()).toBe("red apple")
  await star.click()

  await outline.press("ArrowDown Enter")
  const entries = outline.page.locator(".switcherName")
  await expect.poll(() => entries.allTextContents()).toEqual([expect.stringContaining("red apple")])
  expect(await entries.locator("u").textContent()).toBe("d app")
  await outline.press("Escape")
})

test("a search for today that was left open over night shows the new day when it is asked for again", async () => {
  const { page } = outline
  const days = [0, 1, 2, 3].map(daysFromNow)
  await page.clock.setSystemTime(days[0]!)
  await outline.set(days.map((day, place) => `day ${place} ${dateMarkup(day)}`).join(" / "))
  const found = async () => (await shown()).match(/day \d/g)?.join()
  await outline.press("Escape 'today' Enter")
  await expect.poll(found).toBe("day 0")
  await page.getByRole("button", { name: "Star search" }).click()
  await page.getByRole("button", { name: "Open the left bar" }).press("Enter")

  // Changes the time that the page reads, without firing any timers. The old result stays through
  // the edit below until the query is asked again with Enter.
  await page.clock.setSystemTime(days[1]!)
  await page.locator(".page").getByText("day 0").click()
  await outline.press("End 'x' Control+z")
  expect(await found()).toBe("day 0")
  await page.click("#srch-input")
  await outline.press("Enter")
  await expect.poll(found).toBe("day 1")

  await page.clock.setSystemTime(days[2]!)
  await outline.press("Control+a 'today' Enter")
  await expect.poll(found).toBe("day 2")

  // Whoever writes in the results goes on there.
  await page.clock.setSystemTime(days[3]!)
  await page.locator(".page").getByText("day 2").click()
  await page.getByRole("treeitem", { name: "today in" }).click()
  // "day 2" no longer matches, but the caret is in it, so it remains beside the new result and
  // takes the "!".
  await expect.poll(found).toBe("day 2,day 3")
  await outline.press("End '!'")
  expect(await shown()).toContain("!")
})

test("a new query begins at the top, and going back to a search returns to its place", async () => {
  await outline.set(
    `|${Array.from({ length: 6000 }, (_, place) => `${place % 2 ? "odd" : "even"} ${place}`).join(" / ")}`,
  )
  const topRow = () =>
    outline.page.evaluate(() => {
      // The page holds only some of the rows, so this looks for the first one present that begins
      // more than 100 pixels below the window's top.
      const names = [...document.querySelectorAll(".page .children .name")]
      return names.find(name => name.getBoundingClientRect().top > 100)?.textContent
    })
  const height = () => outline.page.evaluate(() => document.documentElement.scrollHeight)
  await expect.poll(height).toBeGreaterThan(140_000)
  // A busy page keeps the height of the whole outline for a while.
  const devtools = await outline.devtools()
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: 8 })
  await outline.page.evaluate(() => {
    // The object is built before anything is assigned, so idle keeps the original function, to be
    // put back later. Until then idle work is accepted but not run, and the search has to begin at
    // the top without its help.
    Object.assign(globalThis, { idle: requestIdleCallback, requestIdleCallback: () => 0 })
  })
  await outline.press("Control+End Escape 'odd' Enter")
  await expect.poll(counter).toBe("3000 matching nodes.")
  expect((await rows()).slice(0, 2)).toEqual(["odd 1", "odd 3"])
  expect((await rows()).length).toBeLessThan(200)

  await outline.page.evaluate("requestIdleCallback = idle")
  await outline.press("Tab")
  await expect.poll(height).toBeGreaterThan(70_000)
  await outline.page.evaluate(() => scrollTo(0, 60_000))
  await expect.poll(topRow).toMatch(/odd \d{4}/)
  const place = await topRow()
  await outline.page.locator(".project", { hasText: place }).last().locator(".bullet").click()
  await expect.poll(box).toBe("")
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: 1 })
  await outline.page.goBack()
  await expect.poll(topRow).toBe(place)
  await expect.poll(counter).toBe("3000 matching nodes.")
  // The place is compared once more after the count is complete, since results that come in late
  // mustn't shift it.
  expect([await box(), await topRow()]).toEqual(["odd", place])

  await outline.reload()
  await expect.poll(counter).toBe("3000 matching nodes.")
  expect(await box()).toBe("odd")
})
