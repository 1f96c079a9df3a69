/*
 * Checks how a query is split into words and where these are found in a text, with and without
 * blanks between words.
 */
import { expect, test } from "vitest"
import { QueryWords } from "./query-words"

test("words keep their sigils and accents, and are found only where a word begins", () => {
  expect(new QueryWords("#Plan, @joe and café-bar 2").splitIntoWords()).toEqual("#plan @joe and café bar 2".split(" "))
  expect(mark("él", "Élan vélo (élu) #élu")).toBe("[Él]an vélo ([él]u) #élu")
})

test.each([
  ["会議", "会議会議と明日の会議", "[会議][会議]と明日の[会議]"],
  ["excel表", "用Excel表做Excel", "用[Excel表]做Excel"],
  ["ーバ excel", "サーバーExcel", "サ[ーバ]ー[Excel]"],
  ["회의", "월요회의를", "월요[회의]를"],
  ["ชุม ที่", "ประชุมที่นี่", "ประ[ชุม][ที่]นี่"],
])("where no blanks part the words, %s is found in the midst of a text", (query, text, marked) => {
  expect(mark(query, text)).toBe(marked)
})

/**
 * Puts brackets around what each word finds, one word after the other; "$1" gives back the
 * character before it.
 */
function mark(query: string, text: string) {
  return new QueryWords(query).splitIntoRegexps().reduce((marked, word) => marked.replace(word, "$1[$2]"), text)
}
