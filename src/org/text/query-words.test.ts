import { expect, test } from "vitest"
import { QueryWords } from "./query-words"

test("words keep their sigils and accents, and are found only where a word begins", () => {
  expect(new QueryWords("#Plan, @joe and café-bar 2").splitIntoWords()).toEqual("#plan @joe and café bar 2".split(" "))
  const [word] = new QueryWords("él").splitIntoRegexps()
  expect([..."Élan vélo (élu) #élu".matchAll(word!)].map(match => match.index + match[1]!.length)).toEqual([0, 11])
})
