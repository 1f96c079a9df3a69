/*
 * Checks how pasted page content and OPML text become entries. Page markup is cleaned, tidied in
 * place and walked by readPasted, while OPML text goes straight to parseOpmlText. Most cases
 * compare the string that showEntries makes of the result: commas part siblings, parentheses hold
 * what stands below an item, ✓ marks a completed one and quotes enclose a note. Other tests hold
 * the cleaning to loading nothing, and the readers to coping with thousands of levels and rows.
 */
import { expect, test } from "vitest"
import { showEntries } from "../../../../testing/show-paste-entries"
import { escapeMarkupAttribute } from "../../../text/markup/escape-text"
import { allPastedItems } from "../pasted-item"
import { cleanHtml } from "./clean-html"
import { tidyOfficeContent } from "./office-levels"
import { parseOpmlText } from "./opml"
import { readPasted } from "./read-pasted"

function read(html: string, forNote = false) {
  const bucket = document.createElement("div")
  bucket.append(cleanHtml(html))
  // Changes the bucket in place, so it has to run before readPasted, whose walk doesn't look at
  // the styles that hold the levels of office lists.
  tidyOfficeContent(bucket)
  return showEntries(readPasted(bucket, forNote))
}

/**
 * Such a line is a plain paragraph: its level stands only in the mso-list style, and its bullet is
 * ordinary text in a span marked Ignore, which mustn't get into the name.
 */
const wordLine = (level: number, text: string) =>
  `<p class=MsoListParagraph style='margin-left:.5in;mso-list:l0 level${level} lfo1'>` +
  `<![if !supportLists]><span style='mso-list:Ignore'>·<span>&nbsp;&nbsp; </span></span><![endif]>${text}<o:p></o:p></p>`
/**
 * Each line has a wrapper and a list of its own, so the nesting of the elements tells nothing,
 * only the level attribute does. The no-break blank at the end has to go.
 */
const onlineLine = (level: number, runs: string) =>
  `<div class="ListContainerWrapper"><ul><li data-aria-level="${level}"><p class="Paragraph">${runs}<span class="EOP">&nbsp;</span></p></li></ul></div>`
const run = (text: string) => `<span class="TextRun"><span>${text}</span></span>`

