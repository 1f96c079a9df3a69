/*
 * Drives one outline in a real browser and checks what copying, cutting and pasting do to it. A
 * test puts content into the shared outline, fills the clipboard, presses keys and compares the
 * outline, written as one line of text, with what it expects. The clipboard is filled by the
 * program's own copy, by a copy event whose data the test replaces, or by the browser's clipboard
 * functions. Outline and clipboard outlast a test, so a test has to set up both before it relies
 * on them. Where saving matters, the state that the server holds is compared too.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest"
import { dateMarkup } from "../src/testing/app/dates"
import { checkKeys } from "../src/testing/app/key-case"
import { OutlinePage, openOutline, openPage } from "../src/testing/app/outline-page"
import { shareFirstItem } from "../src/testing/app/shared-list"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
  // Some tests call navigator.clipboard directly, which the browser refuses to a page without
  // these permissions.
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
})
// If opening fails, the variable stays undefined and there is nothing to close.
afterAll(() => outline?.close())

/**
 * A field that is left out puts nothing of its type on the clipboard, so a paste finds that type
 * missing rather than empty.
 */
interface Foreign {
  html?: string
  text?: string
}

/** Puts content on the clipboard as another program would. */
async function copyForeign(data: Foreign) {
  // Replaces the outline so that there is a place to copy from. Call this before the test sets its
  // own content, or use copyInstead, which leaves the outline as it is.
  await outline.set("a|")
  await copyInstead(data)
}

/**
 * Lets the browser start a real copy but swaps its data. The listener has to be in place before
 * the keys are pressed, because the copy event comes during that key press.
 */
async function copyInstead(data: Foreign) {
  await outline.page.evaluate(({ html, text }) => {
    const write = (event: ClipboardEvent) => {
      // Without this the browser would ignore the data set below and copy the selection.
      event.preventDefault()
      // Keeps the page's own copy handlers from running afterwards and overwriting the data.
      event.stopImmediatePropagation()
      if (html !== undefined) event.clipboardData!.setData("text/html", html)
      if (text !== undefined) event.clipboardData!.setData("text/plain", text)
    }
    // Capturing at the window comes before handlers further down in the document. The listener
    // goes after one event, so a later Control+c in the same test reaches the program again.
    window.addEventListener("copy", write, { capture: true, once: true })
  }, data)
  await outline.press("Control+c")
}

const html = (html: string): Foreign => ({ html })
const text = (text: string): Foreign => ({ text })
const list = html("<ul><li>x<ul><li>y</li></ul></li><li><b>z</b></li></ul>")
/**
 * The first row has no text of its own, only a deeper list. So x lies one level deeper than y, yet
 * both are expected side by side.
 */
const innerList = html("<ul><li><ul><li>x</li></ul></li><li>y</li></ul>")
/** Pages hold each formula twice. Browsers copy it in pieces. */
const formula = {
  html: `<p>So <span class="katex"><span class="katex-mathml"><math><mi>E</mi><mo>=</mo><mi>m</mi></math></span><span class="katex-html" aria-hidden="true"><i style="display: block">E</i>=m</span></span> holds.</p>`,
  text: "So \nE\n=\nm\nE\n=m holds.",
}
/**
 * The markup travels as plain text, without any HTML beside it, so the paste has to recognise it
 * by its content.
 */
const opml = text(
  '<opml><body><outline text="x" _note="n"><outline text="y" _complete="true"/></outline></body></opml>',
)

