/*
 * Lets a second client change rows on the service while a browser page has the caret, a selection,
 * a composition or a dialog in them, and checks where the next keys write. Tests share one page,
 * so they first replace its rows with their own. Then they let the service catch up, push
 * operations through the client, wait until the page or its model has them, press keys, and
 * compare the outline, where a bar marks the caret. Where the order of writing matters, the page's
 * exchanges are held in a route, or the page goes offline, until the other change has been pushed.
 */
import type { Route } from "playwright"
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { describeSeen } from "../src/doc/rules/seen-texts"
import type { PushPollResponse } from "../src/doc/sync/exchange/types"
import { generateGuid } from "../src/org/util/guid"
import { grab, nameOf } from "../src/testing/app/mouse"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"
import { readOutline } from "../src/testing/app/outline-text"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
  // The tests fill the clipboard from within the page and paste with real keys, which the browser
  // may refuse without these grants.
  await outline.context.grantPermissions(["clipboard-read", "clipboard-write"])
})
afterAll(() => outline?.close())

/**
 * Gives the drawn names as a flat list from top to bottom: depth doesn't show, an item and its
 * open mirror both count, and the outermost project's own name is left out because the selector
 * asks for a project inside another.
 */
const names = () => outline.page.locator(".project .project > .name > .content").allTextContents()

async function paste(text: string) {
  // The text is handed over as an argument because the function runs in the browser, where
  // variables of the test don't exist.
  await outline.page.evaluate(text => navigator.clipboard.writeText(text), text)
  await outline.press("Control+v")
}

