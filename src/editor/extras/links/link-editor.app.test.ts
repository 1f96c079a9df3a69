/*
 * Drives the link editor, its hover chevron and link pasting with real keys and pointer moves in a
 * browser page, then compares the outline's text, links and caret with what is expected. All tests
 * share one page, opened once, so each sets its own outline first and has to leave no form open
 * and no changed window size behind. In the notation, "[" and "|" enclose a selection, and "|"
 * alone is the caret.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { checkKeys } from "../../../testing/app/key-case"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
  // The paste test writes to the clipboard from within the page.
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
})
afterAll(() => outline?.close())

const link = (text: string, href = "http://a.org") => `<a href="${href}">${text}</a>`
/**
 * The chevron's button has the same name; the role tells the two apart.
 */
const form = () => outline.page.getByRole("dialog", { name: "Edit link" })

// Each row holds a name, the outline before, the keys after Control+k, and the outline after. A
// new link starts in the Link field, an existing one in the Text field. From there Tab reaches
// Link, Cancel and Unlink in turn, so three Tabs and Enter unlink, and two cancel.
test.each([
  ["links a selection", "x [one| y", "'a.org' Enter", `x ${link("one")} |y`],
  ["leaves room for the next word", "x [one| y", "'a.org' Enter 'z'", `x ${link("one")} z| y`],
  ["leaves the caret where no blank follows", "x [one|, y", "'a.org' Enter 'z'", `x ${link("one")}z|, y`],
  ["stays in the line of a note", "x // [one|\ny", "'a.org' Enter 'z'", `x // ${link("one")}z|\ny`],
  ["keeps its formats", "x [o<b>n</b>e| y", "'a.org' Enter", `x ${link("o<b>n</b>e")} |y`],
  ["leaves the blank behind a selected word", "x [one |y", "'a.org' Enter", `x ${link("one")} |y`],
  ["changes the text", `x ${link("o|ne")} y`, "'a & b' Enter", `x ${link("a &amp; b")} |y`],
  ["changes the address", `x ${link("o|ne")} y`, "Tab 'https://b.org' Enter", `x ${link("one", "https://b.org")} |y`],
  ["unlinks", `x ${link("o|ne")} y`, "Tab Tab Tab Enter", "x one| y"],
  ["cancels", `x ${link("o|ne")} y`, "'two' Tab Tab Enter", `x ${link("one|")} y`],
  ["refuses blanks", "x [one| y", "'  ' Enter Escape", "x one| y"],
  ["refuses a script, which would hide the text", "x [one| y", "'javascript:1' Enter Escape", "x one| y"],
])("the link editor %s", async (_name, before, keys, after) => {
  await outline.set(before)
  await outline.press(`Control+k ${keys}`)
  await expect.poll(() => outline.show()).toBe(after)
  // Rows whose input is refused need Escape among their keys, as a refusal leaves the form open.
  expect(await form().count()).toBe(0)
  expect(await outline.mistakes()).toEqual([])
})

test("the link editor says what it refuses, and takes the whole address", async () => {
  await outline.set("x [one| y")
  // "a" has neither a scheme nor a dot, so withScheme leaves it alone and refusalOf turns it down.
  await outline.press("Control+k 'a' Enter")
  expect(await form().getByRole("alert").textContent()).toContain("whole address")
  // The refusal put the focus back in the Link field, so this completes "a" to "a.org". The alert
  // goes before Enter is pressed again, because the refusal is worked out anew at each change.
  await outline.press("'.org'")
  expect(await form().getByRole("alert").count()).toBe(0)
  await outline.press("Enter")
  await expect.poll(() => outline.show()).toBe(`x ${link("one")} |y`)
})

