import { expect, test } from "vitest"
import type { Operation } from "../operations/types"
import { type OutlineView, pathOf } from "./outline-view"
import { patched } from "./patched"
import { placeBehind, placed } from "./placed"
import { refusal } from "./refusal"

/**
 * An outline for the rules, written like "a(b c) d". After "|" stand deleted items, each below its former parent:
 * "a | a(x(y))" is x, deleted together with y out of a. A mark after a name: "=" placeholder, "@" shared by link,
 * "&" shared with an address, "*" shared with nobody yet.
 */
function view(text: string, isFollowed = false): OutlineView {
  const [live = "", deleted = ""] = text.split("|")
  const parents = new Map<string, string>()
  const marks = new Map<string, string>()
  const together = new Map<string, string>()
  const read = (part: string, isDeleted: boolean) => {
    const above = ["None"]
    let last = ""
    for (const [token, name, mark = ""] of part.matchAll(/[()]|(\w+)([=@&*]?)/g)) {
      if (token === "(") above.push(last)
      else if (token === ")") above.pop()
      else {
        last = name!
        if (isDeleted && above.length === 1) continue
        parents.set(last, above.at(-1)!)
        marks.set(last, mark)
        if (isDeleted) together.set(last, above[2] ?? last)
      }
    }
  }
  read(live, false)
  read(deleted, true)
  const isLive = (id: string) => id === "None" || (parents.has(id) && !together.has(id))
  const parentOf = (id: string) => parents.get(id) ?? null
  const marked = (id: string, wanted: string) => wanted.includes(marks.get(id) || " ")
  return {
    isLive,
    isFollowed,
    parentOf,
    pathOf: id => pathOf(id, { parentOf }),
    childrenOf: id => [...parents.keys()].filter(child => parents.get(child) === id && isLive(child)),
    shareOf: id =>
      marked(id, "@&*") ? { byLink: marked(id, "@"), emails: marked(id, "&") ? ["ann@x.org"] : [] } : null,
    standsFor: shareId => (parents.has(shareId) ? shareId : null),
    deletedWith: id => together.get(id) ?? null,
    isPlaceholder: id => marked(id, "="),
    record: nm => ({ nm }),
  }
}

const run = (type: string, data: object, outline: string, followed = false) =>
  refusal({ type, data, client_timestamp: 1 } as Operation, view(outline, followed))
const trees = (...records: object[]) => JSON.stringify(records)
const ids = (...list: string[]) => JSON.stringify(list)

