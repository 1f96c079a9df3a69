/*
 * Exercises undo and redo at two levels. The first tests use a fake tree whose whole content is
 * one string, so batching, trimming and the deletion link show in `text`; the later ones open
 * outlines, merge changes of others into them and compare a rendering of the rows. In both, a
 * finished batch becomes a step, and undo applies its inverse to the tree. The stacks, the app
 * state, `text`, the mocks and the bound view outlive a single test, so the hook before each test
 * sets them up anew.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { ioc } from "../../metal/registries"
import { view } from "../../org/ports/view"
import { getAppState, initializeAppState } from "../../org/state/store"
import { written } from "../../testing/operation-laws"
import { outline, sharedOutline } from "../../testing/outline"
import type { Item } from "../classes/item"
import type { MetadataPatch } from "../model/metadata-patch"
import { addOperationToCurrentBatch } from "../operations/current-batch"
import type { Operation } from "../operations/types"
import { finishOperationBatch, isInOperationBatch, runInOperationBatch, startOperationBatch } from "./batches"
import { changeBehindUser } from "./behind-user"
import { changeOutline } from "./change-outline"
import { clearStacks, getNewestUndoStep, redirectSteps, redo, undo, undoLastDeleteTriggeringDropdown } from "./undo"

/** A tree of one item. */
let text: string
/**
 * The lookup ignores the id and builds a new object on each call, so its name is the text of that
 * moment. Undo depends on this: it reads the previous name just before it applies an edit.
 */
const tree = {
  isReadOnly: () => false,
  getItemById: () => ({ name: text }),
  applyLocalOperationAndAddToPendingQueue(_type: string, data: any) {
    text = data.name
    // Tells undo that the edit was done. A falsy answer would leave the operation out of the
    // opposite step, and redo would have nothing to apply.
    return true
  },
}
const reference = { getProjectTree: () => tree } as any

function type(name: string) {
  const operation: Operation = {
    type: "edit",
    data: { projectid: "a", name },
    undo_data: { previous_name: text },
    client_timestamp: 1,
  }
  // Must follow the building of the operation, whose `undo_data` holds the old text. The other way
  // round, undo would write the new text back.
  text = name
  addOperationToCurrentBatch(operation, reference)
}
/**
 * One batch however many names: `step("a", "ab")` records two edits that a single undo takes back,
 * and `step()` leaves its batch empty.
 */
const step = (...names: string[]) => changeOutline(() => names.forEach(type))

/**
 * With every message claimed to be the current one, forgetting a deletion calls `hideMessage`, so
 * that mock shows when the link "Undelete" is withdrawn.
 */
const messages = { isCurrentMessage: () => true, hideMessage: vi.fn(), failure: vi.fn() }
ioc.resolver("messages", () => messages as any)

beforeEach(() => {
  vi.clearAllMocks()
  initializeAppState({})
  clearStacks()
  text = ""
  view.bind({ saveEditingContent: () => {}, restoreClientViewState: () => {} })
})

test("undoes and redoes whole steps, and tells what is possible", () => {
  step("a", "ab")
  step("abc")
  expect(getAppState().undoRedo).toEqual([true, false])
  // Array elements are evaluated from left to right, so each `text` is read right after its own
  // undo. The third undo finds an empty stack, answers false and leaves the text alone.
  expect([undo(), text, undo(), text, undo(), text]).toEqual([true, "ab", true, "", false, ""])
  expect([redo(), text, redo(), text, redo(), text]).toEqual([true, "ab", true, "abc", false, "abc"])

  undo()
  expect(getAppState().undoRedo).toEqual([true, true])
  // Recording a new step empties the redo stack, so "abc", which could be done again until now, is
  // gone.
  step("new")
  expect(getAppState().undoRedo).toEqual([true, false])
})

test("a failing action ends its own batch only", async () => {
  const fail = () => {
    type("half")
    throw new Error("failed")
  }
  await expect(runInOperationBatch(async () => fail())).rejects.toThrow("failed")
  expect(isInOperationBatch()).toBe(false)

  // The failing change now runs inside a batch opened by hand. It may close only its own level, so
  // the outer batch must still be open afterwards.
  startOperationBatch()
  expect(() => changeOutline(fail)).toThrow("failed")
  expect(isInOperationBatch()).toBe(true)
  finishOperationBatch()
  // The second "half" was typed over the first, so undoing that batch writes "half" again. It
  // takes the other undo to reach the empty text.
  undo()
  undo()
  expect(text).toBe("")
})

