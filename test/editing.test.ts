/*
 * Presses keys in a real page and compares the outline before and after, mostly from tables in
 * which each row is a test. In the texts "|" is the caret, "[" the other end of selected text,
 * "//" begins a note, "+" marks a closed item, "✓" a completed one, "*" a selected one and "@" the
 * item that is open as the page. Rows go through table() to checkKeys(); tests that need another
 * user, the clipboard, scrolling or timing drive the page themselves. They share one outline, so
 * each test starts by setting its own text or opening its own outlines.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { LONGEST_TEXT } from "../src/doc/rules/longest-text"
import { checkKeys } from "../src/testing/app/key-case"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"
import { readOutline } from "../src/testing/app/outline-text"
import { shareFirstItem } from "../src/testing/app/shared-list"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

const date = '<time startYear="2026" startMonth="1" startDay="2">Fri, Jan 2, 2026</time>'
/**
 * "word " has 5 characters, so a share of 1 fills a text to its limit and two shares of 0.6 make
 * 1.2 of it when joined.
 */
const words = (share: number) => "word ".repeat((share * LONGEST_TEXT) / 5)

/**
 * The number of steps is handed on only where a row gives one. The test is for undefined and not
 * for a falsy value, because 0 is a number that a row may ask for.
 */
const table = (rows: [name: string, before: string, keys: string, after: string, steps?: number][]) =>
  test.each(rows)("%s", async (_name, before, keys, after, steps) =>
    checkKeys(outline, { before, keys, after, ...(steps !== undefined && { steps }) }),
  )

describe("Enter", () => {
  // Where the new item goes depends on what can be seen: below an open parent it becomes the first
  // child, below a closed one a sibling, so the caret never lands in a hidden row. An empty last
  // child steps out one level, but not out of the page. At the end of a note Enter leaves two line
  // breaks with the caret between them, and behind a date the next letter uses up the second.
  table([
    ["at the end makes an item below", "abc| / d", "Enter", "abc / | / d"],
    ["in the middle splits", "ab|cd // note{x}", "Enter", "ab / |cd // note{x}"],
    ["at the start makes an item above", "|abc / d", "Enter", "| / abc / d"],
    ["drops what is selected", "a[bc|d", "Enter", "a / |d"],
    ["at the end of an open parent makes a first child", "a|{b}", "Enter", "a{| / b}"],
    ["at the end of a closed parent makes a sibling", "+ a|{b}", "Enter", "+ a{b} / |"],
    ["on an empty last child steps out", "a{b / |} / c", "Enter", "a{b} / | / c"],
    ["on an empty last item of the page makes another", "a / |", "Enter", "a /  / |"],
    ["on an empty item between others makes another", "a{b / | / c}", "Enter", "a{b /  / | / c}"],
    ["in the title makes a first child", "@ ti|tle{b}", "Enter", "@ title{| / b}"],
    ["below the title, on an empty child, goes on", "@ title{b / |}", "Enter", "@ title{b /  / |}"],
    ["keeps formats on both sides", "<b>ab|cd</b>e", "Enter", "<b>ab</b> / |<b>cd</b>e"],
    ["after a completed item makes an open one", "✓ a| / b", "Enter", "✓ a / | / b"],
    ["before trailing blanks counts as the end", "abc|  / d", "Enter", "abc / |  / d"],
    ["in a note breaks the line", "a // no|te", "Enter", "a // no\n|te"],
    ["at the end of a note begins a line", "a // note|", "Enter", "a // note\n|\n"],
    ["… behind a date too", `a // ${date}|`, "Enter 'b'", `a // ${date}\nb|`],
    ["over selected text of a note", "a // n[ot|e", "Enter", "a // n\n|e"],
    ["over the end of a note", "a // n[ote|", "Enter", "a // n\n|\n"],
    ["twice, then letters", "a|", "Enter Enter 'b' Enter 'c'", "a /  / b / c|", 5],
  ])

  test("in the title of somebody else's list takes no word out of that list", async () => {
    const owner = await openOutline("our list{milk}")
    const guest = await openOutline("own")
    await shareFirstItem(owner, guest)
    await guest.page.locator(".addedShared > .name > .content").click()
    // The list is closed in the first case, so the new item lands beside it, and open in the
    // second, so it lands inside. In both the title must stay whole although the caret is in the
    // middle of it.
    for (const [keys, after] of [
      ["Enter 'x'", "+ our list{milk} / x| / own"],
      ["Control+ArrowDown Enter 'x'", "our list{x| / milk} / own"],
    ] as const) {
      // End and one word back put the caret in front of "list", where Enter would split an
      // ordinary item.
      await guest.press(`End Control+ArrowLeft ${keys}`)
      expect(await guest.show()).toBe(after)
      // One undo is for the 'x' and one for Enter. The list must be back as it was before the next
      // case, and before the owner's copy is compared.
      await guest.press("Control+z Control+z")
      await expect.poll(() => guest.show()).toContain("our |list{milk} / own")
    }
    await guest.served()
    expect(await owner.client.show()).toBe("our list{milk}")
    await Promise.all([owner.close(), guest.close()])
  })

  test("in a private item that a shared list mirrors takes no word into the list", async () => {
    await outline.set("list{a} / my diary")
    await outline.page.evaluate(() => {
      const { ioc } = globalThis as any
      const [list, diary] = ioc("item").root.children
      // Both calls run in one batch. Afterwards the private item shows twice, first inside the
      // shared list and then in its own place.
      ioc("undo").batch.sync(() => {
        list.applyLocalShare()
        list.mirrorUnder([diary], 0)
      })
    })
    await outline.page.getByText("my diary").first().click()
    // The caret goes past the first word, so an ordinary Enter would split the text and leave one
    // part as a new item in the shared list. Instead "my diary" stays whole in both places and 'x'
    // begins an empty item below.
    await outline.press("Home Control+ArrowRight Enter 'x'")
    expect(await outline.show()).toBe("list{my diary / x| / a} / my diary")
  })
})