// A table row becomes one line with a tab when more than one of its cells has words, as with a and
// 1. The empty cell before x neither makes a tab nor puts x below t. Where white space is
// preserved, leading blanks do nest: the two before c put it below the line before.
test.each([
  ["a list", "<ul><li>a<ul><li>b</li></ul></li><li>c</li></ul>", "a(b), c"],
  ["a list with its inner list beside the item", "<ul><li>a</li><ul><li>b</li></ul><li>c</li></ul>", "a(b), c"],
  ["text after an inner list", "<ol>\n <li>a\n <ol><li>b</li></ol>\n c </li>\n</ol>", "a(b), c"],
  ["a paragraph before a list", "<p>a #tag</p><p>b</p><ul><li>c</li></ul>", "a #tag, b, c"],
  ["terms", "<dl><dt>a</dt><dd>b</dd><dt>c</dt></dl>", "a, b, c"],
  [
    "a table",
    "<table>\n<tr>\n<td>a</td>\n<td>b</td>\n</tr><tr><td>c</td><td>d <b>e</b></td></tr></table>",
    "a\tb, c\td <b>e</b>",
  ],
  [
    "a table with empty cells",
    "<p>t</p><table><tr><td></td><th>x</th></tr><tr><td>a</td><td>1</td></tr><tr><td>&nbsp;</td><td> 2</td></tr></table>",
    "t, x, a\t1, 2",
  ],
  ["paragraphs", "<p>one\ntwo</p>\n<p>three<br>four</p>", "one two, three, four"],
  [
    "formatted paragraphs",
    "<p>a <b>b</b></p><p><strong>c</strong></p><p><a href='https://x.org/'>d</a></p>",
    'a <b>b</b>, <b>c</b>, <a href="https://x.org/">d</a>',
  ],
  ["formatted paragraphs within another element", "<div><p>a <b>b</b></p><p>c</p></div>", "a <b>b</b>, c"],
  [
    "an article",
    "<article><h2>a</h2><div><p>b <a href='https://x.org/'>c</a><br>d <strong>e</strong></p></div><ul><li><p><i>f</i></p><p>g</p></li></ul></article>",
    'a, b <a href="https://x.org/">c</a>, d <b>e</b>, <i>f</i>, g',
  ],
  ["plain paragraphs within another element", "<div><p>a</p><div>b</div>c</div>", "a, b, c"],
  [
    "program text",
    "<div style='white-space: pre'><div>if (a &lt; b)</div><div><span style='color: #123456'>  c</span></div></div>",
    "if (a &lt; b)(c)",
  ],
  [
    "program text in a table",
    "<table style='white-space: pre'><tr><td></td><td><b>if</b> a</td></tr><tr><td> </td><td>  <b>return</b></td></tr><tr><td></td><td>b</td></tr></table>",
    "<b>if</b> a(<b>return</b>), b",
  ],
  ["hidden text", "a<span style='display:none'>b</span><script>c</script><style>d</style><title>e</title>", "a"],
  ["a text processor's wrapper", "<b style='font-weight:normal' id=docs-guid><p>a</p><p>b</p></b>", "a, b"],
  [
    "anchors and links that lead nowhere good",
    "<a name=top>a</a> <a href='java\tscript:x()'>b</a> <a href='/c'>c</a>",
    "a b c",
  ],
  ["a word processor's list", wordLine(1, "a") + wordLine(2, "<b>b</b>\n c") + wordLine(1, "d"), "a(<b>b</b> c), d"],
  [
    "a word processor's headings",
    "<p>a<o:p></o:p></p><h2>b</h2><p>c</p><h3>d</h3><p>e</p><h2 style='mso-list:l0 level2'>f</h2><h1>g</h1>",
    "a, b(c, d(e)), f, g",
  ],
  [
    "a word processor's headings with a table, which can't stand below them",
    "<h1>a<o:p></o:p></h1><p>b</p><h2>c</h2><table><tr><td><p>d</p></td></tr></table>",
    "a, b, c, d",
  ],
  [
    "a slide",
    "<div><span style='mso-special-format:bullet'>•</span><span>a</span></div><div><span style='mso-special-format:\"numbullet3,1\"'>1.</span><b>b</b></div>",
    "a, <b>b</b>",
  ],
  ["an online office list", `${onlineLine(1, run("a ") + run("b")) + onlineLine(2, run("c"))}<p>x</p>`, "a b(c), x"],
  [
    "an online office outline",
    "<div class=OutlineElement><p class=Paragraph style='text-indent:0px'>a</p></div><div class=OutlineElement><p class=Paragraph style='text-indent:100px'>b</p></div>",
    "a(b)",
  ],
  [
    "our own copies",
    '<ul><li><span class="name done" data-plid="x"><span class="innerContentContainer">a</span></span><br><span class="note" style="color: rgb(102, 102, 102)"><span class="innerContentContainer">n\nm</span></span><ul><li><span class="name"><span class="innerContentContainer">b</span></span></li></ul></li></ul>',
    '✓a "n\nm"(b)',
  ],
  [
    "our own export of one item",
    '<span class="name"><span class="innerContentContainer">a</span></span><ul><li><span class="name"><span class="innerContentContainer">b</span></span></li></ul>',
    "a(b)",
  ],
  [
    "an online word processor's formats",
    "<p><span style='font-weight:700;font-style:italic'>a</span><span style='font-weight:400'> b</span></p>",
    "<b><i>a</i></b> b",
  ],
  [
    "words out of a bold heading",
    "<span style='font-weight: 700; display: inline !important; float: none;'>a</span>",
    "a",
  ],
  ["names of other pages", "<ul><li><span class=name>a</span> b</li></ul>", "a b"],
])("reads %s", (_name, html, entries) => {
  expect(read(html)).toBe(entries)
})