test("saves the text being edited as a step before the batch", () => {
  view.bind({
    saveEditingContent() {
      startOperationBatch(true)
      type("typed")
      finishOperationBatch()
    },
  })
  startOperationBatch()
  type("action")
  finishOperationBatch()
  // Undo asks the view to save as well. With the earlier binding it would first record another
  // "typed" step, take back that one and end at "action".
  view.bind({ saveEditingContent: () => {} })
  undo()
  expect(text).toBe("typed")
})

test("an empty batch leaves no step, and only a redo trims the steps", () => {
  for (let count = 1; count <= 150; count++) step(String(count))
  // Must add no step. Of the 150 recorded before it, the undo leaves 149; the redo makes them 150
  // again and cuts them to the newest 100.
  step()
  undo()
  redo()
  let undone = 0
  while (undo()) undone += 1
  expect(undone).toBe(100)
})

test("the last deletion can be taken back on its own, and a view state comes with each step", () => {
  const restore = vi.fn()
  startOperationBatch()
  type("deleted")
  // The argument marks the batch as a deletion, which makes it the step that "Undelete" takes
  // back.
  finishOperationBatch(true)
  view.bind({ restoreClientViewState: restore })
  undoLastDeleteTriggeringDropdown()
  expect([text, restore.mock.calls.length]).toEqual(["", 1])
  // The first call has forgotten the deletion, so this one returns before it touches the text or
  // the view.
  undoLastDeleteTriggeringDropdown()
  expect(restore).toHaveBeenCalledTimes(1)
  // Taking the deletion back was pushed as a step of its own, so undoing it deletes again.
  undo()
  expect(text).toBe("deleted")
})

test("what was made in an item that has gone comes back in the one that took its place, and so does its page", () => {
  const { item, add, show } = openOutline("a b")
  const restore = vi.fn()
  const [{ projectReference: page }, { projectReference: next }] = [item("a"), item("b")]
  view.bind({ restoreClientViewState: restore })
  changeOutline(() => add("row", 0, item("a")))
  // Steps are stored inverted, so this is the place that undo will restore: the page of the item
  // that is about to go.
  getNewestUndoStep()!.postBatchClientViewState!.selectedProjectReference = page
  const join = () => {
    item("b").moveUnder([item("new")], 0)
    item("a").applyLocalDelete()
  }
  // Without a step of its own, the joining isn't what the next undo takes back; that is still the
  // adding of the row.
  changeOutline(join, { undoStep: "none" })
  redirectSteps(page, next)
  undo()
  expect(restore.mock.lastCall![0].selectedProjectReference).toBe(next)
  expect(show()).toBe("b")
  redo()
  // The parent id in the step was rewritten from a to b. Otherwise redo would look for the deleted
  // a.
  expect(show()).toBe("b(row)")
})

type Change = [type: string, data: object]

/**
 * Puts children in brackets behind their parent: a holding b, followed by c, reads "a(b) / c".
 * Only names show, so metadata need checks of their own.
 */
const shownTexts = (items: Item[]): string =>
  items.map(({ name, ch }) => name + (ch.length ? `(${shownTexts(ch)})` : "")).join(" / ")

function openOutline(items: string) {
  const tree = outline(items)
  const { rootProject: root } = tree
  return {
    item: (id: string) => tree.getItemById(id)!,
    // The new row asks for the id "new", by which the changes of others can address it. Without a
    // place it goes last at the top level.
    add: (nm: string, place = root.ch.length, parent = root) => parent.createUnder([{ id: "new", nm }], place),
    rename: (id: string, name: string) => tree.getItemById(id)!.applyLocalEdit(name, null),
    /** Another person, or another device of the user, has seen all that was done here and has made these changes. */
    merge(...changes: Change[]) {
      // Emptied first, so that the local changes count as known to the others and not as
      // concurrent with theirs.
      tree.pendingOperationQueue.clear()
      tree.operationRunner.applyConcurrentRemoteOperationTransactions([
        { id: 7, client_timestamp: 900, ops: changes.map(([type, data]) => written(type, data)) },
      ])
    },
    /** What was done here comes back among the changes of others. */
    own() {
      const ops = tree.getPendingOperationList()
      // Puts the operations where a push without an answer would have them. The list has to be
      // read before the pending queue is cleared.
      tree.inFlightOperationQueue.setList(ops)
      tree.pendingOperationQueue.clear()
      // The log carries no `undo_data`, and the deep clones keep the merge from sharing objects
      // with the queued operations.
      const log = ops.map(({ undo_data: _, ...operation }) => structuredClone(operation) as Operation)
      tree.operationRunner.applyConcurrentRemoteOperationTransactions(
        [{ id: 7, client_timestamp: 900, ops: log }],
        true,
      )
    },
    show: () => shownTexts(root.ch),
    pending: () => tree.getPendingOperationList(),
  }
}
type Outline = ReturnType<typeof openOutline>

