/*
 * Checks the inverses of applied operations and the merging of two consecutive ones. Small
 * builders make operations with undo data and the inverses expected from them, and tables pair the
 * two. Throughout the inversion cases an item was last modified at time 5 by user 2, and the
 * operation then happened at 9 with no author, so it shows which stamp ends up where.
 */
import { expect, test } from "vitest"
import { written } from "../../testing/operation-laws"
import { invertOperation } from "./invert"
import { mergeOperations } from "./merge"
import type { Operation } from "./types"

const former = { previous_last_modified: 5, previous_last_modified_by: 2 }
const now = { previous_last_modified: 9, previous_last_modified_by: null }

/**
 * `written` gives an operation that was not yet applied. Adding undo data makes it look as it does
 * after being applied, which inversion requires.
 */
const applied = (type: string, data: object, undo_data: object): Operation => ({ ...written(type, data, 9), undo_data })
/**
 * The inverse itself carries the former stamp, 5 and 2, while its undo data carry the operation's,
 * 9 and null. A creation has no former stamp, so null is passed for the time and no author is
 * expected.
 */
const inverse = (type: string, data: object, undo_data: object, client_timestamp: number | null = 5) => ({
  type,
  data,
  undo_data: expect.objectContaining({ ...undo_data, ...now }),
  client_timestamp,
  ...(client_timestamp !== null && { executed_by: 2 }),
})

const moveUndo = (previous_parentid: string, previous_priority: number, priority_used_for_move: number) => ({
  previous_parentid,
  previous_priority,
  priority_used_for_move,
  ...former,
})

// Where several inverses are listed, their order is part of the expectation: the item created or
// moved last comes first. In the move, both items left priority 0 of "p", because b had moved up
// once a was gone. Returning b and then a to 0 restores a before b.
test.each<{ name: string; operation: Operation; inverses: unknown[] }>([
  {
    name: "a creation of several",
    operation: applied(
      "bulk_create",
      { parentid: "p", starting_priority: 3, project_trees: '[{"id":"a"},{"id":"b"}]' },
      {},
    ),
    inverses: [
      inverse("delete", { projectid: "b" }, { parentid: "p", priority: 4 }, null),
      inverse("delete", { projectid: "a" }, { parentid: "p", priority: 3 }, null),
    ],
  },
  {
    name: "a completion of an item that was complete",
    operation: applied("complete", { projectid: "a" }, { previous_completed: 4, ...former }),
    inverses: [inverse("complete", { projectid: "a", since: 4 }, { previous_completed: 9 })],
  },
  {
    name: "a completion",
    operation: applied("complete", { projectid: "a" }, { previous_completed: false, ...former }),
    inverses: [inverse("uncomplete", { projectid: "a" }, { previous_completed: 9 })],
  },
  {
    name: "a deletion",
    operation: applied("delete", { projectid: "a" }, { parentid: "p", priority: 1, ...former }),
    inverses: [inverse("undelete", { projectid: "a", parentid: "p", priority: 1 }, {})],
  },
  {
    name: "a move of several",
    operation: applied(
      "bulk_move",
      { projectids_json: '["a","b"]', parentid: "q", priority: 0 },
      { move_undo_datas: [moveUndo("p", 0, 0), moveUndo("p", 0, 1)] },
    ),
    inverses: [
      inverse("move", { projectid: "b", parentid: "p", priority: 0 }, { previous_parentid: "q", previous_priority: 1 }),
      inverse("move", { projectid: "a", parentid: "p", priority: 0 }, { previous_parentid: "q", previous_priority: 0 }),
    ],
  },
  {
    name: "a link's new level",
    operation: applied(
      "add_shared_url",
      { projectid: "a", permission_level: 2 },
      { previous_permission_level: 1, ...former },
    ),
    inverses: [inverse("add_shared_url", { projectid: "a", permission_level: 1 }, { previous_permission_level: 2 })],
  },
  {
    name: "the removal of a registered address",
    operation: applied(
      "remove_shared_email",
      { projectid: "a", shared_email: "b@c.de" },
      { permission_level: 1, access_token: "t", user_id: 7, ...former },
    ),
    inverses: [
      inverse(
        "add_shared_email",
        { projectid: "a", shared_email: "b@c.de", permission_level: 1, access_token: "t", send_email_if_new: false },
        {},
      ),
      inverse("register_shared_email_user", { projectid: "a", access_token: "t", user_id: 7 }, {}),
    ],
  },
])("undoes $name", ({ operation, inverses }) => {
  // toEqual passes over fields that are undefined, such as an absent `after`, so the table needn't
  // list them.
  expect(invertOperation(operation)).toEqual(inverses)
})

