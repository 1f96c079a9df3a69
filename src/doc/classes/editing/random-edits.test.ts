/*
 * Makes up to 25 random edits per seed on an outline with a shared subtree, then checks undo, redo
 * and transfer. `shownItems` gives the items to pick from, and `stored` turns a tree into text, so
 * that whole states can be compared as strings. The undo stacks and `errors` are shared by all
 * seeds and emptied at the start of each. At the end the pending operations are applied to a fresh
 * outline, which must come out the same.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { ioc } from "../../../metal/registries"
import { errorReporting } from "../../../org/errors/report"
import { clipboard } from "../../../org/ports/clipboard"
import { initializeAppState, resetAppState } from "../../../org/state/store"
import { outline, sharedOutline } from "../../../testing/outline"
import { SeededRandom } from "../../../testing/random"
import type { ProjectTree } from "../../trees/project-tree"
import { parseItemDataIntoInitializationDataFormat } from "../../trees/tree-snapshot"
import { changeOutline } from "../../undo/change-outline"
import { clearStacks, redo, undo } from "../../undo/undo"
import type { Item } from "../item"

const errors: unknown[] = []
let isCut = false

beforeAll(() => {
  // Only `Date` is replaced: the clock stands still, so times written into the outline don't
  // differ between steps, while real timers go on running.
  vi.useFakeTimers({ toFake: ["Date"] })
  vi.spyOn(console, "error").mockImplementation(() => {})
  // Keeps the stack of a reported error for the checks in the test, which would otherwise miss
  // errors that were caught and only reported.
  const note = <T>(value: T) => {
    if (value instanceof Error) errors.push(value.stack)
    return value
  }
  errorReporting.config.reporter = { log: note, warn: note, flush: async () => {} }
  initializeAppState({ settings: { features: { bdl: true } } })
  clipboard.bind({
    isCut: () => isCut,
    setIsCut: value => {
      isCut = value
    },
  })
})
afterAll(() => {
  resetAppState()
  vi.useRealTimers()
})

const start = "aaaa(bbbb cccc(dddd)) eeee(ffff) gggg mmmm>cccc"

/** The outline as it is stored. Who changed what last is left out, and a text that was emptied counts as missing. */
const stored = (tree: ProjectTree) =>
  JSON.stringify(
    parseItemDataIntoInitializationDataFormat(tree.rootProject),
    (key, value) => (key === "lm" || key === "lmb" || value === "" ? undefined : value),
    1,
  )

/** What a user could reach, also inside mirrors. Those that lie in each other would have no end. */
function shownItems(tree: ProjectTree): Item[] {
  const items: Item[] = []
  tree.rootProject.forEachItemInSubtree(item => {
    // The limit is tested before an item is added, so a large outline gives 301 items, just enough
    // for the test's `items.length > 300` to end the run.
    if (items.length > 300 || !item.isDisplayable()) return true
    item.initChildrenIfNeeded()
    items.push(item)
    return false
  }, true)
  return items
}

/** A seed that failed once goes into this list. PLORIN_SEEDS=300 tries that many more. */
const seeds = [
  4,
  49,
  61,
  78,
  81,
  106,
  154,
  230,
  418,
  1010,
  1032,
  1801,
  2871,
  3714,
  4506,
  ...Array.from({ length: Number(process.env.PLORIN_SEEDS ?? 0) }, (_, index) => index + 1000),
]

test.each(seeds)("whatever is done can be undone and redone, and reaches other devices, seed %i", seed => {
  const random = new SeededRandom(seed)
  const tree = outline(start)
  tree.applyLocalMakeSharedSubtreePlaceholder("gggg", "share")
  const shared = sharedOutline("root(xxxx(yyyy) zzzz)", "share")
  const both = () => stored(tree) + stored(shared)
  const before = both()
  // Undoing must stop at `before`, so whatever the set-up put on the stacks has to go first.
  clearStacks()
  errors.length = 0
  const steps: string[] = []
  let copied: Item[] = []

  for (let step = 0; step < 25; step++) {
    const items = shownItems(tree)
    if (!items.length || items.length > 300) break
    // The two picks are independent, so they can be the same item or one inside the other.
    const [item, other] = [random.pick(items), random.pick(items)]
    const parent = random.chance(0.2) ? tree.rootProject : random.pick(items)
    const place = random.below(4)
    const remove = (each: Item) => each.toSource().projectReference.forItem(source => source.applyLocalDelete())
    const link = `<a href="http://localhost/#/${other.id.slice(-12)}">x</a>`
    const actions: Record<string, () => unknown> = {
      create: () => parent.createUnder([{ nm: `${step}`, ch: [{ nm: `${step} below` }] }], place),
      rename: () => item.applyLocalEdit(`${step}`),
      link: () => item.applyLocalEdit(link),
      complete: () => (item.isCompleted ? item.applyLocalUncomplete() : item.applyLocalComplete()),
      board: () => item.setMetadata(draft => Object.assign(draft, { layoutMode: "board" })),
      delete: () => remove(item),
      // The items are remembered before they are deleted. `copied` lives outside the loop, so a
      // paste some steps later still gets its references from them.
      cut: () => {
        copied = [item, other]
        isCut = true
        copied.forEach(remove)
      },
      copy: () => {
        copied = [item]
        isCut = false
      },
      paste: () =>
        parent.pasteUnder(
          copied.map(each => each.projectReference),
          place,
        ),
      "paste again": () =>
        parent.pasteUnder(
          copied.map(each => each.projectReference),
          0,
        ),
      move: () => parent.moveUnder([item, other], place),
      mirror: () => parent.mirrorUnder([item], place),
      duplicate: () => parent.duplicateUnder([item], place),
      detach: () => item.isMirror() && ioc("detach-mirror")(item),
    }
    const name = random.pick(Object.keys(actions))
    steps.push(`${name} ${item.id}, ${other.id} in ${parent.id} at ${place}`)
    changeOutline(actions[name]!)
    expect(errors, steps.join("\n")).toEqual([])
  }

  const after = both()
  // Runs until `undo` answers that nothing was left, so the whole run is taken back, not just the
  // last step.
  while (undo());
  expect(both(), `undone: ${steps.join("\n")}`).toBe(before)
  while (redo());
  expect(both(), `redone: ${steps.join("\n")}`).toBe(after)
  expect(errors, steps.join("\n")).toEqual([])

  const here = stored(tree)
  // The round trip through JSON leaves plain data, as a transfer would: undefined fields drop out
  // and no object is shared with `tree`.
  const sent = JSON.parse(JSON.stringify(tree.getPendingOperationList()))
  const elsewhere = outline(start)
  elsewhere.operationRunner.applyOperations(sent)
  expect(stored(elsewhere), `elsewhere: ${steps.join("\n")}`).toBe(here)
})