// Without the added scheme, "localhost:3000" would be read as an address with the scheme
// "localhost".
test.each(["localhost:3000", "127.0.0.1/a", "a.org:80", "a.org?b", "ä.org"])(
  "the link editor takes %s for a web address",
  async address => {
    await outline.set("x [one| y")
    await outline.press(`Control+k '${address}' Enter`)
    await expect.poll(() => outline.show()).toBe(`x ${link("one", `http://${address}`)} |y`)
  },
)

// The first has no scheme and is caught by its "@", the other two by their schemes.
test.each(["a@a.org", "mailto:a@a.org", "tel:1"])(
  "the link editor refuses %s, which outlines don't keep as a link",
  async address => {
    await outline.set("x [one| y")
    await outline.press(`Control+k '${address}' Enter`)
    expect(await form().getByRole("alert").textContent()).toContain("into the text")
    await outline.press("Escape")
  },
)

test("an address that the link editor would refuse stays when only the text is changed", async () => {
  // "odd" has no scheme, so it would be refused if typed. It passes here because the field still
  // holds the address that the link came with.
  await outline.set(`x ${link("o|ne", "odd")} y`)
  await outline.press("Control+k 'two' Enter")
  await expect.poll(() => outline.show()).toBe(`x ${link("two", "odd")} |y`)
})

test("the link editor shows its buttons at the window's lower edge too", async () => {
  const { page } = outline
  const apply = form().getByRole("button", { name: "Apply" })
  const open = async () => {
    await outline.set(`${"x / ".repeat(9)}[one|${" / x".repeat(30)}`)
    await outline.press("Control+k")
    return (await apply.boundingBox())!
  }
  // The window becomes only as high as the button's top was, so in its old place the button would
  // lie just past the lower edge.
  const height = Math.round((await open()).y)
  await outline.press("Escape")
  await page.setViewportSize({ width: 1000, height })
  const button = await open()
  expect(button.y + button.height).toBeLessThan(height)
  await outline.press("Escape")
  // Later tests use the same page.
  await page.setViewportSize({ width: 1000, height: 800 })
})

test("a selection that touches a link leaves the key to jump-to", async () => {
  // The selection begins exactly where the link ends, and that already counts as touching it.
  await outline.set(`${link("one")}[ y|`)
  await outline.press("Control+k")
  await outline.page.getByPlaceholder("Jump to...").waitFor()
  await outline.press("Escape")
  await outline.page.getByPlaceholder("Jump to...").waitFor({ state: "detached" })
})

test("the editor finds its link again after another device has edited the item", async () => {
  await outline.set(`x ${link("o|ne")} y`)
  await outline.served()
  const { id } = (await outline.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren[0]
  await outline.press("Control+k 'two'")
  // "one" moves from offset 2 to 11. The old offset no longer fits, so the span looks for its text
  // and accepts the place because "one" occurs there just once.
  await outline.client.push([["edit", { projectid: id, name: `more words ${link("one")} y` }]])
  await outline.page.getByText("more words").waitFor()
  await outline.press("Enter")
  expect(await outline.show()).toBe(`more words ${link("two")} |y`)
})

// The form has five stops: two fields and three buttons. Five Tabs make a full round and five back
// undo it, so the focus ends in the Link field.
test.each([
  [
    "Tab goes round inside",
    async () => outline.press("Tab Tab Tab Tab Tab Shift+Tab Shift+Tab Shift+Tab Shift+Tab Shift+Tab"),
  ],
  [
    "another device moves the item",
    async () => {
      const id = await outline.id("x one y")
      await outline.client.push([["move", { projectid: id, parentid: await outline.id("p"), priority: 0 }]])
      await outline.page.locator(".project .project .content", { hasText: "x one y" }).waitFor()
    },
  ],
])("the editor keeps what is typed when %s", async (_name, disturb) => {
  await outline.set("x [one| y / p{q}")
  await outline.served()
  await outline.press("Control+k 'a.o'")
  await disturb()
  // Coming back to the field by Tab selects its content; End keeps "rg" from replacing "a.o".
  await outline.press("End 'rg' Enter")
  expect(await outline.show()).toContain(`x ${link("one")} |y`)
})

test("a hovered link shows a chevron, which opens the editor by a press or by Tab", async () => {
  await outline.set(`x / ${link("one")} y|`)
  const teaser = outline.page.getByRole("button", { name: "Edit link" })
  for (const open of [() => teaser.click(), () => outline.press("Tab")]) {
    await outline.page.hover(".contentLink")
    await teaser.waitFor()
    await open()
    expect(await form().getByLabel("Link").inputValue()).toBe("http://a.org")
    await outline.press("Escape")
    // Takes the pointer off the link, so that the next round hovers it afresh.
    await outline.page.mouse.move(0, 700)
  }
  // The caret began behind "y"; closing the form puts it at the end of the link.
  expect(await outline.show()).toBe(`x / ${link("one|")} y`)
})

test("typing closes the chevron of a link that the pointer rests on, and Tab indents", async () => {
  await outline.set(`a / b| / ${link("one")}`)
  await outline.page.hover(".contentLink")
  await outline.page.getByRole("button", { name: "Edit link" }).waitFor()
  await outline.press("'c' Tab")
  // Had the chevron stayed, Tab would have opened the form instead of indenting.
  expect(await outline.show()).toBe(`a{bc|} / ${link("one")}`)
})

test("a pasted address links the selection, and an item's address brings its name once", async () => {
  const copy = (text: string) => outline.page.evaluate(text => navigator.clipboard.writeText(text), text)
  await copy(" a.org ")
  await checkKeys(outline, { before: "x [one| y", keys: "Control+v", after: `x ${link("one|")} y` })

  await outline.set("target / see |")
  // An item's address carries the last 12 characters of its id.
  const path = `/#/${(await outline.id("target")).slice(-12)}`
  await copy(outline.client.address + path)
  await outline.press("Control+v")
  // The whole address was copied, but the link keeps only the path, without the host.
  expect(await outline.show()).toContain(` / see ${link("target|", path)}`)
  // With "x" selected the same address links that text and doesn't bring the name again.
  await outline.press("' x' Shift+ArrowLeft Control+v")
  expect(await outline.show()).toContain(` / see ${link("target", path)} ${link("x|", path)}`)
  // The caret stands at the end of a link to the item, so the key zooms into it and the page's
  // title changes.
  await outline.press("Alt+Enter")
  await expect.poll(() => outline.page.title()).toContain("target")
})

test("an address that ends a text is a link as soon as the text is left", async () => {
  await outline.set("|")
  await outline.press("'see a.org' Enter")
  await outline.page.locator("a.contentLink", { hasText: "a.org" }).hover()
  expect(await outline.mistakes()).toEqual([])
})
