/*
 * Compares the text written for a very deep outline with the text it was read from.
 */
import { expect, test } from "vitest"
import { toJson } from "./to-json"

test("an outline of any depth can be written and read again", () => {
  const leaf = {
    id: "leaf",
    nm: 'a "quoted" <b>name</b>',
    no: undefined,
    metadata: { list: [1, null, undefined, "x"] },
  }
  let text = JSON.stringify(leaf)
  // Each round nests one object and one array more.
  for (let level = 0; level < 20_000; level++) text = `{"id":"${level}","ch":[${text},{"id":"sibling","ch":[]}],"lm":1}`
  expect(toJson(JSON.parse(text))).toBe(text)
})
