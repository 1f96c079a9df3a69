/*
 * Checks in a real page that a text survives being drawn into elements and read back from them.
 * One helper turns markup into drawn elements, the other turns pasted HTML into a content text.
 * The search and colour hooks are registered once at load and hold for the tests below, while the
 * search port is shared state that is switched off again after each test.
 */
import { afterEach, expect, test } from "vitest"
import { search } from "../../org/ports/search"
import { showSpans } from "../../testing/show-spans"
import { AttributeType } from "./attribute-registry"
import { ContentText, contentTextFromElement, parseContentText } from "./content-text"
import { recognisePastedColours } from "./kinds/colour-kinds"
import { highlightSearch } from "./kinds/search-match"

highlightSearch()
recognisePastedColours()
afterEach(() => search.bind({ isSearchActive: () => false }))

function drawn(markup: string): HTMLElement {
  const element = document.createElement("div")
  element.append(parseContentText(markup).getContentFragment())
  return element
}

const pasted = (html: string) => {
  const element = document.createElement("div")
  element.innerHTML = html
  return contentTextFromElement([element])
}

test.each([
  "plain text",
  "<b>abc<i>de</i></b><i>fgh</i>",
  '<a href="http://x.y/?a=&quot;">ab<b>cd</b></a><b>ef</b>',
  '<span class="colored c-red">ab</span><span class="colored bc-yellow">cd</span>',
  'on <time startYear="2025" startMonth="1" startHour="0">Mon, Jan 6, 2025</time>',
  "ask <b>#plan</b>, me@x.org or 212-555-0123",
])("what is drawn reads as it was stored: %s", markup => {
  // Plain text comes back through the shortcut for a single container with one text node; the
  // formatted cases are read element by element.
  expect(contentTextFromElement([drawn(markup)]).getText()).toBe(markup)
})

test("reads what our own reader leaves to the XML parser", () => {
  expect(parseContentText("<b>a<!-- x -->b</b>").getText()).toBe("<b>ab</b>")
  // The prefix "o" is declared nowhere, which a namespace-aware XML parser rejects.
  expect(parseContentText("<o:p>a</o:p>").failedParse).toBe(true)
})

test("an empty text has no container", () => {
  expect(drawn("").innerHTML).toBe("")
  expect(drawn("a").innerHTML).toBe('<span class="innerContentContainer">a</span>')
})

test("draws a tag with its sign outside, also inside a format", () => {
  expect(drawn("<b>#Plan</b>").querySelector("b")!.innerHTML).toBe(
    '<span class="contentTag" title="Filter #Plan" data-val="#plan" translate="no">#<span class="contentTagText">Plan</span><span class="contentTagNub"></span></span>',
  )
  // Bold begins after the sign and ends inside the word, yet the pieces must end up in one tag
  // element with the sign first.
  const tag = drawn("#<b>Pl</b>an").querySelector(".contentTag")!
  expect(tag.textContent).toBe("#Plan")
  expect(tag.firstChild!.textContent).toBe("#")
})

test.each(["tags", "<b>tags</b>"])("draws more pieces than the stack has room for: %s", markup => {
  // A tag and a blank, 70,000 times over: spread as arguments of one append call, that many nodes
  // could overflow the stack.
  const tags = "#a ".repeat(70_000)
  expect(drawn(markup.replace("tags", tags)).textContent).toBe(tags)
})

test("never draws a link that would run as a script", () => {
  // Browsers drop tabs inside a URL and blanks before it, and ignore the case of the scheme, so
  // both addresses would run.
  const content = pasted('a<a href="java&#9;script:alert(1)">b</a><a href=" JavaScript:alert(1)">c</a>')
  // The model keeps both links; it is the drawing that leaves out the anchor.
  expect(content.spans.allOf(AttributeType.Link)).toHaveLength(2)
  const element = document.createElement("div")
  element.append(content.getContentFragment())
  expect(element.querySelector("a")).toBeNull()
})

test("pasted text keeps colours of the palette only", () => {
  // In hex 224, 36, 36 is #E02424, a shade of red. One step more blue gives #E02425, which no
  // colour has.
  expect(showSpans(pasted('<span style="color: rgb(224, 36, 36)">ab</span>').string)).toBe("ColoredText 0-2")
  expect(showSpans(pasted('<span style="color: rgb(224, 36, 37)">ab</span>').string)).toBe("")
})

test("reads a document thousands of elements deep", () => {
  const top = document.createElement("div")
  let inner = top
  for (let depth = 0; depth < 20_000; depth++) inner = inner.appendChild(document.createElement("div"))
  inner.append("deep")
  expect(contentTextFromElement([top]).getPlainText()).toBe("deep")
})

test("marks what the search found only while drawing", () => {
  search.bind({
    isSearchActive: () => true,
    getActiveSearchQuery: () => ({ getMatchingRanges: () => [{ start: 1, end: 3 }] }) as any,
  })
  const content = parseContentText("<b>ab</b>cd")
  const element = document.createElement("div")
  element.append(content.getContentFragment())
  // The match runs from inside the bold part to the plain part, so it may be drawn as several
  // elements whose texts are joined here.
  expect([...element.querySelectorAll(".contentMatch")].map(match => match.textContent).join("")).toBe("bc")
  expect(content.getText()).toBe("<b>ab</b>cd")
})

test.each([
  ["<p><b>a</b></p>", true],
  ['<span class="colored c-red">a</span>', true],
  ['<span style="background-color: red">a</span>', true],
  ["<mark>a</mark>", false],
])("%s counts as formatted: %s", (innerHTML, formatted) => {
  // The markup goes inside a div because the test looks only at descendants of the elements it
  // gets.
  expect(ContentText.test([Object.assign(document.createElement("div"), { innerHTML })])).toBe(formatted)
})
