/*
 * Plays seeds 0 to 2999 through `typeTogether` and checks the collected results.
 */
import { expect, test } from "vitest"
import { typeTogether } from "./typists"

test("people who type in one text at the same time lose no letter, and hardly ever tear a word", () => {
  const texts = Array.from({ length: 3000 }, (_, seed) => typeTogether(seed))
  expect(texts.filter(({ isEqual }) => !isEqual)).toEqual([])
  expect(texts.filter(({ hasLostLetters }) => hasLostLetters)).toEqual([])
  // A torn word counts as missing even though its letters remain.
  expect(texts.filter(({ missing }) => missing.length).length).toBeLessThanOrEqual(3)
})
