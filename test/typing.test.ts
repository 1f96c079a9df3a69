/*
 * Types, composes, inserts and drags text in one shared outline page, and compares the result as
 * text in which `|` is the caret and `[` the other end of a selection. There " / " parts items and
 * " // " sets a note off from its name. A test first sets the outline anew, so none depends on the
 * text that an earlier one left. Those with a second device write through `outline.client`, past
 * the page, and wait until the page shows it.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { dateMarkup } from "../src/testing/app/dates"
import { checkKeys } from "../src/testing/app/key-case"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"
import { readOutline, writeOutline } from "../src/testing/app/outline-text"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

describe("Typing", () => {
  // A row has a name, the text before, the keys and the text after. A number at the end is passed
  // on as `steps`, also when it's 0; without one `checkKeys` gets no such property. Names that
  // begin with "…" go on from the row above.
  test.each([
    ["double blanks stay blanks", "a|b", "'  x  '", "a  x  |b"],
    ["signs of markup are text", "|", "'a < b & c > d'", "a &lt; b &amp; c &gt; d|"],
    ["at the end of bold goes on bold", "a<b>b|</b>", "'c'", "a<b>bc|</b>"],
    ["at the start of bold stays plain", "a|<b>b</b>", "'c'", "ac|<b>b</b>"],
    ["over a selection replaces it", "a[bc|d", "'x'", "ax|d"],
    ["… and takes no underline from a tag in it", "a [#b c|d", "'x'", "a x|d"],
    ["Ctrl+B makes a selection bold", "a[bc|d", "Control+b", "a<b>[bc|</b>d"],
    ["also before a last line break", "a // b [cd|\n", "Control+b", "a // b <b>[cd|</b>"],
    ["Ctrl+B again takes it away", "a<b>[bc|</b>d", "Control+b", "a[bc|d"],
    ["Ctrl+I and Ctrl+U add up", "a[bc|d", "Control+i Control+u", "a<i><u>[bc|</u></i>d", 2],
    ["Ctrl+B at a bare caret waits for the next letters", "ab|", "Control+b 'cd'", "ab<b>cd|</b>"],
    ["… and ends there", "ab|", "Control+b 'cd' Control+b 'ef'", "ab<b>cd</b>ef|"],
    ["… and is forgotten when the caret goes elsewhere", "ab|", "Control+b ArrowLeft 'c'", "ac|b", 0],
    [
      "a web address becomes a link with the next blank",
      "see |",
      "'example.com '",
      'see <a href="http://example.com">example.com</a> |',
    ],
    ["… not before", "see |", "'example.com'", "see example.com|"],
    ["letters behind a link stay outside", '<a href="http://a.org">x|</a>', "' y'", '<a href="http://a.org">x</a> y|'],
    ["… behind a date too", "<time >some day|</time>", "' on'", "<time >some day</time> on|"],
    ["emptied text takes letters again", "ab|", "Backspace Backspace 'c'", "c|"],
    ["emptied bold text", "<b>ab|</b>", "Backspace Backspace 'c'", "c|"],
    ["an emoji", "a|b", "'🙂'", "a🙂|b"],
    ["tags and formats", "|", "'buy #milk now'", "buy #milk now|"],
  ] as [string, string, string, string, number?][])("%s", async (_name, before, keys, after, steps) =>
    checkKeys(outline, { before, keys, after, ...(steps !== undefined && { steps }) }),
  )
})

/** Another device renames the item, and the page hears of it. */
async function rename(name: string, to: string) {
  // The name has to be the one that the service holds, so a rename comes after `served()`, or the
  // id may not be found.
  await outline.client.push([["edit", { projectid: await outline.id(name), name: to }]])
}

