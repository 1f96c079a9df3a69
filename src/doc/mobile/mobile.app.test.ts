/*
 * End-to-end tests that drive the touch layout of an outliner in an emulated Android phone and
 * iPhone. A test typically writes a whole outline in a compact text notation, acts on it with
 * taps, swipes and keys, and compares the notation that comes back. In that notation " / "
 * separates siblings, braces hold children, "//" begins a note and "|" is the caret. The page
 * lives in one module-level variable that groups and single tests assign anew, so the tests have
 * to run one after another. The last test opens a desktop page instead and checks which scripts it
 * has loaded.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest"
import { dateMarkup } from "../../testing/app/dates"
import { openOutline } from "../../testing/app/outline-page"
import { openPhone, type Phone } from "../../testing/app/phone"

/**
 * The helpers below read this variable when they are called, not when they are defined. Whoever
 * assigns it therefore has to do so before the first helper runs, and has to close the page before
 * another one takes its place.
 */
let phone: Phone

/**
 * Repeats its check until it passes or times out, for results that follow an action with some
 * delay. A plain expect in the tests looks once, so it suits a state that must already hold at
 * that moment.
 */
const { poll } = expect
/**
 * Compares the whole outline including the caret, so it also tells whether a text is being edited:
 * "a|" fails when the caret has gone, and "a" fails while it is still there.
 */
const shows = (outline: string) => poll(() => phone.outline.show()).toBe(outline)
const count = (selector: string) => phone.page.locator(selector).count()
const title = () => phone.page.locator(".root[projectid] > .name > .content").textContent()
/**
 * Taps that follow a choice in a sheet could hit the sheet while it is still closing, so tests
 * wait here first.
 */
const sheetIsGone = () => poll(() => count("[role=menu]")).toBe(0)

/**
 * Gives "column{card 0. / card 1. / … / card 29.}", which is long enough to scroll. The full stop
 * keeps a search by text unique: "card 1" would also match "card 12.", but "card 1." does not.
 */
const longColumn = `column{${Array.from({ length: 30 }, (_, index) => `card ${index}.`).join(" / ")}}`

/**
 * Each entry of the argument becomes a column, and its children become cards. The view is switched
 * through the sheets as a user would do it, and the function returns after the sheet has gone, so
 * that the next touch reaches the board.
 */
async function openBoard(columns: string) {
  await phone.outline.set(`@ board{${columns}}`)
  await phone.tap("More")
  await phone.tap("Bullets")
  await phone.tap("Board")
  await sheetIsGone()
}

