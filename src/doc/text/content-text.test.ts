/*
 * Checks the text model without a page: reading and writing markup, editing at a caret, and
 * finding tags, addresses and links in plain text. Most cases parse a markup, apply one operation
 * and compare the stored form, or the spans as "Kind start-end" with the end excluded. Editing
 * returns a new text, whereas setting or locating attributes changes the one at hand.
 */
import { expect, test } from "vitest"
import { showSpans } from "../../testing/show-spans"
import { AttributeType } from "./attribute-registry"
import { type ContentText, parseContentText } from "./content-text"

const { Bold, Link } = AttributeType

// Without a page: the model and sync read names where there is no document.
test.each([
  { markup: "", text: "", spans: "" },
  { markup: "plain > text", text: "plain > text", spans: "", written: "plain &gt; text" },
  {
    markup: "a & b &amp; &#60; &lt;b&gt;",
    text: "a & b & &#60; <b>",
    spans: "",
    written: "a &amp; b &amp; &amp;#60; &lt;b&gt;",
  },
  { markup: "<b>abc<i>de</i></b><i>fgh</i>", text: "abcdefgh", spans: "Bold 0-5, Italic 3-8" },
  { markup: "<b><i>abc</i></b><i>de</i>fgh", text: "abcdefgh", spans: "Bold 0-3, Italic 0-5" },
  {
    markup: '<a href="http://x.y/?a=1&amp;b=&quot;">ab<b>cd</b></a><b>ef</b>',
    text: "abcdef",
    spans: "Link 0-4, Bold 2-6",
  },
  {
    markup: '<span class="colored c-red">ab</span><span class="colored bc-yellow">cd</span>',
    text: "abcd",
    spans: "ColoredText 0-2, ColoredBackground 2-4",
  },
  {
    markup: 'on <time startYear="2025" startMonth="1" startDay="6">Mon, Jan 6, 2025</time>',
    text: "on Mon, Jan 6, 2025",
    spans: "Date 3-19",
  },
  {
    markup: '<time startYear="2025"><i>Mon</i>, 2025</time>',
    text: "Mon, 2025",
    spans: "Italic 0-3, Date 0-9",
    written: '<i><time startYear="2025">Mon, 2025</time></i>',
  },
  { markup: "<b>a<b>b</b></b>", text: "ab", spans: "Bold 0-2", written: "<b>ab</b>" },
  { markup: "a<br/>b<style>x</style><font color='red'>c</font>", text: "abc", spans: "", written: "abc" },
  {
    markup: "ask #plan or me@x.org <i>now</i>",
    text: "ask #plan or me@x.org now",
    spans: "Tag 4-9, Email 13-21, Italic 22-25",
  },
])("reads and writes $markup", ({ markup, text, spans, written = markup }) => {
  // Where a case has no `written`, the markup must come back exactly as it was; the others show
  // what writing normalises, such as escapes and nested equal formats.
  const content = parseContentText(markup)
  expect(content.failedParse).toBe(false)
  expect(content.getPlainText()).toBe(text)
  expect(showSpans(content.string)).toBe(spans)
  expect(content.getText()).toBe(written)
})

// An entity that XML doesn't know, an element left open, a bare "<" and crossed tags each make
// reading fail.
test.each(["a&nbsp;b", "<b>open", "1 <2", "<b>a</i>"])("shows %s as it is stored, for it can't be read", markup => {
  const content = parseContentText(markup)
  expect(content.failedParse).toBe(true)
  expect(content.getPlainText()).toBe(markup)
  // Writing escapes the raw markup, so "<b>open" is stored as "&lt;b&gt;open" and reads as the
  // same visible characters next time, now without failing.
  expect(parseContentText(content.getText()).getPlainText()).toBe(markup)
})

test("a control character or half an emoji doesn't make a formatted name unreadable", () => {
  // XML allows neither a vertical tab nor a lone surrogate, so both are dropped and the bold
  // stays.
  const content = parseContentText("<b>a\vb\ud83d</b>")
  expect(content.getText()).toBe("<b>ab</b>")

  const emoji = parseContentText("a😀b")
  // The emoji takes two UTF-16 units, 1 and 2, so this range ends in its middle. Writing must
  // widen the bold to the whole emoji instead of splitting it.
  emoji.string.setAttribute(0, 2, Bold)
  expect(emoji.getText()).toBe("<b>a😀</b>b")
})

test("a tag written right before a date doesn't cost the date", () => {
  // Without its markup the text runs on as "#planJan 6", so a tag sought in the bare text could
  // reach into the date.
  const markup = '#plan<time startDay="6">Jan 6</time>'
  expect(parseContentText(markup).getText()).toBe(markup)
})

