/*
 * Checks the formats that wait at a bare caret for the next typed text. No page is needed: toggles
 * fill the module's state, and applying hands it to a callback and empties it.
 */
import { beforeEach, expect, test } from "vitest"
import { applyFormatFlags, toggleFormatFlag } from "./pending-formats"

const [bold, italic, colour] = [0, 1, 9]
/**
 * Red is 0, so a test for truth instead of absence would lose it.
 */
const [red, blue] = [0, 4]

function applied(offset: number) {
  let result: unknown
  applyFormatFlags(offset, (attributes, values) => {
    result = attributes.map(id => (values.has(id) ? [id, values.get(id)] : id))
  })
  return result
}

// The state outlives a test; applying at -1, where nothing was chosen, drops what is left.
beforeEach(() => void applied(-1))

test.each([
  { name: "applied once where they were chosen", toggles: [[bold, 5]], at: 5, result: [bold] },
  { name: "dropped elsewhere", toggles: [[bold, 5]], at: 6, result: undefined },
  {
    name: "gone when chosen twice",
    toggles: [
      [bold, 5],
      [bold, 5],
    ],
    at: 5,
    result: undefined,
  },
  {
    name: "replaced at another place",
    toggles: [
      [bold, 5],
      [italic, 7],
    ],
    at: 7,
    result: [italic],
  },
  {
    name: "a colour gives way to red",
    toggles: [
      [colour, 5, blue],
      [colour, 5, red],
    ],
    at: 5,
    result: [[colour, red]],
  },
  {
    name: "red chosen twice is gone",
    toggles: [
      [colour, 5, red],
      [colour, 5, red],
    ],
    at: 5,
    result: undefined,
  },
] as { name: string; toggles: [number, number, number?][]; at: number; result: unknown }[])(
  "$name",
  ({ toggles, at, result }) => {
    for (const toggle of toggles) toggleFormatFlag(...toggle)
    expect(applied(at)).toEqual(result)
    // The first call has used the formats up, so the same place gives nothing more.
    expect(applied(at)).toBeUndefined()
  },
)

// "dont" becomes "don't ", so a choice behind it moves from 4 to 5 and takes only the blank.
// "helllo" shrinks to "hello": the choice moves to its end, 5, and waits for the second call.
test.each([
  { name: "typed on", word: "me", done: "meet", letters: "et" },
  { name: "corrected", word: "dont", done: "don't ", letters: " " },
  { name: "corrected to a shorter one, and then a blank", word: "helllo", done: "hello", next: " ", letters: " " },
])("chosen behind a composed word that is $name", ({ word, done, next = "", letters }) => {
  toggleFormatFlag(bold, word.length, undefined, word)
  const text = done + next
  const formatted: string[] = []
  const format = (_ids: number[], _values: unknown, start: number) => formatted.push(text.slice(start))
  applyFormatFlags(0, format, done)
  if (next) applyFormatFlags(done.length, format, next)
  expect(formatted).toEqual([letters])
})