describe.each(["android", "iphone"] as const)("on an %s", kind => {
  // Filled by the two listeners below for as long as the page lives, and emptied after each test.
  const errors: string[] = []
  beforeAll(async () => {
    // One page serves all tests of this platform. Each test therefore sets its own outline first,
    // and has to leave no search, sheet or message behind for the next one.
    phone = await openPhone("", kind)
    phone.page.on("console", message => message.type() === "error" && errors.push(message.text()))
    phone.page.on("pageerror", error => errors.push(error.message))
  })
  // The splice hands over the errors and empties the list in one step. Without that, an error in
  // one test would also fail those that come after it.
  afterEach(() => expect(errors.splice(0)).toEqual([]))
  afterAll(() => phone.outline.close())

  test("a tapped name is edited, with the toolbar in the place of the tab bar", async () => {
    await phone.outline.set("a / old #tag")
    // Nothing is editable before the tap, so what becomes editable later is due to the tap and not
    // to the way the outline was set.
    expect(await count(".page [contenteditable]")).toBe(0)
    await phone.edit("a")
    expect(await count("nav.hideForSheetView")).toBe(0)
    // The first item has no sibling above it that could take it in, so there is nothing to indent
    // under. The "b" typed next does have one.
    expect(await phone.page.getByRole("button", { name: "Indent" }).isDisabled()).toBe(true)

    await phone.outline.press("Enter 'b'")
    await phone.tap("Indent")
    // The sign opens suggestions, and "#tag" can be tapped there because the second item of the
    // outline already holds it.
    await phone.tap("Tag")
    await phone.tap("#tag")
    await shows("a{b #tag |} / old #tag")
    await phone.tap("Bold")
    await phone.outline.press("'c'")
    await phone.tap("Outdent")
    await phone.tap("Note")
    await phone.outline.press("'n'")
    await phone.tap("Hide the keyboard")
    // The expected text has no "|", so this also proves that hiding the keyboard has ended the
    // edit.
    await shows("a / b #tag <b>c</b> // n / old #tag")
    await poll(() => count(".page [contenteditable], [role=toolbar]")).toBe(0)
    expect(await count("nav.hideForSheetView")).toBe(1)
  })

  test("a note takes the caret along when its item moves, also while it is empty", async () => {
    await phone.outline.set("a / b|")
    await phone.tap("Note")
    // The note is still empty at this point. That the "n" typed next lands in it shows that the
    // caret has moved along with the item.
    await phone.tap("Indent")
    await phone.outline.press("'n'")
    await shows("a{b // n|}")
    await phone.tap("Outdent")
    await shows("a / b // n|")
  })

  test("Backspace in a note of nothing but blanks leads back to the name", async () => {
    await phone.outline.set("a|")
    await phone.tap("Note")
    // Enter leaves a note that holds nothing but a line break. One Backspace then has to drop the
    // note and return to the end of the name, where the "x" is typed.
    await phone.outline.press("Enter Backspace")
    await shows("a|")
    await phone.outline.press("'x'")
    await shows("ax|")
  })

  test("a key that leaves a text lets the keyboard finish its word there first", async () => {
    await phone.outline.set("a| / c")
    // Both key presses are dispatched inside a single call in the page, so no timer can run
    // between them. Two separate presses from the test would leave time for one.
    const leavesAtOnce = await phone.page.evaluate(() => {
      const enter = { key: "Enter", keyCode: 13, bubbles: true, cancelable: true }
      const pressEnter = () => document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", enter))
      const text = document.activeElement
      pressEnter()
      const hasLeft = text !== document.activeElement
      // A quick typist's next key comes before any timer.
      pressEnter()
      return hasLeft
    })
    // On Android the first Enter moves the focus at once. On the iPhone the old text still has it
    // when the second Enter arrives, and yet both presses must count, as the next line checks.
    expect(leavesAtOnce).toBe(kind === "android")
    await shows("a /  / | / c")
    // Undoing and redoing has to arrive at the same two empty items with the caret in the second
    // one.
    await phone.outline.press("Control+z Control+Shift+z")
    await shows("a /  / | / c")
    // The first Backspace takes the "x", and the other two remove one empty item each, which leads
    // back to the end of "a".
    await phone.outline.press("'x' Backspace Backspace Backspace")
    await shows("a| / c")
  })

  test("lines that the keyboard types at once stay in their order", async () => {
    await phone.outline.set("a| / z")
    // The text arrives as one insertion without key events. Its three line breaks make three new
    // items, "b", "c" and an empty one, which must stand in this order before "z".
    await (await phone.outline.devtools()).send("Input.insertText", { text: "\nb\nc\n" })
    await shows("a / b / c / | / z")
  })

  test("a swipe to the right completes, unless it is short or the system takes the touch away", async () => {
    await phone.outline.set("a / b / c")
    // Far enough to complete the item, since "c" completes below with the same 150. What prevents
    // it here is the cancelled touch.
    await phone.swipe("a", 150, { staysDown: true })
    await phone.touch("touchCancel")
    await phone.swipe("b", 60, { staysDown: true })
    // Backwards at the end, so that it is no fling however fast the moves came.
    await phone.touch("touchMove", { x: 150, y: (await phone.middleOf(phone.name("b"))).y })
    await phone.touch("touchEnd")
    await phone.swipe("c", 150)
    // The rows have to be back in place before the result is read, or a completion that is still
    // on its way could be missed.
    await poll(() => count(".swipeRight")).toBe(0)
    expect(await phone.page.locator(".project.done").allTextContents()).toEqual(["c"])
  })

  test("a swipe to the left offers the item's actions", async () => {
    await phone.outline.set("a / b / c")
    // A negative distance swipes to the left.
    await phone.swipe("a", -150)
    await phone.tap("Delete")
    await shows("b / c")
    await phone.swipe("b", -150)
    await phone.tap("Item menu")
    await phone.tap("Bullets")
    await phone.tap("To-do")
    await sheetIsGone()
    expect(await phone.page.locator(".project.checkmark").allTextContents()).toEqual(["b"])
  })

  test("whoever writes goes on in his row after deleting another one, and after a search", async () => {
    await phone.outline.set("a / b / c{milk}")
    await phone.edit("b")
    await phone.swipe("a", -150)
    await phone.tap("Delete")
    // The deleted row was a different one from the row being edited, so the letter must still go
    // to the end of "b".
    await phone.outline.press("'x'")
    await shows("bx| / c{milk}")
    await phone.tap("Hide the keyboard")
    await phone.tap("Search")
    await phone.outline.press("'milk' Enter")
    await phone.edit("milk")
    // Clearing the search brings the other rows back around "milk". The edit has to survive this,
    // so that the "y" makes "milky".
    await phone.tap("Clear the search")
    await phone.outline.press("'y'")
    await shows("bx / c{milky|}")
  })

  test("a long press drags a row, and swipes nothing", async () => {
    await phone.outline.set("a / b / c")
    // Both places are measured before the drag, because the rows shift while one of them is
    // carried.
    const [from, to] = [await phone.middleOf(phone.name("a")), await phone.middleOf(phone.name("c"))]
    await phone.touch("touchStart", from)
    // The clone shows that the press has lasted long enough to become a drag. Moving before that
    // would test a swipe instead.
    await phone.page.locator(".draggableNameClone").waitFor()
    // Moving 40 pixels sideways during the drag must not be taken for the start of a swipe.
    await phone.move(from, { x: from.x + 40, y: from.y })
    expect(await count(".swipeRight")).toBe(0)
    await phone.move(from, { x: from.x, y: to.y })
    await phone.touch("touchEnd")
    await shows("b / c / a")

    // The dragged "a" now lies in the third row, so this presses it where it was dropped. Letting
    // go without a move must remove the clone and must not open the name for editing, as a tap
    // would.
    await phone.touch("touchStart", to)
    await phone.page.locator(".draggableNameClone").waitFor()
    await phone.touch("touchEnd")
    await poll(() => count(".draggableNameClone")).toBe(0)
    expect(await count(".page [contenteditable]")).toBe(0)
  })

  test("in a column that was scrolled, a dragged card lands under the finger", async () => {
    await openBoard(longColumn)
    await phone.page.locator(".boardColumn > .children").evaluate(list => list.scrollTo(0, 500))
    // Measured after scrolling, so the finger meets the card where it is now. Moving 50 pixels
    // down from there should pass one card, which puts "card 12." between 13 and 14.
    const from = await phone.middleOf(phone.name("card 12."))
    await phone.touch("touchStart", from)
    await phone.page.locator(".draggableNameClone").waitFor()
    await phone.move(from, { x: from.x, y: from.y + 50 })
    await phone.touch("touchEnd")
    await poll(() => phone.outline.show()).toContain("card 13. / card 12. / card 14.")
  })

  test("a card is carried to a column that was out of sight, and the page stays as wide as the screen", async () => {
    await openBoard("one{first card} / two / three / four")
    const from = await phone.middleOf(phone.name("first card"))
    const { width } = phone.page.viewportSize()!
    await phone.touch("touchStart", from)
    await poll(() => count(".draggableNameClone")).toBe(1)
    // The finger rests 5 pixels from the right edge, and the strip has to scroll by itself from
    // here on.
    await phone.move(from, { x: width - 5, y: from.y })
    const strip = phone.page.locator(".board > .children")
    // The card may be dropped when the strip has moved by more than two and a half screen widths,
    // because the fourth column is then under the finger.
    await poll(() => strip.evaluate(box => box.scrollLeft > 2.5 * innerWidth)).toBe(true)
    // Something that sticks out of the page would make a mobile browser lay it out wider, and this
    // number would grow.
    expect(await phone.page.evaluate("innerWidth")).toBe(width)
    await phone.touch("touchEnd")
    await shows("@ board{one / two / three / four{first card}}")
  })

  test("beside a board's column the next one shows its edge, and a new one shows its name", async () => {
    await openBoard("one / two")
    await poll(() => count(".boardColumn")).toBe(2)
    await phone.tap("Add a column")
    await phone.outline.press("'three'")
    await phone.tap("Hide the keyboard")
    // The left edge of the new column's name. A value of zero or less would mean that the name
    // begins outside the screen.
    const left = async () => (await phone.name("three").locator("> .content").boundingBox())!.x
    await poll(left).toBeGreaterThan(0)
  })

  test.each([
    ["", "call"],
    ["|", "call Ann"],
  ])(
    "a tap on a date opens its menu, and no keyboard, also behind a word that is being composed",
    async (caret, left) => {
      // Without a caret mark nothing is edited when the date is tapped. With it the caret stands
      // just before the date, where the word is composed next.
      await phone.outline.set(`call ${caret}${dateMarkup(new Date(2099, 0, 14))}`)
      // No final choice is passed, so the word is still being composed when the date is tapped. It
      // must be kept, which gives "call Ann".
      if (caret) await phone.outline.compose(["An", "Ann"])
      await phone.page.locator(".content time").tap()
      await poll(() => count(".page [contenteditable=true]")).toBe(0)
      await phone.page.getByText("Remove Date").tap()
      await sheetIsGone()
      // The expected text has no caret mark, so removing the date must not start an edit either.
      // The trim allows for the blank that stood before the date.
      expect((await phone.outline.show()).trim()).toBe(left)
      // The sheet reports its end a little later, and would close the next one.
      await phone.outline.pause(200)
    },
  )

  test("the toolbar stays while somebody else moves a row over the one that is edited", async () => {
    await phone.outline.set("a / b / c")
    await phone.edit("b")
    await phone.outline.served()
    const projectid = await phone.outline.id("c")
    // The move is sent through the client and not through the page, so to the page it is somebody
    // else's change. Priority 0 at the top level puts "c" before "a".
    await phone.outline.client.push([["move", { projectid, parentid: "None", priority: 0 }]])
    await shows("c / a / b|")
    // The tap works only while the toolbar is there. Indenting puts "b" under "a", which is still
    // the row above it.
    await phone.tap("Indent")
    await shows("c / a{b|}")
  })

  test("while a zoom slides, only the entering page has rows; afterwards it is alone and at its top", async () => {
    // The thirty rows before "top" allow the page to scroll by 900, and those inside it make the
    // entering page long as well, so a scroll position carried over would show.
    await phone.outline.set(`${"filler / ".repeat(30)}top{x / ${"more / ".repeat(30)}y}`)
    await phone.page.evaluate(() => scrollTo(0, 900))
    // Pausing all animations holds the slide, so that both pages can be looked at without a race.
    // Removing this style further down lets it go on.
    const held = await phone.page.addStyleTag({ content: "* { animation-play-state: paused !important }" })
    await phone.name("top").locator(".bullet").tap()
    await poll(() => count(".page")).toBe(2)
    const id = await phone.outline.id("x")
    // "x" was visible on the old page too, as a child of "top". Finding it once means that the
    // leaving page has given up its rows, and the next check finds the one that is left on the
    // entering page.
    expect(await count(`[projectid="${id}"]`)).toBe(1)
    expect(await count(`.project.root > .children > [projectid="${id}"]`)).toBe(1)

    // Adding an item in the middle of the slide must not scroll the page, which is expected at 0,
    // 0 when the slide ends.
    await phone.tap("New item")
    await held.evaluate((style: Element) => style.remove())
    await poll(() => count(".page")).toBe(1)
    const place = await phone.page.locator(".page").boundingBox()
    expect([await title(), place?.x, place?.y]).toEqual(["top", 0, 0])
    await phone.tap("Home")
    await poll(() => count(".page")).toBe(1)
    expect(await count(".mainTreeRoot")).toBe(1)
  })

  test("the search box runs its text when it is left, and one value of an operator replaces another", async () => {
    await phone.outline.set("milk #shop / tea")
    await phone.tap("Search")
    await phone.outline.press("'#s'")
    await phone.tap("#shop")
    // The second choice must replace the first, so the box ends with "changed:1d" alone and not
    // with two such words.
    for (const value of ["1 hour", "1 day"]) {
      await phone.tap("Last changed")
      await phone.tap(value)
    }
    await poll(() => phone.page.inputValue(".newMobileSearchBox")).toBe("#shop changed:1d ")
    // Choosing tags and operators only fills the box. No search has run up to here.
    expect(await count(".page.searching")).toBe(0)
    await phone.page.fill(".newMobileSearchBox", "tea")
    await phone.outline.press("Enter")
    await poll(() => phone.page.locator(".root .project").allTextContents()).toEqual(["tea"])
    await phone.tap("Search")
    await phone.outline.press("'milk' Enter")
    await poll(() => phone.page.locator(".root .project").allTextContents()).toEqual(["milk #shop"])
    await phone.tap("Search")
    // The search runs with the unfinished "#s". Opening the box again brings the text back, and
    // the suggestion completes its last word, which gives "tea #shop ".
    await phone.outline.press("'tea #s' Enter")
    await phone.tap("Search")
    await phone.tap("#shop")
    await poll(() => phone.page.inputValue(".newMobileSearchBox")).toBe("tea #shop ")
    await phone.tap("Clear the search")
    await poll(() => count(".newMobileSearchBox, .page.searching")).toBe(0)
  })

  test("a message stands clear of the search box", async () => {
    await phone.outline.set("milk #shop / tea")
    await phone.page.locator(".contentTag").tap()
    await phone.page.evaluate("PL.showMessage('12 items deleted. <a class=undelete href=#>Undelete</a>')")
    // A trial tap checks that the link could be tapped, which fails if the search box covers it,
    // but does not tap it. The message thus stays until it is hidden below.
    await phone.page.locator("a.undelete").tap({ trial: true })
    await phone.page.evaluate("PL.hideMessage()")
    await phone.tap("Clear the search")
  })

  test("a message leaves the title in sight", async () => {
    await phone.outline.set("@ plan{a}")
    await phone.page.evaluate("PL.showMessage('12 items deleted.')")
    const message = phone.page.locator(".messageContent")
    const title = phone.page.locator(".root > .name > .content")
    // The distance between the top of the message and the top of the title. It has to exceed 20
    // pixels, so that the message does not lie over the title.
    const gap = async () => (await title.boundingBox())!.y - (await message.boundingBox())!.y
    await poll(async () => (await gap()) > 20).toBe(true)
    // Remembered while the message is shown. The title has to move up from here once the message
    // is hidden, so the room was made for the message alone.
    const { y } = (await title.boundingBox())!
    await phone.page.evaluate("PL.hideMessage()")
    await poll(async () => (await title.boundingBox())!.y < y).toBe(true)
  })

  test("Enter chooses the first entry of a sheet", async () => {
    await phone.outline.set("@ plan{a{b}}")
    await phone.tap("More")
    await phone.tap("Bullets")
    await phone.page.getByRole("menuitem", { name: "Board" }).waitFor()
    // The first entry is already marked before any key is pressed, which is why Enter alone can
    // choose it.
    expect(await phone.page.locator("[role=menu] .active").allTextContents()).toEqual(["Board"])
    await phone.outline.press("Enter")
    await sheetIsGone()
    await poll(() => count(".board.root")).toBe(1)
  })

  test("a tapped tag searches, and brings no keyboard for what has moved under the finger", async () => {
    await phone.outline.set("a / b / c / d #shop")
    await phone.page.locator(".contentTag").tap()
    await poll(() => count(".page.searching")).toBe(1)
    // The results move up after the tap, so a different text may lie under the finger. It must not
    // take the focus, as that would call up the keyboard.
    expect(await count(".content:focus")).toBe(0)
    await phone.tap("Clear the search")
  })

  test("the largest text in the deepest list stays inside the screen", async () => {
    // Twenty names nested in each other with "end" in the innermost one, so that the indentation
    // takes as much of the width as possible.
    await phone.outline.set(`${"a long name{".repeat(20)}end${"}".repeat(20)}`)
    await phone.tap("More")
    await phone.tap("Adjust Text Size")
    // Nine taps, from 19 up to 28. After the last one the button has to be disabled, and the names
    // must measure 28px.
    for (let size = 19; size < 28; size++) await phone.tap("Larger text")
    expect(await phone.page.getByRole("button", { name: "Larger text" }).isDisabled()).toBe(true)
    await phone.tap("Close")
    const look = await phone.page.locator(".root .project .content").evaluateAll(texts => ({
      size: getComputedStyle(texts[0]!).fontSize,
      outside: texts.filter(text => text.getBoundingClientRect().right > innerWidth).length,
    }))
    expect(look).toEqual({ size: "28px", outside: 0 })
  })
})

