/*
 * Drives the app in a browser page to check the exports and the dialog that offers them. One
 * outline is opened for the whole run, and each test puts in the items it needs. Exports are
 * called through the page's `PL` object, or copied and downloaded from the dialog. The result is
 * then compared with the expected text, or pasted back and read with `show`, which has to give the
 * same items again.
 */
import { readFileSync } from "node:fs"
import { afterAll, beforeAll, expect, test } from "vitest"
import { dateMarkup } from "../../../testing/app/dates"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
// If the opening failed, `outline` is still unset, and an error here would only distract from the
// first one.
afterAll(() => outline?.close())

const exported = (format: "Text" | "OPML" | "HTML", from = outline): Promise<string> =>
  from.page.evaluate(format => {
    // This function runs in the page, where the variables of this module don't exist, so the
    // format comes in as an argument.
    const { PL } = globalThis as any
    return PL[`export${format}`](PL.rootItem().getChildren())
  }, format)

// In these items // begins a note, braces hold children, a slash parts siblings, ✓ marks a
// completed item and + a collapsed one. A lone item is written as a title at depth 0, so its
// children start at the margin. Two items are list entries from the start, and children are
// indented by two blanks.
test.each([
  ["+ a &amp; <b>b</b> // n{✓ c // x\ny{d} / e}", 'a & b\n\n"n"\n\n- [COMPLETE] c\n  "x\n  y"\n  - d\n- e\n'],
  ["a // n{b} / c", '- a\n  "n"\n  - b\n- c\n'],
])("%j as plain text", async (items, text) => {
  await outline.set(items)
  expect(await exported("Text")).toBe(text)
})

test("OPML has one line for each item", async () => {
  await outline.set('✓ a &amp; <b>"b"</b> // x\ny{c} / d')
  // Skips seven lines: the XML declaration, the opening tag and the five lines of the head, which
  // names the account's email.
  expect((await exported("OPML")).split("\n").slice(7)).toEqual([
    "  <body>",
    '    <outline _complete="true" text="a &amp; &lt;b&gt;&quot;b&quot;&lt;/b&gt;" _note="x&#10;y">',
    '      <outline text="c" />',
    "    </outline>",
    '    <outline text="d" />',
    "  </body>",
    "</opml>",
  ])
})

/**
 * Replaces the outline with an empty item that has the caret, then sends it a paste event made by
 * hand. The data travels in the event itself, so the system's clipboard is neither read nor
 * changed.
 */
async function paste(data: string, type = "text/plain", into = outline) {
  await into.set("|")
  await into.page.evaluate(
    ([data, type]) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData(type, data)
      document.activeElement!.dispatchEvent(
        new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
      )
    },
    [data, type] as const,
  )
}

test.each(["a // n\n\nm{✓ b // - x\ny{c} / d &lt; e}", "a // n{b} / ✓ c", "a / {b} /  / c"])(
  "%j pastes back as it was",
  async items => {
    await outline.set(items)
    await paste(await exported("HTML"), "text/html")
    // The items may appear some time after the event, hence the polling. The marks for the caret
    // and for collapsed items are taken out, so this doesn't compare what is collapsed.
    await expect.poll(async () => (await outline.show()).replaceAll(/\||\+ /g, "")).toBe(items)
  },
)

test("an outline is the same after an export as OPML and a paste into a new account, twice in a row", async () => {
  const items = [
    `<b>bold <i>both</i></b> ${dateMarkup(new Date(2025, 0, 6))} // line\n\ttabbed "quoted" 'too'{✓ done{deep}}`,
    `<a href="https://example.org/?a=1&amp;b=2">link</a> <span class="colored c-red">red</span>`,
    "&lt;/outline&gt; ]]&gt; R&amp;D; &amp;lt; &amp;amp; &amp;#10; amp;amp; 🙂 no\u00a0break",
  ].join(" / ")
  // The trailing slash makes a fourth, empty item, which gets its name below: the link needs the
  // id of the first item, known only once the items exist.
  await outline.set(`${items} / `)
  // The first item then has a backlink, which the user didn't write.
  const link = await outline.page.evaluate(() => {
    const { PL } = globalThis as any
    const [first, , , last] = PL.rootItem().getChildren()
    const link = `<a href="${location.origin}/#/${first.getId().slice(-12)}">first</a>`
    PL.setItemName(last, link)
    return link
  })
  // Makes sure that there is a backlink to leave out. Without one, the comparison below would
  // prove nothing about it.
  expect(await outline.show()).toContain("Backlink")

  let opml = await exported("OPML")
  // The second round exports what the first one pasted, so text that is escaped once too often or
  // too seldom would show by then.
  for (let account = 0; account < 2; account++) {
    const other = await openOutline("a")
    await paste(opml, "text/plain", other)
    await expect.poll(async () => (await other.show()).replaceAll(/\||\+ /g, "")).toBe(`${items} / ${link}`)
    opml = await exported("OPML", other)
    await other.close()
  }
})