describe("Backspace", () => {
  // Two rows join only if nothing would be lost or hidden by it: the one above must be an open
  // item without children, note or check mark, and neither the parent nor the title. An empty row
  // is simply deleted. In a note, Enter behind "b" leaves "b\n|\n", so the Backspace after it has
  // to take both line breaks before 'x' can give "bx".
  table([
    ["in a text deletes a letter", "ab|c", "Backspace", "a|c"],
    ["joins with the item above", "ab / |cd // note{x}", "Backspace", "ab|cd // note{x}"],
    ["keeps the formats of both", "<b>ab</b> / |<i>cd</i>", "Backspace", "<b>ab|</b><i>cd</i>"],
    ["joins with an empty item above", "a /  / |cd", "Backspace", "a / |cd"],
    ["deletes an empty item", "ab / | / c", "Backspace", "ab| / c"],
    ["deletes an empty first item", "a{| / c}", "Backspace", "a|{c}"],
    ["deletes the first item of the page", "| / c", "Backspace", "|c"],
    ["deletes an empty only child", "a{|}", "Backspace", "a|"],
    ["doesn't join with a parent", "a{|b}", "Backspace", "a{|b}"],
    ["doesn't join with an item that has children", "a{x} / |b", "Backspace", "a{x} / |b"],
    ["doesn't join with a closed item", "+ a{x} / |b", "Backspace", "+ a{x} / |b"],
    ["doesn't join with an item that has a note", "a // n / |b", "Backspace", "a // n / |b"],
    ["doesn't join with a completed item", "✓ a / |b", "Backspace", "✓ a / |b"],
    ["doesn't join with the title", "@ a{|b}", "Backspace", "@ a{|b}"],
    ["deletes what is selected", "a / [bc|d", "Backspace", "a / |d"],
    ["with Shift does the same", "ab / |cd", "Shift+Backspace", "ab|cd"],
    ["in an empty note closes it", "ab // n| / c", "Backspace Backspace", "ab| / c", 1],
    ["in a note joins lines", "a // b\n|c", "Backspace", "a // b|c"],
    ["over a note's last line leaves it open for another", "a // b\n[cd|", "Backspace 'x'", "a // b\nx|"],
    ["over a line that was just begun leaves nothing of it", "a // b|", "Enter Backspace 'x'", "a // bx|"],
    ["deletes a whole emoji", "a🙂|b", "Backspace", "a|b"],
    ["with Ctrl deletes a word", "one two|", "Control+Backspace", "one |"],
  ])
})