describe("a keyboard that composes every word and names no key", () => {
  beforeAll(async () => {
    phone = await openPhone("", "android")
  })
  afterAll(() => phone.outline.close())

  /** Key code 229, and then what the keyboard does to the text. */
  async function unnamedKey(inputType: string) {
    // A key with code 229 tells the page nothing about which key it was. The page has to learn
    // that from the beforeinput event that follows.
    const session = await phone.outline.devtools()
    const key = { key: "Unidentified", windowsVirtualKeyCode: 229 }
    await session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...key })
    await phone.page.locator(".content:focus").evaluate((content, inputType) => {
      const event = new InputEvent("beforeinput", { inputType, bubbles: true, cancelable: true })
      const command = inputType === "deleteContentBackward" ? "delete" : inputType
      // The page may cancel the event and do the edit itself, and then dispatchEvent returns
      // false. Otherwise the browser's own command changes the text, as a real keyboard would. The
      // deletion is the one input type here whose command has a different name.
      if (content.dispatchEvent(event)) document.execCommand(command)
    }, inputType)
    await session.send("Input.dispatchKeyEvent", { type: "keyUp", ...key })
  }
  // Builds the word letter by letter and may then settle on another text: "teh" with "the " goes
  // through "t", "te" and "teh" and ends as "the ". Without a choice the word stays unfinished,
  // and with an empty word the choice comes at once.
  const compose = (word: string, choice?: string) =>
    phone.outline.compose(
      [...word].map((_, index) => word.slice(0, index + 1)),
      choice,
    )
  const backspace = () => unnamedKey("deleteContentBackward")
  const date = dateMarkup(new Date(2099, 0, 6))

  // Each row holds a name, the outline before, the action and the outline after. The function
  // below the table runs them all in the same way.
  test.each<[string, string, () => Promise<unknown>, string]>([
    ["a corrected word", "a |", () => compose("teh", "the "), "a the |"],
    [
      "undo of deleting a word that was saved before its end",
      "a |",
      async () => {
        await compose("two")
        // Long enough for the unfinished word to be saved. The deletion is then a step of its own,
        // and one undo must bring back the whole word with the caret behind it.
        await phone.outline.pause(700)
        await phone.outline.compose(["t", ""])
        await phone.outline.press("Control+z 'x'")
      },
      "a twox|",
    ],
    [
      "a letter after undoing what Backspace has deleted while it was held",
      "a two|",
      async () => {
        await phone.page.locator(".content:focus").evaluate(content => {
          // Selects the word before the caret, so that one deletion takes it as a whole, as a held
          // Backspace does.
          window.getSelection()!.modify("extend", "backward", "word")
          content.dispatchEvent(new InputEvent("beforeinput", { inputType: "deleteContentBackward", bubbles: true }))
          document.execCommand("delete")
        })
        await phone.outline.pause(700)
        await phone.outline.press("Control+z 'x'")
      },
      "a twox|",
    ],
    ["Enter", "a|b", () => unnamedKey("insertParagraph"), "a / |b"],
    ["Enter as a line break", "a|", () => unnamedKey("insertLineBreak"), "a / |"],
    ["Enter in the middle of a word", "|b", () => compose("ax").then(() => unnamedKey("insertParagraph")), "ax / |b"],
    ["lines from the keyboard's clipboard", "a|", () => compose("", "b\nc\nd"), "ab / c / d|"],
    [
      "Enter in a menu",
      "a / b |",
      async () => {
        // The slash opens the menu and the word narrows it down. Enter must then run the entry,
        // and both typed texts must disappear from the name.
        await compose("/", "/")
        await compose("complete", "complete")
        await unnamedKey("insertParagraph")
      },
      "a / ✓ b |",
    ],
    ["Enter at the end of a word's text", "a |", () => compose("go", "go\n"), "a go / |"],
    ["Backspace in a text", "a / bc|", backspace, "a / b|"],
    ["Backspace at a name's start", "a / |b", backspace, "a|b"],
    ["Backspace in an empty item", "a / |", backspace, "a|"],
    [
      "Backspace up to a date",
      `|${date} b`,
      async () => {
        await phone.outline.press("End")
        // The two presses remove the "b" and the blank before it. The date must remain, and the
        // "x" goes directly behind it.
        await backspace()
        await backspace()
        await compose("x", "x")
      },
      `${date}x|`,
    ],
    [
      "Backspace between a date and a letter, which keeps both",
      `|${date}`,
      async () => {
        await phone.outline.press("End 'x' ArrowLeft")
        await backspace()
        // The composing needs a focused text to type into, so wait until one has the focus after
        // the Backspace.
        await phone.page.locator(".content:focus").waitFor()
        await compose("y", "y")
      },
      `${date}y|x`,
    ],
    [
      "a letter before a word that the keyboard has only taken up, behind a date",
      `${date}|two`,
      async () => {
        // A composition that starts and ends without changing anything, as when a keyboard takes
        // up a word that is already there. The caret must stay before "two", so the "x" has to
        // land between the date and the word.
        await phone.page.locator(".content:focus").evaluate(content => {
          for (const type of ["compositionstart", "compositionend"])
            content.dispatchEvent(new CompositionEvent(type, { data: "two", bubbles: true }))
        })
        await phone.outline.press("'x'")
      },
      `${date}x|two`,
    ],
    [
      "Backspace by name, which takes no more than a date",
      `ab${date}|`,
      () => phone.outline.press("End Backspace"),
      "ab|",
    ],
    [
      "a format chosen behind a word, for the next one",
      "|",
      async () => {
        await compose("go")
        await phone.tap("Bold")
        // Ends the word that was still open when the format was chosen. "go" has to stay plain,
        // and the format begins with the next text.
        await phone.outline.compose([], "go")
        await compose(" on", " on")
      },
      "go<b> on|</b>",
    ],
    [
      "a format for one word",
      "|",
      async () => {
        await phone.tap("Bold")
        await compose("go")
        // Switched off while "go" is still open. The word keeps its bold, and what follows is
        // plain.
        await phone.tap("Bold")
        await phone.outline.compose([], "go")
        await compose(" on", " on")
      },
      "<b>go</b> on|",
    ],
    ["a control in the middle of a word", "a / |", () => compose("go").then(() => phone.tap("Indent")), "a{go|}"],
    [
      "a sign after a word",
      "|",
      () =>
        compose("go")
          .then(() => phone.tap("Tag"))
          .then(() => compose("x", "x ")),
      "go #x |",
    ],
    [
      "a known tag after a word",
      "@Ann / |",
      () =>
        compose("ask")
          .then(() => phone.tap("Mention"))
          .then(() => phone.tap("@Ann"))
          .then(() => compose("now", "now")),
      "@Ann / ask @Ann now|",
    ],
  ])("%s", async (_, before, act, after) => {
    await phone.outline.set(before)
    await act()
    await shows(after)
    expect(await phone.outline.mistakes()).toEqual([])
  })

  test("a word reaches the service, and gets its suggestions, before it is finished", async () => {
    await phone.outline.set("#shop / |")
    await compose("buy")
    // The client already sees the word although no choice has ended it, so saving does not wait
    // for the end of a composition.
    await poll(() => phone.outline.client.show()).toBe("#shop / buy")
    // Ends the open word and adds the sign. The "s" composed next is enough to offer "#shop".
    await phone.outline.compose([], "buy #")
    await compose("s")
    await phone.tap("#shop")
    await shows("#shop / buy #shop |")
    await compose("tomorrow")
    await phone.page.getByText("Tap to insert").waitFor()
  })

  describe("that takes half of the window", () => {
    const isEditing = async () => (await count(".content:focus")) === 1
    // Changes the height of the window while the screen keeps its 800, which is what a keyboard
    // does that takes room from the page. It returns after the next frame and another 20
    // milliseconds, so that the page can react first.
    const resize = async (height: number) => {
      const metrics = { width: 360, height, screenWidth: 360, screenHeight: 800, deviceScaleFactor: 1, mobile: true }
      await (await phone.outline.devtools()).send("Emulation.setDeviceMetricsOverride", metrics)
      await phone.page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done, 20))))
    }
    // The tests share one page, so each one has to give the next its full height back.
    afterEach(() => resize(720))

    test("a card at the end of a board's column stays in sight", async () => {
      await openBoard(longColumn)
      await phone.page.getByText("card 6.").tap()
      await resize(400)
      // Measured after the window has shrunk, as the visible part of the column is smaller then.
      // The focused card must end above its lower edge.
      const column = (await phone.page.locator(".boardColumn > .children").boundingBox())!
      const bottom = () => phone.page.locator(".content:focus").evaluate(text => text.getBoundingClientRect().bottom)
      await poll(bottom).toBeLessThan(column.y + column.height)
    })

    test("what is written in a card stays in order when the keyboard leaves hardly any room", async () => {
      await openBoard("one{card.} / two")
      await phone.page.getByText("card.").tap()
      await resize(160)
      await phone.outline.press("End")
      await compose("go", "go")
      // Without steps in between, the text arrives in one piece. It must follow "go" even though
      // the little room left may have made the page scroll.
      await compose("", " on")
      await shows("@ board{one{card.go on|} / two}")
    })

    test("a list beside the word that is being composed closes by its triangle", async () => {
      await phone.outline.set("list{a / b} / c| / d / e / f")
      await resize(160)
      await compose("go")
      // The tap comes while "go" is still being composed. The list has to close, which the "+"
      // shows, and the caret must stay behind the unfinished word.
      await phone.name("list").locator(".expand").tap()
      await shows("+ list{a / b} / cgo| / d / e / f")
    })

    test("losing and finding the connection moves nothing under the finger", async () => {
      await phone.outline.set(`${"filler / ".repeat(20)}a| / ${"more / ".repeat(20)}b`)
      // Reads the room above the page's content together with the position of the edited text on
      // the screen, so that a change of one can be checked against the other.
      const read = () =>
        phone.page.evaluate(() => ({
          room: Number.parseInt(getComputedStyle(document.querySelector(".page")!).paddingTop, 10),
          text: document.activeElement!.getBoundingClientRect().top,
        }))
      const before = await read()
      await phone.outline.context.setOffline(true)
      await phone.outline.press("'x'")
      // The page gains 25 pixels of room at its top while offline, and yet the text stays where it
      // was on the screen, so the scrolling has to make up for the difference.
      await poll(read).toEqual({ room: before.room + 25, text: before.text })
      await phone.outline.context.setOffline(false)
      await poll(read).toEqual(before)
    })

    test("hiding it by the system's key ends the edit", async () => {
      await phone.outline.set("a|")
      await resize(400)
      // The shrinking alone must not end the edit. It ends when the window grows back, which the
      // poll repeats until the page takes it for the keyboard's leaving.
      expect(await isEditing()).toBe(true)
      // Just after the focus the window's changes are the keyboard's coming.
      await poll(() =>
        resize(400)
          .then(() => resize(720))
          .then(isEditing),
      ).toBe(false)
    })

    test("the tab bar waits until it has gone, but not for ever", async () => {
      await phone.outline.set("a|")
      await resize(400)
      // Counted in the page: the wait is shorter than a busy machine takes to answer.
      const barsAfterBlur = await phone.page.evaluate(async () => {
        const bars = () => document.querySelectorAll("nav.hideForSheetView").length
        ;(document.activeElement as HTMLElement).blur()
        // Gives the page one turn for whatever follows the loss of focus, so the bar is not merely
        // counted too early.
        await new Promise(resolve => setTimeout(resolve))
        return bars()
      })
      expect(barsAfterBlur).toBe(0)
      // The window keeps its height of 400, so no growth announces that the keyboard has gone. The
      // bar must come back all the same.
      await poll(() => count("nav.hideForSheetView")).toBe(1)
    })
  })
})

