/*
 * Makes random edits to a small outline, one test for each seed, and checks after every step that
 * the tree is consistent and no error was reported. At the end it undoes everything, expects the
 * state of the beginning, redoes it and expects the final state again. The reporter and the
 * clipboard set up beforehand work on variables of the module, which the edits and checks share.
 * Environment variables choose the seeds and the number of steps and turn on extra output.
 */
import { appendFileSync } from "node:fs"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { ioc } from "../../metal/registries"
import { errorReporting } from "../../org/errors/report"
import { clipboard } from "../../org/ports/clipboard"
import { initializeAppState, resetAppState } from "../../org/state/store"
import { outline } from "../../testing/outline"
import { SeededRandom } from "../../testing/random"
import type { Item } from "../classes/item"
import type { Reference } from "../classes/reference"
import { isVirtualProjectId } from "../model/virtual-ids"
import type { ProjectTree } from "../trees/project-tree"
import { parseItemDataIntoInitializationDataFormat } from "../trees/tree-snapshot"
import { runInOperationBatchSynchronously } from "../undo/batches"
import { clearStacks, redo, undo } from "../undo/undo"

Error.stackTraceLimit = 60
const errors: string[] = []
let isCut = false
/**
 * The latest object logged that wasn't an error. It is put in front of the next error's stack to
 * show what led up to it.
 */
let last = ''
beforeAll(() => {
  // Only `Date` is replaced, and it stands still, so times written by the edits don't vary between
  // runs; real timers go on working.
  vi.useFakeTimers({ toFake: ["Date"], now: 1_800_000_000_000 })
  // Collects instead of failing at once; the check at the end of the step reports what has
  // gathered.
  errorReporting.config.reporter = {
    log: value => {
      if (value instanceof Error) errors.push(`${last}\n${value.stack}`)
      else if (typeof value === "object") last = String(value)
    },
    warn: value => errors.push(String(value)),
    flush: async () => {},
  } as any
  vi.spyOn(console, "error").mockImplementation(() => {})
  initializeAppState({ settings: { features: { bdl: true } } })
  clipboard.bind({ isCut: () => isCut, setIsCut: value => void (isCut = value) })
})
afterAll(resetAppState)

/**
 * Seeds 1 to 30 by default. To repeat seed 17 alone, set PLORIN_SEEDS to 1 and FROM to 17.
 */
const seeds = Array.from(
  { length: Number(process.env.PLORIN_SEEDS ?? 30) },
  (_, seed) => seed + Number(process.env.FROM ?? 1),
)

/**
 * Describes each broken rule in words; an empty list means that the tree is consistent.
 */
function faults(tree: ProjectTree): string[] {
  const found: string[] = []
  const seen = new Set<Item>()
  for (const item of tree.subtreeOf(tree.rootProject)) {
    // Skipped before it gets into `seen`, which is why the check of the map below has to leave out
    // virtual ids too.
    if (isVirtualProjectId(item.id)) continue
    if (seen.has(item)) found.push(`${item.id} stands twice`)
    seen.add(item)
    if (tree.getItemById(item.id) !== item) found.push(`${item.id} isn't the item of its id`)
    for (const child of item.ch) if (child.pa !== item) found.push(`${child.id} doesn't know its parent`)
    const ids = Object.keys(item.identity.ownMetadata.mirrorMetadata.mirrorRootIds ?? {})
    // An id that no longer leads to an item is tolerated here; one that does must belong to a
    // mirror.
    for (const id of ids)
      if (tree.getItemById(id) && !tree.getItemById(id)!.identity.mirroringMetadata) found.push(`${id} is no mirror`)
    const { originalId } = item.identity.mirroringMetadata ?? {}
    // The opposite direction: a mirror must be listed by its original, unless that is gone or
    // read-only, the item is a backlink, or LAX is set.
    if (originalId && tree.getItemById(originalId)?.isReadOnly() === false && !item.isBacklink && !process.env.LAX) {
      const known = tree.getItemById(originalId)!.metadata.mirrorMetadata?.mirrorRootIds ?? {}
      if (!known[item.id]) found.push(`${item.id} isn't known to its original`)
    }
  }
  // The walk can't find items that were taken out of the tree but are still in the map, so the map
  // is compared with what was seen.
  tree.idToItemMap.applyToAll(item => {
    if (!seen.has(item) && !isVirtualProjectId(item.id)) found.push(`${item.id} is live but nowhere`)
  })
  return found
}

/**
 * Leaves out what may differ between equal trees: the two keys named here, empty texts and empty
 * metadata. A note that was added and undone thus equals one that never existed. The indentation
 * gives a readable comparison line by line.
 */
const state = (tree: ProjectTree) =>
  JSON.stringify(
    parseItemDataIntoInitializationDataFormat(tree.rootProject),
    (key, value) =>
      key === "lm" || key === "lmb" || value === ""
        ? undefined
        : key === "metadata" && !Object.keys(value).length
          ? undefined
          : value,
    1,
  )