const naming = (projectid: string, name: string): Change => ["edit", { projectid, name }]
const adding = (nm: string, parentid: string): Change => [
  "bulk_create",
  { parentid, starting_priority: 0, project_trees: JSON.stringify([{ id: "theirs", nm }]) },
]

// Each case starts from "a / b": the user does `step`, others do `meanwhile`, and the rows are
// compared after one undo and again after one redo.
test.each<{ name: string; step(outline: Outline): void; meanwhile: Change; undone: string; redone: string }>([
  {
    name: "words in a text that others go on with",
    // Only the user's own " for two" is cut out of "a for two, green"; redo puts it back before ",
    // green".
    step: ({ rename }) => rename("a", "a for two"),
    meanwhile: naming("a", "a for two, green"),
    undone: "a, green / b",
    redone: "a for two, green / b",
  },
  {
    name: "words behind those of others",
    // The user's words have moved behind " soon", so their old position no longer serves and they
    // must be found in the present text.
    step: ({ rename }) => rename("a", "a for two"),
    meanwhile: naming("a", "a soon for two"),
    undone: "a soon / b",
    redone: "a soon for two / b",
  },
  {
    name: "a new item with others' words",
    // Undo would delete the row, but all its words are now theirs. Nothing is done, so redo has
    // nothing to do either.
    step: ({ add }) => add(""),
    meanwhile: naming("new", "theirs"),
    undone: "a / b / theirs",
    redone: "a / b / theirs",
  },
  {
    name: "a new item with others' items",
    step: ({ add }) => add("mine"),
    meanwhile: adding("theirs", "new"),
    undone: "a / b / mine(theirs)",
    redone: "a / b / mine(theirs)",
  },
  {
    name: "a new item below a new one that holds others' items",
    // The inner call runs first, so "mine" is made before "own" is put into it. Undo removes "own"
    // alone, as deleting "mine" would take "theirs" along.
    step: ({ add }) => add("own", 0, add("mine")[0]),
    meanwhile: adding("theirs", "new"),
    undone: "a / b / mine(theirs)",
    redone: "a / b / mine(own / theirs)",
  },
  {
    name: "a new item to which others have attached a file",
    // An attachment holds the deletion back like words do, though the text is still the user's.
    step: ({ add }) => add("mine"),
    meanwhile: [
      "edit",
      { projectid: "new", metadataPatches: [{ op: "add", path: ["s3File"], value: { isFile: true } }] },
    ],
    undone: "a / b / mine",
    redone: "a / b / mine",
  },
  {
    name: "a new item that others have only ticked off",
    step: ({ add }) => add("mine"),
    meanwhile: ["complete", { projectid: "new" }],
    undone: "a / b",
    redone: "a / b / mine",
  },
  {
    name: "a new item of a shared list, which notes who has ticked it off",
    // Metadata under `changes` don't keep the row, unlike the file above.
    step: ({ add }) => add("mine"),
    meanwhile: [
      "edit",
      { projectid: "new", metadataPatches: [{ op: "add", path: ["changes", "cp"], value: { by: 2 } }] },
    ],
    undone: "a / b",
    redone: "a / b / mine",
  },
  {
    name: "a new parent of an item in which others write",
    // The inverse runs backwards: a leaves the new parent before that is deleted, so the words
    // written in a are never at risk.
    step: ({ add, item }) => add("mine")[0]!.moveUnder([item("a")], 0),
    meanwhile: naming("a", "a, green"),
    undone: "a, green / b",
    redone: "b / mine(a, green)",
  },
  {
    name: "a move of an item that others have moved on",
    // The receiver is the new parent, so this gives b(a). Others have since put a behind b, and
    // undo doesn't write its old place over theirs.
    step: ({ item }) => item("b").moveUnder([item("a")], 0),
    meanwhile: ["move", { projectid: "a", parentid: "None", priority: 1 }],
    undone: "b / a",
    redone: "b / a",
  },
  {
    name: "a new parent in which others have moved its item on",
    // Undo moves a out and deletes "mine", but b stays where others have put it, inside a.
    step({ add, item }) {
      const [parent] = add("mine")
      parent!.moveUnder([item("a"), item("b")], 0)
    },
    meanwhile: ["move", { projectid: "b", parentid: "a", priority: 0 }],
    undone: "a(b)",
    redone: "mine(a(b))",
  },
  {
    name: "a split text whose second half others go on with",
    // The second half has to stay, so the first isn't restored either: a text from before a split
    // would repeat the words of the half that remains.
    step({ add, rename }) {
      rename("a", "one")
      add("two", 1)
    },
    meanwhile: naming("new", "two three"),
    undone: "one / two three / b",
    redone: "one / two three / b",
  },
  {
    name: "pasted lines of which others go on with one",
    step({ add, item, rename }) {
      rename("a", "a p")
      add("q", 1)
      item("a").parent!.createUnder([{ nm: "r" }], 2)
    },
    meanwhile: naming("new", "q, green"),
    undone: "a / q, green / b",
    redone: "a p / q, green / r / b",
  },
  {
    name: "lines pasted into a text whose end others leave alone",
    // The old "a" now ends the last row, "ra". That row goes, so restoring "a" repeats nothing,
    // and only the line that others went on with stays.
    step({ add, item, rename }) {
      rename("a", "p")
      add("q", 1)
      item("a").parent!.createUnder([{ nm: "ra" }], 2)
    },
    meanwhile: naming("new", "q, green"),
    undone: "a / q, green / b",
    redone: "p / q, green / ra / b",
  },
  {
    name: "joined texts that others go on with",
    // Undo cuts " b" out of "a b c" and brings the deleted row back, so the words of b stand in
    // one place only.
    step({ item, rename }) {
      rename("a", "a b")
      item("b").applyLocalDelete()
    },
    meanwhile: naming("a", "a b c"),
    undone: "a c / b",
    redone: "a b c",
  },
])("undoing $name loses nothing of theirs", ({ step, meanwhile, undone, redone }) => {
  const outline = openOutline("a b")
  changeOutline(() => step(outline))
  outline.merge(meanwhile)
  undo()
  expect(outline.show()).toBe(undone)
  redo()
  expect(outline.show()).toBe(redone)
})