test("a mention comes back from OPML as one, and as the name where the number is nobody's or somebody else's", async () => {
  const name = "Bea & <b>co"
  const bea = await openOutline("a", { fullName: name })
  const [{ user }, { user: reader }] = await Promise.all([bea.client.data(), outline.client.data()])
  // The mention is stored with a mere blank inside. The name has to be looked up when it is
  // exported.
  const ask = `ask <mention class="mention" id="${user.id}" by="${user.id}" ts="1"> </mention> too`
  await bea.set(ask)
  const opml = await exported("OPML", bea)
  await paste(opml, "text/plain", bea)
  await expect.poll(async () => (await bea.show()).replace("|", "")).toBe(ask)
  // The first text has Bea's id, which the reading account doesn't know. The second has the
  // reader's own id beside Bea's name, and must not turn into a mention of the reader.
  for (const text of [opml, opml.replace(`id=&quot;${user.id}`, `id=&quot;${reader.id}`)]) {
    await paste(text)
    await expect.poll(async () => (await outline.show()).replace("|", "")).toBe("ask @Bea &amp; &lt;b&gt;co too")
  }
  await bea.close()
})

test("links to items get a host on their way out, and lose it on their way back", async () => {
  await outline.set("target / x|")
  const { address } = outline.client
  const path = `/#/${(await outline.id("target")).slice(-12)}`
  // One link is a bare path, the other names a host that isn't the app's address. Both have to
  // leave with that address.
  const links = [path, `http://localhost:1${path}`].map(href => `<a href="${href}">there</a>`)
  await outline.page.evaluate(names => {
    const { PL } = globalThis as any
    PL.setItemName(PL.rootItem().getChildren()[1], names)
  }, links.join(" "))
  const html = await exported("HTML")
  // Quotes are escaped inside the OPML attributes. With them put back, one pattern finds the links
  // in both formats.
  for (const text of [html, (await exported("OPML")).replaceAll("&quot;", '"')])
    expect(text.match(/(?<=href=")[^"]*/g)).toEqual([address + path, address + path])
  // `paste` would first replace the outline, and the target of the links with it. Only the last
  // list entry is pasted, so the target isn't added a second time.
  await outline.page.evaluate(
    html => {
      const clipboardData = new DataTransfer()
      clipboardData.setData("text/html", html)
      document.activeElement!.dispatchEvent(
        new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
      )
    },
    html.slice(html.lastIndexOf("<li>")),
  )
  await expect.poll(() => outline.show()).toContain(`${links[0]} ${links[0]}`)
})

test("characters that XML forbids, and a chain deeper than the stack, leave it well-formed", async () => {
  await outline.set("+ a{b}")
  const result = await outline.page.evaluate(() => {
    const { PL } = globalThis as any
    const [top] = PL.rootItem().getChildren()
    const [child] = top.getChildren()
    PL.setItemName(child, "\u0001\ud800 & <b")
    // The parser doesn't throw on malformed XML but returns a document with a `parsererror`
    // element.
    const isWellFormed = !new DOMParser().parseFromString(PL.exportOPML([top]), "text/xml").querySelector("parsererror")
    // The group makes one undo step of all the rounds, so the single `undo` below takes the whole
    // chain away.
    PL.editGroup(() => {
      let chain = { nm: "end" } as object
      for (let round = 0, item = child.data; round < 120; round++) {
        // Each round builds 100 nested levels, 99 named "x" around one named "end", and hangs them
        // under the deepest item so far. No single insertion is thus deeper than 100.
        for (let level = 1; level < 100; level++) chain = { nm: "x", ch: [chain] }
        for (item = item.createUnder([chain], 0)[0]; item.children[0]; ) item = item.children[0]
        chain = { nm: "end" }
      }
    })
    const count = (text: string, tag: string) => text.split(tag).length - 1
    const [opml, html] = [PL.exportOPML([top]), PL.exportHTML([top])]
    PL.undo()
    return [isWellFormed, count(opml, "<outline"), count(opml, "</outline>"), count(html, "<li>"), count(html, "</li>")]
  })
  // 120 rounds of 100 levels, with the two items above them, make 12,002. The deepest outline
  // element closes itself and so has no end tag, and in HTML the lone top item is a title, not a
  // list entry.
  expect(result).toEqual([true, 12_002, 12_001, 12_001, 12_001])
})

