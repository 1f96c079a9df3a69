import { expect, test } from "vitest"
import { hooks } from "../../../../metal/registries"
import { showEntries } from "../../../../testing/show-paste-entries"
import { readClipboard } from "./read-clipboard"

const read = (html: string, text = "", forNote = false) =>
  showEntries(readClipboard(document.createElement("div"), html, text, forNote))

/** As word processors and the mail programs built on them write it. */
const office = (
  body: string,
) => `<html xmlns:o="urn:schemas-microsoft-com:office:office" xmlns="http://www.w3.org/TR/REC-html40">
<head><meta name=Generator content="Word"><style><!-- p.MsoNormal {margin:0in;} @list l0:level1 {mso-level-text:"·";} --></style></head>
<body lang=EN-US style='tab-interval:.5in'><!--StartFragment-->${body}<!--EndFragment--></body></html>`
const normal = (text: string) => `\n\n<p class=MsoNormal>${text}<o:p></o:p></p>`
const listLine = (mark: string, text: string, level = 1) => `

<p class=MsoListParagraphCxSpMiddle style='text-indent:-.25in;mso-list:l0 level${level} lfo1'><![if !supportLists]><span
style='font-family:Symbol'><span style='mso-list:Ignore'>${mark}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;&nbsp;
</span></span></span><![endif]>${text}<o:p></o:p></p>`
const onlineList = (level: number, text: string) => `<div class="ListContainerWrapper"><ul class="BulletListStyle1"><li
 data-aria-level="${level}" class="OutlineElement"><p class="Paragraph"><span class="TextRun"><span class="NormalTextRun">${text}</span></span><span class="EOP">&nbsp;</span></p></li></ul></div>`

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
    name: "page content without some of the words",
    html: "<p>The <b>sum</b> of <input value=alpha></p>",
    text: "The sum of alpha\nend",
    entries: "The sum of alpha, end",
  },
  {
    name: "page content and a text that each lack words of the other",
    html: "<p>a <b>title</b> <time datetime=2026-01-05>of today</time></p><input>",
    text: "title\nfield",
    entries: "a <b>title</b> of today, field",
  },
  {
    name: "the words of pictures, formulas and boxes side by side",
    html: "<p><b>Hi</b> <img src=x alt='🙂'><img src=y alt=Logo>, <math><mi>x</mi><mo>=</mo><mn>4</mn></math></p><div style='display: flex'><span>left</span><span>right</span></div><svg><title>no</title><text>chart</text></svg>",
    text: "Hi 🙂, \nx\n=\n4\n\nleft\nright\nchart",
    entries: "<b>Hi</b> 🙂, x=4, left, right, chart",
  },
])("reads $name", ({ html = "", text, entries }) => {
  expect(read(html, text)).toBe(entries)
  // Some programs give no plain text.
  if (html && !html.includes("<input")) expect(read(html)).toBe(entries)
})

test("passes over what a step made of the content when it lost words", () => {
  hooks.middleware("paste:bucket:process", (value, next) => {
    value.bucket.querySelector("p")?.remove()
    return next(value)
  })
  for (const text of ["", "a\nb"]) expect(read("<p>a</p><p><b>b</b></p>", text)).toBe("a, <b>b</b>")
})
