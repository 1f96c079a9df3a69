import { expect, test } from "vitest"
import { findUrls } from "./find-urls"
import { richTagPatterns, tagsByPattern } from "./tag-patterns"

// A collaborator can write names this long. Work that grows with the square of the length would take many minutes.
const long = (piece: string) => piece.repeat(2 ** 20 / piece.length)

test("hostile names of the greatest length are read to their end", () => {
  expect(findUrls(`http://a/${long(".")}b..`)).toMatchObject([{ end: 2 ** 20 + 10 }])
  expect(`${long("#a:")} #b`.match(richTagPatterns.TAG_AT_END_REGEXP)).toEqual([" #b"])
  expect(tagsByPattern(long("#a a.com/#bcdef "), richTagPatterns.TAG_WITH_BOUNDARY_REGEXP)).toHaveLength(2 ** 16)
})