// In the notation "|" is the caret, "[" the other end of a selection, " / " separates neighbours,
// braces hold children, " // " starts a note, "@" marks the title of the page, and "✓" a completed
// item. For example, the lines a and b pasted at "x|y / d" give "xa / b / |y / d": the first line
// joins what stands before the caret, and the rest of the name becomes an item of its own behind
// the last line.
test.each<[string, before: string, Foreign, after: string]>([
  ["a word over a selection", "one [two|", html("<i>big</i>"), "one <i>big</i>|"],
  ["a word with its blanks", "a|b", { html: "<span> </span>x<span> </span>", text: " x " }, "a x |b"],
  ["a formatted word with its blank", "a |c", { html: "<b>b</b> ", text: "b " }, "a <b>b</b> |c"],
  ["a sentence with a formula", "|", formula, "So E=m holds.|"],
  ["a formula into a note", "a // x|", formula, "a // xSo E=m holds.|"],
  ["an address", "a |", text("https://example.org/"), 'a <a href="https://example.org/">https://example.org/</a>|'],
  ["lines inside a name", "x|y / d", text("a\nb"), "xa / b / |y / d"],
  ["lines at an item with children", "x|{y} / z", text("a\nb"), "x{y} / a / b| / z"],
  ["lines at an item with a note", "x|y // n", text("a\nb"), "xy // n / a / b|"],
  ["lines into the title", "@ x|{y}", text("a\nb"), "@ x{a / b| / y}"],
  ["indented lines", "|", text("a\n  b\nc"), "a{b} / c|"],
  ["quotations", "|", text('a\n\n"b."\n\n"c."\n'), 'a / "b." / "c."|'],
  ["a list", "w|", list, "wx{y} / <b>z</b>|"],
  ["the end of a list, from further in", "|", innerList, "x / y|"],
  ["the same into the title", "@ w|", innerList, "@ w{x / y|}"],
  [
    "a list whose rows are boxes",
    "|",
    {
      html: "<ul><li style='display: flex'><b>200 g</b><span>flour</span></li><li style='display: flex'>Mix<i>well</i></li></ul>",
      text: "200 g\nflour\nMix\nwell",
    },
    "<b>200 g</b> flour / Mix <i>well</i>|",
  ],
  ["OPML", "w|", opml, "wx // n{✓ y|}"],
  ["an article", "|", html("<main><div><p>a <b>b</b></p><p>c<br>d</p></div></main>"), "a <b>b</b> / c / d|"],
  ["OPML with a comment and titles", "|", text('<!-- c --><opml><body><outline title="x"/></body></opml>'), "x|"],
  ["the text of a page of frames", "a|", { html: "<frameset><frame></frameset>", text: "b" }, "ab|"],
  ["into an address", '<a href="http://ex.com">ex|.com</a>', text("it"), '<a href="http://exit.com">exit|.com</a>'],
  ["nothing over a selection", "one[ two|", html("<p></p>"), "one|"],
  ["lines into a note", "a // x|y", { html: "<p>1</p><p>2</p>", text: "1\n\n2" }, "a // x1\n\n2|y"],
  ["lines that the plain text lacks into a note", "a // x|", { html: "<p>1</p><p>2</p>", text: "1" }, "a // x1\n2|"],
  ["a formatted word into a note", "a // x |w", html("<b>y</b>"), "a // x <b>y|</b>w"],
  ["a formatted list into a note", "a // x|w", list, "a // xx\ny\n<b>z</b>\n|w"],
])("pastes %s", async (_name, before, data, after) => {
  // Has to come first, since it replaces the outline; only then is the row's own starting state
  // used.
  await copyForeign(data)
  await checkKeys(outline, { before, keys: "Control+v", after })
})

test("lines pasted inside a to-do are to-dos, as is the rest of it", async () => {
  await copyForeign(text("eggs\nmilk"))
  await outline.set("|, rice")
  await outline.press("'/todo' Enter")
  // The item has to be a to-do before the paste, or the pasted lines would have nothing to take
  // over.
  await expect.poll(() => outline.page.locator(".checkmark").count()).toBe(1)
  await outline.press("Control+v")
  expect(await outline.show()).toBe("eggs / milk / |, rice")
  // Three boxes: eggs, milk, and the split-off rest ", rice".
  await expect.poll(() => outline.page.locator(".checkmark").count()).toBe(3)
})

