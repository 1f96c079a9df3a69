/*
 * Types into a real outline page and reads back the offered tags and the resulting text, with "|"
 * for the caret. The tests of the list share one page and each sets its own outline first, usually
 * with a row of known tags ahead of the row that is typed in. The last test opens a page of its
 * own, because it cuts the connection and reloads to see whether the counts survive.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest"
import { type OutlinePage, openOutline } from "../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline.close())

const offered = () => outline.page.locator(".autocompleteList .menuItem").allTextContents()
/**
 * Both spellings of home are one tag with count 2, so it is offered as "#Home" and ahead of the
 * others, which stand once each.
 */
const KNOWN = "#Home #home #hobby #to:do"

// An empty list has several causes here: no tag begins right behind a letter, "#hobby" is already
// complete, or the caret left the tag. "#hx" matches nothing and closes the list, and Backspace
// opens it afresh. In the last row the tags of the zoomed item come first, so "#zoo" with 1
// precedes "#Home" with 2.
test.each([
  { typed: "x|", keys: "' #'", list: ["#Home", "#hobby", "#to:do"] },
  { typed: "x|", keys: "' #hob'", list: ["#hobby"] },
  { typed: "x|", keys: "'#hob'", list: [] },
  { typed: "|", keys: "'#HO'", list: ["#Home", "#hobby"] },
  { typed: "|", keys: "'#to:'", list: ["#to:do"] },
  { typed: "|", keys: "'#hobby'", list: [] },
  { typed: "|", keys: "'#hx' Backspace", list: ["#Home", "#hobby"] },
  { typed: "|", keys: "'#h' Escape", list: [] },
  { typed: "x|", keys: "' #h' Home", list: [] },
  { typed: "x|", keys: "' #h' Shift+ArrowLeft", list: [] },
  { typed: "@ p{#zoo #hobby / |}", keys: "'#'", list: ["#hobby", "#zoo", "#Home", "#to:do"] },
])("$keys in $typed offers $list", async ({ typed, keys, list }) => {
  await outline.set(`${KNOWN} / ${typed}`)
  await outline.press(keys)
  await expect.poll(offered).toEqual(list)
})

// A chosen tag brings its own blank only where none follows. Where the list is closed, Enter
// splits the row: "#to" is a known tag, and "#12" counts as complete by its digits although
// "#1234" is known. In the row with two undos, the first takes back the "x" and the second the
// choice, which is saved as a step of its own.
test.each([
  { before: "|", keys: "'#ho' Enter 'x'", after: "#Home x|" },
  { before: "|", keys: "'#ho' ArrowDown Tab", after: "#hobby |" },
  { before: "a | b", keys: "'#hob' Enter", after: "a #hobby |b" },
  { before: "a | b", keys: "'#hob' Enter 'x y '", after: "a #hobby x y |b" },
  { before: "a | b", keys: "'#hob' Enter ' x'", after: "a #hobby x| b" },
  { before: "a | b", keys: "'#hob' Enter ', x'", after: "a #hobby, x| b" },
  { before: "a |", keys: "'#hob' Enter '. x'", after: "a #hobby. x|" },
  { before: "a |", keys: "'((#hob' Enter 'x)) y'", after: "a ((#hobby x)) y|" },
  { before: "a | b", keys: "'#hob' Enter Backspace 'x'", after: "a #hobbyx| b" },
  { before: "a | b", keys: "'#hob' Enter Enter 'x y'", after: "a #hobby  / x y|b" },
  { before: "a | b", keys: "'c #hob' Enter 'x' Control+z Control+z", after: "a c #hob| b" },
  { before: "a // <b>b |</b>", keys: "'#t' Enter", after: "a // <b>b #to:do |</b>" },
  { before: "|", keys: "'#ho' ArrowUp Enter", after: "#ho / |" },
  { before: "a // b|", keys: "' #ho' ArrowUp Tab 'x'", after: "a // b #ho\tx|" },
  { before: "|", keys: "'#ho' ArrowUp ArrowDown Enter", after: "#Home |" },
  { before: "|", keys: "Control+b '#ho' Enter Control+b ': x'", after: "<b>#Home</b>: x|" },
  { before: "|", keys: "'#ho' Escape Enter", after: "#ho / |" },
  { before: "|", keys: "'C#' Enter", after: "C# / |" },
  { before: "|", keys: "'#to' Enter", known: "#to #tools #tools #1234", after: "#to / |" },
  { before: "|", keys: "'#to' Backspace 'oo' Tab", known: "#to #tools #tools #1234", after: "#tools |" },
  { before: "|", keys: "'#12' Enter", known: "#to #tools #tools #1234", after: "#12 / |" },
])("$keys in $before gives $after", async ({ before, keys, known = KNOWN, after }) => {
  await outline.set(`${known} / ${before}`)
  await outline.press(keys)
  expect(await outline.show()).toBe(`${known} / ${after}`)
})

