/*
 * Gives HTML, plain text or both to readClipboard and checks the entries that come back. It needs
 * a real page, since the expected words are partly taken from what the browser itself puts into a
 * selection. Tables and single tests compare exact entries, in which a comma parts neighbours and
 * parentheses hold children. The last test makes pages at random, for which nobody has written
 * down entries, and so compares only their words: those of the selection with those of all names
 * and notes.
 */
import { expect, test } from "vitest"
import { SeededRandom } from "../../../../testing/random"
import { showEntries } from "../../../../testing/show-paste-entries"
import { parseContentText } from "../../../text/content-text"
import { allPastedItems } from "../pasted-item"
import { readClipboard } from "./read-clipboard"

/**
 * Each call gets an element of its own, so nothing that one reading leaves in it can reach the
 * next.
 */
const readEntries = (html: string, text = "", forNote = false) =>
  readClipboard(document.createElement("div"), html, text, forNote)
const read = (html: string, text?: string) => showEntries(readEntries(html, text))

/**
 * Only runs of letters and digits count, so blanks, punctuation and emoji may differ between a
 * page and its entries. Compatibility forms are made equal first: "½" becomes a 1 and a 2 with a
 * fraction slash between, which gives two words. A text without words gives an empty list, where
 * match alone would answer null.
 */
const words = (text: string): string[] => text.normalize("NFKC").match(/[\p{L}\p{N}]+/gu) ?? []

/** The text that a browser copies from a page, without the marks of a word processor's lists. */
function copiedText(html: string) {
  // The page has to be in the document before it is selected: only there do its styles, and any
  // style sheet within it, decide what is shown and where lines break.
  const page = document.createElement("div")
  page.innerHTML = html
  // The entries hold no such marks, so words in them, as in "Article 2:", would be missed later.
  for (const mark of page.querySelectorAll('[style*="mso-list:Ignore"]')) mark.remove()
  document.body.append(page)
  getSelection()!.selectAllChildren(page)
  const text = String(getSelection())
  // Comes after the text is read, since the selection goes with the page. A style sheet left
  // behind would also change the layout of later pages.
  page.remove()
  return text
}

/**
 * The words of all items in order, with the name of each before its note. Text that goes into
 * notes rather than names is therefore found just the same.
 */
function pastedWords(html: string, text: string, forNote: boolean) {
  const markup = allPastedItems(readEntries(html, text, forNote)).flatMap(({ name, note = "" }) => [name, note])
  // The markup is parsed first, or the names of tags and the addresses of links would count as
  // words.
  return markup.flatMap(each => words(parseContentText(each).getShownText()))
}

/** As word processors and the mail programs built on them write it. */
const office = (
  body: string,
) => `<html xmlns:o="urn:schemas-microsoft-com:office:office" xmlns="http://www.w3.org/TR/REC-html40">
<head><meta name=Generator content="Word"><style><!-- p.MsoNormal {margin:0in;} @list l0:level1 {mso-level-text:"·";} --></style></head>
<body lang=EN-US style='tab-interval:.5in'><!--StartFragment-->${body}<!--EndFragment--></body></html>`
/**
 * The blank lines before the paragraph and the empty element at its end must leave no entries and
 * no blanks behind.
 */
const normal = (text: string) => `\n\n<p class=MsoNormal>${text}<o:p></o:p></p>`
/**
 * No list element is here: the level stands only in the style of the paragraph, and the mark is
 * ordinary text within it. A browser takes the two conditions around the mark for comments, so the
 * mark stays in the page and only its own style tells it from the words of the item.
 */
const listLine = (mark: string, text: string, level = 1) => `

<p class=MsoListParagraphCxSpMiddle style='text-indent:-.25in;mso-list:l0 level${level} lfo1'><![if !supportLists]><span
style='font-family:Symbol'><span style='mso-list:Ignore'>${mark}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;&nbsp;
</span></span></span><![endif]>${text}<o:p></o:p></p>`
/**
 * Each item comes in a list of its own, so the nesting of elements says nothing about depth. An
 * item of level 2 must still go below the one of level 1 before it, by the number in its
 * attribute.
 */
const onlineList = (level: number, text: string) => `<div class="ListContainerWrapper"><ul class="BulletListStyle1"><li
 data-aria-level="${level}" class="OutlineElement"><p class="Paragraph"><span class="TextRun"><span class="NormalTextRun">${text}</span></span><span class="EOP">&nbsp;</span></p></li></ul></div>`

