/*
 * Checks how markup is read as text, where entities are decoded just once, and which characters
 * are dropped.
 */
import { expect, test } from "vitest"
import { dropForbiddenCharacters, plainText } from "./plain-text"

test.each([
  ["1 < 2 & 3 > 2", "1 < 2 & 3 > 2"],
  ['<b>a</b> <a href="x?a&gt;b">b</a>&amp;lt; &lt;i&gt;', "a b&lt; <i>"],
  ["a&nbsp;b &constructor;", "a&nbsp;b &constructor;"],
])("%s reads %s", (markup, text) => {
  expect(plainText(markup)).toBe(text)
})

// The unseen U+2060 counts as a mark too, so the second "a" has 1000 and loses them all.
test("a letter keeps its accents unless it has a thousand", () => {
  const accented = `a${"\u0301".repeat(999)}`
  expect(dropForbiddenCharacters(`${accented}b${accented}\u2060c`)).toBe(`${accented}bac`)
})
