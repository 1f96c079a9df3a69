/*
 * Tries the switcher in the running app, by key presses and by what the page then shows. All tests
 * share one outline and run in order, so each has to leave the dialog closed for the next. In the
 * outline's notation `|` is the caret, braces hold children, `/` parts siblings, `//` begins a
 * note, `✓` marks a completed item and `@` the zoomed one. The list changes some time after the
 * typing, so most checks poll.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("Home office{Garden planning{seeds|}} / regard planning")
})
afterAll(() => outline.close())

/** The list, with the marked letters in brackets. */
const listed = () =>
  outline.page.$$eval(".switcherName > span", names =>
    names.map(name => name.innerHTML.replace(/<b><u>(.*?)<\/u><\/b>|<u><b>(.*?)<\/b><\/u>/g, "[$1$2]")),
  )
const isOpen = async () => (await outline.page.locator(".dialog-box input").count()) > 0

/**
 * Opens the switcher only if it is closed, so that several queries can follow each other in one
 * dialog. `fill` replaces the whole text in one go.
 */
async function expectList(query: string, names: string[]) {
  if (!(await isOpen())) await outline.press("Control+k")
  await outline.page.fill(".dialog-box input", query)
  await expect.poll(listed).toEqual(names)
}

async function close() {
  await outline.press("Escape")
  // Keys pressed while the field is still there could go to the dialog instead of the outline.
  await expect.poll(isOpen).toBe(false)
}

test("Enter right after the last letter goes to the best page for all that was typed", async () => {
  // Nothing waits between the last letter and Enter, so the list may still be that of a shorter
  // text.
  await outline.press("Control+k 'gar plan' Enter")
  await expect.poll(() => outline.show()).toBe("Home office{@ Garden planning{|seeds}} / regard planning")
  // A second opening must begin empty, without the text of the first.
  await outline.press("Control+k")
  expect(await outline.page.inputValue(".dialog-box input")).toBe("")
  await close()
})

test("once the list is there, Enter goes to the page before the next letter comes", async () => {
  await outline.set("a| / walrus{b}")
  await expectList("walrus", ["[walrus]"])
  // The key and the look at the focus are one synchronous run inside the page, so no timer can
  // come between them. The focus is in "b" only if the page changed within the key event itself.
  const focused = await outline.page.evaluate(() => {
    const enter = new KeyboardEvent("keydown", { key: "Enter", keyCode: 13, bubbles: true, cancelable: true })
    document.activeElement!.dispatchEvent(enter)
    return document.activeElement!.textContent
  })
  expect(focused).toBe("b")
  await expect.poll(isOpen).toBe(false)
})

test("all words must begin words of one field, and what is completed shows only with the completed items", async () => {
  await outline.set(
    "Garden planning / regard planning / a &lt;b&gt; tag / red // apple pie / ✓ done{old apple} / C#sharp / on #sharp / İzmir",
  )
  const link = `<a href="${outline.client.address}/#/${(await outline.id("red")).slice(-12)}">scarlet</a>`
  const linking = await outline.id("regard planning")
  await outline.served()
  await outline.client.push([["edit", { projectid: linking, name: `regard planning ${link}` }]])

  // The name shows without the text of its link, which leaves the blank at the end. Waiting for
  // this also makes sure that the edit has arrived before "scarlet" is looked up.
  await expectList("regard", ["[regard] planning "])
  // "gar plan" skips "regard planning", where "gar" stands inside a word. "red apple" finds
  // nothing, as one word is in the name and the other in the note, while "pie apple" finds the
  // item "red" by its note alone. In quotes, a match may begin inside a word.
  for (const [query, names] of [
    ["gar plan", ["[Gar]den [plan]ning"]],
    ["scarlet", []],
    ["tag", ["a &lt;b&gt; [tag]"]],
    ["red apple", []],
    ["#sh", ["on [#sh]arp"]],
    ["İZM", ["[İzm]ir"]],
    ["?!", []],
    ['"en plan"', ["Gard[en plan]ning"]],
    ["pie apple", ["red"]],
    ["x".repeat(10_000), []],
    ["old", ["[old] apple"]],
  ] as const) {
    // Copied, because `as const` makes the lists readonly and `expectList` takes a mutable array.
    await expectList(query, [...names])
  }
  await close()
  // Hides the completed items, so "apple" no longer finds "old apple". The same keys at the end
  // bring them back for the tests that follow.
  await outline.press("Control+o")
  await expectList("apple", ["red"])
  await close()
  await outline.press("Control+o")
})

test("the path has a name for every page, and never half an emoji", async () => {
  await outline.set(`a${"😀".repeat(30)}{ {kid|}}`)
  await expectList("kid", ["[kid]"])
  // A letter and 19 emoji make the 20 characters that a step of the path may have.
  const path = await outline.page.locator(".switcherPath span").allTextContents()
  expect(path).toEqual([`a${"😀".repeat(19)}…`, "Untitled"])
  await close()
})