test("no older change goes in place of one that others' words hold back, and the user hears of it", () => {
  const { failure } = messages
  const { add, item, merge, rename, show } = openOutline("a b")
  changeOutline(() => item("a").applyLocalDelete())
  changeOutline(() => rename("b", "B"))
  changeOutline(() => add(""))
  merge(naming("new", "theirs"))
  // True although nothing was undone: the answer tells that there was a step. That step is used up
  // and doesn't reach the redo stack.
  expect([undo(), show(), failure.mock.calls.length]).toEqual([true, "B / theirs", 1])
  expect([undo(), show()]).toEqual([true, "b / theirs"])
  expect([undo(), show()]).toEqual([true, "a / b / theirs"])
  // Others write in a after it has come back, so the next redo can't delete it again and reports a
  // second failure.
  merge(naming("a", "A"))
  expect([redo(), show(), failure.mock.calls.length]).toEqual([true, "A / b / theirs", 2])
  expect([redo(), show(), redo()]).toEqual([true, "A / B / theirs", false])
  expect([getAppState().undoRedo, failure.mock.calls.length]).toEqual([[true, false], 2])
})

test("a step in a list that one may only read by now is refused, and the one before it still works", () => {
  const { rename, show } = openOutline("a b")
  const list = sharedOutline("list(c)", "S")
  changeOutline(() => rename("a", "A"))
  changeOutline(() => list.getItemById("c")!.applyLocalEdit("C", null))
  // Set after the step was recorded, so the refusal must come from the state at the time of undo.
  list.readOnly = true
  expect([undo(), list.getItemById("c")!.name, messages.failure.mock.calls.length]).toEqual([true, "C", 1])
  expect([undo(), show()]).toEqual([true, "a / b"])
})