test.each(["Control+b", "Control+x"])("undo of %s leaves the words that were typed just before", async key => {
  await outline.set("a|")
  // The keys type " bc", select the "c", make it bold or cut it, and type 'd' over it. The first
  // undo takes back the 'd' and the second the format or the cut, which leaves "a bc" with the "c"
  // selected again. The typed words would go with the second undo if they were part of the same
  // step.
  await outline.press(`' bc' Shift+ArrowLeft ${key} 'd' Control+z Control+z`)
  expect(await outline.show()).toBe("a b|c[")
})

describe("Delete", () => {
  // Delete joins only with the next item of the same list. A child, an item outside the list or an
  // item below a note stays where it is, and at the end of a note the key doesn't reach into the
  // next row.
  table([
    ["in a text deletes a letter", "a|bc", "Delete", "a|c"],
    ["joins with the item below", "ab| / cd // note{x}", "Delete", "ab|cd // note{x}"],
    ["doesn't join with a child", "a|{b}", "Delete", "a|{b}"],
    ["doesn't join an item that has a note", "a| // n / b", "Delete", "a| // n / b"],
    ["doesn't join with an item outside", "a{b|} / c", "Delete", "a{b|} / c"],
    ["at the end of the page does nothing", "a / b|", "Delete", "a / b|"],
    ["in a note deletes a letter", "a // b|c", "Delete", "a // b|"],
    ["at the end of a note does nothing", "a // b| / c", "Delete", "a // b| / c"],
  ])

  test("above a shared list joins an empty line with its title, but no private words", async () => {
    await outline.set("diary /  / list{a|}")
    await outline.page.evaluate(() => {
      const { ioc } = globalThis as any
      // The empty line counts as an item, so the shared list is the third child.
      ioc("undo").batch.sync(() => ioc("item").root.children[2].applyLocalShare())
    })
    // Two rows up from a is the empty line. Nothing private would get into the shared title from
    // there, so the two may join.
    await outline.press("ArrowUp ArrowUp Delete")
    expect(await outline.show()).toBe("diary / |list{a}")
    // Now "diary" is the row above. Neither Backspace at the start of the title nor Delete at the
    // end of "diary" may join them, as that would put a private word into the shared list.
    await outline.press("Backspace ArrowUp End Delete")
    expect(await outline.show()).toBe("diary| / list{a}")
  })
})

describe("Tab", () => {
  // A row moves with its children and keeps caret and selection. Indenting needs an item above in
  // the same list, and a closed one is opened so that the caret stays in sight. Outdenting takes
  // the row alone: in "a{b / c| / d}" the d below it stays with a. In a note Tab is a character
  // like others.
  table([
    ["indents", "a / b|c", "Tab", "a{b|c}"],
    ["indents behind the children that are there", "a{b} / c|{d}", "Tab", "a{b / c|{d}}"],
    ["opens the new parent", "+ a{b} / c|", "Tab", "a{b / c|}"],
    ["on a first item does nothing", "a{b| / c}", "Tab", "a{b| / c}"],
    ["keeps what is selected", "a / b[cd|e", "Tab", "a{b[cd|e}"],
    ["with Shift outdents right behind the parent", "a{b / c| / d} / e", "Shift+Tab", "a{b / d} / c| / e"],
    ["with Shift at the top does nothing", "a / b|", "Shift+Tab", "a / b|"],
    ["with Shift below the title does nothing", "@ a{b|}", "Shift+Tab", "@ a{b|}"],
    ["in the title does nothing", "a / @ b|{c}", "Tab", "a / @ b|{c}"],
    ["in a note types a tab", "a / b // c|d", "Tab", "a / b // c\t|d"],
    ["with Shift in a note does nothing", "a{b // c|d}", "Shift+Tab", "a{b // c|d}"],
    ["after letters takes them along", "a / b|", "'cd' Tab", "a{bcd|}", 2],
  ])
})