test("cut text comes back selected", () =>
  checkKeys(outline, { before: "one [two| three", keys: "Control+x", after: "one | three" }))

test("a word that was selected by a double click leaves the blank beside it when it is cut", async () => {
  await outline.set("one two")
  // The position lies inside the first word. Some systems select the blank behind a word along
  // with it on a double click.
  await outline.page.dblclick(".page .content >> text=one", { position: { x: 5, y: 8 } })
  await outline.press("Control+x Control+v")
  // Had the blank been cut too, the caret would stand behind it after the paste: "one |two".
  expect(await outline.show()).toBe("one| two")
})

test("a date leaves without the characters that only the page needs, and comes back as a date", async () => {
  // Months count from 0 here, so this is the 6th of January.
  const text = `a ${dateMarkup(new Date(2099, 0, 6))} b`
  await outline.set(`${text}|`)
  await outline.press("Home Shift+End Control+x")
  // An exact comparison, so a single invisible character in the plain text would fail it.
  expect(await outline.page.evaluate(() => navigator.clipboard.readText())).toBe("a Tue, Jan 6, 2099 b")
  expect(await outline.show()).toBe("|")
  await outline.press("Control+v")
  expect(await outline.show()).toBe(`${text}|`)
  // The first undo takes back the paste, the second the cut, which also restores the selection
  // over the whole name.
  await outline.press("Control+z Control+z")
  expect(await outline.show()).toBe(`[${text}|`)
})

test("copied text keeps its formats and gets no others", async () => {
  const text = `buy #milk <b>now</b> <span class="colored c-red">red</span>`
  await outline.set(`${text}| // n`)
  // Pastes the same copy twice: behind the name, and after Shift+Enter behind the existing note.
  await outline.press("Home Shift+End Control+c End Control+v Shift+Enter Control+v")
  // The caret is dropped, as only text and formats count here.
  expect((await outline.show()).replace("|", "")).toBe(`${text}${text} // n${text}`)
})

test("lines pasted inside a name leave what somebody else has pasted there meanwhile", async () => {
  await copyForeign(text("Paris\nRome"))
  await outline.set("see |it")
  // The other person's edit below goes to the server, which has to know the item by then.
  await outline.served()
  const projectid = await outline.id("see it")
  // Cuts the page off, so that the paste and the other edit both start from "see it" and neither
  // side knows of the other's change.
  await outline.page.route("**/push_and_poll*", route => route.abort())
  await outline.press("Control+v")
  await outline.client.push([["edit", { projectid, name: "see London" }]])
  await outline.page.unroute("**/push_and_poll*")
  // The paste alone gives "see Paris / Rome / it", the other edit alone "see London". Merged, the
  // first name holds both additions, and the lines below stay.
  await expect.poll(() => outline.served()).toBe("see Paris London / Rome / it")
})

test("letters go on behind a pasted text that mentions somebody", async () => {
  const text = '<mention class="mention" id="1" by="1" ts="1"> </mention> b'
  await outline.set(`${text}| // c`)
  // The letters x and y are typed straight after each paste. They show that the caret stands
  // behind the pasted text and not inside the mention.
  await outline.press("Home Shift+End Control+c End Control+v 'x' Shift+Enter Control+v 'y'")
  expect((await outline.show()).replace("|", "")).toBe(`${text}${text}x // c${text}y`)
})

test("an outline that redo has emptied takes a paste", async () => {
  await outline.set("a|")
  // Copies the name, deletes the only item, brings it back and deletes it again by redo. The paste
  // then finds no item to go into and has to make one.
  await outline.press("Shift+Home Control+c Control+Shift+Backspace Control+z Control+y Control+v")
  expect(await outline.show()).toBe("a|")
})

