/*
 * Gives short plain texts to readPlainText and compares the entries with a string that showEntries
 * makes of them. In these strings a comma parts neighbours, parentheses hold what stands below an
 * item, and a check mark stands before a completed one. Since the names are markup, an ampersand
 * of the text is expected as an entity. The last test goes one step further and hands entries to
 * pastedItemsToRecords, first some written by hand and then those of a very deep text.
 */
import { expect, test } from "vitest"
import { showEntries } from "../../../../testing/show-paste-entries"
import { pastedItemsToRecords } from "../item-records"
import type { PasteEntries } from "../pasted-item"
import { readPlainText } from "./plain-text"

// Several cases come in pairs that hold a rule from both sides. A quoted cell of two lines becomes
// one line only with a tab before or behind it, so "e\nf" before a tab gives "e f", while "g\nh"
// on a row of its own stays two lines with their quotes. A title takes the list below it as
// children only if more than two lines have text: "a!" over a lone "- b" keeps its dash.
test.each([
  { name: "lines", text: "a\n\nb\n", entries: "a, b" },
  { name: "blanks", text: "a\n  b\n    c\n  d\ne", entries: "a(b(c), d), e" },
  { name: "tabs beside blanks", text: "a\n\tb\n    c", entries: "a(b, c)" },
  { name: "a common margin", text: "    a\n      b\n    c", entries: "a(b), c" },
  { name: "a line further out than the first", text: "  a\nb\n  c", entries: "a, b(c)" },
  { name: "a line halfway back", text: "a\n    b\n  c", entries: "a(b, c)" },
  {
    name: "a table with empty cells",
    text: "x\ty\tz\na\t1\t2\n\t\t3\n\t4\t\n  b",
    entries: "x\ty\tz, a\t1\t2, 3, 4\t(b)",
  },
  { name: "cells of several lines", text: 'a\t"b\n""c"" d"\n"e\nf"\t2\n"g\nh"', entries: 'a\tb "c" d, e f\t2, "g, h"' },
  { name: "cells with a quote each", text: 'a\t"5 inch\nb\t6"', entries: 'a\t"5 inch, b\t6"' },
  {
    name: "the comments of a program",
    text: "/**\n * a\n * b\n */\nc()\n",
    entries: "/**(* a, * b, */), c()",
  },
  {
    name: "the end of a comment, and a list",
    text: " * a\n * b\n */\nc()\n\n- d\n- e",
    entries: "* a, * b, */, c(), d, e",
  },
  { name: "a list with tabs", text: "- a\t1\n\t- b\n- c\t2\n  - d\t3", entries: "a\t1(b), c\t2(d\t3)" },
  { name: "notes in a second column", text: "a\tn\n\tb\tn\n\tc\tn", entries: "a\tn(b\tn, c\tn)" },
  { name: "bullets", text: "- a\n  - b & c\n- d", entries: "a(b &amp; c), d" },
  { name: "a list between other lines", text: "a\n\n* b\n* c\nd", entries: "a, b, c, d" },
  { name: "the boxes of tasks", text: "- [ ] a\n- [x] b", entries: "a, ✓b" },
  { name: "a list below blank lines", text: "  \n\n- a\n- b", entries: "a, b" },
  { name: "quotations", text: '"a."\n\n"b."\n\n', entries: '"a.", "b."' },
  { name: "a quotation between a title and a list", text: 'a\n\n"b"\n\n- c\n- d\n', entries: 'a, "b", c, d' },
  { name: "quotations in a list", text: '- a\n  "b"\n- c\n', entries: 'a("b"), c' },
  { name: "a list below a quotation", text: '"a."\n- b\n\n"c\nd."\n- e\n', entries: '"a.", b, "c, d.", e' },
  { name: "a signature", text: "a!\n\n- b\n", entries: "a!, - b" },
  { name: "a title over a list", text: 'a\n\n- b\n  "n"\n- c\n', entries: 'a(b("n"), c)' },
  { name: "pluses and minuses", text: "+ a\n- b\n- c\n• d\n• e", entries: "+ a, - b, - c, d, e" },
  { name: "pluses below minuses", text: "- a\n  + b\n- c", entries: "a(+ b), c" },
  { name: "a telephone number below a list", text: "- a\n- b\n+49 30 123456", entries: "a, b, +49 30 123456" },
  { name: "asterisks between paragraphs", text: "a\n* * *\n* b\n* c", entries: "a, * * *, b, c" },
  { name: "dashes between paragraphs", text: "a\n- - -\n- ---\n- c", entries: "a, - - -, ---, c" },
  { name: "words in quotes", text: 'a\n"b"\n\nc', entries: 'a, "b", c' },
  { name: "dashes that belong to the text", text: "- a\nb", entries: "- a, b" },
  { name: "a single line, untouched", text: "  - a ", entries: "  - a " },
])("reads $name", ({ text, entries }) => {
  expect(showEntries(readPlainText(text))).toBe(entries)
})

test("makes records of lines of any depth, in order", () => {
  // Children without an item before them get one with an empty name, and two groups in a row both
  // go below the item before them.
  const entries: PasteEntries = [[{ name: "x" }], { name: " a " }, [{ name: "b" }], [{ name: "c", isComplete: true }]]
  expect(pastedItemsToRecords(entries)).toEqual([
    { nm: "", ch: [{ nm: "x" }] },
    { nm: "a", ch: [{ nm: "b" }, { nm: "c", cp: 1 }] },
  ])

  // Each line has one blank more than the line before, so each must lie one level deeper. A line
  // that lands beside its predecessor ends the walk along the first children early, and the count
  // stays below 3000.
  const lines = Array.from({ length: 3000 }, (_, depth) => " ".repeat(depth) + depth)
  let depth = 0
  for (let records = pastedItemsToRecords(readPlainText(lines.join("\n"))); records.length; depth++) {
    records = records[0]!.ch ?? []
  }
  expect(depth).toBe(3000)
})