describe("Arrows", () => {
  // Down goes to the start of a row and Left to the end of one. Closed children are passed over,
  // and so are notes, except for the note of the page's title. In the first and last rows Up and
  // Down go to the end of the text on their side. The edge of a format costs no press: from
  // "a|<b>b</b>c" two presses pass both letters.
  table([
    ["Down goes to the next row", "a|b{c}", "ArrowDown", "ab{|c}"],
    ["Down leaves a list", "a{b|} / c", "ArrowDown", "a{b} / |c"],
    ["Down skips what is closed", "+ a|{b} / c", "ArrowDown", "+ a{b} / |c"],
    ["Down skips notes", "a| // n / b", "ArrowDown", "a // n / |b"],
    ["Down in the last row goes to its end", "a / b|cd", "ArrowDown", "a / bcd|"],
    ["Down in the title goes into its note", "@ a| // n{b}", "ArrowDown", "@ a // |n{b}"],
    ["Down at the end of a note goes on", "a // n| / b", "ArrowDown", "a // n / |b"],
    ["Up goes to the row above", "a{b / cd|}", "ArrowUp", "a{|b / cd}"],
    ["Up in the first row goes to its start", "ab|c / d", "ArrowUp", "|abc / d"],
    ["Up goes into the title's note", "@ a // n{b|}", "ArrowUp", "@ a // n|{b}"],
    ["Up at the start of a note goes to the name", "ab // |n", "ArrowUp", "|ab // n"],
    ["Left goes to the end of the row above", "ab{|c}", "ArrowLeft", "ab|{c}"],
    ["Left at the start of the page does nothing", "|ab", "ArrowLeft", "|ab"],
    ["Left at the start of a note goes to the name", "ab // |n", "ArrowLeft", "ab| // n"],
    ["Left goes into the title's note", "@ a // n{|b}", "ArrowLeft", "@ a // n|{b}"],
    ["Right goes to the start of the row below", "ab|{c}", "ArrowRight", "ab{|c}"],
    ["Right at the end of the page does nothing", "a / b|", "ArrowRight", "a / b|"],
    ["Right at the end of the title goes into its note", "@ a| // n{b}", "ArrowRight", "@ a // |n{b}"],
    ["Right over a format costs one press a letter", "a|<b>b</b>c", "ArrowRight ArrowRight", "a<b>b</b>c|"],
    ["Right over an emoji is one press", "a|🙂b", "ArrowRight", "a🙂|b"],
    ["Shift and Right select over formats", "a|b<b>cd</b>e", "Shift+ArrowRight Shift+ArrowRight", "a[b<b>c|d</b>e"],
    ["Home and End stay in the line", "ab|c / d", "End Home", "|abc / d"],
  ])
})

