import { expect, test } from "vitest"
import { describeSplit, firstPart } from "./split-text"

test.each([
  ["one |two", "one ", "two", ""],
  ["one two |three", "one ", "two three", "two "],
  ["one |two three", "one two ", "three", ""],
  ["one two |three", "one and / two ", "three", ""],
  ["<b>one </b>|<b>two</b>", "<b>one </b>", "<b>two</b>", ""],
  ["<b>one two </b>|<b>three</b>", "<b>one </b>", "<b>two three</b>", "<b>two </b>"],
  ["one |two", "other", "one two three", "one "],
  ["one |two", "other", "one big two", "one "],
  // Somebody has added words.
  ["buy milk |today", "", "buy oat milk today", "buy oat milk "],
  ["buy milk |today", "", "buy milk fresh today", "buy milk "],
  ["buy milk |today", "", "buy oat milk today soon", "buy milk "],
  ["milk|eggs", "", "milk and breadeggs", "milk and bread"],
  // One of them has changed a format or a word just before.
  ["one <b>two</b> |three", "one two ", "three", ""],
  ["one tow |three", "one two ", "three", ""],
  ["one 10:30 |three", "one 10:45 ", "three", "one 10:30 "],
  ['<a href="x.org">one</a> |two', "one ", "two", '<a href="x.org">one</a> '],
  // Somebody has deleted words, or the service never had them.
  ["one |two", "other", "two", "one "],
  ["one |two", "other", "", "one "],
  ["one @Ann |two", "one ", "two", "one @Ann "],
])("of %j, with %j above %j, a new item takes %j", (split, above, current, expected) => {
  const [text, rest] = split.split("|") as [string, string]
  const described = describeSplit("a", (text + rest).replace("</b><b>", ""), text, rest)!
  expect(firstPart(text, described, current, () => above)).toBe(expected)
})