test.each<{ name: string; step(outline: Outline): void; meanwhile: Change[]; after: string }>([
  {
    name: "words that others have replaced",
    step: ({ rename }) => rename("a", "a soon"),
    meanwhile: [naming("a", "bread")],
    after: "bread / b",
  },
  {
    name: "the splitting of a text that others have split again",
    // One step cuts "one " off into a row before a; others then do the same with "two ". The
    // double spaces in `after` come from these names, which end in a space.
    step({ item, rename }) {
      rename("a", "one two three")
      item("a").parent!.createUnder([{ nm: "one " }], 0)
      rename("a", "two three")
    },
    meanwhile: [["bulk_create", { ...adding("two ", "None")[1], starting_priority: 1 }], naming("a", "three")],
    after: "one  / two  / three / b",
  },
])("the user hears that $name can't be taken back", ({ step, meanwhile, after }) => {
  const outline = openOutline("a b")
  changeOutline(() => step(outline))
  outline.merge(...meanwhile)
  const restoreClientViewState = vi.fn()
  view.bind({ restoreClientViewState })
  expect([undo(), outline.show(), messages.failure.mock.calls.length]).toEqual([true, after, 1])
  // With nothing to take back, the step ends before the view is touched, so the user's place stays
  // as it is.
  expect(restoreClientViewState).not.toHaveBeenCalled()
})

// Each pair holds the rows shown and the number of whoever is marked as the last to change a: 1 is
// the user, 2 is someone else, and no number means no mark.
test.each<{ name: string; theirs?: string; undone: [string, by?: number]; redone: [string, by?: number] }>([
  { name: "goes with the change", undone: ["a / b"], redone: ["a soon / b", 1] },
  { name: "of others stays", theirs: "a soon, green", undone: ["a, green / b", 2], redone: ["a soon, green / b", 2] },
  {
    name: "of others stays where nothing is left to undo",
    theirs: "bread",
    undone: ["bread / b", 2],
    redone: ["bread / b", 2],
  },
])("in a shared list, the mark of who has changed a text $name", ({ theirs, undone, redone }) => {
  const { item, merge, show } = openOutline("a b")
  const path = ["changes", "et"]
  const mark = (by: number): MetadataPatch => ({ op: "add", path, value: { by, ts: by } })
  // `Object` turns missing `changes` into an empty object, so reading the mark gives undefined
  // instead of throwing.
  const state = () => [show(), Object(item("a").identity.ownMetadata.changes).et?.by]
  // The last argument is the patch that undo applies: it removes the mark that the edit has set.
  changeOutline(() => item("a").applyLocalEdit("a soon", null, [mark(1)], [{ op: "remove", path }]))
  if (theirs) merge(["edit", { projectid: "a", name: theirs, metadataPatches: [mark(2)] }])
  undo()
  expect(state()).toEqual([undone[0], undone[1]])
  expect(messages.failure).toHaveBeenCalledTimes(theirs === "bread" ? 1 : 0)
  redo()
  expect(state()).toEqual([redone[0], redone[1]])
})

const photo = (uploadId: string): MetadataPatch => ({ op: "add", path: ["s3File"], value: { uploadId } })
test.each<{ name: string; theirs: MetadataPatch; undone: object; redone: object }>([
  {
    name: "another photo stays",
    theirs: photo("theirs"),
    undone: { s3File: { uploadId: "theirs" } },
    redone: { layoutMode: "h1", s3File: { uploadId: "theirs" } },
  },
  {
    name: "the photo goes that has arrived meanwhile",
    theirs: { op: "add", path: ["s3File", "objectFolder"], value: "folder" },
    undone: {},
    redone: { layoutMode: "h1", s3File: { uploadId: "mine" } },
  },
  {
    name: "another type stays",
    theirs: { op: "replace", path: ["layoutMode"], value: "h2" },
    undone: { layoutMode: "h2" },
    redone: { layoutMode: "h2", s3File: { uploadId: "mine" } },
  },
])("undo takes back the user's own metadata: $name", ({ theirs, undone, redone }) => {
  const { item, merge } = openOutline("a b")
  const metadata = () => item("a").identity.ownMetadata.toJSON()
  changeOutline(() => {
    item("a").setMetadata(draft => void Object.assign(draft, { layoutMode: "todo", s3File: { uploadId: "mine" } }))
    item("a").setMetadata(draft => void (draft.layoutMode = "h1"))
  })
  merge(["edit", { projectid: "a", metadataPatches: [theirs] }])
  undo()
  expect(metadata()).toEqual(undone)
  redo()
  expect(metadata()).toEqual(redone)
})

