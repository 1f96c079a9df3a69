/*
 * Imitates in one browser what others do differently: the order and content of their input events,
 * the changes they make to the text, and the features they lack. The tests on typing share a page,
 * change its document by hand, send the events and then type on with real keys, which shows
 * whether text and caret still agree. The last two tests open pages of their own, since they
 * remove functions from the browser before the app starts.
 */
import { afterAll, beforeAll, expect, test } from "vitest"
import { dateMarkup, daysFromNow } from "../src/testing/app/dates"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"
import { readOutline } from "../src/testing/app/outline-text"

let outline: OutlinePage
beforeAll(async () => {
  outline = await openOutline("a")
})
afterAll(() => outline?.close())

test("a line typed at the end of a note ends it, though Firefox keeps the line feed that held it open", async () => {
  await outline.set("a // one|")
  await outline.press("Enter")
  await outline.page.evaluate(() => {
    // Writes the letter straight into the text at the caret and leaves any line feed after it
    // alone. Only an input event follows, so the page has to read the change from its document.
    // The keys "wo" then complete "two".
    const { focusNode, focusOffset } = getSelection()!
    ;(focusNode as Text).insertData(focusOffset, "t")
    getSelection()!.collapse(focusNode, focusOffset + 1)
    document.activeElement!.dispatchEvent(
      new InputEvent("input", { inputType: "insertText", data: "t", bubbles: true }),
    )
  })
  await outline.press("'wo'")
  expect(await outline.show()).toBe("a // one\ntwo|")
})

test.each([
  ["deleteContentBackward", "", "a // one\n[x|"],
  ["insertText", "t", "a // one\n[line|"],
  ["insertCompositionText", "t", "a // one\n[line|"],
])(
  "%s leaves a note's last line where it is, though Firefox forgets an emptied one",
  async (inputType, data, before) => {
    await outline.set(before)
    await outline.page.evaluate(
      ([inputType, data]) => {
        const range = getSelection()!.getRangeAt(0)
        const [element, text] = [document.activeElement!, range.startContainer as Text]
        const input = { inputType, data, bubbles: true }
        const composes = inputType === "insertCompositionText"
        if (composes) element.dispatchEvent(new CompositionEvent("compositionstart", input))
        // The static range keeps the old bounds for the event, while the live range collapses as
        // soon as its contents are deleted. The events follow the order of real input: composition
        // start, beforeinput, the change, input, composition end.
        element.dispatchEvent(new InputEvent("beforeinput", { ...input, targetRanges: [new StaticRange(range)] }))
        range.deleteContents()
        // It writes before a line feed that ends the text.
        const place = range.startOffset - (data && range.startOffset === text.length ? 1 : 0)
        // With "one\nline" as the text, deleting "line" leaves "one\n" and offset 4, which is also
        // the length. The t therefore goes in at 3 and gives "onet\n", yet the page must show it
        // on the second line. Without data the place stays at 4 and nothing is inserted.
        text.insertData(place, data)
        getSelection()!.collapse(text, place + data.length)
        element.dispatchEvent(new InputEvent("input", input))
        if (composes) element.dispatchEvent(new CompositionEvent("compositionend", input))
      },
      [inputType, data] as const,
    )
    await outline.press("'wo'")
    // Typing goes on in the last line: "wo" alone after a deletion, "two" after an inserted t.
    expect(await outline.show()).toBe(`a // one\n${data}wo|`)
  },
)

test.each([
  ["deleteWordBackward", "|meet Anna D ", "End", "meet Anna |"],
  ["deleteWordForward", "D meet Anna|", "Home", "| meet Anna"],
])("%s takes a date alone, though Firefox means the next word, too", async (inputType, before, key, after) => {
  await outline.set(before.replace("D", dateMarkup(daysFromNow(1))))
  await outline.press(key)
  await outline.page.evaluate(inputType => {
    const [text, { focusNode, focusOffset }] = [document.activeElement!, getSelection()!]
    const range = document.createRange()
    range.selectNodeContents(text)
    // Stretches the announced range from the caret to the far end of the text, which is much more
    // than the date beside it.
    range[inputType === "deleteWordForward" ? "setStart" : "setEnd"](focusNode!, focusOffset)
    text.dispatchEvent(
      new InputEvent("beforeinput", { inputType, targetRanges: [new StaticRange(range)], bubbles: true }),
    )
    // Deletes what is selected once the page has handled the event. The words around the date must
    // survive.
    document.execCommand("delete")
  }, inputType)
  expect(await outline.show()).toBe(after)
})