describe("Composing", () => {
  test("a word in bold text stays one, while another device renames the item", async () => {
    await outline.set("<b>a|d</b> / x")
    await outline.served()
    // The list gives the states of the unfinished word one after the other. With no second
    // argument the composition stays open, and a later call goes on with it or ends it with the
    // final text.
    await outline.compose(["b", "bc"])
    await outline.client.push([["edit", { projectid: await outline.id("<b>ad</b>"), name: "other" }]])
    // Serves as a signal. This edit is pushed after the one to the composed item, so once "heard"
    // shows, the page has had news while the word was still open.
    await outline.client.push([["edit", { projectid: await outline.id("x"), name: "heard" }]])
    await expect.poll(() => outline.page.innerText(".page")).toContain("heard")
    await outline.compose([], "bc")
    expect(await outline.show()).toBe("<b>abc|d</b> / heard")
    expect(await outline.mistakes()).toEqual([])
    expect(await outline.served()).toBe("<b>abcd</b> / heard")
  })

  test("Enter takes the word and splits nothing", async () => {
    await outline.set("a| / b")
    await outline.compose(["に", "にほ"])
    const session = await outline.devtools()
    const key = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 229, nativeVirtualKeyCode: 229 }
    // The word is finished between the key's going down and up, so this Enter belongs to the
    // keyboard. The plain Enter further down must split the item again.
    await session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...key })
    await outline.compose([], "日本")
    await session.send("Input.dispatchKeyEvent", { type: "keyUp", ...key })
    expect(await outline.show()).toBe("a日本| / b")
    await outline.press("Enter")
    expect(await outline.show()).toBe("a日本 / | / b")
  })

  test("one that is given up leaves the text as it was", async () => {
    await outline.set("a|b")
    await outline.compose(["x", "xy", ""])
    expect(await outline.show()).toBe("a|b")
    // Typing and splitting afterwards show that the page has really left the composition and
    // treats keys as usual again.
    await outline.press("'c' Enter")
    expect(await outline.show()).toBe("ac / |b")
  })

  test("is undone as a whole, however long it took", async () => {
    await outline.set("|")
    await outline.compose(["に"], "日")
    await outline.compose(["ほ"])
    await outline.pause(700)
    await outline.compose(["ほん"], "本")
    await outline.press("Control+z")
    // Undo may take the second word alone or both, but no part of one. "日ほ" would mean that the
    // pause had cut the second word in two.
    expect(await outline.show()).toMatch(/^日?\|$/)
  })

  test("a word that the keyboard holds until the next key is saved meanwhile, and its deletion can be undone", async () => {
    await outline.set("|")
    await outline.compose(["s", "sữa"])
    // Nothing has ended the composition yet, so the service can have the word only if the page
    // saves it while it's open.
    await expect.poll(() => outline.client.show()).toBe("sữa")
    await outline.compose([""])
    await outline.press("Control+z")
    expect(await outline.show()).toBe("sữa|")
  })

  test("one that a click breaks off keeps what was written", async () => {
    await outline.set("a| / other")
    await outline.compose(["x", "xy"])
    await outline.page.click("text=other")
    // The click decides where in "other" the caret lands, so the pattern stops after its first
    // letter.
    expect(await outline.show()).toMatch(/^axy \/ o/)
    expect(await outline.mistakes()).toEqual([])
  })

  test("takes the place of a selected date", async () => {
    await outline.set(`a |${dateMarkup(new Date(2099, 0, 6))} b`)
    // Selects from in front of the date to the end, " b" included. That's why nothing but "a " is
    // left before the new text.
    await outline.press("Shift+End")
    await outline.compose(["x"], "xy")
    await outline.press("'z'")
    expect(await outline.show()).toBe("a xyz|")
  })

  test("several lines at once keeps them apart", async () => {
    await outline.set("a // b|")
    await outline.compose(["1", "1\n2"], "1\n2")
    await outline.press("'3'")
    expect(await outline.show()).toBe("a // b1\n23|")
  })

  test("into an empty item, with the placeholder gone at once", async () => {
    await outline.set("@ |")
    await outline.compose(["x"])
    // Asked while the word is still open, since after its end the text would hide a placeholder
    // that had stayed too long.
    expect(await outline.page.locator(".contentEditablePlaceholder").count()).toBe(0)
    await outline.compose([], "xy")
    expect(await outline.show()).toBe("@ xy|")
  })
})