test("into a shared list a private item comes by the user's own copy, not by a web page that names it", async () => {
  const friend = await openOutline("")
  onTestFinished(() => friend.close())
  await outline.set("list{a|} / diary{secret} / deleted")
  await shareFirstItem(outline, friend)
  // The copied markup names an item by the last twelve characters of its id. They are read while
  // the item still exists.
  const deleted = (await outline.id("deleted")).slice(-12)
  await goTo("deleted", "End")
  await outline.press("Control+Shift+Backspace")
  await goTo("a", "End")
  // Markup that names the deleted item, but doesn't come from the program's own copy. Only its
  // text "!" may arrive.
  await copyInstead({ html: `<span class="name" data-plid="${deleted}">!</span>`, text: "!" })
  await outline.press("Control+v")
  expect(await outline.show()).toBe("list{a!|} / diary{secret}")
  // Turns the name back into "a", which goTo looks for as an exact text.
  await outline.press("Backspace")
  const id = (await outline.id("diary")).slice(-12)
  await goTo("a", "End")
  // The same with an item that still exists: "soup" arrives, and the diary with its secret stays
  // out of the shared list.
  await copyInstead({ html: `<span class="name" data-plid="${id}">soup</span>`, text: "soup" })
  await outline.press("Control+v")
  expect(await outline.show()).toBe("list{asoup|} / diary{secret}")
  await outline.page
    .locator(".project .content")
    .getByText("diary", { exact: true })
    .click({ modifiers: ["Alt"] })
  await outline.press("Control+c")
  // Reloading before the changes are stored could lose them.
  await outline.served()
  // The page forgets what it held in memory, yet the user's own copy still has to be pasted as the
  // item with its child.
  await outline.reload()
  await goTo("asoup", "End")
  await outline.press("Control+v")
  expect(await outline.show()).toBe("list{asoup / diary|{secret}} / diary{secret}")
})

/**
 * Sets the outline, selects the named items as a whole by Alt+click and presses the key. Each name
 * must occur once as an exact text, because a click on a locator with several matches fails.
 */
async function copyItems(key: "Control+c" | "Control+x" | "Alt+Shift+m", before: string, ...names: string[]) {
  await outline.set(before)
  for (const name of names) {
    // The nested .project leaves out the title of the page, and the child selectors leave out
    // notes.
    const content = outline.page.locator(".project .project > .name > .content").getByText(name, { exact: true })
    await content.click({ modifiers: ["Alt"] })
  }
  await outline.press(key)
}

/** Puts the caret into the name, at its start or its end. */
async function goTo(name: string, place: "Home" | "End") {
  // The click lands somewhere in the name; the key that follows gives the caret a definite place.
  await outline.page.locator(".project .content").getByText(name, { exact: true }).click()
  await outline.press(place)
}

// The place of the caret decides where the items go: at the end of a name below it, at the start
// above it. Below an item whose children are shown they become its first children, as in "e{+ a{b}
// / c| / f}". The "+" marks an item whose children are hidden.
test.each([
  { name: "after a name's end", to: "d", place: "End", after: "+ a{b} / c / d / + a{b} / c| / e{f}" },
  { name: "before a name's start", to: "d", place: "Home", after: "+ a{b} / c / + a{b} / c| / d / e{f}" },
  { name: "below an open item", to: "e", place: "End", after: "+ a{b} / c / d / e{+ a{b} / c| / f}" },
] as const)("pastes copied items $name, with what they hide", async ({ to, place, after }) => {
  await copyItems("Control+c", "+ a{b} / c / d / e{f}", "a", "c")
  await goTo(to, place)
  // Read from the page because it includes the caret, which the undo has to restore as well.
  const before = await outline.show()
  await outline.press("Control+v")
  expect(await outline.show()).toBe(after)
  expect(await outline.mistakes()).toEqual([])
  // One undo has to remove both pasted items together.
  await outline.press("Control+z")
  expect(await outline.show()).toBe(before)
})

test.each(["Control+c", "Control+x", "Alt+Shift+m"] as const)("%s and two pastes put lists side by side", async key => {
  await copyItems(key, "a{b} / c", "a")
  await goTo("c", "End")
  await outline.press("Control+v Control+v")
  // Only the end is compared, since a cut removes the first list and the other keys keep it. The
  // second paste must land beside the first pasted list, although that one shows a child.
  expect(await outline.show()).toMatch(/c \/ a\{b\} \/ a\|\{b\}$/)
})