test.each<[string, string, object, string, RegExp | undefined, followed?: boolean]>([
  ["edits the root", "edit", { projectid: "None" }, "a", undefined],
  ["edits what is gone", "edit", { projectid: "x" }, "a", /No project tree object/],
  ["edits a placeholder", "edit", { projectid: "p" }, "p=", /disallowed operation on placeholder/],
  ["lacks its item", "complete", {}, "a", /^Expected field 'projectid' not found\.$/],
  ["creates under an item", "create", { projectid: "x", parentid: "a", priority: 9 }, "a", undefined],
  [
    "creates a live id",
    "create",
    { projectid: "b", parentid: "a", priority: 0 },
    "a b",
    /already-existing projectid b/,
  ],
  ["creates a deleted id again", "create", { projectid: "x", parentid: "a", priority: 0 }, "a | a(x)", undefined],
  ["creates in a placeholder", "create", { projectid: "x", parentid: "p", priority: 0 }, "p=", /placeholder/],
  [
    "pastes an id twice, at different depths",
    "bulk_create",
    { parentid: "a", starting_priority: 0, project_trees: trees({ id: "x", ch: [{ id: "y" }] }, { id: "y" }) },
    "a",
    /already-existing projectid y/,
  ],
  ["pastes nonsense", "bulk_create", { parentid: "a", starting_priority: 0, project_trees: "[1" }, "a", /Unreadable/],
  ["deletes a placeholder", "delete", { projectid: "p" }, "p=", undefined],
  ["deletes the root", "delete", { projectid: "None" }, "a", /assumes item has a parent/],
  ["undeletes to the former parent", "undelete", { projectid: "x", priority: 0 }, "a | a(x)", undefined],
  ["undeletes to a deleted parent", "undelete", { projectid: "y", priority: 0 }, "a | a(x) x(y)", /No project tree/],
  ["undeletes what is live", "undelete", { projectid: "a", priority: 0 }, "a", /No deleted project/],
  ["undeletes the unknown", "undelete", { projectid: "x", parentid: "a", priority: 0 }, "a", /No deleted project/],
  ["undeletes a part", "undelete", { projectid: "y", parentid: "a", priority: 0 }, "a | a(x(y))", /a part of x/],
  ["undeletes to nowhere", "undelete", { projectid: "x", parentid: null }, "a | a(x)", /parentid of null/],
  ["undeletes out of a followed list", "undelete", { projectid: "x", parentid: null }, "a | a(x)", undefined, true],
  ["moves into itself", "move", { projectid: "a", parentid: "a", priority: 0 }, "a", /into itself/],
  ["moves below itself", "move", { projectid: "a", parentid: "c", priority: 0 }, "a(b(c))", /into itself/],
  [
    "moves one of several below itself",
    "bulk_move",
    { projectids_json: ids("d", "b"), parentid: "c", priority: 0 },
    "a(b(c)) d",
    /into itself/,
  ],
  ["moves a placeholder", "move", { projectid: "p", parentid: "a", priority: 0 }, "a p=", undefined],
  ["moves into a placeholder", "move", { projectid: "a", parentid: "p", priority: 0 }, "a p=", /placeholder/],
  ["moves without a place", "move", { projectid: "b", parentid: "a" }, "a b", /'priority'/],
  ["moves out of the own outline", "move", { projectid: "a", parentid: null }, "a", /parentid of null/],
  ["moves out of a followed list", "move", { projectid: "a", parentid: null }, "a", undefined, true],
  ["links what isn't shared", "add_shared_url", { projectid: "a", permission_level: 1 }, "a", /isn't shared\.$/],
  ["tells a follower the level", "add_shared_url", { projectid: "None", permission_level: 1 }, "a", undefined, true],
  ["ends a link that isn't there", "remove_shared_url", { projectid: "a" }, "a&", /isn't shared by url/],
  ["removes an address", "remove_shared_email", { projectid: "a", shared_email: "ann@x.org" }, "a&", undefined],
  [
    "removes another address",
    "remove_shared_email",
    { projectid: "a", shared_email: "Ann@x.org" },
    "a&",
    /given email/,
  ],
  [
    "registers where nobody is invited",
    "register_shared_email_user",
    { projectid: "a", access_token: "t" },
    "a@",
    /email/,
  ],
  ["knows no such type", "their_plugin", {}, "a", undefined],
])("%s", (_name, type, data, outline, expected, followed) => {
  if (expected) expect(run(type, data, outline, followed)).toMatch(expected)
  else expect(run(type, data, outline, followed)).toBeUndefined()
})

test.each([
  ["an empty item", "a p", "far", undefined],
  ["an item with children", "p(a)", "far", /with children/],
  ["an item inside a share", "a*(b(p))", "far", /shared ancestor/],
  ["the own share", "a* p", "a", /user's own shared subtree/],
  ["a share that is there already", "a= p", "a", /already been added/],
])("makes a placeholder of %s", (_name, outline, shareId, expected) => {
  const data = { projectid: "p", added_shared_project_share_id: shareId }
  const answer = run("make_shared_subtree_placeholder", data, outline)
  if (expected) expect(answer).toMatch(expected)
  else expect(answer).toBeUndefined()
})

test("finds a move into itself, and ids, thousands of levels deep", () => {
  const depth = 20_000
  const parentOf = (id: string) => (id === "None" ? null : id === "0" ? "None" : String(Number(id) - 1))
  const outline = { ...view("a"), isLive: () => true, parentOf, pathOf: (id: string) => pathOf(id, { parentOf }) }
  const move: Operation = {
    type: "move",
    data: { projectid: "0", parentid: String(depth), priority: 0 },
    client_timestamp: 1,
  }
  expect(refusal(move, outline)).toMatch(/into itself/)

  const json = `${'[{"id":"x","ch":'.repeat(depth)}[]${"}]".repeat(depth)}`
  const paste = { parentid: "a", starting_priority: 0, project_trees: json }
  expect(run("bulk_create", paste, "a")).toMatch(/already-existing projectid x/)
})

test.each([
  ["abcde", "ac", 2, "bdace"],
  ["abcde", "ca", 0, "cabde"],
  ["abcde", "e", 1, "aebcd"],
  ["abc", "xy", 1, "axybc"],
  ["abc", "x", 99, "abcx"],
  ["", "x", 3, "x"],
])("among %s, %s after %i others gives %s", (children, moved, priority, after) => {
  expect(placed([...children], [...moved], priority).join("")).toBe(after)
})

test.each([
  ["b", 2, 2],
  ["a", 4, 1],
  ["d", 0, 4],
  ["d", 99, 4],
  ["gone", 3, 3],
  [undefined, 3, 3],
])("behind %s, once at %i, is now at %i", (after, priority, place) => {
  expect(placeBehind(after, priority, ["a", "b", "c", "d"], id => id)).toBe(place)
})

test.each([
  {
    name: "sets and removes",
    before: { a: 1, b: 2 },
    patches: [
      ["add", "c", 3],
      ["remove", "a"],
    ],
    after: { b: 2, c: 3 },
  },
  { name: "makes missing records", before: {}, patches: [["replace", "a.b.c", 1]], after: { a: { b: { c: 1 } } } },
  {
    name: "puts a record in place of a text",
    before: { a: "text" },
    patches: [["add", "a.b", 1]],
    after: { a: { b: 1 } },
  },
  {
    name: "removes what is gone",
    before: { a: {} },
    patches: [
      ["remove", "a.b.c"],
      ["remove", "x"],
    ],
    after: { a: {} },
  },
  {
    name: "changes lists in records",
    before: { a: [1, 2] },
    patches: [
      ["add", "a.2", 3],
      ["remove", "a.0"],
    ],
    after: { a: [2, 3] },
  },
  {
    name: "never stretches a list",
    before: { a: [1] },
    patches: [
      ["add", "a.9", 3],
      ["replace", "a.length", 1e9],
    ],
    after: { a: [1] },
  },
  {
    name: "leaves prototypes alone",
    before: {},
    patches: [
      ["add", "__proto__.bad", 1],
      ["add", "a.constructor", 1],
    ],
    after: {},
  },
  {
    name: "keeps the older mirror keys in line",
    before: { isVirtualSubRoot: true },
    patches: [
      ["add", "mirror.originalId", "X"],
      ["add", "mirror.isMirrorRoot", true],
    ],
    after: { mirror: { originalId: "X", isMirrorRoot: true }, originalId: "X", isVirtualRoot: true },
  },
  {
    name: "drops an emptied mirror record with its older keys",
    before: { mirror: { originalId: "X" }, originalId: "X" },
    patches: [["remove", "mirror.originalId"]],
    after: {},
  },
])("patched $name", ({ before, patches, after }) => {
  const copy = structuredClone(before)
  const list = patches.map(([op, path, value]) => ({ op, path: String(path).split("."), value }) as any)
  expect(patched(before, list)).toEqual(after)
  expect(before).toEqual(copy)
  expect(({} as any).bad).toBeUndefined()
})