test.each(seeds)("random edits, seed %i", seed => {
  const random = new SeededRandom(seed)
  const tree = outline("aaaa(bbbb cccc(dddd)) eeee(ffff) gggg mmmm>cccc")
  // Otherwise the undoing at the end could run on into the edits of the previous seed.
  clearStacks()
  const before = state(tree)
  // Lives across the steps, so a paste may come long after its cut or copy, when the items have
  // changed, or before either, with an empty list.
  let copied: Reference[] = []
  const log: string[] = []
  errors.length = 0
  const states = [before]
  const steps = Number(process.env.STEPS ?? 25)
  for (let step = 0; step < steps; step++) {
    const items: Item[] = []
    tree.rootProject.forEachItemInSubtree(item => {
      if (items.length > 300) return true
      if (!item.isDisplayable()) return true
      item.initChildrenIfNeeded()
      items.push(item)
      return false
    }, true)
    // Pasting and duplicating can make the outline grow quickly. Beyond 300 items no more edits
    // are made, but undo and redo are still checked.
    if (!items.length || items.length > 300) break
    const any = () => random.pick(items)
    const parent = random.chance(0.2) ? tree.rootProject : any()
    const place = random.below(4)
    const item = any()
    const other = any()
    // "paste" is listed twice to be drawn more often. `item`, `other` and `parent` are drawn
    // independently and may be the same or lie within each other.
    const actions: [string, () => unknown][] = [
      ["create", () => parent.createUnder([{ nm: `n${step}`, ch: [{ nm: `n${step}a` }] }], place)],
      ["edit", () => item.applyLocalEdit(`e${step}`)],
      ["link", () => item.applyLocalEdit(`see <a href="http://localhost/#/${other.id.slice(-12)}">x</a>`)],
      ["note", () => item.applyLocalEdit(null, `note${step}`)],
      ["complete", () => (item.isCompleted ? item.applyLocalUncomplete() : item.applyLocalComplete())],
      ["delete", () => item.toSource().applyLocalDelete()],
      [
        "cut",
        () => {
          copied = [item.toSource().projectReference, other.toSource().projectReference]
          isCut = true
          for (const r of copied) r.forItem(i => i.applyLocalDelete())
        },
      ],
      [
        "copy",
        () => {
          copied = [item.projectReference]
          isCut = false
        },
      ],
      ["paste", () => parent.pasteUnder(copied, place)],
      ["paste", () => parent.pasteUnder(copied, place)],
      ["move", () => parent.moveUnder([item], place)],
      ["move2", () => parent.moveUnder([...new Set([item, other])], place)],
      ["mirror", () => parent.mirrorUnder([item], place)],
      ["duplicate", () => parent.duplicateUnder([item], place)],
      ["detach", () => item.isMirror() && ioc("detach-mirror")(item)],
      ["metadata", () => item.setMetadata(draft => void (draft.layoutMode = random.pick(["board", "p", "todo"])))],
    ]
    const [name, run] = random.pick(actions)
    // Logged before the edit runs, so that the failing step is the last line of the message.
    log.push(
      `${name} ${item.id.slice(0, 30)} ${other.id.slice(0, 30)} -> ${parent.id.slice(0, 30)} @${place} copied ${copied.map(c => c.projectid.slice(0, 30))}`,
    )
    // Written synchronously before the edit, so the file names the step even if that never
    // returns.
    if (process.env.TRACE) appendFileSync(process.env.TRACE, `${seed} ${items.length} ${log.at(-1)}\n`)
    try {
      runInOperationBatchSynchronously(run)
    } catch (error) {
      // An exception doesn't end the test here: the check below shows it together with the faults
      // it left in the tree.
      errors.push(`thrown ${(error as Error).stack}`)
    }
    if (process.env.OPS && faults(tree).length) {
      console.info(faults(tree))
      console.info(tree.getPendingOperationList().slice(-14).map(o => JSON.stringify([o.type, o.data])).join("\n"))
      console.info(state(tree))
    }
    const now = state(tree)
    if (now !== states.at(-1)) states.push(now)
    // Comparing joined text with an empty one makes the failure print the faults themselves, with
    // the series of edits as its message.
    expect([...errors, ...faults(tree)].join("\n"), log.join("\n")).toBe("")
  }
  const after = state(tree)
  let count = 0
  // The limit ends the loop should `undo` never run out. It has to exceed the number of undo steps
  // that the edits leave behind.
  while (undo() && count < 100) count += 1
  expect(state(tree), log.join("\n")).toBe(before)
  expect([...errors, ...faults(tree)].join("\n"), log.join("\n")).toBe("")
  while (redo());
  expect(state(tree), log.join("\n")).toBe(after)
  expect([...errors, ...faults(tree)].join("\n"), log.join("\n")).toBe("")
})