test("copied items take the place of an empty one, but go below an empty title", async () => {
  await copyItems("Control+c", "a / b", "a")
  await goTo("b", "End")
  await outline.press("Enter Control+v")
  // The empty item that Enter made is gone: the pasted one replaced it instead of following it.
  expect(await outline.show()).toBe("a / b / a|")
  // What was typed a moment ago isn't stored yet.
  await outline.press("Enter 'x' Control+v")
  expect(await outline.show()).toBe("a / b / a / x / a|")
  // Takes back the paste, the x and the new item, which leaves "a / b / a".
  await outline.press("Control+z Control+z Control+z")

  // Makes an empty item and opens it as the page, so that its empty name becomes the title.
  await outline.press("Enter Alt+ArrowRight")
  const title = outline.page.locator(".page > .project > .name > .content")
  await expect.poll(() => title.textContent()).toBe("")
  await title.click()
  await outline.press("Control+v")
  // A title can't be replaced, so the copy becomes its child.
  expect(await outline.show()).toBe("a / b / a / @ + {a|}")
})

test("cut items move with all they hold, and are copied from then on", async () => {
  await copyItems("Control+x", "+ a{b} / c / d", "a")
  // The caret may or may not show at the start after the cut, and the test accepts both.
  await expect.poll(() => outline.show()).toMatch(/^\|?c \/ d$/)
  await goTo("d", "End")
  await outline.press("Control+v")
  expect(await outline.show()).toBe("c / d / + a|{b}")
  // Taken after the first paste, so that the check at the end can tell the moved item from the
  // copy.
  const id = await outline.id("a")
  await outline.press("Control+v")
  expect(await outline.show()).toBe("c / d / + a{b} / + a|{b}")
  expect(await outline.served()).toContain("c / d / ")
  // The second paste must not use the id again: one element on the page carries it, not two.
  expect(await outline.page.locator(`[projectid="${id}"]`).count()).toBe(1)
})

test("cut items can be pasted after the trash was emptied", async () => {
  await copyItems("Control+c", "+ a // n{✓ b} / d", "a")
  // Has to be read before the cut, while the item is still on the page.
  const id = await outline.id("a")
  await outline.press("Control+x")
  // The server must have the deletion before it is asked to remove the item for good.
  expect(await outline.served()).toBe("d")
  expect(await outline.client.post(`/trash/delete_permanently/${id}/`, {})).toEqual({ succeeded: true })
  await goTo("d", "End")
  await outline.press("Control+v")
  // Name, note, completed child and closed state all come back, though the server no longer has
  // the item to restore.
  expect(await outline.served()).toBe("d / + a // n{✓ b}")
})

// The hidden children come along in both cases. Plain text gives open items, without the "+", and
// a note gets one line for each item, two blanks deeper at each level.
test.each([
  ["as plain text", "Control+Shift+v", "d // n / a{b{c|}}"],
  ["in a note", "Shift+Enter Control+v", "d // na\n  b\n    c|"],
])("cut items arrive whole %s", async (_, keys, after) => {
  await copyItems("Control+x", "+ a{b{c}} / d // n", "a")
  await goTo("d", "End")
  await outline.press(keys)
  expect(await outline.show()).toBe(after)
})