test("an edit undone twice is the edit", () => {
  const edit = applied(
    "edit",
    { projectid: "a", name: "new", metadataPatches: [1], metadataInversePatches: [2] },
    { previous_name: "old", ...former },
  )
  const [undone] = invertOperation(edit)
  // The name comes from the undo data and the two patch lists have changed places. A second
  // inversion swaps them back.
  expect(undone).toMatchObject({
    data: { name: "old", metadataPatches: [2], metadataInversePatches: [1] },
    client_timestamp: 5,
  })
  expect(invertOperation(undone!)[0]!.data).toEqual(edit.data)
})

test("what can't be undone says so", () => {
  // An unknown type gives an empty list, whereas missing undo data or a type that has no inverse
  // throws.
  expect(invertOperation(applied("plugin:unknown", {}, {}))).toEqual([])
  expect(() => invertOperation(written("edit", {}))).toThrow("Expected field 'undo_data' not found.")
  expect(() => invertOperation(applied("make_shared_subtree_placeholder", {}, {}))).toThrow("not implemented")
})

const edit = (projectid: string, data: object, undo: object) => applied("edit", { projectid, ...data }, undo)
/**
 * Moves the single item "a" from priority 1 of `from` to the front of `parentid`.
 */
const move = (parentid: string, from: string) =>
  applied("bulk_move", { projectids_json: '["a"]', parentid, priority: 0 }, { move_undo_datas: [moveUndo(from, 1, 0)] })

// A merged operation has the effect of the later one and the undo of the earlier one. Typing "m"
// and then "milk" gives the name "milk" with the former name "". Null means that the two must stay
// separate steps, as when "fresh milk" becomes "milk" and then "oat milk": one step would hide the
// loss of "fresh".
test.each<{ name: string; earlier: Operation; later: Operation; merged: object | null }>([
  {
    name: "typing in one name",
    earlier: edit("a", { name: "m" }, { previous_name: "" }),
    later: edit("a", { name: "milk" }, { previous_name: "m" }),
    merged: { data: { projectid: "a", name: "milk" }, undo_data: { previous_name: "" } },
  },
  {
    name: "a name, then its note",
    earlier: edit("a", { name: "m" }, { previous_name: "" }),
    later: edit("a", { description: "n" }, { previous_description: "o" }),
    merged: {
      data: { projectid: "a", name: "m", description: "n" },
      undo_data: { previous_name: "", previous_description: "o" },
    },
  },
  {
    name: "not typing with the loss of the words before",
    earlier: edit("a", { name: "milk" }, { previous_name: "fresh milk" }),
    later: edit("a", { name: "oat milk" }, { previous_name: "milk" }),
    merged: null,
  },
  {
    name: "not the names of two items",
    earlier: edit("a", { name: "m" }, {}),
    later: edit("b", { name: "m" }, {}),
    merged: null,
  },
  {
    name: "not a change of metadata with typing",
    earlier: edit("a", { metadataPatches: [1] }, {}),
    later: edit("a", { name: "m" }, {}),
    merged: null,
  },
  {
    name: "moves on and on",
    earlier: move("q", "p"),
    later: move("r", "q"),
    merged: { data: move("r", "q").data, undo_data: move("q", "p").undo_data },
  },
  // Undone in one step, the items would be counted among those they go back to.
  { name: "not a move back to a former parent", earlier: move("q", "p"), later: move("p", "q"), merged: null },
  { name: "not a move on from a former parent", earlier: move("p", "p"), later: move("q", "p"), merged: null },
])("merges $name", ({ earlier, later, merged }) => {
  // A deep copy from before the merge, to show below that neither operation was altered, whether
  // merged or refused.
  const before = structuredClone([earlier, later])
  const result = mergeOperations(earlier, later)
  // Only the fields named in the table are compared, so a merged operation may carry others.
  if (merged) expect(result).toMatchObject(merged)
  else expect(result).toBeNull()
  expect([earlier, later]).toEqual(before)
})