// The lines of a note aren't nested by their margins: outside one, the two blanks would put b
// below a. The empty line stays an entry, here the nothing between two commas.
test("keeps the empty lines and the margins of a note", () => {
  expect(read("<span style='white-space: pre-wrap'>a\n\n  <b>b</b></span>", true)).toBe("a, ,   <b>b</b>")
})

test("nothing that is pasted loads anything", () => {
  const address = `${location.origin}/seen`
  const loaders = [
    `<img src="${address}">`,
    `<div style="background: url(${address}); color: red; white-space: pre">a</div>`,
    `<table background="${address}"><tr><td background="${address}">b</td></tr></table>`,
    `<video poster="${address}"></video><iframe src="${address}"></iframe><link rel=stylesheet href="${address}">`,
    `<svg><image href="${address}"/></svg><style>@import "${address}"</style><input type=image src="${address}">`,
  ]
  // Staying outside the page is no protection, as an image begins to load once it has an address.
  // So the address must be gone from the markup itself.
  const holder = document.createElement("div")
  holder.append(cleanHtml(loaders.join("")))
  expect(holder.innerHTML).not.toContain("seen")
  expect(holder.textContent).toBe("ab")
})

test("reads deep and long documents", () => {
  // Built by DOM calls, as an HTML parser may limit how deep elements nest. Each round adds a list
  // and an item, so the last number lies 16,000 elements deep, where a recursive reader could run
  // out of stack.
  const deep = document.createElement("div")
  let inner: HTMLElement = deep
  for (let depth = 0; depth < 8000; depth++) {
    const [list, item] = [document.createElement("ul"), document.createElement("li")]
    item.append(String(depth))
    list.append(item)
    inner.append(list)
    inner = item
  }
  expect(allPastedItems(readPasted(deep))).toHaveLength(8000)

  // Measures cleaning and reading together, and checks that each row gives one entry, as a run
  // that lost rows would look fast.
  const timeFor = (row: string, rows: number) => {
    const start = performance.now()
    const long = document.createElement("div")
    long.append(cleanHtml(row.repeat(rows)))
    expect(readPasted(long)).toHaveLength(rows)
    return performance.now() - start
  }
  // The rows take different ways through the reader: each li opens and closes a list of its own,
  // while the p lines gather in that of the whole paste. If 1,000 rows take 4 ms, 10,000 must stay
  // below 200: growth in proportion needs about 40, growth by the square 400.
  for (const row of ["<li>an <b>item</b></li>", "<p>a <b>line</b></p>"]) {
    // Ten times the rows may take ten times as long, not a hundred times.
    const few = Math.max(timeFor(row, 1_000), timeFor(row, 1_000))
    // The machine may be busy with something else during one of them.
    expect(Math.min(timeFor(row, 10_000), timeFor(row, 10_000))).toBeLessThan(50 * few)
  }
})

const opml = (body: string) => `<?xml version="1.0"?>\n<opml version="2.0"><head/><body>${body}</body></opml>\n`

// The title counts only where there is no text, and a feed's htmlUrl goes before its xmlUrl. Bare
// ampersands aren't well-formed XML but are read all the same: the one before copy=2 in an address
// stays an ampersand, while eacute in a text turns into é.
test.each([
  ["outlines", '<outline text="a"><outline text="b"/></outline><outline text="c"/>', "a(b), c"],
  [
    "a note and a mark",
    '<outline _complete="true" text="a &lt;b&gt;b&lt;/b&gt;" _note="n&#10;m"/>',
    '✓a <b>b</b> "n\nm"',
  ],
  [
    "a link",
    '<outline text="Read" type="LINK" url="https://x.org/?a=1&amp;b"/>',
    "Read &lt;https://x.org/?a=1&amp;b&gt;",
  ],
  [
    "feeds",
    '<outline text="a"><outline text="b" type="rss" xmlUrl="https://x.org/f" htmlUrl="https://x.org/"/></outline><outline text="c" xmlUrl="https://y.org/?a=1&amp;b"/>',
    'a(<a href="https://x.org/">b</a>), <a href="https://y.org/?a=1&amp;b">c</a>',
  ],
  [
    "what its program should have escaped",
    '<outline text="R&D & more"><outline text="1 < 2" my:id="7" xmlUrl="https://x.org/?a=1&copy=2" /><outline text="caf&eacute;"/></outline>\n<outline text=\'c > "d"\'></outline>',
    'R&amp;D &amp; more(<a href="https://x.org/?a=1&amp;copy=2">1 &lt; 2</a>, café), c &gt; "d"',
  ],
  ["titles", '<outline title="a"><outline text="b" title="c"/></outline>', "a(b)"],
  ["text that is no markup", '<outline text="1 &lt; 2 &amp;amp; 3"/>', "1 &lt; 2 &amp;amp; 3"],
])("reads OPML with %s", (_name, body, entries) => {
  expect(showEntries(parseOpmlText(opml(body))!)).toBe(entries)
})