test("a long outline shows without idle callbacks, which Safari lacks", async () => {
  const children = Array.from({ length: 100 }, (_, place) => `child ${place}`).join(" / ")
  // 200 lists of 100 children are 20,200 items.
  const lists = Array.from({ length: 200 }, (_, place) => `list ${place}{${children}}`)
  const long = await openOutline()
  await long.client.pushOutline(lists.flatMap(readOutline))
  await long.page.waitForSelector("text=list 0")
  const errors: string[] = []
  long.page.on("pageerror", error => errors.push(error.message))
  // The script takes effect only in documents loaded after it, hence the reload. The error
  // listener is already in place by then.
  await long.page.addInitScript("delete window.requestIdleCallback; delete window.cancelIdleCallback")
  await long.reload()
  // The match is exact because "child 10" contains "child 1", and the first is taken because all
  // lists have such a child.
  await long.page.getByText("child 1", { exact: true }).first().click()
  await long.press("Control+End")
  await long.page.waitForSelector("text=child 99")
  expect(errors).toEqual([])
  await long.close()
})

test("browsers of early 2023 walk, find, paste and read addresses", async () => {
  // The accent is a character of its own after the e, so walking and searching must treat the two
  // as one letter without Intl.Segmenter.
  const old = await openOutline("a / cafe\u0301 x", { prepare: dropNewerFeatures })
  const errors: string[] = []
  old.page.on("pageerror", error => errors.push(error.message))
  await old.set("a / cafe\u0301 |x")
  // From the start of the second row the left arrow leads to the end of the first, where the
  // address is typed.
  await old.press("Home ArrowLeft ' see example.org '")
  await old.page.evaluate(() => {
    const clipboardData = new DataTransfer()
    clipboardData.setData("text/html", "<b>now</b><i hidden>not</i>")
    document.activeElement!.dispatchEvent(
      new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
    )
  })
  await old.press("ArrowRight Control+f 'cafe'")
  await old.page.getByText("1 matching").waitFor()
  expect(errors).toEqual([])
  // The address has become a link, the hidden part of the paste is gone, and the accent is still a
  // separate character.
  expect(await old.served()).toBe('a see <a href="http://example.org">example.org</a> <b>now</b> / cafe\u0301 x')
  await old.close()
})

/** What Chrome 110, Firefox 115 or Safari 16.4 lack, and no type check notices. */
function dropNewerFeatures() {
  const newer: [object, ...string[]][] = [
    [URL, "canParse", "parse"],
    [AbortSignal, "any"],
    [Intl, "Segmenter"],
    [Document.prototype, "caretRangeFromPoint"],
  ]
  // Deleting a property that does not exist does no harm here, so the list also works in a browser
  // that lacks some of them.
  for (const [owner, ...names] of newer) for (const name of names) Reflect.deleteProperty(owner, name)

  const refuse = (code: string, newer: RegExp) => {
    // Throws the kind of error that an engine gives for syntax it does not know.
    if (newer.test(code)) throw new SyntaxError(`Too new: ${code}`)
  }
  for (const { prototype } of [Document, DocumentFragment, Element]) {
    for (const name of ["matches", "closest", "querySelector", "querySelectorAll"]) {
      const find = Reflect.get(prototype, name)
      const findAsBefore = function (this: Node, selector: string) {
        refuse(selector, /:(dir|has)\(/)
        return find.call(this, selector)
      }
      // Documents and fragments have no matches or closest, so only methods that exist are
      // wrapped.
      if (find) Reflect.set(prototype, name, findAsBefore)
    }
  }
  // Keeps the real constructor, because the global name is about to point to the proxy.
  const Expression = RegExp
  const express = ([pattern, flags]: any[]) => {
    // Missing flags are tested as the word "undefined", which contains no v and passes.
    // Expressions written as literals do not come through here.
    refuse(flags, /v/)
    return new Expression(pattern, flags)
  }
  globalThis.RegExp = new Proxy(Expression, {
    construct: (_, given) => express(given),
    apply: (_, __, given) => express(given),
  })
}