test("cut items arrive whole in a tab that has opened since, and leave it again by one undo", async () => {
  await copyItems("Control+x", "+ a // n{b{c} / g} / d{e} / f", "a")
  // Of what others see, too.
  await outline.page.evaluate(() => {
    const { ioc } = globalThis as any
    ioc("undo").batch.sync(() => ioc("item").root.children[0].applyLocalShare())
  })
  // The new tab loads from the server, so the cut has to be there first.
  await expect.poll(() => outline.served()).toBe("d{e} / f")
  // A page of the same browser context shares its storage and login but none of the first page's
  // memory.
  const later = new OutlinePage(
    outline.context,
    await openPage(outline.context, outline.client.address),
    outline.client,
  )
  await later.page.locator(".project .content").getByText("e", { exact: true }).click()
  await later.press("End Control+v")
  expect(await later.show()).toBe("d{e / + a| // n{b{c} / g}} / f")
  // The first tab has to learn of the pasted items too.
  await expect.poll(() => outline.show()).toContain("e / + a")
  await later.press("Control+z")
  expect(await later.show()).toBe("d{e|} / f")
  await later.page.close()
})

test("other programs and other people get a list of what was shown", async () => {
  await copyItems("Control+c", "a // n{b &lt;&gt;} / ✓ c", "a", "c")
  const copied = await outline.page.evaluate(async () => {
    const [item] = await navigator.clipboard.read()
    const read = async (type: string) => (await item!.getType(type)).text()
    return { html: await read("text/html"), text: await read("text/plain") }
  })
  // The note becomes a line at the level of the children. The completed state has no sign in plain
  // text.
  expect(copied.text).toBe("a\n  n\n  b <>\nc")
  const part = (name: string, text: string) =>
    `<span class="${name}"><span class="innerContentContainer">${text}</span></span>`
  // Removes the meta element, the styles and the item ids before comparing, which leaves the
  // structure and the class names.
  expect(copied.html.replace(/<meta[^>]*>/, "").replace(/ (style|data-plid)="[^"]*"/g, "")).toBe(
    `<ul><li>${part("name", "a")}<br>${part("note", "n")}<ul><li>${part("name", "b &lt;&gt;")}</li></ul></li>` +
      `<li>${part("name done", "c")}</li></ul>`,
  )

  // Another account doesn't know the items.
  await copyForeign({ ...copied, html: copied.html.replace(/ data-plid="[^"]*"/g, "") })
  // Without the ids, the structure and classes of the markup are enough to rebuild the note, the
  // child and the completed state. The empty item is replaced.
  await checkKeys(outline, { before: "x / |", keys: "Control+v", after: "x / a // n{b &lt;&gt;} / ✓ c|" })
})

test("of search results, other programs also get the rows above them, and nothing that wasn't shown", async () => {
  await outline.set("a{b / c{d #x}} / e #x / f|")
  await outline.press("Escape '#x ' Enter")
  const row = (name: string) => outline.page.locator(".page .content").getByText(name, { exact: true })
  // Waits until the search has hidden what doesn't match.
  await expect.poll(() => row("f").count()).toBe(0)
  for (const name of ["a", "e #x"]) await row(name).click({ modifiers: ["Alt"] })
  await outline.press("Control+c")
  // Copying "a" brings c and d, as they lead to the match, but not b, which the search hid.
  expect(await outline.page.evaluate(() => navigator.clipboard.readText())).toBe("a\n  c\n    d #x\ne #x")
  await outline.press("Escape")
})

test("copied items come back at their levels from plain text, and copying draws nothing", async () => {
  await outline.set("a|{b{c} / d} / e")
  await outline.press("Control+a Control+a")
  // A handle keeps the array in the page, where the observer goes on filling it. A plain evaluate
  // would return a copy that stays empty.
  const drawn = await outline.page.evaluateHandle(() => {
    const added: string[] = []
    const note = (changes: MutationRecord[]) =>
      changes.flatMap(change => [...change.addedNodes]).map(node => added.push(node.nodeName))
    new MutationObserver(note).observe(document.body, { childList: true, subtree: true })
    return added
  })
  await outline.press("Control+c")
  const copied = await outline.page.evaluate(() => navigator.clipboard.readText())
  // Other nodes may appear, but building the copied list inside the document would add a UL.
  expect(await drawn.jsonValue()).not.toContain("UL")
  await copyForeign(text(copied))
  await checkKeys(outline, { before: "|", keys: "Control+v", after: "a{b{c} / d} / e|" })
})

test("refuses more than 10,000 lines, and loads nothing", async () => {
  const asked: string[] = []
  outline.page.on("request", request => asked.push(request.url()))
  // If the pasted markup became part of a live document, the browser would request this picture
  // from the server.
  await copyForeign(html(`<p>b<img src="${outline.client.address}/seen.png"></p>`))
  await checkKeys(outline, { before: "a|", keys: "Control+v", after: "ab|" })
  expect(asked.filter(url => url.includes("seen"))).toEqual([])

  // One line more than the limit.
  await copyForeign(text("line\n".repeat(10_001)))
  await outline.press("Control+v")
  await outline.page.getByText("Pasting more than 10000 items at a time is not supported.").waitFor()
  await outline.press("Escape")
  // Nothing of the refused text arrives, not even the first lines. The "a" is from copyForeign.
  expect(await outline.show()).toMatch(/^a\|?$/)
})

test("a paste that is nested very deep opens only the first ones", async () => {
  // Line n is indented by n blanks, so each line becomes the child of the one before, 3000 levels
  // deep.
  await copyForeign(text(Array.from({ length: 3000 }, (_, level) => `${" ".repeat(level)}${level}`).join("\n")))
  await outline.set("|")
  await outline.press("Control+v '!'")
  // The caret goes to the last item that is shown, number 101, and not to the deepest one, which
  // stays hidden.
  expect(await outline.page.locator(".page .content").last().textContent()).toBe("101!")
  await outline.press("Control+z Control+z")
  expect(await outline.show()).toBe("|")
})

test.each(["a|", "a // |n"])("refuses a text that is too long to be saved, at %s", async before => {
  // The second line has 1,048,577 characters, one more than 2 to the power of 20. The short first
  // line must not be pasted alone either.
  await copyForeign(text(`one\n${"x".repeat(2 ** 20 + 1)}`))
  await outline.set(before)
  await outline.press("Control+v")
  await outline.page.getByText("Nothing was pasted.").waitFor()
  await outline.press("Escape")
  expect((await outline.show()).replace("|", "")).toBe(before.replace("|", ""))
})

test("the end of a long pasted text comes into view with the caret", async () => {
  await copyForeign(text("a word ".repeat(1000)))
  await outline.set("a|")
  await outline.press("Control+v")
  // Measured from the top of the window, so a caret that was left out of view gives a large
  // number. A range without a box gives 0, which the lower bound rejects.
  const bottom = await outline.page.evaluate(() => getSelection()!.getRangeAt(0).getBoundingClientRect().bottom)
  expect(bottom).toBeGreaterThan(400)
  expect(bottom).toBeLessThan(800)
})

test("an empty page takes a paste from keyboards of other alphabets too", async () => {
  await outline.set("a|")
  await outline.press("Control+Shift+Backspace")
  // No item is left to hold the focus, so the paste has to be noticed by the page as a whole.
  await expect.poll(() => outline.page.evaluate("document.activeElement.tagName")).toBe("BODY")
  await outline.page.evaluate("navigator.clipboard.writeText('слово')")
  const session = await outline.devtools()
  // The key of V on a keyboard that types "м" with it: code that compares the letter with "v"
  // would miss it. The command makes the browser paste as it does for a real key.
  const key = { key: "м", code: "KeyV", windowsVirtualKeyCode: 86, modifiers: 2, commands: ["paste"] }
  await session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...key })
  await expect.poll(() => outline.show()).toBe("слово|")
})