test.each([
  { text: "a\n\nb", lines: ["a", "", "b"] },
  { text: "a\n", lines: ["a"] },
  { text: "\n", lines: [""] },
  { text: "", lines: [] },
])("splits $text into lines", ({ text, lines }) => {
  expect(
    parseContentText(text)
      .getLines()
      .map(line => line.getPlainText()),
  ).toEqual(lines)
})

test.each([
  { into: "abcd", at: 2, result: "ab x cd" },
  { into: "abcd", at: 0, result: "x abcd" },
  { into: "", at: 0, result: "x" },
  { into: "ab cd", at: 2, result: "ab x cd" },
  { into: "ab", at: 20, result: "ab x" },
])("inserts x at $at of '$into' with blanks around it", ({ into, at, result }) => {
  // An offset beyond the end is clamped: 20 in "ab" becomes 2, and a blank goes before the x but
  // none after it.
  expect(parseContentText(into).insert({ text: "x", start: at, shy: true }).getPlainText()).toBe(result)
})

test("an inserted date covers its own text, not the blanks", () => {
  const attr = { type: AttributeType.Date, data: { startDay: 6 } }
  // The leading blank shifts the date by one, so it covers 4 to 9 in "abc Jan 6 def".
  const result = parseContentText("abcdef").insert({ text: "Jan 6", start: 3, shy: true, attr })
  expect(result.getText()).toBe('abc <time startDay="6">Jan 6</time> def')
  // Index 9 is the end of the date and still finds it. Both blanks stay behind when its text goes.
  expect(result.removeAttributedStringAt(9, AttributeType.Date).getPlainText()).toBe("abc  def")
})

test.each([
  {
    name: "goes on bold",
    // An empty range takes its format from the character before it, here the bold "b" at 1.
    insert: (text: ContentText) => text.insertAtCaret("x", { start: 2, end: 2 }),
    result: "<b>abx</b><i>cd</i>",
  },
  {
    name: "takes the format of what it replaces",
    // A range that replaces something takes the format of its first character, the italic "c".
    insert: (text: ContentText) => text.insertAtCaret("x", { start: 2, end: 3 }),
    result: "<b>ab</b><i>xd</i>",
  },
  {
    name: "is plain at the start",
    // Nothing stands before offset 0, so there is no format to take on.
    insert: (text: ContentText) => text.insertAtCaret("x", { start: 0, end: 0 }),
    result: "x<b>ab</b><i>cd</i>",
  },
  {
    name: "leaves a gap when asked",
    insert: (text: ContentText) => text.insertPlainAtCaret("x", { start: 1, end: 1 }),
    result: "<b>a</b>x<b>b</b><i>cd</i>",
  },
])("typed text $name, and the old text stays", ({ insert, result }) => {
  const before = parseContentText("<b>ab</b><i>cd</i>")
  expect(insert(before).getText()).toBe(result)
  expect(before.getText()).toBe("<b>ab</b><i>cd</i>")
})

test("finds links in text only when asked, and none in an e-mail address", () => {
  const content = parseContentText("see x.org/a or me@y.org")
  // Reading marks e-mail addresses but not links, so the address at 4 is still plain text here.
  expect(content.hasAttributeAt(5, Link)).toBe(false)
  expect(showSpans(content.locateAttribute(Link).string)).toBe("Link 4-11, Email 15-23")
  expect(content.getText()).toBe('see <a href="http://x.org/a">x.org/a</a> or me@y.org')
})

test("a tag that lost its sign is none", () => {
  const content = parseContentText("#plan me@x.org")
  expect(showSpans(content.insertAtCaret("", { start: 0, end: 1 }).string)).toBe("Email 5-13")
  // Text typed right behind the tag starts with a blank, so the tag keeps its range 0 to 5.
  expect(showSpans(content.insertAtCaret(" b", { start: 5, end: 5 }).string)).toBe("Tag 0-5, Email 8-16")
})

test("equal dates that come to touch stay two, and the halves of one become it again", () => {
  const date = (text: string) => `<time startYear="2025" startMonth="1" startDay="6">${text}</time>`
  const day = date("Mon, Jan 6, 2025")
  const [first, second] = [parseContentText(`a${day}`), parseContentText(`${day}b`)]
  // Joined directly, two equal dates would look like one long date, so a blank is put between
  // them.
  expect(first.concatenate(second).getText()).toBe(`a${day} ${day}b`)
  // The cut at 4 falls after "Mon", inside the date. Rejoining its halves must give one date
  // without a blank.
  expect(first.substring(0, 4).concatenate(first.substring(4)).getText()).toBe(`a${day}`)
  // As the page holds them, with a guard in between.
  expect(parseContentText(`${day}\ufeff${day}`).getText()).toBe(`${day} ${day}`)
})