test("the dialog shows what the search shows, selected; the keyboard changes the format and downloads", async () => {
  await outline.set("To: do/list-of.the-longest kind there is{apple / pear}")
  const { page } = outline
  await page.evaluate(() => (globalThis as any).ioc("search").search("apple"))
  await page.waitForSelector(".matches")
  await page.evaluate(() => (globalThis as any).PL.showExportDialog((globalThis as any).PL.rootItem().getChildren()))
  const selected = () =>
    page.evaluate(() => {
      // The selection inside a text area isn't part of the page's selection and has to be read
      // from the field. Until the preview has the focus the answer is empty, which keeps the
      // polling going.
      const field = document.activeElement
      if (!field?.matches(".previewWindow")) return ""
      return field instanceof HTMLTextAreaElement
        ? field.value.slice(field.selectionStart, field.selectionEnd)
        : String(getSelection())
    })
  await expect.poll(selected).toMatch(/there is\s+apple\s*$/)
  // Neither keys nor inserted text may change the preview or its selection.
  await outline.press("'x' Backspace")
  await page.keyboard.insertText("x")
  expect(await selected()).toMatch(/there is\s+apple\s*$/)

  await outline.press("Tab ArrowRight")
  await expect.poll(selected).toMatch(/is\n\n- apple\n$/)
  // The wait begins before the keys are pressed, since a download that starts earlier would be
  // missed.
  const [download] = await Promise.all([page.waitForEvent("download"), outline.press("Tab Tab Enter")])
  // The punctuation is dropped, and the first 25 characters of the rest fit into the name.
  expect(download.suggestedFilename()).toMatch(/^PL - To dolistofthelongest kin - \d{6}-\d{6}\.txt$/)
  expect(readFileSync(await download.path(), "utf8")).toMatch(/is\n\n- apple\n$/)
  await outline.press("Escape")
  await page.getByRole("dialog").waitFor({ state: "detached" })
})

test.each(["Formatted", "Plain text"])("a long list is copied whole as %j, though drawn in parts", async format => {
  const { page } = outline
  const names = Array.from({ length: 1500 }, (_, index) => `${"long ".repeat(9)}${index}`)
  const items = `a{${names.join(" / ")}} / b`
  await outline.set(items)
  await page.evaluate(() => (globalThis as any).PL.showExportDialog((globalThis as any).PL.rootItem().getChildren()))
  await page.getByLabel(format).check()
  const preview = page.locator(".previewWindow:focus")
  await preview.waitFor()
  const drawnNames = (scrolledTo: number) =>
    preview.evaluate((field, top) => {
      field.scrollTo(0, top)
      const text = field instanceof HTMLTextAreaElement ? field.value : field.textContent!
      return text.match(/(long )+\d+/g)!
    }, scrolledTo)
  expect((await drawnNames(0)).length).toBeLessThan(names.length)
  // The copy is made while only a part of the list is drawn. Scrolling to the end comes
  // afterwards, so it can't have helped.
  await outline.press("Control+c")
  await expect.poll(() => drawnNames(1e6)).toEqual(names)
  await outline.press("Escape")
  await page.getByRole("dialog").waitFor({ state: "detached" })

  await outline.set("|")
  await outline.press("Control+v")
  await expect.poll(async () => (await outline.show()).replace("|", "")).toBe(items)
})