test("items copied as mirrors stay the same item, those copied afterwards don't", async () => {
  const names = () => outline.page.locator(".project .project > .name > .content").allTextContents()
  await copyItems("Alt+Shift+m", "a / c", "a")
  await goTo("c", "End")
  await outline.press("Control+v '!'")
  // The "!" typed into the pasted item appears in the first one too, because both are the same
  // item.
  await expect.poll(names).toEqual(["a!", "c", "a!"])

  // An ordinary copy after a mirror copy has to give independent items again.
  await copyItems("Control+c", "a / c", "a")
  await goTo("c", "End")
  await outline.press("Control+v '!'")
  // A mirror would follow once the name is saved.
  await outline.served()
  expect(await names()).toEqual(["a", "c", "a!"])
})

test("a mirror pasted into an empty item inside another mirror takes its place", async () => {
  await outline.set("a / b{c} / |")
  const paste = async (name: string) => {
    // A link to an item, pasted as plain text, makes a mirror of it.
    await outline.page.evaluate(text => navigator.clipboard.writeText(text), `/mirror/${await outline.id(name)}`)
    await outline.press("Control+v")
  }
  await paste("b")
  await expect.poll(() => outline.show()).toMatch(/b\|\{c\}$/)
  await outline.press("Control+ArrowDown")
  // The second "c" is the one inside the mirror, below the original.
  await outline.page.locator(".page .content", { hasText: "c" }).nth(1).click()
  await outline.press("End Enter")
  await paste("a")
  // The empty item was made inside the mirror and so exists in both places. The new mirror of a
  // replaces it in both, and the caret stays in the one that was used.
  await expect.poll(() => outline.show()).toBe("a / b{c / a} / b{c / a|}")
})

