/*
 * Runs scripts against a real page and compares the outline before and after, written in a short
 * text notation. The tests share one page, so each sets its own outline first where it needs one.
 * Scripts reach items by the first letter of their names: `run` walks the tree from the root, and
 * the first item met with a letter keeps it.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { type OutlinePage, openOutline } from "../../../testing/app/outline-page"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
// The page is missing if opening it failed, and the closing shouldn't add a second error to that.
afterAll(() => outline?.close())

/** Runs a script in which the items' one-letter names are their `Item`s. */
const run = (script: string) =>
  outline.page.evaluate(`(async () => {
    const items = {}
    for (const waiting = [PL.rootItem()]; waiting.length; ) {
      const item = waiting.pop()
      items[item.getName()[0]] ??= item
      waiting.push(...item.getChildren())
    }
    const { a, b, c } = items
    return (${script})
  })()`)

// In the notation, braces hold children, a slash parts siblings and two slashes start the note. A
// plus marks a collapsed item, a check mark a completed one, a star a selected one, an at sign the
// zoomed one, and a bar is the caret.
test.each([
  ["a{b}", "PL.createItem(a, 99).getPriority()", "a{b / |}"],
  ["+ a{b / c}", "PL.deleteItem(b)", "+ a{c}"],
  ["+ a{b}", "PL.duplicateItem(b).getName()", "+ a{b / b #copy}"],
  ["a", "(PL.setItemName(a, '<b>x</b>'), PL.setItemNote(a, 'y'))", "<b>x</b> // y"],
  ["a / b / c", "PL.moveItems([a, b], c, 0)", "+ c{a / b}"],
  [
    "a / b",
    "(await PL.editGroup(async () => { PL.setItemName(a, 'x'); await 0; PL.deleteItem(b) }), PL.undo())",
    "a / b",
  ],
  ["a", "PL.completeItem(a)", "✓ a"],
  ["+ a{b} / c{x}", "(await PL.expandItem(a), PL.collapseItem(c))", "a{b} / + c{x}"],
  ["a / b", "PL.setSelection([b])", "a / * b"],
  ["a", "(PL.editItemName(a), PL.insertText('x'))", "ax|"],
  ["a // n", "PL.editItemNote(a)", "a // n|"],
  ["a|x", "$('.content:focus').setCaret($('.content:focus').getCaret().end + 1)", "ax|"],
  ["a|x", "$('.content:focus').setCaret($('<b>two</b><i></i>').length)", "ax|"],
  ["a{b}", "PL.zoomIn(a)", "@ a{|b}"],
  ["@ a{b}", "(await PL.zoomOut(), PL.zoomOut())", "|a{b}"],
])("%s: %s", async (before, script, after) => {
  await outline.set(before)
  await run(script)
  const shown = await outline.show()
  // The caret counts only in cases that expect one. For the others its bar is taken out, so they
  // don't depend on where the focus ended up.
  expect(after.includes("|") ? shown : shown.replace("|", "")).toBe(after)
})

test("adds to a text that is still being typed", async () => {
  await outline.set("a|")
  await outline.press("'bc'")
  // Reading without the typed letters would give "a!" here. The caret also has to stay behind what
  // was typed, not jump to the end.
  await run("PL.setItemName(a, PL.focusedItem().getName() + '!')")
  expect(await outline.show()).toBe("abc|!")
})

test("searches while items are selected, too", async () => {
  await outline.set("a / b")
  await run("(PL.setSelection([a]), PL.search('word'))")
  // The search is only scheduled by the call, so the query is polled until it arrives.
  await expect.poll(() => run("PL.currentSearchQuery()")).toBe("word")
  // The page is shared, and a search left open would carry over into the next tests.
  await run("PL.clearSearch()")
})

test("reads items", async () => {
  await outline.set("a &amp; #tag{✓ b // @you / c}")
  const read = `[a.getNameInPlainText(), PL.getItemTags(a), PL.getItemNoteTags(b), b.getParent().equals(a),
    b.getNextVisibleSibling().getName(), a.getNumDescendants(), a.isEmbedded(), c.getCompletedDate(),
    b.getCompletedDate() instanceof Date, PL.getItemById(PL.shortIdToId(c.getId().slice(-12))).equals(c)]`
  // The index counts in the plain text "a & #tag", where the escaped ampersand is a single
  // character.
  const tags = [[{ index: 4, tag: "#tag" }], [{ index: 0, tag: "@you" }]]
  expect(await run(read)).toEqual(["a & #tag", ...tags, true, "c", 2, false, null, true, true])
})

test("reaches an item that stands too far down to have a row", async () => {
  await outline.set(`${"x / ".repeat(2000)}a`)
  // Makes sure that the item really has no row, or the edit below would prove nothing.
  expect(await run("a.getElement()")).toBeNull()
  await run("(PL.editItemName(a), PL.insertText('!'))")
  expect(await outline.show()).toMatch(/x \/ a!\|$/)
})

test("a tree has the methods that only scripts call", async () => {
  await outline.set("a")
  // The comparison with `a.data` is made inside the page, because results are serialized on their
  // way back and lose their identity.
  const read = `(tree => [tree.getIsDefunct(), tree.contentsAreVisible(), tree.currentlySkippingPushPolls("other"),
    tree.findItemByProjectIdGlobally(a.getId()) === a.data,
    tree.parseItemDataIntoInitializationDataFormat(a.data).nm, tree.getTreeId(), tree.getName(), tree.getNote(),
    tree.buildInfoFromTree().ch])(getMainProjectTree())`
  // The last value is empty although the tree holds an item: buildInfoFromTree leaves out the
  // children.
  expect(await run(read)).toEqual([false, true, true, true, "a", "main", "Home", "", []])
})

test("an older name warns once, and works", async () => {
  const script = `(() => {
    const [warn, warnings] = [console.warn, []]
    console.warn = text => warnings.push(text)
    const pages = getActivePage().length + getActivePage().length
    console.warn = warn
    return [pages, warnings]
  })()`
  const warning =
    "getActivePage is deprecated and will be removed soon. Please contact support if you need a replacement for this function."
  expect(await run(script)).toEqual([2, [warning]])
})