describe("Modifier keys", () => {
  const erase = "Control+Shift+Backspace"
  // Copies a mirror of the item, pastes it below and goes back up to the item itself, so "l{a| /
  // b}" shows a twice, with the caret in the upper one.
  const mirror = "Alt+Shift+m Control+v ArrowUp"
  // Pressing a key again must not run on into the row that holds the list. With two entries in a,
  // the third Ctrl+Shift+Backspace leaves a alone, and the second Ctrl+Enter in "a{b|}" doesn't
  // complete a. In the title, Ctrl+Up closes one level a press from the deepest up: first b, then
  // a and d together. Ctrl+Down opens them from the top, and Ctrl+Space opens all.
  table([
    ["Shift+Enter opens a note", "ab|c / d", "Shift+Enter", "abc // | / d"],
    ["Shift+Enter goes to the end of a note", "ab|c // note", "Shift+Enter", "abc // note|"],
    ["Shift+Enter in a note goes back", "abc // no|te", "Shift+Enter", "abc| // note"],
    ["Ctrl+Enter completes and goes on", "a|b / c", "Control+Enter", "✓ ab / |c"],
    ["Ctrl+Enter on the last one goes up", "a / bc|", "Control+Enter", "|a / ✓ bc"],
    ["Ctrl+Enter on a completed item opens it", "✓ a|b / c", "Control+Enter", "a|b / c"],
    ["Alt+Enter does nothing", "a|b", "Alt+Enter Control+Shift+Enter", "a|b"],
    ["Ctrl+Shift+Backspace deletes the item", "a / b|{c} / d", "Control+Shift+Backspace", "a| / d"],
    ["Ctrl+Shift+Backspace on the first one", "a|{c} / d", "Control+Shift+Backspace", "|d"],
    ["Ctrl+Shift+Backspace on the page's first item", "@ a{b| / c}", "Control+Shift+Backspace", "@ a{|c}"],
    ["Ctrl+Shift+Backspace clears a list by entries", "a{b| / c / d} / e", `${erase} ${erase}`, "a{|d} / e", 2],
    ["… and ends in the row that holds it", "a{b / c|} / e", `${erase} ${erase} ${erase}`, "a| / e", 2],
    ["Ctrl+Enter ends there, too", "a{b|} / e", "Control+Enter Control+Enter", "|a{✓ b} / e"],
    ["Ctrl+Shift+Backspace leads to a mirror of the item", "l{a| / b}", `${mirror} | ${erase}`, "l{|a / b}"],
    ["Ctrl+Enter leads past a mirror of the item", "l{a| / b}", `${mirror} | Control+Enter`, "l{✓ a / a / |b}"],
    ["Ctrl+Shift+Backspace on the page", "a / @ b|{c} / d", `${erase} ${erase}`, "a| / d"],
    ["Letters begin an empty outline", "a|", "Control+Shift+Backspace 'Bc'", "Bc|", 2],
    ["Alt+Right zooms in", "a|b{c} / d", "Alt+ArrowRight", "@ ab{|c} / d"],
    ["Alt+Right on a leaf stays in its title", "a|b / d", "Alt+ArrowRight", "@ a|b / d"],
    ["… and in its note", "a // b|c / d", "Alt+ArrowRight", "@ a // b|c / d"],
    ["Alt+Left zooms out", "a{@ b{c|}}", "Alt+ArrowLeft", "@ a{|b{c}}"],
    [
      "Letters typed while the page moves arrive",
      "a|{b} / d",
      "Alt+ArrowRight 'x' Alt+ArrowLeft 'y'",
      "y|a{xb} / d",
      0,
    ],
    ["Alt+. and Alt+, do the same", "a|{b}", "Alt+. Alt+,", "|a{b}"],
    ["Ctrl+Up closes", "a|{b}", "Control+ArrowUp", "+ a|{b}"],
    ["Ctrl+Down opens", "+ a|{b}", "Control+ArrowDown", "a|{b}"],
    ["Ctrl+Space does either", "+ a|{b}", "Control+Space", "a|{b}"],
    [
      "Ctrl+Up in the title closes the deepest level",
      "@ t|{a{b{c}} / d{e}}",
      "Control+ArrowUp",
      "@ t|{a{+ b{c}} / d{e}}",
    ],
    [
      "… and then the next one",
      "@ t|{a{b{c}} / d{e}}",
      "Control+ArrowUp Control+ArrowUp",
      "@ t|{+ a{+ b{c}} / + d{e}}",
    ],
    ["Ctrl+Down in the title opens the highest level", "@ t|{+ a{+ b{c}}}", "Control+ArrowDown", "@ t|{a{+ b{c}}}"],
    ["Ctrl+Space in the title opens all", "@ t|{+ a{+ b{c}} / d{e}}", "Control+Space", "@ t|{a{b{c}} / d{e}}"],
    ["Alt+Shift+D duplicates", "a|b // n / d", "Alt+Shift+D", "ab // n / |ab #copy // n / d"],
    ["Alt+Shift+Up moves up", "a / b|c{d}", "Alt+Shift+ArrowUp", "b|c{d} / a"],
    ["Alt+Shift+Up moves into the list above", "a{x} / b{c|}", "Alt+Shift+ArrowUp", "a{x / c|} / b"],
    ["Alt+Shift+Down moves down", "b|c{d} / a", "Alt+Shift+ArrowDown", "a / b|c{d}"],
    ["Alt+Shift+Down moves into the list below", "a{b|} / c{d}", "Alt+Shift+ArrowDown", "a / c{b| / d}"],
    ["Alt+Shift+Right indents", "a / b|", "Alt+Shift+ArrowRight", "a{b|}"],
    ["Alt+Shift+Left outdents", "a{b|}", "Alt+Shift+ArrowLeft", "a / b|"],
    ["Ctrl+A selects the text", "a / b|c", "Control+A", "a / [bc|"],
    ["Ctrl+A again selects the items", "a / b|c", "Control+A Control+A", "* a / * bc"],
    ["Shift+Down selects the item", "a / b| / c", "Shift+ArrowDown", "a / * b / c"],
    ["Shift+Up first selects the text", "a / b|c", "Shift+ArrowUp", "a / |b[c"],
  ])
})