// The plain text is what a program might send along with the page, and it often disagrees: it has
// marks, other line breaks or another address. The entries must be the same with and without it,
// so each case shows something that the page alone has to settle. The copied link, for one, keeps
// the address of the page although the plain text adds "?from=copy" to it. Where cells hold
// several paragraphs, the row is given up and each paragraph becomes an entry, as with Ben and
// Smith.
test.each([
  {
    name: "a word processor's paragraphs around a list",
    html: office(normal("Before") + listLine("·", "One") + listLine("o", "<b>Two</b>\nand", 2) + normal("After")),
    text: "Before\n·\tOne\no\tTwo and\nAfter\n",
    entries: "Before, One(<b>Two</b> and), After",
  },
  {
    name: "a list with pictures for bullets",
    html: office(
      listLine('<img width=11 height=11 src="file:///C:/clip_image001.gif" alt="*">', "Buy some milk") +
        listLine("12.", "May comes"),
    ),
    text: "\u00b7\tBuy some milk\n12.\tMay comes\n",
    entries: "Buy some milk, May comes",
  },
  {
    name: "a word processor's bullets, which are letters of a font for symbols",
    html: office(listLine("\u00fc", "One") + listLine("Article 2:", "<b>Two</b>", 2)),
    text: "\u00fc\tOne\nArticle 2:\tTwo\n",
    entries: "One(<b>Two</b>)",
  },
  {
    name: "an online word processor's paragraphs around a list",
    html: `<div class="OutlineElement"><p class="Paragraph">Before</p></div>${onlineList(1, "One") + onlineList(2, "Two")}<div class="OutlineElement"><p class="Paragraph">After</p></div>`,
    text: "Before\n\nOne\nTwo\n\nAfter\n",
    entries: "Before, One(Two), After",
  },
  {
    name: "a mail thread that is partly written in an office program",
    html: office(
      `<div>The meeting is moved to room 12.</div><div><br></div>Bring <b>cake</b>${normal("Hello Ann,")}
      <div style='border:none;border-top:solid #E1E1E1 1.0pt'>${normal("<b>From:</b> Ben")}</div>
      <blockquote><div dir=ltr>Thanks</div><ul><li>first</li><li>second</li></ul></blockquote><pre>&gt; old\n&gt; words</pre>`,
    ),
    text: "The meeting is moved to room 12.\n\nBring cake\nHello Ann,\nFrom: Ben\nThanks\n\n  *   first\n  *   second\n> old\n> words",
    entries:
      "The meeting is moved to room 12., Bring <b>cake</b>, Hello Ann,, <b>From:</b> Ben, Thanks, first, second, &gt; old, &gt; words",
  },
  {
    name: "a table between a word processor's paragraphs",
    html: office(
      `${normal("Before")}<table class=MsoTableGrid><tr><td>${normal("Ann")}</td><td>${normal("12")}</td></tr><tr><td>${normal("Ben")}${normal("Smith")}</td><td>${normal("<b>7</b>")}</td></tr></table>${normal("After")}`,
    ),
    text: "Before\nAnn\t12\nBen\nSmith\t7\nAfter\n",
    entries: "Before, Ann\t12, Ben, Smith, <b>7</b>, After",
  },
  {
    name: "text directly in the body, and in boxes in boxes",
    html: office(`Loose <i>words</i><div><div><div>boxed<div>deeper</div>behind</div></div></div>${normal("last")}`),
    text: "Loose words\nboxed\ndeeper\nbehind\nlast",
    entries: "Loose <i>words</i>, boxed, deeper, behind, last",
  },
  {
    name: "two texts that a mail places side by side",
    html: "<table><tr><td><img src=x></td><td><p>Ann</p><p>Sales</p></td></tr></table>",
    text: "Ann\nSales",
    entries: "Ann, Sales",
  },
  {
    name: "two articles side by side",
    html: "<table><tr><td><h3>News</h3><p>First.</p></td><td>Long<br><br>ago.</td></tr></table>",
    text: "News\nFirst.\n\nLong\n\nago.",
    entries: "News, First., Long, ago.",
  },
  {
    name: "a program beside the numbers of its lines",
    html: "<table><tr><td><pre>1\n2</pre></td><td><pre><b>if</b> (a)\n  b()</pre></td></tr></table>",
    text: "1\n2\n\nif (a)\n  b()",
    entries: "1, 2, <b>if</b> (a)(b())",
  },
  {
    name: "a spreadsheet's cells with line breaks",
    html: "<style><!--br {mso-data-placement:same-cell;}--></style><table><tr><td class=xl63>a<br>\n  <br>\n  b</td><td align=right>1</td></tr><tr><td>c</td><td>2</td></tr></table>",
    text: '"a\n\nb"\t1\nc\t2\n',
    entries: "a b\t1, c\t2",
  },
  {
    name: "a code editor's comments",
    html: "<div style='white-space: pre'><div><span style='color: #6a9955'>/**</span></div><div><span style='color: #6a9955'> * a</span></div><div> * b</div><div> */</div><div>c()</div></div>",
    text: "/**\n * a\n * b\n */\nc()",
    entries: "/**(* a, * b, */), c()",
  },
  {
    name: "lines of a rich text, whose tabs count by a rule of its style sheet",
    html: '<html><head><style type="text/css">p.p1 {margin: 0.0px}\nspan.Apple-tab-span {white-space:pre}</style></head>\n<body>\n<p class="p1">One</p>\n<p class="p1"><span class="Apple-tab-span">\t</span><b>Two</b></p>\n<p class="p1"><span class="Apple-tab-span">\t</span><span class="Apple-tab-span">\t</span>Three</p>\n<p class="p1">Four</p>\n</body>\n</html>\n',
    text: "One\n\tTwo\n\t\tThree\nFour",
    entries: "One(<b>Two</b>(Three)), Four",
  },
  {
    name: "an outline file",
    text: '<?xml version="1.0"?><opml version="2.0"><body><outline text="Use &lt;Enter/&gt; &amp; &lt;Tab/&gt;"/><outline text="" title="t"/></body></opml>',
    entries: "Use &lt;Enter/&gt; &amp; &lt;Tab/&gt;, t",
  },
  {
    name: "a copied link",
    html: "<a href='https://x.org/1'>Card</a>",
    text: "https://x.org/1?from=copy",
    entries: '<a href="https://x.org/1">Card</a>',
  },
  {
    name: "links, whose addresses the plain text names",
    html: "<ol><li>See <a href='https://x.org/a'>this page</a></li><li>un<b>believ</b>able</li></ol>",
    text: " 1. See this page <https://x.org/a>\n 2. unbelievable",
    entries: 'See <a href="https://x.org/a">this page</a>, un<b>believ</b>able',
  },
  {
    name: "lists and programs whose plain text is written with marks",
    html: "<ul><li>[ ] one</li><li><b>two</b></li></ul><pre>c()</pre><p><a href='https://x.org/'>end</a></p>",
    text: "- [ ] one\n- [x] **two**\n\n```js\nc()\n```\n\n[end](/end-12.md)",
    entries: '[ ] one, <b>two</b>, c(), <a href="https://x.org/">end</a>',
  },
  {
    name: "the words of pictures, formulas and boxes side by side",
    html: "<p><b>Hi</b> <img src=x alt='🙂'><img src=y alt=Logo><img src=z alt=':+1:'>, <math><mi>x</mi><mo>=</mo><mn>4</mn></math></p><div style='display: flex'><span>left</span><span>right</span></div><svg><title>no</title><text>chart</text></svg>",
    text: "Hi 🙂:+1:, \nx\n=\n4\n\nleft\nright\nchart",
    entries: "<b>Hi</b> 🙂:+1:, x=4, left, right, chart",
  },
  {
    name: "a list whose rows are boxes side by side",
    html: "<ul><li style='display: flex; gap: 8px;'><span>200 g</span><div>flour</div></li><li><div style='display: grid; grid-template-columns: minmax(0, 1fr) 3fr'><span>3</span><b>eggs</b></div></li><li style='display: flex; flex-direction: column'><b>Bake</b><i>slowly</i></li></ul>",
    text: "200 g\nflour\n3\neggs\nBake\nslowly",
    entries: "200 g flour, 3 <b>eggs</b>, <b>Bake</b>, <i>slowly</i>",
  },
  {
    name: "rows of boxes that are no list, and a menu",
    html: "<div style='display: flex'><span>200 g</span><span>flour</span></div><div style='display: flex'><span>3</span><b>eggs</b></div><nav style='display: flex'><a href='https://x.org/a'>Cakes</a><a href='https://x.org/b'>Pies</a></nav>",
    text: "200 g\nflour\n3\neggs\nCakes\nPies",
    entries: '200 g flour, 3 <b>eggs</b>, <a href="https://x.org/a">Cakes</a>, <a href="https://x.org/b">Pies</a>',
  },
  {
    name: "a sentence in which a link is a box of its own",
    html: "<p style='display: flex; gap: 4px;'>Please read<a href='https://x.org/'>the rules</a>, before you post.</p><p>b</p>",
    text: "Please read\nthe rules\n, before you post.\n\nb",
    entries: 'Please read <a href="https://x.org/">the rules</a>, before you post., b',
  },
  {
    name: "labels with check boxes",
    html: "<label><input type='checkbox'> One</label><label><input type='checkbox' checked> Two</label><div><input type='radio'> <label>Three</label> years</div>",
    text: "One\nTwo\nThree years",
    entries: "One, Two, Three years",
  },
])("reads $name", ({ html = "", text, entries }) => {
  expect(read(html, text)).toBe(entries)
  // The outline file comes as plain text alone, so there is no page to read or to select.
  if (!html) return
  // Some programs give no plain text.
  expect(read(html)).toBe(entries)
  // Checks against the browser's own copy, not against the text of the case. Each copied word must
  // be somewhere among the pasted ones, but their order doesn't count here and more words may
  // arrive, such as those that stand for a picture.
  for (const forNote of [false, true])
    expect(pastedWords(html, text, forNote)).toEqual(expect.arrayContaining(words(copiedText(html))))
})

