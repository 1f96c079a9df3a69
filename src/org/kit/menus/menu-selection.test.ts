/*
 * Checks the step rules as plain functions, without a page: where a step leads, when the list
 * hides and when more entries are due. The table's cases run over three entries, so valid indexes
 * are 0 to 2.
 */
import { expect, test } from "vitest"
import { moveSelection, nearsEnd } from "./menu-selection"

const up = -1
const down = 1

test.each([
  { name: "enters from above", from: -1, step: down, rules: {}, to: 0 },
  { name: "enters from below", from: -1, step: up, rules: {}, to: 2 },
  { name: "stays on the last", from: 2, step: down, rules: {}, to: 2 },
  { name: "leaves upwards", from: 0, step: up, rules: {}, to: -1 },
  { name: "goes round upwards", from: 0, step: up, rules: { cyclicNavigation: true }, to: 2 },
  { name: "goes round downwards", from: 2, step: down, rules: { cyclicNavigation: true }, to: 0 },
  { name: "stays on the first of a list that can't be left", from: 0, step: up, rules: { alwaysVisible: true }, to: 0 },
] as const)("$name", ({ from, step, rules, to }) => {
  // Starting in pointer mode shows that a step switches to the keys, unless it leaves the list.
  const selection = { index: from, hidden: false, keyboardMode: false }
  expect(moveSelection(selection, step, 3, rules)).toEqual({ index: to, hidden: to === -1, keyboardMode: to !== -1 })
})

test("an empty list selects nothing and hides", () => {
  const none = { index: -1, hidden: false, keyboardMode: false }
  for (const step of [up, down] as const) {
    expect(moveSelection(none, step, 0, {})).toMatchObject({ index: -1, hidden: true })
  }
})

test("asks for more entries from the sixth of ten on", () => {
  const at = (index: number) => ({ index, hidden: false, keyboardMode: true })
  // From 4 the step leads to 5, and 10 - 5 = 5 isn't below the limit of 5; from 5 it gives 4.
  expect(nearsEnd(at(4), down, 10, {})).toBe(false)
  expect(nearsEnd(at(5), down, 10, {})).toBe(true)
})