describe("Lines that arrive without a paste", () => {
  // The commands act on whatever has the focus in the page, so the outline must have been set with
  // a caret before. `type` goes through the browser's input instead, with no key events.
  const insertHtml = (html: string) =>
    outline.page.evaluate(html => document.execCommand("insertHTML", false, html), html)
  const execute = (text: string) => outline.page.evaluate(text => document.execCommand("insertText", false, text), text)
  const type = async (text: string) => (await outline.devtools()).send("Input.insertText", { text })

  // The insertion is a function because it must run after the outline was set. Line feeds typed
  // into a name make items, so "b\nc" behind "a" gives two. In a note, or when they come by a
  // command, they stay line feeds in the text.
  test.each<[name: string, before: string, insert: () => Promise<unknown>, after: string]>([
    ["typed into a name", "a| / z", () => type("b\nc"), "ab / c| / z"],
    ["dictated behind a word", "a|", () => type(" b\nc"), "a b / c|"],
    ["typed into a note", "a // b|d", () => type("\r\nc\n"), "a // b\nc\n|d"],
    ["a line feed alone", "a|", () => type("\n"), "a / |"],
    ["a line feed before a word", "a|", () => type("\nb"), "a / b|"],
    ["a line feed behind one", "a|b", () => type("c\n"), "ac / |b"],
    ["a word between line feeds", "a|b", () => type("\nc\n"), "a / c / |b"],
    ["a Windows line feed behind a word", "a // b|d", () => type("c\r\n"), "a // bc\n|d"],
    ["a line feed behind a note's last word", "a // b|", () => type("c\n"), "a // bc\n|\n"],
    ["by a command", "a // b|d", () => execute("1\n\n2"), "a // b1\n\n2|d"],
    ["by a command into an empty name", "|", () => execute("\nb\n"), "\nb\n|\n"],
    ["as blocks", "a|b", () => insertHtml("<p>1</p><ul><li>2</li></ul><div><br></div>3"), "a1\n2\n\n3|b"],
    [
      "as cells",
      "a|",
      () => insertHtml("<table><tr><th>1</th><td>2</td></tr><tr><td>3</td></tr></table>"),
      "a\n1\n2\n3|",
    ],
    ["with line breaks", "a // b|c", () => insertHtml("<i>1</i><br>2<br>"), "a // b<i>1</i>\n2\n|c"],
  ])("%s stay lines, and are one step of undo", async (_name, before, insert, after) => {
    await outline.set(before)
    await insert()
    expect(await outline.show()).toBe(after)
    expect(await outline.mistakes()).toEqual([])
    // A single undo has to bring back text and caret exactly, however many lines came in.
    await outline.press("Control+z")
    expect(await outline.show()).toBe(before)
  })

  test("a line feed behind a tag is one also while tags are suggested", async () => {
    await outline.set("#shop / |")
    await outline.press("'#sh'")
    // The line feed must come while the menu is open, where it could be taken for choosing
    // "#shop". The expected "#sh" shows that it wasn't.
    await outline.page.getByRole("menuitem", { name: "#shop" }).waitFor()
    await type("\nb")
    expect(await outline.show()).toBe("#shop / #sh / b|")
  })
})

describe("The engine's own commands", () => {
  // The first row presses two things, a letter and Control+Enter. The engine's undo must take back
  // just the later one, so the "c" stays.
  test.each([
    ["undo", "a / b|", "'c' Control+Enter", "a / bc|"],
    ["bold", "a[b|c", "", "a<b>[b|</b>c"],
    ["insertNewline", "a|b", "", "a / |b"],
  ])("%s is the outline's", async (command, before, keys, after) => {
    await outline.set(before)
    await outline.press(keys)
    // As its menus run it. `execCommand` would pass by the event that the page listens to.
    const session = await outline.devtools()
    // The key types nothing itself and merely carries the engine's command along.
    await session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "F13", commands: [command] })
    // Reading and writing the expected text first puts it into the writer's own spelling, so a
    // different but equal notation doesn't count as a mistake.
    expect(await outline.show()).toBe(writeOutline(readOutline(after)))
    expect(await outline.mistakes()).toEqual([])
  })
})

