/*
 * Pins down the short keys that expanded states are kept under, and the text that a list of them
 * is stored as.
 */
import { expect, test } from "vitest"
import { expansionKey, formatExpansions, parseExpansions } from "./expansion-keys"

const id = "01234567-89ab-0123-4567-89abcdef0123"
const root = "fedcba98-7654-3210-fedc-ba9876543210"

test.each([
  [id, undefined, "01234567"],
  [`virtual_${id}_${root}_fedc0123`, undefined, "v_0123fedcfedc0123"],
  [id, ["/#/abc", "list"], "/#/abc__list__01234567"],
])("the key of %s in %s", (projectid, context, key) => {
  expect(expansionKey(projectid, context)).toBe(key)
})

// Ids are cut to eight characters, an entry without a state counts as expanded, and an empty text
// gives no entry.
test.each([
  ["0123456789ab:c,fedcba98", { "01234567": false, fedcba98: true }],
  ["", {}],
])("reads %j", (text, expansions) => {
  expect(Object.fromEntries(parseExpansions(text))).toEqual(expansions)
})

test("a search text in a context doesn't tear the list", () => {
  // The key's own %25 is written as %2525, so that one pass of unescaping gives %25 back.
  const expansions = new Map([
    [expansionKey(id, ["/#/?q=is:complete, 100%25"]), true],
    [expansionKey(id, ["search"]), false],
  ])
  expect(parseExpansions(formatExpansions(expansions))).toEqual(expansions)
})
