import { expect } from "vitest"
import { type OutlinePage, PATIENCE, SHORTEST_PAUSE } from "./outline-page"
import { readOutline, writeOutline } from "./outline-text"

export interface KeyCase {
  before: string
  /** Keys in front of a "|" lead to where the case begins: selected items can't be written down. */
  keys: string
  after: string
  /** How many steps undo takes back, when it isn't one for a change. */
  steps?: number
}

/**
 * Presses keys in an outline and compares. Each case also proves that the page shows what is stored, and that undo and
 * redo lead there and back, with the caret.
 */
export async function checkKeys(outline: OutlinePage, { before, keys, after, steps }: KeyCase): Promise<void> {
  const end = writeOutline(readOutline(after))
  const [pressed, preparing] = keys.split(" | ").reverse() as [string, string?]
  let start: string
  let began: number
  let tries = 0
  do {
    await outline.set(before)
    if (preparing) await outline.press(preparing)
    start = preparing ? await outline.show() : writeOutline(readOutline(before))
    began = performance.now()
    await outline.press(pressed)
    // On a busy machine the letters may come so late that they are two steps: then once more.
  } while (pressed.includes("'") && performance.now() - began > SHORTEST_PAUSE && ++tries < 20)
  await eventually(outline, end)

  const count = steps ?? (withoutPlaces(start) === withoutPlaces(end) ? 0 : 1)
  if (count === 0) return
  for (let step = 0; step < count; step++) await outline.press("Control+z")
  await eventually(outline, unfolded(start), "after undo", unfolded)
  for (let step = 0; step < count; step++) await outline.press("Control+y")
  await eventually(outline, end, "after redo")
}

/** Some keys end with a movement on the page. */
async function eventually(outline: OutlinePage, wanted: string, when?: string, view = (text: string) => text) {
  const deadline = Date.now() + PATIENCE
  let shown = view(await outline.show())
  while (shown !== wanted && Date.now() < deadline) {
    await new Promise(resolve => setTimeout(resolve, 10))
    shown = view(await outline.show())
  }
  expect(shown, when).toBe(wanted)
  expect(await outline.mistakes(), when).toEqual([])
}

/** Undo leaves lists open that a command has opened. */
const unfolded = (outline: string) => outline.replaceAll("+ ", "")

/** What undo takes back: neither the caret nor the zoom, nor what is selected or folded. */
function withoutPlaces(outline: string): string {
  const strip = (items: ReturnType<typeof readOutline>): ReturnType<typeof readOutline> =>
    items.map(({ caret: _, ...item }) => ({
      ...item,
      zoomed: false,
      selected: false,
      collapsed: false,
      children: strip(item.children),
    }))
  return writeOutline(strip(readOutline(outline)))
}