test("an item that only mentions somebody has that person's name", async () => {
  await outline.set('<mention class="mention" id="1" by="1" ts="1"> </mention> // birthday / x|')
  // The match is in the note, so no letter of the name is in brackets.
  await expectList("birthday", ["@user1"])
  await close()
})

test("says that nothing matches, also while no page is starred", async () => {
  await outline.press("Control+k")
  await outline.page.getByText("Pages you star will show up here.").waitFor()
  await outline.press("'zebra'")
  await outline.page.getByText("No matches.").waitFor()
  await close()
})

test("typed words are found, and the words that they replace are not", async () => {
  await outline.set("top{walrus|}")
  await expectList("walrus", ["[walrus]"])
  await close()
  // The new word is typed over the selected old one and looked up at once, without a wait for the
  // index.
  await outline.press("Shift+Home 'narwhal' Control+k 'narw'")
  await expect.poll(listed).toEqual(["[narw]hal"])
  await expectList("walrus", [])
  await close()
})

test("the keys go round the list, scrolling loads more, and selected items behind stay as they are", async () => {
  // With 45 rows, two batches of 20 still don't reach the end of the list.
  await outline.set(`first| / ${Array.from({ length: 45 }, (_, number) => `row ${number}`).join(" / ")}`)
  await outline.press("Shift+ArrowDown Shift+ArrowDown")
  const before = await outline.show()
  const selected = () =>
    outline.page.$$eval(".switcherEntry", rows => rows.findIndex(row => row.classList.contains("selected")))
  const count = async () => (await listed()).length

  await outline.press("Control+; 'ro'")
  await expect.poll(async () => (await listed()).filter(name => name.startsWith("[ro]")).length).toBe(20)
  // The switcher is open by now, so these keys step from 0 to 2. The next three go to 1, to 0 and
  // round to 19, the last of the first batch. Scrolling down to it loads the second batch, which
  // makes 40.
  await outline.press("Control+; ArrowDown")
  await expect.poll(selected).toBe(2)
  await outline.press("Control+Shift+; ArrowUp ArrowUp")
  await expect.poll(selected).toBe(19)
  await expect.poll(count).toBe(40)
  // In the outline these keys delete items. Here they must not get past the dialog to the items
  // that are selected behind it.
  await outline.press("Control+Shift+Backspace")
  await close()
  expect(await outline.show()).toBe(before)
})

test("a starred page is listed first and once, reaches the service, and goes and comes with its item", async () => {
  // The setting is a JSON text within the JSON data, so it is parsed on its own.
  const served = async () => JSON.parse((await outline.client.data()).settings.saved_views_json)
  await outline.set("tea{a / b} / @ tea with a long name{c|}")
  const projectid = await outline.id("tea with a long name")
  await outline.press("Control+Shift+8")
  await expect.poll(served).toEqual([{ zoomedProject: { projectid, auxiliaryRootProjectId: "None" }, searchQuery: "" }])
  await outline.press("Control+Quote")
  await expectList("", ["tea with a long name"])
  await expectList("tea", ["[tea] with a long name", "[tea]"])
  await close()

  await outline.page.locator(".page").getByText("tea with a long name").click()
  // With its item deleted, the star leads nowhere and isn't listed. Undoing the deletion brings
  // both back.
  await outline.press("Control+Shift+Backspace Control+k")
  await outline.page.getByText("Pages you star will show up here.").waitFor()
  await close()
  await outline.press("Control+z Control+k")
  await outline.page.click(".switcherEntry")
  await outline.press("Control+Shift+8")
  await expect.poll(served).toEqual([])
})

test.each([
  { failures: 1, found: ["[kiwi] fruit"] },
  { failures: 2, found: [] },
])("an index worker that fails is replaced once ($failures failures)", async ({ failures, found }) => {
  await outline.set("kiwi|")
  await outline.served()
  // Goes down with each request for the worker's script, and the first ones are aborted while it
  // is above zero. Two requests are expected either way: 1 - 2 = -1 with one failure, where the
  // second worker finds the page, and 2 - 2 = 0 with two, where no third is asked for.
  let left = failures
  await outline.context.route("**/assets/worker-*.js", route => (left-- > 0 ? route.abort() : route.continue()))
  await outline.reload()
  await expect.poll(() => left).toBe(failures - 2)
  await outline.page.locator(".page").getByText("kiwi").click()
  await outline.press("End ' fruit' Control+k 'kiwi'")
  await expect.poll(listed).toEqual(found)
  // The notice has to go even if no worker could be loaded.
  await expect.poll(() => outline.page.getByText("Indexing your data!").count()).toBe(0)
  await outline.press(found.length ? "Escape" : "Enter")
  await expect.poll(isOpen).toBe(false)
  expect(await outline.served()).toBe("kiwi fruit")
  await outline.context.unrouteAll()
})