describe("typing goes on", () => {
  /** Does "move b a" or "delete b, delete c" on another device, and waits until the page has drawn it. */
  async function elsewhere(commands: string) {
    // The other client can only move or delete rows that the service knows, so what the test has
    // just set must arrive there first.
    await outline.served()
    const operations: [string, object][] = []
    for (const command of commands.split(", ")) {
      const [type, item, parent] = command.split(" ") as [string, string, string?]
      // "move b a" becomes a move with a's id as parentid, and priority 9 puts b behind the few
      // children there. "delete b" has no third word, so place is undefined and spreading it adds
      // nothing.
      const place = parent && { parentid: await outline.id(parent), priority: 9 }
      operations.push([type, { projectid: await outline.id(item), ...place }])
    }
    // The new name of z closes the batch, so a page that draws "heard" has been given the moves
    // and deletions before it, too. Rows set for this helper therefore need a z.
    await outline.client.push([...operations, ["edit", { projectid: await outline.id("z"), name: "heard" }]])
    await expect.poll(() => outline.client.show()).toContain("heard")
    await expect.poll(() => outline.show()).toContain("heard")
  }

  // The columns are the rows before, the command, and the rows after "!" was typed. A row that was
  // moved keeps the caret at its letter, and closed parents, marked with a plus, open to show it.
  // A row that is gone gets a new one in its place: with b and c deleted from "a / b / c| / d",
  // the "!" stands between a and d, not in either of them.
  test.each([
    ["under an item without children", "a / b|c / z", "move bc a", "a{b!|c} / heard"],
    ["under several closed items", "+ a{+ d{e}} / b // n|o / z", "move b d", "a{d{e / b // n!|o}} / heard"],
    ["when the parent is moved", "+ a{d} / e{b|} / z", "move e a", "a{d / e{b!|}} / heard"],
    ["in place of a deleted row", "a{c{d}} / b| / z", "delete b", "a{c{d}} / !| / heard"],
    ["in place of the last of several deleted rows", "a / b / c| / d / z", "delete b, delete c", "a / !| / d / heard"],
    ["in place of a deleted parent", "a{b|} / c / z", "delete a", "!| / c / heard"],
    ["in place of a row that has left the page", "a / @ p{c / b|} / z", "move b a", "+ a{b} / @ p{c / !|} / heard"],
    ["at home when the page is deleted", "a / @ p{b|} / z", "delete p", "!| / a / heard"],
  ])("%s", async (_name, before, command, after) => {
    await outline.set(before)
    await elsewhere(command)
    await outline.press("'!'")
    expect(await outline.show()).toBe(after)
    expect(await outline.mistakes()).toEqual([])
  })

  // The candidates are what the composition shows in turn, the choice is what it ends with. An
  // empty list commits the sign directly, and a word that shrinks to nothing must not leave an
  // empty row behind.
  test.each([
    ["a word", ["に", "にほ"], "日本", "a / 日本| / heard"],
    ["a sign without a composition", [], "é", "a / é| / heard"],
    ["a word that is given up", ["に", ""], undefined, "a| / heard"],
  ])("in place of a deleted row by an input method: %s", async (_name, candidates, choice, after) => {
    await outline.set("a / b| / z")
    await elsewhere("delete b")
    await outline.compose(candidates, choice)
    expect(await outline.show()).toBe(after)
    expect(await outline.mistakes()).toEqual([])
    // Undo may take back the user's own row, but must not bring back b, which somebody else
    // deleted. Where the word was given up there is nothing to take back, and the rows stay as
    // they are.
    await outline.press("Control+z Control+z")
    expect(await outline.show()).toBe("a| / heard")
  })

  test("in place of a deleted row by a keyboard that composes the word above, too", async () => {
    await outline.set("a / b| / z")
    await elsewhere("delete b")
    const session = await outline.devtools()
    // The keyboard takes the "a" above for the beginning of its word: it replaces letters 0 to 1
    // and sends "axy". Just the "xy" is new, so "a" has to stay alone in its row and the new row
    // gets the rest.
    const word = { text: "axy", selectionStart: 3, selectionEnd: 3, replacementStart: 0, replacementEnd: 1 }
    await session.send("Input.imeSetComposition", word)
    await session.send("Input.insertText", { text: "axy" })
    expect(await outline.show()).toBe("a / xy| / heard")
  })

  test("a word that was being composed in a deleted row is in the trash with it", async () => {
    await outline.set("a / b| / z")
    await outline.served()
    // Without a choice the composition stays open, so "bxy" stands in the row though the word
    // isn't finished. The deletion below finds the row by this name.
    await outline.compose(["xy"])
    await elsewhere("delete bxy")
    await outline.served()
    const trash = `${outline.client.address}/trash/contents/${Date.now() * 2}/0/`
    const reply = await outline.context.request.get(trash, { headers: { "X-Requested-With": "XMLHttpRequest" } })
    expect((await reply.json()).deleted_nodes).toContainEqual(expect.objectContaining({ name: "bxy" }))
  })

  // Each case brings the page into a state that hangs on row b before b vanishes. The keys
  // afterwards must not hit a neighbour: Delete may remove neither a nor the renamed z, and Escape
  // first ends the choice that was open.
  test.each([
    ["it was selected", "Shift+ArrowDown", "'!'", "a / !| / heard"],
    ["it was about to be deleted here, too", "Shift+ArrowDown", "Delete '!'", "a / !| / heard"],
    ["its menu was open", "Shift+F10", "'!'", "a / !| / heard"],
    ["its new place was being chosen", "Alt+Control+m", "Escape '!'", "a / !| / heard"],
    ["its colour was being chosen", "Alt+Control+h", "Escape '!'", "a / !| / heard"],
  ])("beside a row that is deleted while %s", async (_name, open, keys, after) => {
    await outline.set("a / b| / z")
    await outline.press(open)
    await elsewhere("delete b")
    await outline.press(keys)
    await expect.poll(() => outline.show()).toBe(after)
    expect(await outline.mistakes()).toEqual([])
  })

  // Not every key starts a new row. Control alone writes nothing and must not use up the place,
  // while two Backspaces must neither create a row nor eat the "a" above. The shortcut acts on a,
  // so its copy appears below with the caret in front of it.
  test.each([
    ["a modifier that is pressed alone", "Control '!'", "a / !| / heard"],
    ["a paste", "Control+v", "a / !| / heard"],
    ["keys that were deleting its text", "Backspace Backspace", "a| / heard"],
    ["a shortcut, which means the row that has the caret", "Alt+Shift+d '!'", "a / !|a #copy / heard"],
  ])("beside a deleted row, after %s", async (_name, keys, after) => {
    await outline.page.evaluate(() => navigator.clipboard.writeText("!"))
    await outline.set("a / b| / z")
    await elsewhere("delete b")
    await outline.press(keys)
    expect(await outline.show()).toBe(after)
  })

  test.each([
    ["typed", () => outline.press("' mine'")],
    ["composed", () => outline.compose([" m", " min"], " mine")],
  ])("in a text that others go on with: words that are %s", async (_name, write) => {
    await outline.set("row| here / z")
    await outline.served()
    const name = "All: row here, they say"
    const projectid = await outline.id("row here")
    // Others' words come between the letters, and show at the latest when the caret leaves.
    const session = await outline.devtools()
    // The composition is opened through the browser's own protocol and left open, so that the
    // other edit arrives in the middle of a word.
    await session.send("Input.imeSetComposition", { text: " by", selectionStart: 3, selectionEnd: 3 })
    await outline.client.push([["edit", { projectid, name }]])
    // A fixed pause instead of a poll, because the page needn't draw the others' words while the
    // composition lasts, so there may be nothing to wait for.
    await outline.pause(1500)
    await session.send("Input.insertText", { text: " by" })
    await write()
    // " by" and " mine" were both written behind "row", which the edit has moved five letters to
    // the right by putting "All: " in front. Neither may land at the old offset, nor may the edit,
    // which knew nothing of them, erase them.
    expect(await outline.served()).toBe("All: row by mine here, they say / z")
    await outline.press("'!'")
    expect(await outline.show()).toBe("All: row by mine!| here, they say / z")
    await outline.press("ArrowDown")
    expect(await outline.mistakes()).toEqual([])
  })

  test("in place of what was selected, and of nothing that others write in front of it", async () => {
    await outline.set("buy |milk today / z")
    await outline.served()
    const projectid = await outline.id("buy milk today")
    await outline.press("Control+Shift+ArrowRight")
    // In every round the new letters end exactly where the selection of "milk" begins, the place
    // where it could most easily take them in. "fresh cold " has to survive when "tea" replaces
    // the selection.
    for (const text of ["fre", "fresh ", "fresh co", "fresh cold "]) {
      await outline.client.push([["edit", { projectid, name: `buy ${text}milk today` }]])
      await expect.poll(names).toContain(`buy ${text}milk today`)
    }
    await outline.press("'tea'")
    expect(await outline.show()).toBe("buy fresh cold tea| today / z")
  })

  // The new row holds just what was written here: " five" behind "one", then " six", make "five
  // six", without the deleted "one" and without the space in front. What was begun in a note
  // becomes the name of the new row.
  test.each([
    ["behind a text", "a / one| / z", "' five'", "' six'", "a / five six| / z"],
    ["within a text", "a / one |two / z", "'five '", "'six'", "a / five six| / z"],
    ["in an empty row", "a / | / z", "'five s'", "'ix'", "a / five six| / z"],
    ["in a note", "a / one // two| more / z", "' five'", "' six'", "a / five six| / z"],
  ])(
    "in a new row, with what was written %s that others deleted meanwhile",
    async (_name, before, begin, goOn, after) => {
      await outline.set(before)
      await outline.served()
      // The id comes from the service's data by position, as the name of the second row differs
      // from case to case and is empty in one.
      const { rootProjectChildren } = (await outline.client.data()).projectTreeData.mainProjectTreeInfo
      const held: Route[] = []
      // Requests are collected and not answered, so the first words can't be saved before the
      // deletion. The other client's push doesn't pass through this route.
      await outline.page.route("**/push_and_poll", route => void held.push(route))
      await outline.press(begin)
      await outline.client.push([["delete", { projectid: rootProjectChildren[1].id }]])
      await expect.poll(() => held.length).toBeGreaterThan(0)
      // The page's words now reach a service that has already deleted their row. The route is
      // removed afterwards so that later exchanges run freely.
      for (const route of held) await route.continue()
      await outline.page.unroute("**/push_and_poll")
      // The row has to be gone from the page before typing goes on, or the second half would still
      // be written into the old one.
      await expect.poll(names).toEqual(["a", "z"])
      await outline.press(goOn)
      expect(await outline.show()).toBe(after)
      expect(await outline.mistakes()).toEqual([])
    },
  )

  // The keys run at offsets that "All: " has shifted. Enter must split behind "my", not five
  // letters earlier; Home must go in front of "All", so that Backspace joins the whole text to a;
  // Delete at the end must join z.
  test.each([
    ["Enter", "a / All: row my / | / z"],
    ["ArrowLeft Enter", "a / All: row m / |y / z"],
    ["Home Backspace", "a|All: row my / z"],
    ["Delete", "a / All: row my|z"],
  ])("after %s, with what others have written in the text while a word was being composed", async (keys, after) => {
    await outline.set("a / row| / z")
    await outline.served()
    // Tells which text the other client had before its edit: none of the first letters and the
    // last 3 were kept, and nothing stood between them. "row" turned into "All: row" is thus a
    // pure insertion.
    const seen = { name: { start: 0, end: 3, text: "" } }
    const projectid = await outline.id("row")
    await outline.compose([" m"])
    await outline.client.push([["edit", { projectid, name: "All: row", seen }]])
    // Asks the page's model instead of the drawn row, which may lack the others' words as long as
    // the composition is open.
    await outline.page.waitForFunction(() => (globalThis as any).ioc("item").root.children[1].name.includes("All"))
    await outline.compose([], " my")
    await outline.press(keys)
    expect(await outline.show()).toBe(after)
    expect(await outline.mistakes()).toEqual([])
  })

  test.each([
    ["is typing", () => {}, () => outline.press("' once,'")],
    ["types during a composition", () => outline.compose([" on"]), () => outline.compose([], " once,")],
  ])("beside an address that somebody else %s, which stays text", async (_name, begin, goOn) => {
    await outline.set("at| / z")
    await outline.served()
    const projectid = await outline.id("at")
    await begin()
    await outline.client.push([["edit", { projectid, name: "at https://tra" }]])
    await outline.page.waitForFunction(() => (globalThis as any).ioc("item").root.children[0].name.includes("tra"))
    await goOn()
    await outline.press("' see b.org or c.org' ArrowDown")
    // The user's two addresses are drawn as links, the unfinished one isn't. What is saved
    // differs: b.org, behind which a space was typed, is stored as a link, while c.org stays plain
    // text.
    await expect.poll(() => outline.page.locator(".page .contentLink").allTextContents()).toEqual(["b.org", "c.org"])
    expect(await outline.served()).toBe('at once, see <a href="http://b.org">b.org</a> or c.org https://tra / z')
  })

  test("in the row with which others have joined its own, with all that was written there", async () => {
    await outline.set("a / one| / more / z")
    await outline.served()
    const [projectid, below] = [await outline.id("one"), await outline.id("more")]
    const held: Route[] = []
    await outline.page.route("**/push_and_poll", route => void held.push(route))
    await outline.press("' tw'")
    // A join is an edit of the lower row plus the deletion of the upper one. The texts of both
    // before the join go along, which shows where the seam is: the " tw" that was still held
    // belongs between "one" and "more".
    const join: [string, object][] = [
      ["edit", { projectid: below, name: "onemore" }],
      ["delete", { projectid, joined: { name: "one", below: "more" } }],
    ]
    await outline.client.push(join)
    await expect.poll(() => held.length).toBeGreaterThan(0)
    for (const route of held) await route.continue()
    await outline.page.unroute("**/push_and_poll")
    await expect.poll(names).toEqual(["a", "one twmore", "z"])
    // The caret has followed its letters into the other row and stands behind "tw", so "o "
    // completes the word there.
    await outline.press("'o '")
    expect(await outline.show()).toBe("a / one two |more / z")
    expect(await outline.served()).toBe("a / one two more / z")
  })

  test("in the row that gets the caret when the menu's entry has deleted its own", async () => {
    await outline.set("a / b| / z")
    await outline.press("Shift+F10")
    // The keys must not be pressed before the menu shows its entries, or they would go to the
    // outline.
    await outline.page.getByRole("menuitem", { name: "Delete" }).waitFor()
    await outline.press("ArrowUp Enter '!'")
    // Here the user deleted the row himself, so no row is made in its place: the caret goes to the
    // end of a, and so does the sign.
    expect(await outline.show()).toBe("a!| / z")
  })

  test("in a dialog, though what was selected behind it is gone", async () => {
    await outline.set("a / b| / z")
    await outline.press("Shift+ArrowDown")
    await outline.page.evaluate(() => (globalThis as any).ioc("dialogs").showAlert("text", "Title"))
    // Waits for the focus, not just for the dialog, since the outline would otherwise still get
    // the keys.
    await outline.page.locator("[role=dialog]:focus-within").waitFor()
    await elsewhere("delete b")
    await outline.press("'!'")
    // No row was made for the sign and the outline shows no caret, because the dialog had the keys
    // although b was selected behind it.
    expect(await outline.show()).toBe("a / heard")
    await outline.press("Escape")
    // The next test uses the same page and mustn't find the dialog still on top of it.
    await outline.page.getByRole("dialog").waitFor({ state: "detached" })
  })

  test("as one step of undo, however often others write meanwhile", async () => {
    let isInOneGo = false
    // One step of undo is only expected when the typing didn't falter. An attempt for which
    // typeInOneGo gives false is dropped, and the test begins again with fresh rows.
    while (!isInOneGo) {
      await outline.set("a| / z")
      await outline.served()
      const projectid = await outline.id("z")
      // Deliberately not awaited here: the three edits below are to arrive while the letters are
      // still being typed. The short polling interval helps them fit in.
      const typing = outline.typeInOneGo(" sentence that is written in one go")
      for (const name of ["one", "two", "three"]) {
        await outline.client.push([["edit", { projectid, name }]])
        await expect.poll(names, { interval: 20 }).toContain(name)
      }
      isInOneGo = await typing
    }
    expect(await outline.show()).toBe("a sentence that is written in one go| / three")
    await outline.press("Control+z")
    expect(await outline.show()).toBe("a| / three")
  })

  test("in a new row, and undo takes back the split alone, though a letter there was deleted again at once", async () => {
    await outline.set("one| two / z")
    await outline.served()
    const projectid = await outline.id("z")
    await outline.press("'s'")
    await outline.client.push([["edit", { projectid, name: "heard" }]])
    await expect.poll(names, { interval: 10 }).toContain("heard")
    // The edit of z came between the "s" and these keys. One undo has to take back the split, with
    // the "x" and its deletion, yet leave the "s", which was typed before.
    await outline.press("Enter 'x' Backspace")
    expect(await outline.show()).toBe("ones / | two / heard")
    await outline.press("Control+z")
    expect(await outline.show()).toBe("ones| two / heard")
  })

  // Undo must put the caret at its letter, not at the old number. In the first case it stood at
  // offset 7, behind "one two"; once " mine" is gone from "All: one two mine", the same letter
  // ends at 12. The "All: " of the others stays in each case.
  test.each([
    ["takes back words", "one two| / z", "' mine'", "Control+z", "one two mine", "All: one two| / z"],
    ["writes words again", "one two| / z", "' mine' Control+z", "Control+y", "one two", "All: one two mine| / z"],
    ["takes back a move", "p{x} / one| two / z", "Tab", "Control+z", "one two", "p{x} / All: one| two / z"],
  ])(
    "at its letter in a text that others have changed, after undo %s",
    async (_name, before, act, undo, name, after) => {
      await outline.set(before)
      await outline.press(act)
      await outline.served()
      await outline.client.push([["edit", { projectid: await outline.id(name), name: `All: ${name}` }]])
      await expect.poll(names).toContain(`All: ${name}`)
      await outline.press(undo)
      expect(await outline.show()).toBe(after)
    },
  )

  const chooseFromMenu = async (entry: string) => {
    // The menu button is looked for while the pointer is over b. The dialog must be open before
    // the caller lets b be deleted, or the case wouldn't be tested.
    await nameOf(outline.page, "b").hover()
    await outline.page.locator(".itemMenu").click()
    await outline.page.getByRole("menuitem", { name: entry }).click()
    await outline.page.getByRole("dialog").waitFor()
  }
  // The case of sharing has no Escape, so its dialog must have given the keys back to the outline
  // once b is gone. The export dialog is closed by hand.
  test.each([
    ["shared", () => chooseFromMenu("Share"), "'!'"],
    ["exported", () => chooseFromMenu("Export"), "Escape '!'"],
    ["dragged", () => grab(outline.page, "b"), "'!'"],
  ])("beside a row that is deleted while it is being %s", async (_name, begin, keys) => {
    await outline.set("a / b| / z")
    await begin()
    await elsewhere("delete b")
    await outline.press(keys)
    // Ends the drag that grab() began. In the other two cases no button is held.
    await outline.page.mouse.up()
    await expect.poll(() => outline.show()).toBe("a / !| / heard")
    await outline.page.getByRole("dialog").waitFor({ state: "detached" })
  })

  test("inside a mirror", async () => {
    await outline.set("| / + list{a / b} / z")
    await paste(`/mirror/${await outline.id("list")}`)
    await outline.press("Control+ArrowDown")
    await expect.poll(names).toEqual(["list", "a", "b", "list", "z"])
    // The text is found once, as only the mirror was opened and the original below it is still
    // closed.
    await outline.page.getByText("b", { exact: true }).click()
    await outline.press("End")
    await elsewhere("move b a")
    await outline.press("'!'")
    // The names come without depth, so this shows that b kept its caret inside the mirror and that
    // the original stayed closed.
    expect(await names()).toEqual(["list", "a", "b!", "list", "heard"])
  })

  test("at home when the page was of an item inside a mirror, whose original is deleted", async () => {
    await outline.set("| / + list{a{b}} / z")
    await paste(`/mirror/${await outline.id("list")}`)
    await outline.press("Control+ArrowDown")
    await expect.poll(names).toEqual(["list", "a", "b", "list", "z"])
    await outline.page.getByText("a", { exact: true }).click()
    await outline.press("Alt+ArrowRight")
    await expect.poll(names).toEqual(["b"])
    await elsewhere("delete a")
    await outline.press("'!'")
    // The page of a can't go on without a, so the outline is home again, with a new first row for
    // the sign. Both lists have lost their child.
    await expect.poll(names).toEqual(["!", "list", "list", "heard"])
  })
})

