/*
 * Runs the caret functions in a real browser, since selections, line wrapping and scrolling come
 * from the engine. A fresh editable element is built before each test, and `show` fills it from
 * markup. The tests then set a caret by plain-text offset or by real keys, and read back offsets,
 * lines or pixels. Focus, selection and scroll position belong to the page and are shared, so what
 * a test adds beside the element it also removes.
 */
import { afterEach, beforeEach, expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import { transition } from "../../doc/screen/motion/transition"
import { parseContentText } from "../../doc/text/content-text"
import {
  caretIsAt,
  caretIsAtEnd,
  getCaretCoordinates,
  getCaretInContent,
  getCaretLineInfo,
  getRenderedText,
  insertIntoTextInput,
  rangeForOffsets,
  reverseSelection,
  scrollRowsIntoView,
  setCaretInContent,
} from "."

let content: HTMLElement

beforeEach(() => {
  content = document.createElement("div")
  content.className = "content"
  content.contentEditable = "true"
  // The numbers return in the expectations: 20px is the height that lines are counted by, and 7px
  // of padding lies between the box and its text.
  content.style.cssText = "font: 16px/20px monospace; width: 300px; white-space: pre-wrap; padding: 7px; margin: 30px"
  document.body.append(content)
})

afterEach(() => content.remove())

function show(markup: string) {
  content.replaceChildren(parseContentText(markup).getContentFragment())
}

test("puts the caret where it was read, and never beyond the text", () => {
  show("ab<b>cd</b>")
  for (const offset of [0, 1, 2, 3, 4]) {
    setCaretInContent(content, offset)
    expect(getCaretInContent(content)).toEqual({ start: offset, end: offset, reversed: false })
  }
  // 10 is cut down to the length, 4, while -1 stands for the end, so both arrive at the same
  // place.
  for (const beyond of [10, -1]) {
    setCaretInContent(content, beyond)
    expect(caretIsAt(content, 4)).toBe(true)
  }
  expect(document.activeElement).toBe(content)
  // With no selection in the page, reading the caret gives zeros instead of failing.
  window.getSelection()!.removeAllRanges()
  expect(getCaretInContent(content)).toEqual({ start: 0, end: 0, reversed: false })
})

test("a caret stays behind its character, a selection begins at the one it takes in", () => {
  show("abc<b>def</b>")
  // Names the text node and inner offset of both ends, because offset 3 has two places here:
  // behind "abc" and in front of "def".
  const at = (start: number, end: number) => {
    const { startContainer, startOffset, endContainer, endOffset } = rangeForOffsets(content, start, end)
    return `${startContainer.textContent} ${startOffset}, ${endContainer.textContent} ${endOffset}`
  }
  expect(at(3, 3)).toBe("abc 3, abc 3")
  expect(at(3, 6)).toBe("def 0, def 3")
  expect(at(1, 3)).toBe("abc 1, abc 3")
})

test("knows a backward selection across a format, and makes one", async () => {
  show("abcdef<b>gh</b>")
  setCaretInContent(content, 4)
  await userEvent.keyboard("{Shift>}{ArrowRight}{ArrowRight}{ArrowRight}{/Shift}")
  expect(getCaretInContent(content)).toEqual({ start: 4, end: 7, reversed: false })
  // Anchor and focus change places, so the next Shift+ArrowLeft moves the start from 4 to 3. In a
  // forward selection it would pull the end back from 7 to 6.
  reverseSelection()
  expect(getCaretInContent(content)).toEqual({ start: 4, end: 7, reversed: true })
  await userEvent.keyboard("{Shift>}{ArrowLeft}{/Shift}")
  expect(getCaretInContent(content)).toEqual({ start: 3, end: 7, reversed: true })
})

test("does nothing while rows move, unless the page needn't scroll", async () => {
  show("abc")
  const moving = transition(document.body, () => {}, 20)
  setCaretInContent(content, 2)
  expect(document.activeElement).not.toBe(content)
  // "doNotScroll" skips the check for running animations, so the focus arrives although the rows
  // still move.
  setCaretInContent(content, 2, 2, "doNotScroll")
  expect(document.activeElement).toBe(content)
  // An animation left running would make `setCaretInContent` return early in the next test too.
  await moving
})

test("white space at the end doesn't keep the caret from being at the end", () => {
  show("abc  ")
  // Without its two blanks the text is 3 long: a caret at 3 counts as the end, one at 2 doesn't.
  setCaretInContent(content, 3)
  expect(caretIsAtEnd(content)).toBe(true)
  setCaretInContent(content, 2)
  expect(caretIsAtEnd(content)).toBe(false)
})

// A last line feed shows no line of its own, so "ab\n\n" has two lines. Offset 4 would be computed
// on a third one and is held at the last, 1.
test.each([
  { name: "an empty name", markup: "", offset: 0, lines: 1, line: 0 },
  { name: "one line", markup: "abc", offset: 2, lines: 1, line: 0 },
  { name: "before a line feed", markup: "ab\ncd", offset: 2, lines: 2, line: 0 },
  { name: "after a line feed", markup: "ab\ncd", offset: 3, lines: 2, line: 1 },
  { name: "an empty line in between", markup: "ab\n\ncd", offset: 3, lines: 3, line: 1 },
  { name: "an empty last line", markup: "ab\n\n", offset: 3, lines: 2, line: 1 },
  { name: "behind the last of two line feeds", markup: "ab\n\n", offset: 4, lines: 2, line: 1 },
])("tells the line of the caret: $name", ({ markup, offset, lines, line }) => {
  show(markup)
  // The caret stands apart from most of the measured offsets, so the last check shows that
  // measuring at an offset leaves it alone. In the empty text it can only be at 0.
  setCaretInContent(content, 1)
  expect(getCaretLineInfo(content, offset)).toEqual({ numLines: lines, caretPosLine: line })
  expect(getCaretInContent(content).start).toBe(Math.min(1, content.textContent.length))
})

test("where a line wraps, the caret's own place decides", async () => {
  show("aaaa ".repeat(12))
  setCaretInContent(content, 3)
  await userEvent.keyboard("{End}")
  const wrap = getCaretInContent(content).start
  for (let time = 0; time < 2; time++) {
    expect(getCaretLineInfo(content)).toEqual({ numLines: 2, caretPosLine: 0 })
    expect(caretIsAt(content, wrap)).toBe(true)
  }
  await userEvent.keyboard("{ArrowDown}{Home}")
  expect(getCaretInContent(content).start).toBe(wrap)
  expect(getCaretLineInfo(content).caretPosLine).toBe(1)
})

test("measures the caret in contents and text fields", () => {
  show("abcd")
  setCaretInContent(content, 2)
  const box = content.getBoundingClientRect()
  const letter = rangeForOffsets(content, 0, 1).getBoundingClientRect().width
  // The element's own caret is reported 5px further left; offset 4 below isn't where the caret is,
  // so it gets no such shift.
  expect(getCaretCoordinates(content).left).toBeCloseTo(box.left + 7 + 2 * letter - 5, 0)
  expect(getCaretCoordinates(content, 4).left).toBeCloseTo(box.left + 7 + 4 * letter, 0)
  show("")
  setCaretInContent(content, 0)
  expect(getCaretCoordinates(content)).toMatchObject({ height: 20, top: box.top + 7 + window.scrollY })

  const input = Object.assign(document.createElement("input"), { value: "abcd" })
  input.style.cssText = "font: 16px/20px monospace; padding: 3px; border: 1px solid; width: 200px"
  content.after(input)
  // "bc" is selected and gives way to "#", which leaves the caret behind it at 2.
  input.setSelectionRange(1, 3)
  insertIntoTextInput(input, "#")
  expect([input.value, input.selectionStart]).toEqual(["a#d", 2])
  // The 4 is 3px of padding and 1px of border. Text fields get no shift of 5px.
  expect(getCaretCoordinates(input).left).toBeCloseTo(input.getBoundingClientRect().left + 4 + 2 * letter, 0)
  input.remove()
})

test("reads text as it is shown and leaves the selection alone", () => {
  show("abc")
  setCaretInContent(content, 1, 2)
  const other = document.createElement("div")
  other.innerHTML = "<p>a<br>b</p><ul><li>c</li><li>d</li></ul>"
  content.after(other)
  // How many line feeds stand between blocks is left open; only the breaks themselves count.
  expect(getRenderedText(other).replace(/\n+/g, "\n")).toBe("a\nb\nc\nd")
  // Reading selects the other element for a moment, so the range from 1 to 2 has to be put back.
  expect(getCaretInContent(content)).toEqual({ start: 1, end: 2, reversed: false })
  other.remove()
})

test("scrolls rows to where they show, and only when they don't", () => {
  const page = document.createElement("div")
  page.style.height = "5000px"
  const row = document.createElement("div")
  row.style.cssText = "position: absolute; top: 3000px; height: 20px"
  document.body.append(page, row)
  window.scrollTo(0, 0)

  scrollRowsIntoView([row], "none")
  // 48 is the height of the header, which covers the top of the window.
  const visible = window.innerHeight - 48
  expect(row.getBoundingClientRect().top).toBeCloseTo(48 + visible / 2 - 10, 0)
  const before = window.scrollY
  scrollRowsIntoView([row], "down")
  expect(window.scrollY).toBe(before)

  // This puts the row 10px below the window's top, behind the header. Going up, it ends below
  // header and margin: 48 + 20 = 68.
  window.scrollTo(0, 2990)
  scrollRowsIntoView([row], "up")
  expect(row.getBoundingClientRect().top).toBeCloseTo(68, 0)
  page.remove()
  row.remove()
  window.scrollTo(0, 0)
})