test("Android's back gesture closes what lies on top, and only that", async () => {
  phone = await openPhone("a", "android")
  // Chromium takes an Escape for the gesture, unless the page has a use for the key.
  const goBack = async () => {
    // The listener stops one key press in the capture phase and then removes itself, so later keys
    // reach the page as usual.
    const hideKey = () =>
      addEventListener("keydown", event => event.stopImmediatePropagation(), { capture: true, once: true })
    await phone.page.evaluate(hideKey)
    await phone.outline.press("Escape")
  }
  await phone.tap("More")
  await phone.tap("Settings")
  await phone.page.getByText("Default", { exact: true }).first().tap()
  // Checks that the menu is open and can be used, without choosing a theme, since the gesture has
  // to find it on top of the dialog.
  await phone.page.getByRole("menuitem", { name: "Dark" }).tap({ trial: true })
  await goBack()
  await sheetIsGone()
  // The first gesture takes the menu and leaves the dialog beneath it. The second one closes the
  // dialog.
  expect(await count("[role=dialog]")).toBe(1)
  await goBack()
  await poll(() => count("[role=dialog]")).toBe(0)
  await phone.tap("Open the left bar")
  await goBack()
  await poll(() => count(".leftBarOutside")).toBe(0)
  await phone.outline.close()
})