test("typing wins over what another device writes into the same name", async () => {
  await outline.set("ab| / x")
  await outline.served()
  // Both ids are fetched before the typing, because "ab" is no longer the item's name afterwards.
  const [ab, x] = [await outline.id("ab"), await outline.id("x")]
  await outline.press("'c'")
  await outline.client.push([
    ["edit", { projectid: ab, name: "other" }],
    ["edit", { projectid: x, name: "heard" }],
  ])
  await expect.poll(() => outline.page.innerText(".page")).toContain("heard")
  await outline.press("'d'")
  expect(await outline.served()).toBe("abcd / heard")
  expect(await outline.show()).toBe("abcd| / heard")
})

test("a change from elsewhere leaves the focus and the caret alone", async () => {
  await outline.set("ab| / x")
  await outline.served()
  await outline.press("'c'")
  // The handle keeps hold of the living list in the page, so the events of the rename can be read
  // from it later. Listening starts after a frame and a timer, which leaves out what the letter
  // itself causes.
  const events = await outline.page.evaluateHandle(async () => {
    const seen: string[] = []
    // The browser still tells of the letter itself.
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
    for (const type of ["focusout", "selectionchange"]) document.addEventListener(type, () => seen.push(type), true)
    return seen
  })
  await rename("x", "heard")
  await expect.poll(() => outline.page.innerText(".page")).toContain("heard")
  expect(await events.jsonValue()).toEqual([])
  await outline.press("'d'")
  expect(await outline.served()).toBe("abcd / heard")
})

test("a rename from elsewhere shows at once, and the caret stays in the text", async () => {
  await outline.set("abc| / x")
  await outline.served()
  // The caret stood behind the third letter, and the new text has two, so it has to move back to
  // the end.
  await rename("abc", "ab")
  await expect.poll(() => outline.show()).toBe("ab| / x")
})

test("what another device writes in front of the caret moves it along", async () => {
  await outline.set("a[ b| c / x")
  await outline.served()
  // Eight characters come in front, so the ends of the selection go from 1 and 3 to 9 and 11 and
  // still enclose " b".
  await rename("a b c", "more of a b c")
  await expect.poll(() => outline.show()).toBe("more of a[ b| c / x")
})

test("a selection made backwards goes on backwards after the text was saved", async () => {
  await outline.set("ab<b>cd|</b>")
  // The caret goes from 5 back to 3 while the other end stays at 5. After the saving, two more
  // steps must take it to 1. Had the direction been lost, they would have moved the wrong end.
  await outline.press("'e' Shift+ArrowLeft Shift+ArrowLeft")
  await outline.served()
  await outline.press("Shift+ArrowLeft Shift+ArrowLeft")
  expect(await outline.show()).toBe("a|b<b>cde[</b>")
})

test("fast typing over many rows loses nothing", async () => {
  await outline.set("|")
  const rows = Array.from({ length: 15 }, (_, index) => `row ${index} word`)
  // Each line feed is typed as Enter, and no pause is left between the keys, so new rows have to
  // be ready for the letters that follow at once.
  await outline.page.keyboard.type(rows.join("\n"))
  expect(await outline.show()).toBe(`${rows.join(" / ")}|`)
  expect(await outline.served()).toBe(rows.join(" / "))
})