// Here the plain text does change the result, or must be kept from doing so. In the first case it
// has a line feed before "the rules" but nothing before "believ", so only the former is set off by
// a blank. A relative address such as "/1" gives way to the full one, which goes around each line
// if there are several. Words that differ from those of the page, as in the formula, are not taken
// over. Without a page, a first line keeps its blank unless all lines share it as a margin.
test.each([
  [
    "words that only the layout of a page parts",
    "Please read<a href='https://x.org/'>the rules</a>before you un<b>believ</b>ably post.",
    "1. Please read\nthe rules\nbefore you unbelievably post.",
    'Please read <a href="https://x.org/">the rules</a> before you un<b>believ</b>ably post.',
  ],
  [
    "the address of a link",
    "<a href='/1'>A &amp; B</a>",
    "https://x.org/1?a&b",
    '<a href="https://x.org/1?a&amp;b">A &amp; B</a>',
  ],
  [
    "the address of formatted lines",
    "<b>A</b><p>B</p>",
    "https://x.org/1",
    '<b><a href="https://x.org/1">A</a></b>, <a href="https://x.org/1">B</a>',
  ],
  ["no other words", "<p>So <b>a/b</b> holds</p>", "So $\\frac{a}{b}$ holds", "So <b>a/b</b> holds"],
  ["the blank beside a word", "<p><b>a</b></p>", "a ", "<b>a</b> "],
  ["the blank before the first of several lines", "", " a\n\nb", " a, b"],
  ["no margin of several lines, and each line's own blank", "", " a\n b ", "a, b "],
  ["no margin, nor the page's no-break blanks", "<li>a&nbsp;<b>b</b></li>", "    a b", "a <b>b</b>"],
  ["the words in a picture's place", "<a href='https://x.org/'><img src=x></a>", "a\nb", "a, b"],
])("takes from the plain text %s", (_name, html, text, entries) => {
  // Read only once, with the plain text: without it, these entries could not be expected.
  expect(read(html, text)).toBe(entries)
})

