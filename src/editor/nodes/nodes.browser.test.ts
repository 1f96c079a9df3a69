/*
 * Checks in a real page how nodes map to offsets and formats, and how characters are found, judged
 * and added across the borders of elements. Each test draws markup into a new editable element.
 * Offsets count the characters of the whole content, whatever elements they are in.
 */
import { afterEach, beforeEach, expect, test } from "vitest"
import { AttributeType } from "../../doc/text/attribute-registry"
import { parseContentText } from "../../doc/text/content-text"
import { DomNode, DomSpans, Symbols } from "."

let content: HTMLElement

beforeEach(() => {
  content = document.createElement("div")
  content.className = "content"
  content.contentEditable = "true"
  // The texts on both sides are there to be missed: a search that left the content would find
  // them.
  document.body.append("before", content, "after")
})

afterEach(() => document.body.replaceChildren())

const show = (markup: string) => content.replaceChildren(parseContentText(markup).getContentFragment())

/** The symbols around a place in the nth text of the content. */
function around(text: number, offset: number) {
  const walker = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
  // The walker begins on the content itself, so text 0 takes one step and text 1 takes two.
  for (let step = 0; step <= text; step++) walker.nextNode()
  const range = document.createRange()
  range.setStart(walker.currentNode, offset)
  return Symbols.around({ range })!
}

test("maps nodes to offsets and to the formats around them", () => {
  show('ab <a href="x">cd<b>ef</b></a>')
  const bold = content.querySelector("b")!
  // Three characters of "ab " and two of cd stand before the bold element, so it begins at 5 and
  // ends at 7.
  expect(DomSpans.range(bold)).toEqual({ start: 5, end: 7 })
  expect(DomSpans.spans(bold.firstChild!).all.map(({ attribute, start }) => [attribute, start])).toEqual([
    [AttributeType.Bold, 5],
    [AttributeType.Link, 3],
  ])
  expect(DomSpans.spans(content.firstChild!).all).toEqual([])
  expect(DomSpans.root(bold)).toBe(content)
  // The engine may leave typed text outside the container.
  content.append("gh")
  expect(DomSpans.range(content.lastChild!)).toEqual({ start: 7, end: 9 })
})

test("finds characters across elements, but not beyond the content", () => {
  show("ab<b>cd</b>e")
  expect(around(1, 0).prev?.toString()).toBe("b")
  expect(around(1, 2).next?.toString()).toBe("e")
  expect(around(0, 0).prev).toBeUndefined()
  expect(around(2, 1).next).toBeUndefined()
})

test.each([
  { text: "/", standalone: true, onTheBegin: true, spaced: true },
  { text: "a /", standalone: true, onTheBegin: true, spaced: true },
  { text: "京都\u3000/", standalone: true, onTheBegin: true, spaced: true },
  { text: "a/", standalone: false, onTheBegin: false, spaced: true },
  { text: "a/b", standalone: false, onTheBegin: false, spaced: false },
])("a typed slash in '$text'", ({ text, standalone, onTheBegin, spaced }) => {
  show(text)
  const slash = around(0, text.indexOf("/") + 1).prev?.is("/")
  expect(Boolean(slash?.standalone)).toBe(standalone)
  expect(Boolean(slash?.standaloneOrOnTheBegin)).toBe(onTheBegin)
  expect(Boolean(slash?.spaced)).toBe(spaced)
})

test("makes sure of a character beside a node, once", () => {
  show("a<b>b</b>")
  const bold = DomNode.wrap(content.querySelector("b")!)
  // The second round finds both characters in place and must add nothing.
  for (let time = 0; time < 2; time++) {
    bold.symbol!.maybe.next.ensure(" ")
    bold.symbol!.maybe.prev.ensure("\ufeff")
    expect(content.textContent).toBe("a\ufeffb ")
  }
  expect(content.querySelector("b")!.textContent).toBe("b")

  const text = DomNode.wrap(content.querySelector("b")!.firstChild!)
  // From a text the place lies inside the bold element, so the dash goes in there. It becomes a
  // text of its own, and the node that `text` holds keeps just its b.
  text.symbol!.maybe.prev.ensure("-")
  expect([content.textContent, text.textContent]).toEqual(["a\ufeff-b ", "b"])

  const symbol = around(0, 1).prev!
  symbol.replace(document.createElement("i"))
  expect(content.textContent).toBe("\ufeff-b ")
  expect(bold.replace(document.createTextNode("c"))?.textContent).toBe("c")
  expect(bold.symbol).toBeUndefined()
})