test("metadata that hold a list are taken back and done again", () => {
  const { item, merge } = openOutline("a b")
  const metadata = () => item("a").identity.ownMetadata.toJSON()
  changeOutline(() => item("a").setMetadata(draft => void Object.assign(draft, { script: { steps: [1, { at: 2 }] } })))
  // This change in b mustn't keep the metadata of a from being taken back.
  merge(["edit", { projectid: "b", name: "theirs" }])
  undo()
  expect(metadata()).toEqual({})
  redo()
  expect(metadata()).toEqual({ script: { steps: [1, { at: 2 }] } })
})

test("the page's own change is its own also when the answer to its push was lost", () => {
  const { add, own, show } = openOutline("a b")
  changeOutline(() => add("mine"))
  // If the returning creation passed for the work of others, undo would spare the row instead of
  // removing it.
  own()
  expect([undo(), show()]).toEqual([true, "a / b"])
})

test("a change is undone as a step, with the step that it follows from, or never", () => {
  const { rename, show } = openOutline("a b c d")
  changeOutline(() => rename("a", "A"))
  const cause = getNewestUndoStep()!
  changeOutline(() => {
    changeOutline(() => rename("b", "B"))
    changeOutline(() => rename("c", "C"), { undoStep: cause })
    changeOutline(() => rename("d", "D"), { undoStep: "none", behindUser: true })
    rename("b", "BB")
  })
  // The nested change and the outer one make one step, so "BB" goes back to "b" at once. C belongs
  // to the step of A and goes with the second undo; D belongs to none and stays.
  expect([undo(), show()]).toEqual([true, "A / b / C / D"])
  expect([undo(), show(), undo()]).toEqual([true, "a / b / c / D", false])
})

test("a change that fails leaves neither a batch nor a queue open, and what it did can be undone", () => {
  const { pending, rename, show } = openOutline("a b c d")
  changeOutline(() => rename("a", "A"))
  const ways = { b: "own", c: "none", d: getNewestUndoStep()! } as const
  for (const [id, undoStep] of Object.entries(ways)) {
    const fail = () => {
      rename(id, "half")
      throw new Error("failed")
    }
    expect(() => changeOutline(fail, { undoStep })).toThrow("failed")
    // The newest pending operation is the one made just before the throw, so the failure has
    // neither lost it nor held it back.
    expect([isInOperationBatch(), pending().at(-1)!.data.projectid]).toEqual([false, id])
  }
  while (undo());
  // Only c keeps "half", as its change was given no step. That of d was joined to the step of a
  // and went back with it.
  expect(show()).toBe("a / b / half / d")
})

test("a deletion isn't done again over what others have written since it was undone", () => {
  const { item, merge, show } = openOutline("a b")
  // Merged before the deletion, so it mustn't hinder the first redo. The change merged after the
  // second undo does hold the next one back.
  merge(naming("a", "old"))
  changeOutline(() => item("a").applyLocalDelete())
  undo()
  redo()
  expect(show()).toBe("b")
  undo()
  merge(naming("a", "new"))
  redo()
  expect(show()).toBe("new / b")
})

test("what has come back by another road isn't offered, nor deleted by the next undo", () => {
  const { hideMessage } = messages
  const { item, merge, show } = openOutline("a b")
  startOperationBatch()
  item("a").applyLocalDelete()
  finishOperationBatch(true)
  // A change in b doesn't bring a back, so the link has to stay until the undelete below.
  changeBehindUser(() => merge(naming("b", "B")))
  expect(hideMessage).not.toHaveBeenCalled()
  changeBehindUser(() => merge(["undelete", { projectid: "a", parentid: "None", priority: 0 }]))
  expect(hideMessage).toHaveBeenCalled()
  undoLastDeleteTriggeringDropdown()
  // The deletion's step is still on the stack, but a is back already. Nothing is done, and so the
  // redo after it answers false.
  undo()
  expect([show(), redo(), show()]).toEqual(["a / B", false, "a / B"])
})