describe("Selected items", () => {
  // The blank at the end lets the string be repeated: two of them press Shift+ArrowDown twice,
  // which selects the caret's row and the next one.
  const down = "Shift+ArrowDown "
  // A switch counts as on only when every selected item has it, so one bold item among two makes
  // both bold and only the next press clears them. Deleting empties the selection, and a second
  // Backspace must not go on to the letters of "ab". Arrow keys put the caret next to the
  // selection or at one of its ends.
  table([
    ["are indented by Tab", "a / b| / c / d", `${down + down}| Tab`, "a{* b / * c} / d"],
    ["are outdented by Shift+Tab", "a{b| / c} / d", `${down + down}| Shift+Tab`, "a / * b / * c / d"],
    ["move up", "a / b| / c / d", `${down + down}| Alt+Shift+ArrowUp`, "* b / * c / a / d"],
    ["move down", "a / b| / c / d", `${down + down}| Alt+Shift+ArrowDown`, "a / d / * b / * c"],
    ["go by Backspace", "a / b|{x} / c / d", `${down + down}| Backspace`, "a| / d"],
    ["go by Delete", "b| / c / d", `${down + down}| Delete`, "|d"],
    ["go alone when the key is pressed again", "ab / c| / d", `${down}| Backspace Backspace`, "ab| / d"],
    ["are completed with all below", "a / b|{x} / c", `${down + down}| Control+Enter`, "a / * ✓ b{✓ x} / * ✓ c"],
    ["are opened when all are completed", "✓ a| / ✓ b", `${down + down}| Control+Enter`, "* a / * b"],
    ["become bold", "a| / <b>b</b> / c", `${down + down}| Control+b`, "* <b>a</b> / * <b>b</b> / c"],
    ["lose bold when all are", "<b>a|</b> / <b>b</b>", `${down + down}| Control+b`, "* a / * b"],
    ["give way to a caret below", "a| / b / c", `${down + down}ArrowDown`, "a / b / |c"],
    ["give way to a caret above", "a / b| / c", `${down + down}ArrowUp`, "|a / b / c"],
    ["give way to a caret at their start", "a / bb| / c", `${down + down}ArrowLeft`, "a / |bb / c"],
    ["give way to a caret at their end", "a / b| / cc", `${down + down}ArrowRight`, "a / b / cc|"],
  ])
})

describe("The whole page", () => {
  // The row about the closed list first moves c out of a, then closes a and undoes from c. As c
  // goes back into a, a must open again, or the caret would be in a hidden row. In the last row
  // the letter and its deletion cancel out, so a single undo already takes back Enter.
  table([
    ["Ctrl+Home goes to the first row", "a / b{c|}", "Control+Home", "|a / b{c}"],
    ["Ctrl+End goes to the last row", "a| / b{cd}", "Control+End", "a / b{cd|}"],
    ["Ctrl+Shift+0 goes to the next page", "@ a|{b} / c{d}", "Control+Shift+0", "a{b} / @ c{|d}"],
    ["Ctrl+Shift+9 goes to the page before", "a{b} / @ c|{d}", "Control+Shift+9", "@ a{|b} / c{d}"],
    ["Enter begins again where all was deleted", "a{b} / c|", "Control+a Control+a | Delete Enter 'x'", "x|", 3],
    ["Ctrl+Z has nothing to undo twice", "a|", "'b' Control+z Control+Shift+z", "ab|"],
    [
      "Ctrl+Z opens the list into which the row goes back",
      "a{b / |c}",
      "Shift+Tab ArrowUp ArrowUp Control+ArrowUp ArrowDown Control+z",
      "a{b / |c}",
    ],
    ["Ctrl+Z passes over a letter that was deleted again", "a|", "Enter 'b' Backspace Control+z", "a|"],
  ])

  test("Ctrl+O hides what is completed, and the caret goes above it", async () => {
    await outline.set("a / ✓ b| / c")
    await outline.press("Control+o")
    await expect.poll(() => outline.show()).toBe("|a / ✓ b / c")
    // show() also lists hidden items, so only the count of drawn rows tells whether the key has
    // worked.
    expect(await outline.page.locator(".project.done").count()).toBe(0)
    await outline.press("Control+o")
    await expect.poll(() => outline.show()).toBe("|a / ✓ b / c")
    expect(await outline.page.locator(".project.done").count()).toBe(1)
  })
})