test.each(["Formatted", "Plain text"])("the copying key means the list wherever one has clicked: %s", async format => {
  const { page } = outline
  const dialog = page.getByRole("dialog", { name: "Export" })
  const places = [
    page.getByRole("radio", { name: format }),
    dialog.getByRole("heading"),
    dialog.getByText("to copy your list"),
    page.locator(".previewWindow"),
  ]
  for (const [index, place] of places.entries()) {
    // The index makes the list a new one in each round. Otherwise a copy that failed would go
    // unnoticed, as the clipboard would still hold the same list from the round before.
    await outline.set(`a{b ${index} / c}`)
    await page.evaluate(() => (globalThis as any).PL.showExportDialog((globalThis as any).PL.rootItem().getChildren()))
    await page.getByRole("radio", { name: format }).check()
    await page.locator(".previewWindow:focus").waitFor()
    await place.click({ position: { x: 5, y: 5 } })
    await outline.press("Control+c Escape")
    await dialog.waitFor({ state: "detached" })
    await outline.set("|")
    await outline.press("Control+v")
    await expect.poll(async () => (await outline.show()).replace("|", "")).toBe(`a{b ${index} / c}`)
  }
})

test("a formatted copy pastes back with formats, addresses and dates, also beside completed items", async () => {
  const link = '<a href="https://example.org/?a=1&amp;b=2">link</a>'
  const items = `a <b>b</b>{✓ <i>c</i> ${dateMarkup(new Date(2025, 0, 6))} // n <b>m</b>{${link}}} / ✓ d`
  await outline.set(items)
  await outline.page.evaluate(() => {
    const { PL } = globalThis as any
    return PL.showExportDialog(PL.rootItem().getChildren())
  })
  await outline.page.locator(".previewWindow:focus").waitFor()
  await outline.press("Control+c Escape")
  await outline.page.getByRole("dialog").waitFor({ state: "detached" })
  await outline.set("|")
  await outline.press("Control+v")
  await expect.poll(async () => (await outline.show()).replace("|", "")).toBe(items)
})

test("a formatted copy has the levels and a look of its own, and a file the same colours", async () => {
  await outline.set('a{b{c <span class="colored c-red">red</span>}}')
  await outline.page.evaluate(() => {
    const { PL } = globalThis as any
    return PL.showExportDialog(PL.rootItem().getChildren())
  })
  const copied = await outline.page.locator(".previewWindow:focus").evaluate(preview => {
    // The event brings its own data object, which can be read here after the handlers have filled
    // it.
    const clipboardData = new DataTransfer()
    preview.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true }))
    return [clipboardData.getData("text/plain"), clipboardData.getData("text/html")]
  })
  expect(copied).toEqual(["a\n\n- b\n  - c red\n", expect.stringContaining('style="color: #E02424">red<')])
  const [download] = await Promise.all([
    outline.page.waitForEvent("download"),
    outline.page.getByText("click to download").click(),
  ])
  // The copy carries its colour inline, while the file has it as a rule in its style sheet,
  // indented by the six blanks of the document template.
  expect(readFileSync(await download.path(), "utf8")).toMatch(/\n {6}\.c-red { color: #E02424; }\n {4}<\/style>/)
  await outline.press("Escape")
  await outline.page.getByRole("dialog").waitFor({ state: "detached" })
})

test("guide records hold every child", async () => {
  await outline.set("a // n{+ b{✓ c}} / d")
  await outline.page.evaluate(() => {
    const { PL } = Object.assign(globalThis as any, { USER_IS_PLORIN_DEV: true })
    return PL.showExportDialog(PL.rootItem().getChildren())
  })
  await outline.page.getByLabel("Guide JSON").check()
  // Fields that are undefined don't appear in JSON, so the expanded item "a" has no `collapsed`.
  // Items without children count as collapsed here. The records are compared as text, so the order
  // of their keys matters too.
  const closed = { metadata: {}, collapsed: true }
  const records = [
    { nm: "a", no: "n", metadata: {}, ch: [{ nm: "b", ...closed, ch: [{ nm: "c", ...closed }] }] },
    { nm: "d", ...closed },
  ]
  await expect.poll(() => outline.page.inputValue("textarea.previewWindow")).toBe(JSON.stringify(records, null, 2))
})