test("Up and Down walk the lines of a long name before they leave it", async () => {
  const long = Array.from({ length: 60 }, (_, index) => `word${index}`).join(" ")
  await outline.set(`a / ${long} / |c`)
  // The height of the caret's line, rounded so that fractions don't count as another line. It's -1
  // when the browser gives no rectangle for the caret.
  const top = () =>
    outline.page.evaluate(() => Math.round(getSelection()!.getRangeAt(0).getClientRects()[0]?.top ?? -1))
  await outline.press("ArrowUp End")
  const tops = [await top()]
  for (;;) {
    await outline.press("ArrowDown")
    // Leaves the loop when the caret has come to "c", and before its height is added, so `tops`
    // holds lines of the long name alone.
    if ((await outline.show()).endsWith("|c")) break
    tops.push(await top())
  }
  expect(tops.length).toBeGreaterThan(3)
  // Sorted and without repeats the list must stay the same, which means that every press went to a
  // lower line and none stood still.
  expect(tops).toEqual([...new Set(tops)].sort((a, b) => a - b))
  await outline.press("ArrowUp")
})

test("walking over odd markup leaves it as it is stored", async () => {
  // Spellings that the editor might tidy up if it wrote a name back, such as nested or empty
  // formats and a link left open.
  const odd = [
    "a&nbsp;b",
    "<i><b>x</b></i>",
    "<b>a</b><b>b</b>",
    "x<br>y",
    "<font>z</font>",
    "1 &lt; 2 &amp;amp; 3",
    '<a href="http://a.org">q',
    "<b></b>",
    "  two  blanks  ",
    "see example.com",
  ].join(" / ")
  await outline.set(`start| / ${odd} / end`)
  // Compares with what the service gave out before the walk, not with the source above, so the
  // test is about the walking alone.
  const before = await outline.served()
  // Ten odd names, one of them with a line break, and "end" make twelve lines below the start.
  await outline.press("ArrowDown ".repeat(12))
  expect(await outline.served()).toBe(before)
  expect(await outline.show()).toContain("end|")
})

test("a letter changes its own text and nothing else on the page", async () => {
  await outline.set(`ab| / ${Array.from({ length: 50 }, (_, index) => `row ${index}`).join(" / ")}`)
  // A pointer that rests on a row brings its controls.
  await outline.page.mouse.move(990, 790)
  // Collects changes outside the item being edited. The active element is taken before the typing,
  // so the test also fails if the letters make the page replace it.
  const changes = await outline.page.evaluateHandle(() => {
    const found: string[] = []
    const content = document.activeElement!
    new MutationObserver(records => {
      for (const { target } of records) if (!content.contains(target)) found.push((target as Element).outerHTML)
    }).observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
    return found
  })
  await outline.press("'cd ef' Backspace")
  expect(await changes.jsonValue()).toEqual([])
  expect(await outline.show()).toContain("abcd e|")
})

// The number is how far below the row's top the first move goes: 12 stays within the row, 36 is
// already past it.
test.each([
  ["slowly", 12],
  ["so quickly that the first move leaves the row", 36],
])("text dragged to another name %s is stored there, and comes back in one step", async (_how, firstMove) => {
  await outline.set("one two| / three")
  const box = async (text: string) => (await outline.page.locator(`text=${text}`).boundingBox())!
  // Both places are measured before the drag, while the rows still stand where the mouse will look
  // for them.
  const [from, to] = [await box("one two"), await box("three")]
  const { mouse } = outline.page
  // The double click selects "one". Pressing the button again on the selection and moving then
  // starts a drag instead of a new selection.
  await mouse.dblclick(from.x + 4, from.y + 8)
  await mouse.move(from.x + 6, from.y + 8)
  await mouse.down()
  await mouse.move(from.x + 12, from.y + firstMove)
  await mouse.move(to.x + 1, to.y + 8, { steps: 8 })
  await mouse.up()
  // A double click may take the blank behind the word along or not, so the pattern allows for it
  // on either side.
  await expect.poll(() => outline.show()).toMatch(/^ ?two \/ .*one.*three/)
  expect(await outline.mistakes()).toEqual([])
  // The drag changes two names, and one undo must restore both, with "one" selected as before.
  await outline.press("Control+z")
  expect(await outline.show()).toMatch(/^\[one ?\| ?two \/ three$/)
})