test("on an iPhone, the caret stays above what rests on the keyboard: the bar, and a list of people", async () => {
  // The function passed here replaces the visual viewport with one that is 260 pixels shorter than
  // the window, the room that a keyboard would cover. Its height is a getter, so it follows the
  // window's height instead of keeping the first value.
  phone = await openPhone(`${"filler / ".repeat(9)}a`, "iphone", () => {
    const viewport = Object.assign(new EventTarget(), { offsetTop: 0, scale: 1 })
    Object.defineProperty(viewport, "height", { get: () => innerHeight - 260 })
    Object.defineProperty(globalThis, "visualViewport", { value: viewport })
  })
  // The caret must have a height, stand below the top 50 pixels and end above the bar, and the bar
  // must end above the keyboard's edge. While the element is missing the result is undefined, so
  // the poll goes on.
  const caretIsAbove = (selector: string) =>
    phone.page.evaluate(selector => {
      const bar = document.querySelector(selector)?.getBoundingClientRect()
      const caret = getSelection()!.getRangeAt(0).getBoundingClientRect()
      return bar && caret.height > 0 && caret.top > 50 && caret.bottom <= bar.top && bar.bottom <= innerHeight - 260
    }, selector)
  await phone.edit("a")
  // The replaced viewport sends no events by itself, so the test has to announce the keyboard's
  // coming.
  await phone.page.evaluate(() => visualViewport!.dispatchEvent(new Event("resize")))
  await poll(() => caretIsAbove("[role=toolbar]")).toBe(true)
  // The text wraps and pushes the caret down towards the bar, so the page has to scroll to keep it
  // in sight.
  await phone.outline.press("' text that goes on for more lines than there were before it'")
  await poll(() => caretIsAbove("[role=toolbar]")).toBe(true)
  await phone.outline.press("' @'")
  await phone.page.evaluate(() => visualViewport!.dispatchEvent(new Event("resize")))
  await poll(() => caretIsAbove("[role=menu]")).toBe(true)
  await phone.outline.close()
})

