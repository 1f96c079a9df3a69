/*
 * Runs single operations on small outlines and compares the outline that results, then expects
 * taking them back to restore what was there. The table hands each of its rows to
 * `checkOperation`, which gets the outlines as short strings and the operation's data as a plain
 * object. Rows that need a history, such as a deleted item or a shared one, bring it as a list of
 * earlier operations. The last test drives the tree's own runner instead, because it compares
 * stored times that the strings don't show.
 */
import { expect, test } from "vitest"
import { checkOperation, type OperationCase, written } from "../../../testing/operation-laws"
import { outline } from "../../../testing/outline"

const trees = (...records: object[]) => JSON.stringify(records)
/**
 * The order counts: a bulk move puts the items down in the order of this list, not in that of the
 * outline.
 */
const ids = (...list: string[]) => JSON.stringify(list)
/** Deletes the item, then makes and deletes another one under the id of `anew`. */
const deletedAnew = (projectid: string, anew: string): OperationCase["first"] => [
  ["delete", { projectid }],
  ["create", { projectid: anew, parentid: "None", priority: 0 }],
  ["delete", { projectid: anew }],
]
/**
 * Link and invitation cases start from here, since they change the sharing of an item that is
 * already shared.
 */
const shared: OperationCase["first"] = [["share", { projectid: "a", share_id: "S" }]]
const invited: OperationCase["first"] = [
  ...shared,
  ["add_shared_email", { projectid: "a", shared_email: "ann@x.org", permission_level: 1, access_token: "t" }],
]

// A row holds its name, the operation's type and data, the outline before, the outline after and,
// if needed, the operations that come first. Brackets hold an item's children, so `a(b c) d` is
// `a` with two children, followed by `d`. The outline before is the one that the first operations
// start from: a row that undeletes `b` still shows it there. In a bulk move `priority` counts only
// siblings that stay: moving `a` and `c` out of `a b c d e` to 2 leaves `b d e`, and they go in
// after `d`.
test.each<[string, string, object, string, string, OperationCase["first"]?]>([
  [
    "edits texts",
    "edit",
    { projectid: "a", name: "new", description: "note" },
    "a(b)",
    "a(b)",
    [["edit", { projectid: "a", description: "old" }]],
  ],
  ["edits the root", "edit", { projectid: "None", name: "Top" }, "a", "a"],
  [
    "changes metadata",
    "edit",
    {
      projectid: "a",
      metadataPatches: [{ op: "add", path: ["layoutMode"], value: "board" }],
      metadataInversePatches: [{ op: "remove", path: ["layoutMode"] }],
    },
    "a",
    "a",
  ],
  ["creates far behind the last", "create", { projectid: "x", parentid: "a", priority: 9 }, "a(b)", "a(b x)"],
  [
    "pastes a subtree",
    "bulk_create",
    {
      parentid: "None",
      starting_priority: 1,
      project_trees: trees({ id: "x", ch: [{ id: "y", cp: 3 }] }, { id: "z" }),
    },
    "a b",
    "a x(y) z b",
  ],
  ["completes", "complete", { projectid: "a" }, "a", "a"],
  ["completes again", "complete", { projectid: "a" }, "a", "a", [["complete", { projectid: "a" }]]],
  ["uncompletes", "uncomplete", { projectid: "a" }, "a", "a", [["complete", { projectid: "a" }]]],
  ["deletes a subtree", "delete", { projectid: "b" }, "a(b(c) d)", "a(d)"],
  [
    "brings back elsewhere",
    "undelete",
    { projectid: "b", parentid: "d", priority: 0 },
    "a(b(c)) d(e)",
    "a d(b(c) e)",
    [["delete", { projectid: "b" }]],
  ],
  [
    "brings back a part of an item whose id another deleted one has",
    "undelete",
    { projectid: "b", parentid: "None", priority: 0 },
    "a(b(c)) d",
    "b(c) d",
    deletedAnew("a", "a"),
  ],
  [
    "brings back an item without the part whose id another deleted one has",
    "undelete",
    { projectid: "a", parentid: "None", priority: 0 },
    "a(b(c)) d",
    "a d",
    deletedAnew("a", "b"),
  ],
  ["moves down among its siblings", "move", { projectid: "a", parentid: "None", priority: 2 }, "a b c d", "b c a d"],
  ["moves into another item", "move", { projectid: "b", parentid: "c", priority: 0 }, "a(b(x)) c(d)", "a c(b(x) d)"],
  [
    "moves several within their parent",
    "bulk_move",
    { projectids_json: ids("a", "c"), parentid: "None", priority: 2 },
    "a b c d e",
    "b d a c e",
  ],
  [
    "gathers items from everywhere, in the given order",
    "bulk_move",
    { projectids_json: ids("e", "y", "b", "x"), parentid: "None", priority: 1 },
    "a(x y) b c d(e)",
    "a e y b x c d",
  ],
  ["shares", "share", { projectid: "a" }, "a(b)", "a(b)"],
  ["gives a link", "add_shared_url", { projectid: "a", permission_level: 2, access_token: "T" }, "a", "a", shared],
  [
    "changes the link's level",
    "add_shared_url",
    { projectid: "a", permission_level: 1, access_token: "T" },
    "a",
    "a",
    [...shared, ["add_shared_url", { projectid: "a", permission_level: 3, access_token: "T" }]],
  ],
  [
    "ends a link",
    "remove_shared_url",
    { projectid: "a" },
    "a",
    "a",
    [...shared, ["add_shared_url", { projectid: "a", permission_level: 3, access_token: "T" }]],
  ],
  [
    "changes an invitation's level",
    "add_shared_email",
    { projectid: "a", shared_email: "ann@x.org", permission_level: 3, access_token: "t" },
    "a",
    "a",
    invited,
  ],
  [
    "takes an invitation back",
    "remove_shared_email",
    { projectid: "a", shared_email: "ann@x.org" },
    "a",
    "a",
    [...invited, ["register_shared_email_user", { projectid: "a", access_token: "t", user_id: 7 }]],
  ],
  [
    "registers a guest",
    "register_shared_email_user",
    { projectid: "a", access_token: "t", user_id: 7 },
    "a",
    "a",
    invited,
  ],
])("%s, and back", (_name, type, data, before, after, first) => {
  checkOperation({ type, data: data as Record<string, unknown>, before, after, first })
  // The comparisons are made inside the helper, so a case in which it compared nothing would
  // otherwise pass.
  expect.hasAssertions()
})

test("an item that is completed again goes back to its first completion, though it has changed since", () => {
  const tree = outline("a")
  // Answers the applied copies, not the operation passed in: only the copies carry undo data, and
  // undoing skips an operation without it.
  const run = (type: string, time: number) =>
    tree.operationRunner.applyOperations([written(type, { projectid: "a" }, time)])
  run("complete", 1)
  // Changes no text, but stamps the item with 2, so that its last change and its completion
  // differ.
  run("edit", 2)
  // The second completion noted 1 as the former completion and 2 as the former stamp; merely
  // uncompleting the item would lose the first.
  tree.operationRunner.undoLocalOperations(run("complete", 3))
  expect(tree.getItemById("a")).toMatchObject({ cp: 1, lm: 2 })
})