// The first text fills an item to its limit, so the typed words no longer fit. In the second, each
// half fits but the two joined don't. What is too much goes into a child, hence the closing brace
// at the end.
test.each([
  { key: "Enter", before: `${words(1)}|`, keys: "'one two' Enter 'three'", end: "one two / three|}" },
  { key: "Backspace", before: `${words(0.6)} / |${words(0.6)}`, keys: "Backspace 'three'", end: "}" },
])("a text that is too long by $key goes on in a new item below, once", async ({ before, keys, end }) => {
  await outline.set(before)
  await outline.press(keys)
  const shown = await outline.show()
  // Splitting gives one piece more than there are words, which is the same on both sides of the
  // comparison. So "word" must be found as often as before, and the 2 pieces for "three" mean that
  // it was typed exactly once.
  const count = (text: string) => text.split("word").length
  expect([count(shown), shown.split("three").length]).toEqual([count(before), 2])
  expect(shown.slice(-end.length)).toBe(end)
  // A single item at the top shows that the rest went below it and not beside it.
  expect(readOutline(shown)).toHaveLength(1)
})

test("rows far outside the window take the caret too", async () => {
  const many = Array.from({ length: 300 }, (_, index) => `r${index}`).join(" / ")
  await outline.set(`|a / ${many} / b`)
  await outline.press("Control+End 'x'")
  expect(await outline.show()).toContain("r299 / bx|")
  // Tab opens a and puts b behind its 300 children, which moves the row that has the caret far
  // down the page.
  await outline.set(`+ a{${many}} / b| / c`)
  await outline.press("Tab 'x'")
  expect(await outline.show()).toContain("r299 / bx|} / c")
})

test("at the window's edge the page follows the caret row by row", async () => {
  await outline.set(`|${Array.from({ length: 60 }, (_, index) => `r${index}`).join(" / ")}`)
  const steps: number[] = []
  const scrolled = () => outline.page.evaluate(() => window.scrollY)
  // Thirty rows down bring the caret to the window's edge, and End must not change that. Enter
  // then makes one more row.
  for (const key of [...Array(30).fill("ArrowDown"), "End", "Enter"]) {
    const before = await scrolled()
    await outline.press(key)
    steps.push((await scrolled()) - before)
  }
  // The last step has to scroll, or the edge was never reached and the next line would prove
  // nothing. That line forbids a jump: a single key may move the page by less than 40 pixels.
  expect(steps.at(-1)).toBeGreaterThan(0)
  expect(Math.max(...steps)).toBeLessThan(40)
})

test.each([
  ["name", `${"word ".repeat(900)}/ |b`, "ArrowUp"],
  ["note", `a| // ${"line\n".repeat(80)}end`, "Shift+Enter"],
])("the caret shows when it enters a %s that is taller than the window", async (_name, before, keys) => {
  await outline.set(before)
  await outline.press(keys)
  const top = await outline.page.evaluate(() => {
    const caret = getSelection()!.getRangeAt(0)
    // At the very start of a text the caret has no box of its own.
    return (caret.getClientRects()[0] ?? document.activeElement!.getBoundingClientRect()).top
  })
  // Both bounds are pixels from the top of the window. Below 48 or above 780 the caret would count
  // as out of sight, as it would if only the far end of the long text were scrolled to.
  expect(top).toBeGreaterThan(48)
  expect(top).toBeLessThan(780)
})