describe("inside a phone app", () => {
  afterEach(() => phone.outline.close())

  // Handed to openPhone to set up the globals in the page. It must not use variables of this test
  // file, as they do not exist there.
  function standInForApp() {
    const calls: string[] = []
    // Writes down the name of the call with its value and returns true, since the list is not
    // empty after the push. A call without a value leaves just the name: "exit", not "exit ".
    const note = (name: string) => (value?: unknown) => calls.push(`${name} ${value ?? ""}`.trim()) > 0
    const phoneShell = {
      // Keeps the page's handler as a global, so that a test can press the back button by calling
      // it.
      onBackButton: (pressBack: () => void) => Object.assign(globalThis, { pressBack }),
      exitApp: note("exit"),
      setStatusBarStyle: note("status bar"),
      openMobileShareSheet: (text: string) => note("share")(text.includes("milk")),
    }
    Object.assign(globalThis, { calls, phoneShell })
  }
  const calls = () => phone.page.evaluate<string[]>("calls")

  test("the back button closes a sheet, then goes back, then ends the app", async () => {
    phone = await openPhone("a{b}", "android", standInForApp)
    const pressBack = () => phone.page.evaluate("pressBack()")
    await phone.name("a").locator(".bullet").tap()
    await phone.tap("More")
    await phone.tap("Bullets")
    // Makes sure that the second sheet is open before the button is pressed, and chooses nothing.
    await phone.page.getByRole("menuitem", { name: "Board" }).tap({ trial: true })
    await pressBack()
    await sheetIsGone()
    // The first press has used itself up on the sheet, so the page still shows "a". The second
    // goes to the top of the outline, and the third, with nowhere left to go, ends the app.
    expect(await title()).toBe("a")
    await pressBack()
    await poll(() => count(".mainTreeRoot[projectid]")).toBe(1)
    expect(await calls()).toEqual([])
    await pressBack()
    expect(await calls()).toEqual(["exit"])
  })

  test("the status bar follows the theme, and an item goes to the share sheet", async () => {
    phone = await openPhone("milk", "iphone", standInForApp)
    await phone.swipe("milk", -150)
    await phone.tap("Share")
    await phone.tap("Share content")
    await phone.tap("Close")
    await phone.tap("More")
    await phone.tap("Settings")
    await phone.page.getByText("Default", { exact: true }).first().tap()
    await phone.tap("Dark")
    // The order matters: the style is set once at the start, the share entry says that the shared
    // text held "milk", and the last entry follows the change to the dark theme.
    await poll(calls).toEqual(["status bar LIGHT", "share true", "status bar DARK"])
  })
})

test("a desktop loads nothing of the touch layout", async () => {
  const outline = await openOutline("a")
  const holdsTouchLayout = await outline.page.evaluate(async () => {
    // Takes the scripts that the page has really loaded. Their texts are fetched again to search
    // for words that belong to one layout or the other.
    const files = performance.getEntriesByType("resource").filter(({ name }) => name.endsWith(".js"))
    const texts = await Promise.all(files.map(async ({ name }) => (await fetch(name)).text()))
    return ["Zoom in", "Hide the keyboard", "swipe-right-example"].map(word => texts.some(text => text.includes(word)))
  })
  // The first word must be found, which proves that the search works at all. Without it, two
  // misses could also mean that no script was read.
  expect(holdsTouchLayout).toEqual([true, false, false])
  await outline.close()
})