test("a fraction stays apart from the whole number before it", () => {
  // Without the blank this would read as eleven halves. The raised 2 behind the x has no fraction
  // slash after it and gets none.
  expect(read("1<sup>1</sup>⁄<sub>2</sub> cups, x<sup>2</sup>")).toBe("1 1⁄2 cups, x2")
})

test("text that nobody saw stays out", () => {
  // Three ways to hide an element, each around a letter of its own, so a failure tells which one
  // got through. The second reading has no plain text to compare with and must find out from the
  // page alone.
  const page = "a<i hidden>b</i><i style='visibility: hidden'>c</i><i style='display: none'>d</i>"
  expect(read(page, "a")).toBe("a")
  expect(read(page)).toBe("a")
})

test("a formula stays whose element is said to be hidden, since the page's own rules show it", () => {
  // The exception to the test above. The picture beside the formula says the same in its
  // alternative text, which must not arrive as well, or the x would be there twice.
  const formula = "<span style='display: none'><math><mi>x</mi></math></span><img src=x alt='{\\displaystyle x}'>"
  expect(read(`Let ${formula} be.`)).toBe("Let x be.")
})

test("plain text beside a blank page arrives, also in a note", () => {
  // The page has elements but no words, so it must not win over the plain text just because it is
  // there.
  for (const forNote of [false, true]) expect(showEntries(readEntries("<p> </p><br>", "a\nb", forNote))).toBe("a, b")
})