test.each([
  ["", "Control+v ArrowDown", "a{!|x}"],
  ["'s child", "ArrowDown End Enter Tab Control+v Control+ArrowDown ArrowDown ArrowDown", "a{x!|}"],
])(
  "a mirror inside its own original%s, deleted from within, leaves the caret in the original",
  async (_, keys, after) => {
    await outline.set("a|{x}")
    await outline.press("Alt+Shift+m")
    await outline.press(keys)
    // The typed "!" shows which item has the caret after the mirror is deleted.
    await outline.press("Control+Shift+Backspace '!'")
    expect(await outline.show()).toBe(after)
  },
)

// A link alone turns an empty item into the mirror. Words around it, or a note, keep the item, and
// the mirror goes below. The expected text is a function, as the id in the link is known only
// while the test runs.
test.each([
  { before: "a / |", pasted: (link: string) => link, after: () => "a / a|" },
  { before: "a / |", pasted: (link: string) => `see ${link}`, after: (link: string) => `a / see ${link} / a|` },
  { before: "a / | // n", pasted: (link: string) => link, after: () => "a /  // n / a|" },
])("a link makes a mirror, and words around it stay: $before", async ({ before, pasted, after }) => {
  await outline.set(before)
  const link = `/mirror/${await outline.id("a")}`
  await outline.page.evaluate(text => navigator.clipboard.writeText(text), pasted(link))
  await outline.press("Control+v")
  await expect.poll(() => outline.show()).toBe(after(link))
})

test("a word pasted beside a link that somebody has written makes no mirror", async () => {
  await outline.set("a / |")
  const link = `/mirror/${await outline.id("a")}`
  // Puts the link in as written text, without a paste, so that only "word" comes from the
  // clipboard.
  await outline.page.keyboard.insertText(`${link} `)
  await outline.page.evaluate(() => navigator.clipboard.writeText("word"))
  await outline.press("Control+v '!'")
  expect(await outline.show()).toBe(`a / ${link} word!|`)
})

test("a mirror that a link makes has the caret at once", async () => {
  await outline.set("a / |")
  // Dispatches the event and reads the focused text in one synchronous step. Handlers run before
  // dispatchEvent returns, so a caret that is set a moment later would fail here.
  const text = await outline.page.evaluate(
    link => {
      const clipboardData = new DataTransfer()
      clipboardData.setData("text/plain", link)
      const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true })
      document.activeElement!.dispatchEvent(paste)
      return document.activeElement!.textContent
    },
    `/mirror/${await outline.id("a")}`,
  )
  expect(text).toBe("a")
})