describe("Deleting a lot", () => {
  const list = (count: number) => Array.from({ length: count }, (_, index) => `x${index}`).join(" / ")

  test("offers to take it back, whatever was done since", async () => {
    // With its nine children b makes ten deleted items.
    await outline.set(`a / b|{${list(9)}} / c`)
    await outline.press("Control+Shift+Backspace 'x' Enter 'y'")
    expect(await outline.show()).toBe("ax / y| / c")
    await outline.page.click("text=Undelete")
    // Undelete is not an undo: b comes back to its place between the other two, while the letters
    // and the row typed since then stay.
    expect(await outline.show()).toContain(`ax / b|{${list(9)}} / y / c`)
    await expect.poll(() => outline.page.locator("text=items deleted").count()).toBe(0)
  })

  test("never claims to have deleted the home page", async () => {
    await outline.set(list(12))
    // The click puts the caret into the name of the outline's root, which can't be deleted, so
    // there must be no notice about it either.
    await outline.page.locator(".mainTreeRoot > .name > .content").click()
    await outline.press("Control+Shift+Backspace")
    expect(await outline.mistakes()).toEqual([])
    expect(await outline.page.locator("text=items deleted").count()).toBe(0)
  })

  test("asks first above a hundred", async () => {
    await outline.set(`a / b|{${list(100)}}`)
    await outline.press("Control+Shift+Backspace")
    // The item itself counts too: b and its 100 children make 101.
    await outline.page.waitForSelector("text=You are about to delete 101 nodes.")
    // Escape keeps the items. The same deletion is then started again and confirmed.
    await outline.press("Escape")
    expect(await outline.show()).toContain("b")
    await outline.place(readOutline(`a / b|{${list(100)}}`))
    await outline.press("Control+Shift+Backspace")
    await outline.page.click("text=Delete Nodes")
    await expect.poll(() => outline.show()).toBe("a|")
  })
})

test.each([
  ["Alt+Shift+L", "The link is copied.", /^http:.*\/#\/[0-9a-f]{12}$/],
  ["Alt+Shift+M", "Mirror(s) copied", /^\/mirror\/[0-9a-f-]+$/],
])("%s copies and keeps the caret", async (keys, notice, copied) => {
  // The page may read the clipboard only with this permission, and the test reads it below.
  await outline.context.grantPermissions(["clipboard-read"])
  await outline.set("a[bc|d")
  await outline.press(keys)
  await outline.page.waitForSelector(`text=${notice}`)
  expect(await outline.page.evaluate(() => navigator.clipboard.readText())).toMatch(copied)
  expect(await outline.show()).toBe("a[bc|d")
})

test("Ctrl+S sends what was typed at once", async () => {
  await outline.set("a|")
  await outline.served()
  // Without the pauses after which text is saved and sent anyway.
  const endPauses = await outline.page.evaluateHandle(() => {
    const { setTimeout: original } = window
    const held: (() => void)[] = []
    // Short timers run as usual, while those of 500 ms or more are only collected. Saving after a
    // pause can't happen then, so text that reaches the client was sent by Ctrl+S.
    const hold = (action: () => void, time = 0) => (time < 500 ? original(action, time) : held.push(action))
    Object.assign(window, { setTimeout: hold })
    return () => {
      Object.assign(window, { setTimeout: original })
      for (const action of held) action()
    }
  })
  await outline.press("'b' Control+s")
  await expect.poll(() => outline.client.show()).toBe("ab")
  // Puts the real timer back and runs what was held, so that the page works normally for the next
  // test.
  await endPauses.evaluate(end => end())
})

test("Ctrl+' goes home, to where the caret was", async () => {
  await outline.set("a / b|c{d}")
  // The page notes where the user is every half second.
  await new Promise(resolve => setTimeout(resolve, 700))
  // Zooming into bc moves the caret to its child, where 'x' makes "xd". Going home must return to
  // the place between b and c, and not to the row that was written in last.
  await outline.press("Alt+ArrowRight 'x' Control+'")
  await expect.poll(() => outline.show()).toBe("a / b|c{xd}")
})