// A text may be markup or plain words, and the reader has to tell which: the entities in the case
// with café are decoded, those in a sentence about nbsp stay as written. Links that can't be kept
// leave their words, and a mail address follows the name without its query.
test.each([
  ['<a href="mailto:ann@x.org?subject=a">Ann</a>', "Ann &lt;ann@x.org&gt;"],
  ['<a href="tel:+49301234">+49301234</a>', "+49301234"],
  [`<A HREF='https://x.org/?a=1&amp;b' target=_blank>x</A>`, '<a href="https://x.org/?a=1&amp;b">x</a>'],
  ['a <a href="javascript:go()">b <b>c</b></a>', "a b <b>c</b>"],
  ['a&nbsp;<a href="https://x.org/">b</a> &nbsp; #c', 'a <a href="https://x.org/">b</a>   #c'],
  ["caf&eacute;,&nbsp;2 &lt; 3", "café, 2 &lt; 3"],
  ["use &nbsp; between words", "use &amp;nbsp; between words"],
  ['replace("&nbsp;", "")', 'replace("&amp;nbsp;", "")'],
  ["a < b && c > d&e;", "a &lt; b &amp;&amp; c &gt; d&amp;e;"],
  ["List<T>&nbsp;", "List&lt;T&gt;&amp;nbsp;"],
  [`<a href="https://x.org>b</a>&nbsp;"c"`, `&lt;a href="https://x.org&gt;b&lt;/a&gt;&amp;nbsp;"c"`],
  // Our own exports.
  [
    '<b><a href="/#/0a1b">a</a></b><a href="/#/0a1b"> "b"</a> &amp;nbsp; R&D; &#39; <a href="x:y?z=&quot;1&quot;">c</a>',
    '<b><a href="/#/0a1b">a</a></b><a href="/#/0a1b"> "b"</a> &amp;nbsp; R&amp;D; &amp;#39; <a href="x:y?z=&quot;1&quot;">c</a>',
  ],
])("reads %s in an OPML text", (written, markup) => {
  // Escaped for the attribute, so that parsing the XML gives back exactly what the case has
  // written. toMatchObject compares only the name, but still wants exactly one entry.
  expect(parseOpmlText(opml(`<outline text="${escapeMarkupAttribute(written)}"/>`))).toMatchObject([{ name: markup }])
})

test("reads OPML between comments", () => {
  const text = '<?xml version="1.0"?>\n<!-- made by hand -->\n<opml><body><outline text="a"/></body></opml><!-- end -->'
  expect(showEntries(parseOpmlText(text)!)).toBe("a")
  expect(showEntries(parseOpmlText(text.slice(text.indexOf("<!--")))!)).toBe("a")
})

test("leaves to others what is no OPML document, and reads one of 4,000 levels", () => {
  // The undefined result lets readClipboard go on to the page content. Tags that don't match, a
  // root without a body and words in front of the document all lead to it.
  for (const text of ["opml", "<opml><body></opml>", "<opml></opml>", `see ${opml("")}`])
    expect(parseOpmlText(text)).toBeUndefined()
  const levels = 4000
  const entries = parseOpmlText(opml('<outline text="a">'.repeat(levels) + "</outline>".repeat(levels)))
  expect(allPastedItems(entries!)).toHaveLength(levels)
})
