/*
 * Checks which tags are found and at which offsets. The chosen patterns are state of the module,
 * so each test has to leave the default ones behind.
 */
import { afterEach, expect, test } from "vitest"
import { findTags, useRichTags } from "./find-tags"

afterEach(() => useRichTags(false))

test.each([
  ["#a @b,#c", "#a", "@b", "#c"],
  ["x#a (#b). #c:d: #e'f", "#b", "#c:d", "#e'f"],
  ["#1 #123 #1234 #1a", "#1234", "#1a"],
  ["x.org/#a https://x.y/#b #c", "#c"],
  ["#😀 #Äpfel", "#Äpfel"],
])("tags in %s", (text, ...tags) => {
  // Up to three digits make no tag: "#123" is skipped, "#1234" found.
  const found = findTags(text)
  expect(found.map(({ tag }) => tag)).toEqual(tags)
  for (const { index, tag } of found) expect(text.startsWith(tag, index)).toBe(true)
})

test("rich tags hold emoji", () => {
  useRichTags(true)
  expect(findTags("#😀! @a&b").map(({ tag }) => tag)).toEqual(["#😀", "@a&b"])
})
