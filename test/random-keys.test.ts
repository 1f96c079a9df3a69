import { afterAll, beforeAll, expect, test } from "vitest"
import { withoutPlaces } from "../src/testing/app/key-case"
import { type OutlinePage, openOutline } from "../src/testing/app/outline-page"

const keys = [
  ..."Enter Enter Enter Backspace Backspace Delete Tab Tab Shift+Tab Home End Shift+Enter Control+Enter".split(" "),
  ..."ArrowUp ArrowDown ArrowDown ArrowLeft ArrowRight Control+Home Control+End Alt+ArrowRight Alt+ArrowLeft".split(
    " ",
  ),
  ..."Shift+ArrowUp Shift+ArrowDown Shift+ArrowLeft Shift+ArrowRight Control+a Control+b Control+i".split(" "),
  ..."Alt+Shift+ArrowUp Alt+Shift+ArrowDown Alt+Shift+ArrowLeft Alt+Shift+ArrowRight".split(" "),
  ..."Control+ArrowUp Control+ArrowDown Control+Space Alt+Shift+D Control+Shift+Backspace".split(" "),
  "'a'",
  "'b c'",
  "' '",
]

/** Numbers that look random and are the same for the same seed. */
function randomFrom(seed: number): (below: number) => number {
  let state = seed * 7919
  return below => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

let outline: OutlinePage
const errors: string[] = []
beforeAll(async () => {
  outline = await openOutline("a")
  outline.page.on("pageerror", error => errors.push(String(error)))
})
afterAll(() => outline?.close())

/** A seed that failed once goes into this list. PLORIN_SEEDS=300 tries that many more. */
const seeds = [1, 2, 3, 4, 5, ...Array.from({ length: Number(process.env.PLORIN_SEEDS ?? 0) }, (_, index) => index + 6)]

test.each(seeds)("any keys can be taken back and done again, seed %i", async seed => {
  const random = randomFrom(seed)
  const pressed = Array.from({ length: 15 }, () => keys[random(keys.length)]!)
  const shown = async () => withoutPlaces(await outline.show())
  await outline.set("one|{two{<b>th</b>ree} / four // note} / five / + six{seven}")
  const before = await shown()

  for (const key of pressed) await outline.press(key)
  // Some rows may still be moving.
  await new Promise(resolve => setTimeout(resolve, 250))
  const after = await shown()
  expect(await outline.mistakes(), pressed.join(" ")).toEqual([])

  let steps = 0
  while ((await shown()) !== before && steps < 50) {
    await outline.press("Control+z")
    steps += 1
  }
  expect(await shown(), pressed.join(" ")).toBe(before)
  for (let step = 0; step < steps; step++) await outline.press("Control+y")
  expect(await shown(), pressed.join(" ")).toBe(after)
  expect(errors, pressed.join(" ")).toEqual([])
})
