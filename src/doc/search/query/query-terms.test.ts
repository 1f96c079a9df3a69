/*
 * Checks how terms are put into a query and toggled in it, in text and caret position alike. Each
 * row gives the query before, the term and the query after, with the caret drawn into both.
 */
import { expect, test } from "vitest"
import { insertQueryTerm, toggleQueryTerm } from "./query-terms"

/** "|" is the caret. */
function edit(action: typeof toggleQueryTerm, before: string, term: string) {
  const { text, caret } = action(before.replace("|", ""), term, before.indexOf("|"), term.endsWith(":"))
  return `${text.slice(0, caret)}|${text.slice(caret)}`
}

test.each([
  ["a is:c| b", "is:complete", "a is:complete |b"],
  ["|a", "#x", "#x |a"],
  ["la|st month x", "today", "today |x"],
  ["last mo|nth", "#x", "last #x |"],
  ["会議\u3000#p|\u3000b", "#plan", "会議\u3000#plan |b"],
])("%s takes %s: %s", (before, term, after) => {
  expect(edit(insertQueryTerm, before, term)).toBe(after)
})

// In the third row the caret stands in no word, so "#ab" stays; in the sixth, "#c++" is removed
// around the caret.
test.each([
  ["a |", "is:", "a is:|"],
  ["#ab|", "#a", "#a |"],
  ["#ab |", "#a", "#ab #a |"],
  ["x #A y #a z|", "#a", "x y z|"],
  ["x| #a y", "#a", "x| y"],
  ["x #c+|+ y", "#c++", "x |y"],
  ["a changed:1d |", "changed:7d", "a changed:7d |"],
  ["a changed:7d |", "changed:7d", "a |"],
  ["a today| b", "next week", "a next week |b"],
  ["a Next Week b|", "next week", "a b|"],
])("%s toggles %s: %s", (before, term, after) => {
  expect(edit(toggleQueryTerm, before, term)).toBe(after)
})