test("reads what fields came with", () => {
  // What a reader sees in a field counts: the typed value, and of the choices only "b", which a
  // browser selects when none is marked. The values of the hidden field and of the radio button
  // are seen by nobody. No blank stands between the fields, yet "a" and "b" must not run together.
  const fields =
    "<input type=hidden value=no><input value=a><select><option>b<option>c</select><input type=radio value=no>"
  expect(read(`<p><b>x</b> ${fields}</p>`)).toBe("<b>x</b> a b")
})

const inline = "a b button em font i label mention output span time x-cell".split(" ")
/**
 * The elements that may hold anything, the inline ones among them. The two with a hyphen are
 * unknown to the browser, so only a style can make boxes of them.
 */
const anything = [..."article blockquote div dl form h2 legend ol p pre section table ul x-row".split(" "), ...inline]
/**
 * What has to stand directly in an element. Those without an entry, such as cells and list items,
 * may hold anything.
 */
const inside: Record<string, string[]> = { table: ["tr"], tr: ["td"], ul: ["li"], ol: ["li"], dl: ["dt", "dd"] }
// A browser ends a paragraph where a block begins, so blocks within one would not stay inside it.
for (const name of ["dt", "h2", "p", "pre", ...inline]) inside[name] = inline
const displays = "block flex grid inline inline-block inline-flex inline-grid".split(" ").map(each => `display:${each}`)
const layouts = ["display:flex;flex-direction:column", "display:grid;grid-template-columns:auto 1fr"]
/**
 * Layouts and the level of a word processor's list fall on any element, also where no program
 * would write them. However odd the mixture, no word may get lost.
 */
const styles = [...displays, ...layouts, "white-space:pre", "mso-list:l0 level2 lfo1"]
/**
 * Names that programs give to elements with a meaning, as in the online list above. Here they are
 * put on elements with ordinary words, which still have to arrive.
 */
const classes = "EOP ListContainerWrapper MsoListParagraph OutlineElement Paragraph name note".split(" ")

function randomPage(random: SeededRandom, names = anything, depth = 4): string {
  // Often no blank stands at an edge, so words of neighbouring elements touch and only the layout
  // can part them. Large numbers rarely occur twice, which makes a lost or moved word show.
  const word = () => random.pick(["", " ", "\n"]) + random.below(1e6) + random.pick(["", " ", ", "])
  const part = () => {
    // The inline "b" is in just those lists whose elements may hold text, so tables, rows and
    // lists get no loose words. Where text may stand, a depth of 0 allows nothing else, and this
    // ends the recursion.
    if (names.includes("b") && (!depth || random.chance(0.5))) return random.chance(0.9) ? word() : "<br>"
    const name = random.pick(names)
    const style = random.chance(0.3) ? random.pick(styles) : ""
    const className = random.chance(0.1) ? random.pick(classes) : ""
    // The depth stops at 0, since a negative one would count as true above and let the page grow
    // on. A table begun at depth 0 still gets its rows and cells, whose content is then only text.
    // For elements without an entry, the default takes the place of the missing names.
    const content = randomPage(random, inside[name], Math.max(depth - 1, 0))
    return `<${name} style="${style}" class="${className}">${content}</${name}>`
  }
  // One to three parts with nothing between them, not even a blank.
  return Array.from({ length: 1 + random.below(3) }, part).join("")
}

test("all words of a page arrive, in order, and none is joined with the next", () => {
  // The same seed gives the same pages in each run, so a failure can be repeated. Another call to
  // it anywhere in the loop changes all pages that follow.
  const random = new SeededRandom(1)
  for (let round = 0; round < 300; round++) {
    const html = randomPage(random)
    const text = copiedText(html)
    // Both ways must give all words, whether the reader has the plain text to lean on or only the
    // page.
    for (const given of ["", text]) {
      const pasted = pastedWords(html, given, random.chance(0.3))
      // Joined without blanks, so this checks that all characters are there, in order and once,
      // wherever the words are parted.
      expect(pasted.join(""), html).toBe(words(text).join(""))
      // Both sides now have the same characters, so the places where words end can be compared.
      // With "12" and "34" copied, the ends are 2 and 4: a pasted "1234" has only 4 and fails,
      // while "12", "3" and "4" pass, since further gaps do no harm.
      const ends = new Set(endsOf(pasted))
      expect(
        endsOf(words(text)).every(end => ends.has(end)),
        html,
      ).toBe(true)
    }
  }
})

function endsOf(all: string[]) {
  // A running sum, which each step raises and answers: words of two and three characters give 2
  // and 5. It fits the joined words, where nothing stands between them.
  let end = 0
  return all.map(({ length }) => (end += length))
}