// The misspelt tag is already counted once from its own row, and the caches take that one off when
// the list opens again. With no other use it drops to 0 and Enter splits the row; with a second
// use 2 - 1 leaves 1, so Enter completes it.
test.each([
  { typed: "#kitchenn", other: "x", after: "#kitchen / z|" },
  { typed: "@Klaraa", other: "x", after: "@Klara / z|" },
  { typed: "#kitchenn", other: "x #kitchenn", after: "#kitchenn z|" },
])("$typed, corrected after a pause, is offered only if it stands elsewhere, as in $other", async row => {
  await outline.set(`${row.other} / |`)
  await outline.press(`'${row.typed}'`)
  expect(await outline.show()).toBe(`${row.other} / ${row.typed}|`)
  await outline.press("Backspace Enter 'z'")
  expect(await outline.show()).toBe(`${row.other} / ${row.after}`)
})

test("the list stays as it is through a change from another device, and a click chooses", async () => {
  await outline.set(`${KNOWN} / other / |`)
  await outline.served()
  await outline.press("'#h' ArrowDown")
  await outline.client.push([["edit", { projectid: await outline.id("other"), name: "changed" }]])
  await outline.page.getByText("changed").waitFor()
  expect(await offered()).toEqual(["#Home", "#hobby"])
  // ArrowDown had moved the highlight to the second entry, and the merge must not put it back on
  // the first.
  expect(await outline.page.innerText(".autocompleteList .active")).toBe("#hobby")
  await outline.page.getByRole("menuitem", { name: "#Home" }).click()
  expect(await outline.show()).toBe(`${KNOWN} / changed / #Home |`)
})

test("the list follows a tag that goes on in the next line", async () => {
  // Two known tags share this beginning, so even with all 50 letters typed the text is complete in
  // neither and the list stays open.
  const tag = `#${"a".repeat(50)}`
  await outline.set(`${tag}-1 ${tag}-2 / ${"word ".repeat(10)}|`)
  await outline.press("'#a'")
  const list = outline.page.locator(".autocompleteList .menu")
  const left = async () => (await list.boundingBox())!.x
  const before = await left()
  // With the first "a" this makes 50 letters, too long to stay behind the ten words. The list is
  // placed by the sigil, so it must jump left with the wrapped tag.
  await outline.press(`'${"a".repeat(49)}'`)
  await expect.poll(left).toBeLessThan(before - 200)
})

test.each(["works", "fails", "never answers"])(
  "after an offline start the counts are those of the outline, with a worker that %s",
  async worker => {
    const other = await openOutline("kept #a #🌱 / gone #gone{#a} / example.org/#no // #b / changed #a [#old|")
    onTestFinished(() => other.close())
    // Attaches to no element, so the caches hold the plain counts, and 99 is more than the tags
    // there are.
    const counted = () =>
      other.page.evaluate(`
        ioc("tagging:tags").prepareCaches()
        ioc("tagging:tags").getAutocompleteTags("", 99).map(({ tag, count }) => tag + " " + count)`)
    // "#no" is part of an address and isn't a tag, while "#b" counts although it stands in a note.
    await expect.poll(counted).toEqual(["#a 3", "#b 1", "#gone 1", "#old 1", "#🌱 1"])

    await other.context.route(/push_and_poll|get_(initialization|user)_data/, route => route.abort())
    await other.press("'#new ' Enter 'made #b ' Tab")
    const gone = await other.id("gone #gone")
    await other.page.locator(`[projectid="${gone}"] > .name .content`).focus()
    await other.press("Control+Shift+Backspace")
    // Deleting the row takes "#gone" and the "#a" below it, so "#a" goes from 3 to 2. "#new" has
    // replaced the selected "#old", and the new row raises "#b" to 2.
    const after = ["#a 2", "#b 2", "#new 1", "#🌱 1"]
    await expect.poll(counted).toEqual(after)

    // The script that throws makes the worker's answer undefined, and the empty one never replies,
    // so the time limit ends the wait. Either way the start gets an empty map and the page counts
    // for itself.
    await other.context.route("**/assets/tagging-*.js", route => {
      if (worker === "works") return route.continue()
      return route.fulfill({ contentType: "text/javascript", body: worker === "fails" ? "throw 1" : "" })
    })
    await other.reopen()
    expect(await counted()).toEqual(after)
  },
)