// The last column is the whole text after the menu has closed. Escape leaves the typed sign, and
// Enter replaces just the command or the beginning of the tag: "#ol" becomes "#old ", which the
// note of z offers. "fresh" must survive all of this.
test.each([
  ["' @'", "Escape", "buy fresh milk @"],
  ["' /'", "Escape", "buy fresh milk /"],
  ["' /mirror'", "Enter", "buy fresh milk "],
  ["' @'", "", "buy fresh milk @"],
  ["' #ol'", "Enter", "buy fresh milk #old "],
])("others' words stay in a text where %s has opened a menu, after %j", async (typed, key, after) => {
  await outline.set("buy milk| / z // #old")
  await outline.press(typed)
  await outline.page.locator(".suggestMenu, .autocompleteList .menuItem").waitFor()
  await outline.served()
  const [{ id: projectid, nm }] = (await outline.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren
  const name = nm.replace("milk", "fresh milk")
  // The page may save what was typed in this very moment.
  await outline.client.push([["edit", { projectid, name, seen: { name: describeSeen(nm, name) } }]])
  await expect.poll(() => outline.show()).toContain("fresh")
  // An empty key stands for closing the menu by a click into another row.
  if (key) await outline.press(key)
  else await nameOf(outline.page, "z").locator("> .content").click()
  expect(await outline.served()).toBe(`${after} / z // #old`)
  expect(await outline.mistakes()).toEqual([])
})

// The others split the text into a new row above and the rest. In the second case the user made
// "one two " and "three" of it, the others "one " and "two three". Together that is "one ", "two "
// and "three", with no word twice. At the same place nothing is left for the user's upper row,
// which stays empty.
test.each([
  ["at the same place", "one ", "two three", "one  /  / |two three / z"],
  ["further up", "one ", "two three", "one  / two  / |three / z"],
])("words stand once in a text that others have split %s", async (_name, above, rest, after) => {
  // The caret before Enter is derived from the expected rows: it stands in front of the same word
  // there as here.
  await outline.set(after.includes("|two") ? "one |two three / z" : "one two |three / z")
  await outline.served()
  const held: Route[] = []
  await outline.page.route("**/push_and_poll", route => void held.push(route))
  await outline.press("Enter")
  const [{ id: projectid }] = (await outline.client.data()).projectTreeData.mainProjectTreeInfo.rootProjectChildren
  const project_trees = JSON.stringify([{ id: generateGuid(), nm: above }])
  await outline.client.push([
    ["bulk_create", { parentid: "None", starting_priority: 0, project_trees }],
    ["edit", { projectid, name: rest }],
  ])
  // The user's split must have been sent, but not answered, when the others' split is already at
  // the service.
  await expect.poll(() => held.length).toBeGreaterThan(0)
  for (const route of held) await route.continue()
  await outline.page.unroute("**/push_and_poll")
  expect(await outline.served()).toBe(after.replace("|", ""))
  expect(await outline.show()).toBe(after)
  await outline.press("Control+z")
  // Taking back one split would tear up the other one, so undo is refused with a message and
  // changes nothing.
  await outline.page.getByText("This can't be undone").waitFor()
  expect(await outline.show()).toBe(after)
})

test("the user hears where his word is that another one has replaced, whichever page wrote first", async () => {
  // The other client had "buy pasta" before it: the first 4 letters were kept, none at the end,
  // and "pasta" was replaced. It hasn't seen "rice", which is already saved, so its "bread"
  // replaces a word it didn't know of.
  const seen = { name: { start: 4, end: 0, text: "pasta" } }
  await outline.set("buy pasta| / z")
  await outline.press("Control+Shift+ArrowLeft 'rice'")
  await outline.served()
  const projectid = await outline.id("buy rice")
  await outline.client.push([["edit", { projectid, name: "buy bread", seen }]])
  await outline.page.getByText("What you wrote is in the trash.").waitFor()

  // Now the order is reversed: the page writes "cheese" offline while "milk" reaches the service.
  // When the page is back its word comes last and stands, so the message speaks of the other text.
  await outline.context.setOffline(true)
  await outline.press("End Control+Shift+ArrowLeft 'cheese'")
  await outline.client.push([["edit", { projectid, name: "buy milk" }]])
  await outline.context.setOffline(false)
  await outline.page.getByText("The other text is in the trash.").waitFor()
  expect(await outline.show()).toBe("buy cheese| / z")
})

test.each([
  ["undeleted", false, false],
  ["undeleted after a reload", true, false],
  ["created anew", false, true],
  ["created anew after a reload", true, true],
])("a hidden mirror comes back when its original is %s", async (_name, reloads, isNew) => {
  await outline.set("p{q{| / r}} / o{x}")
  const [parentid, projectid] = [await outline.id("o"), await outline.id("x")]
  // The mirror goes into the empty row inside q, far from its original in o, so that both places
  // must be checked when x vanishes and returns.
  await paste(`/mirror/${projectid}`)
  await expect.poll(names).toEqual(["p", "q", "x", "r", "o", "x"])
  await outline.served()
  await outline.client.push([["delete", { projectid }]])
  await expect.poll(names).toEqual(["p", "q", "r", "o"])
  // After a reload the page can't rely on what it remembered of the mirror before.
  if (reloads) await outline.reload()
  // Creating x anew uses its old id, by which the mirror still finds it.
  const project_trees = JSON.stringify([{ id: projectid, nm: "x" }])
  await outline.client.push([
    isNew
      ? ["bulk_create", { parentid, starting_priority: 0, project_trees }]
      : ["undelete", { projectid, parentid, priority: 0 }],
  ])
  await expect.poll(names).toEqual(["p", "q", "x", "r", "o", "x"])
})

test.each([
  ["", ""],
  [" across a hidden one", "✓ done / "],
])("rows joined%s have what others wrote in the first one unseen, and undo gives it back", async (_name, between) => {
  // Switches the completed row between the two out of sight. The same key at the end switches it
  // back, since the page is shared with the tests that follow.
  if (between) await outline.press("Control+o")
  await outline.set(`one / ${between}|other`)
  await outline.served()
  const seen = { name: { start: 3, end: 0, text: "" } }
  const projectid = await outline.id("one")
  // Offline, the page joins "one" with "other" without knowing that the first row already reads
  // "one two".
  await outline.context.setOffline(true)
  await outline.client.push([["edit", { projectid, name: "one two", seen }]])
  await outline.press("Home Backspace")
  expect(await outline.show()).toBe(`${between}one|other`)
  await outline.context.setOffline(false)
  await expect.poll(names).toContain("one twoother")
  await outline.press("Control+z")
  // The unseen " two" was written in the first row, so undo gives it back there and not to
  // "other". Redo must then keep it in the joined row.
  expect(await outline.served()).toBe(`one two / ${between}other`)
  await outline.press("Control+y")
  expect(await outline.served()).toBe(`${between}one twoother`)
  if (between) await outline.press("Control+o")
})

describe("another user's list", () => {
  let owner: OutlinePage
  beforeAll(async () => {
    owner = await openOutline("a")
  })
  afterAll(() => owner?.close())

  // Expects a top row named "list", whose id it looks up, and gives the address under which the
  // other page can paste it. The token is made from the id, so a new list gets an address of its
  // own.
  async function share(list: string) {
    // The last list ends here. While it still showed, the page would say so and load anew in the middle of a test.
    await outline.set("|")
    await outline.served()
    await owner.set(list)
    await owner.served()
    const projectid = await owner.id("list")
    const access_token = `token-${projectid.slice(0, 8)}`
    await owner.client.push([
      ["share", { projectid }],
      ["add_shared_url", { projectid, permission_level: 2, access_token }],
    ])
    return `${owner.client.address}/s/list/${access_token}`
  }

  test("shows a fresh copy in its rows and in mirrors of its items", async () => {
    const address = await share("list{x1}")
    const x = await owner.id("x1")
    await outline.set("| / own")
    await paste(address)
    await expect.poll(names).toContain("list")
    await outline.place(readOutline("list{x1} / own|"))
    await outline.press("Enter")
    await paste(`/mirror/${x}`)
    await outline.served()

    // The service answers so when a page is too far behind.
    await outline.page.route("**/push_and_poll", async route => {
      // The real answer is fetched and just the result that carries "x2" is altered: its
      // operations are taken out and the page is told to fetch the tree anew. The name can then
      // reach the page only through the fresh copy.
      const json: PushPollResponse = await (await route.fetch()).json()
      const list = json.results?.find(result =>
        result.concurrent_remote_operation_transactions?.join().includes('"x2"'),
      )
      if (list) Object.assign(list, { need_refreshed_project_tree: true, concurrent_remote_operation_transactions: [] })
      await route.fulfill({ json })
    })
    // Waiting starts before the edit is pushed, as the response could otherwise pass unnoticed.
    const copy = outline.page.waitForResponse("**/get_initialization_data*")
    await owner.client.push([["edit", { projectid: x, name: "x2" }]])
    await copy
    await outline.page.unrouteAll({ behavior: "wait" })
    await expect.poll(names).toEqual(["list", "x2", "own", "x2"])
    // The fresh copy must be linked as the old one was: a further edit has to show in the list and
    // in the mirror, and what is typed in the mirror has to reach the owner.
    await owner.client.push([["edit", { projectid: x, name: "x3" }]])
    await expect.poll(names).toEqual(["list", "x3", "own", "x3"])
    await outline.press("End '!'")
    await expect.poll(() => owner.client.show()).toBe("list{x3!}")
  })

  test.each([
    ["get-share-id", "' and more'", " and more"],
    ["get-auxiliary-tree-info", "' and more'", " and more"],
    ["get-auxiliary-tree-info", "Shift+Enter 'a note'", " // a note"],
  ])("doesn't replace its address when, during %s, %s is typed", async (request, keys, typed) => {
    const address = await share("list{x}")
    await outline.set("|")
    // Resolves with the first matching request, which stays unanswered until continue() is called.
    // Later ones pass.
    const held = new Promise<Route>(resolve => outline.page.route(`**/${request}/`, resolve, { times: 1 }))
    const answered = outline.page.waitForEvent("requestfinished", each => each.url().includes(request))
    await paste(address)
    const route = await held
    await outline.press(keys)
    await route.continue()
    await answered
    // An exchange takes longer than the page needs to act on the answer.
    await outline.press("'.'")
    await outline.served()
    // The address may be saved as a link, so tags are removed before comparing. It must still be
    // one row, with the words that were typed while the answer was outstanding.
    expect((await outline.served()).replace(/<[^>]*>/g, "")).toBe(`${address}${typed}.`)
    expect(await names()).toEqual([expect.stringContaining(address)])
  })

  test("comes with the next exchange when its contents can't be fetched while one is under way", async () => {
    const address = await share("list{x}")
    await outline.set("| / own")
    await outline.served()
    const held: Route[] = []
    await outline.page.route("**/push_and_poll", route => void held.push(route))
    await outline.page.route("**/get-auxiliary-tree-info/", route => route.abort())
    await outline.press("Enter")
    // The exchange that Enter caused is now under way and can't end, so the list must be pasted
    // into this gap.
    await expect.poll(() => held.length).toBe(1)
    await paste(address)
    await expect.poll(names).toContain("(removed by owner)")
    // The route goes first, so that the exchange following the released one isn't caught again.
    // That next exchange brings the contents which the aborted request couldn't.
    await outline.page.unroute("**/push_and_poll")
    await held[0]!.continue()
    await expect.poll(names).toEqual(["", "list", "own"])
    await outline.page.unrouteAll()
  })

  test("comes once when its address is pasted again while it is on its way", async () => {
    const address = await share("list{x}")
    await outline.set("| / own")
    const held: Route[] = []
    await outline.page.route("**/get-auxiliary-tree-info/", route => void held.push(route))
    await paste(address)
    await expect.poll(() => held.length).toBe(1)
    await outline.press("Enter")
    await paste(address)
    // Both requests are open at once, so neither paste could know the outcome of the other. Their
    // two answers must still give one list.
    await expect.poll(() => held.length).toBe(2)
    for (const route of held) await route.continue()
    await expect.poll(names).toEqual(["list", "own"])
    await outline.page.unrouteAll()

    await outline.press("'words'")
    // The second paste left no row of its own, so the words get a new one below the list instead
    // of going into it.
    await expect.poll(names).toEqual(["list", "words", "own"])
    expect(await outline.served()).toContain("words")
    await owner.client.push([["edit", { projectid: await owner.id("list"), name: "renamed" }]])
    await expect.poll(names).toEqual(["renamed", "words", "own"])
  })

  test("stays an address inside a list that the user shares, and tells why", async () => {
    const address = await share("list{x}")
    await outline.set("mine{|}")
    await outline.served()
    await outline.client.push([["share", { projectid: await outline.id("mine") }]])
    // The page has to know that "mine" is shared before the address is pasted, or it would have no
    // reason to refuse.
    await outline.page.locator(".project.shared").waitFor()
    const errors: Error[] = []
    outline.page.on("pageerror", error => errors.push(error))
    await paste(address)
    await outline.page.getByText("can't be shown inside one that you share").waitFor()
    expect(await names()).toEqual(["mine", address])
    expect(errors).toEqual([])
  })

  test("shows on its own page what undo takes back", async () => {
    const address = await share("list{x}")
    await outline.set("| / own")
    await paste(address)
    await expect.poll(names).toContain("list")
    await outline.press("Control+k 'list'")
    await outline.page.getByRole("option", { name: "list" }).first().waitFor()
    await outline.press("Enter")
    await expect.poll(names).toEqual(["x"])
    await outline.press("End ' more'")
    await outline.served()
    await outline.press("Control+z")
    // Says two things: " more" is no longer in x, and undo hasn't left the list's own page, where
    // "own" would show as well.
    expect(await names()).toEqual(["x"])
  })

  // The last one: a page that has lost a list loads anew.
  test("ends the selection of its items when its owner closes it, and comes back without a word when that was a move", async () => {
    const address = await share("list{x / y}")
    await outline.set("| / own")
    await paste(address)
    await expect.poll(names).toContain("list")
    await outline.place(readOutline("list{x| / y} / own"))
    await outline.press("Shift+ArrowDown Shift+ArrowDown")
    const count = () => outline.page.evaluate("ioc('item-selection:ui:state').itemCount")
    expect(await count()).toBe(2)
    await outline.served()
    const projectid = await owner.id("list")
    await owner.client.push([["delete", { projectid }]])
    await outline.page.getByText("(removed by owner)").waitFor()
    // The selected rows went with the list, so the selection must not go on counting them.
    expect(await count()).toBe(0)
    const told = outline.page.getByText("The project was unshared.")
    await told.first().waitFor()
    // Undeleting the same id makes the deletion look like one half of a move: the list returns and
    // the message about it has to disappear.
    await owner.client.push([["undelete", { projectid, parentid: "None", priority: 0 }]])
    await expect.poll(names).toContain("list")
    await expect.poll(() => told.count()).toBe(0)
  })
})
