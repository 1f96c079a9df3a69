/*
 * Follows a list that Ann shares and Bob has in his outline, and checks what each of them, and
 * others who join or visit, may change and get to see. Before each test new accounts are made, s
 * is opened by link at level 2, and Bob joins and loads his page. Small helpers build operations
 * as tuples, which `push` sends to the person's own outline, or to the list if a share is named. A
 * push without operations is a poll, and it answers with what has happened since the page's base,
 * or asks the page to load a fresh copy. One service runs for all tests, some of which restart it
 * or move its clock.
 */
import { rmSync } from "node:fs"
import { join as joinPath } from "node:path"
import Database from "better-sqlite3"
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest"
import type { Operation, OperationTransaction } from "../../doc/operations/types"
import { describeSeen } from "../../doc/rules/seen-texts"
import { id, Person, show, TestService, trees } from "../../testing/service"
import { Documents } from "../outline/documents"
import { copyMark } from "../storage/database-copies"

let world: TestService
let ann: Person
let bob: Person
let share: string
const link = "LinkToken1234567"
/**
 * Counts the tests, not just invitations. The number goes into names, addresses and tokens,
 * because the accounts and links of earlier tests stay in the same service.
 */
let invitations = 0

beforeAll(async () => {
  world = await TestService.start()
})
afterAll(() => world.close())

// Ann shares s by link and Bob has it in his outline.
beforeEach(async () => {
  ann = await world.person(`ann${++invitations}`)
  bob = await world.person(`bob${invitations}`)
  await ann.plant("p(s(a b(c) d)) o(x(y) z)")
  share = await open("s", 2, `${link}${invitations}`)
  await join(bob, `${link}${invitations}`)
  // Loading sets the base of Bob's page, so a poll in a test tells just what has happened since
  // this point.
  await bob.load()
})

/**
 * The number, where given, is the operation's time: a paste sent with 70 is found again as an item
 * created at 70.
 */
type Change = [string, object, number?]

async function open(name: string, level: number, token: string): Promise<string> {
  const { own } = await ann.push([
    ["share", { projectid: id(name) }],
    ["add_shared_url", { projectid: id(name), permission_level: level, access_token: token }],
  ])
  // The id is in the answer to the first of the two operations, so `share` has to stay in front.
  return (own!.ops[0] as Operation<"share">).data.share_id!
}

async function join(person: Person, token: string): Promise<any> {
  const reply = await (await person.post("/get-share-id/", { access_token: token })).json()
  // Without a share id the first answer is the result, with its error. Otherwise the result is
  // that of adding the list, which names the new placeholder.
  if (!reply.share_id) return reply
  return (await person.post("/add_shared_subtree", { share_id: reply.share_id })).json()
}

/** What the link in the latest mail ends with. */
const mailedToken = () => /[^/]+(?=\n$)/.exec(world.mails().at(-1)!)![0]

/**
 * No token is given, so the link keeps the one it has and just its level changes.
 */
const setLink = (level: number): Change => ["add_shared_url", { projectid: id("s"), permission_level: level }]
const invite = (email: string, level: number, token: string): Change => [
  "add_shared_email",
  { projectid: id("s"), shared_email: email, permission_level: level, access_token: token },
]
const move = (name: string, parent: string, priority = 0): Change => [
  "move",
  { projectid: id(name), parentid: id(parent), priority },
]
const bulkMove = (names: string, parent: string): Change => [
  "bulk_move",
  { projectids_json: JSON.stringify(names.split(" ").map(id)), parentid: id(parent), priority: 0 },
]
const remove = (name: string): Change => ["delete", { projectid: id(name) }]
const bring = (name: string, parent: string): Change => [
  "undelete",
  { projectid: id(name), parentid: id(parent), priority: 0 },
]
const rename = (name: string, to = "new"): Change => ["edit", { projectid: id(name), name: to }]

const shared = async (person: Person) => {
  // Loads the page afresh and so moves the person's base too. Undefined means that the list is not
  // among those the person gets, while an empty list would give a text.
  const tree = (await person.load()).others.find(({ shareId }) => shareId === share)
  return tree && show(tree.rootProjectChildren)
}

test("a follower sees the shared item and nothing around it, without tokens", async () => {
  await ann.push([["enable_team_space", {}], invite("eve@example.org", 1, "InviteToken1")])
  const { others, main } = await bob.load()
  expect(main.rootProjectChildren[0]).toMatchObject({ as: share })
  expect(others).toHaveLength(1)
  expect(others[0]).toMatchObject({ ownerId: ann.id, shareId: share, shareType: "url", isReadOnly: false })
  expect(others[0]!.rootProject).toMatchObject({ id: id("s"), nm: "s" })
  expect(show(others[0]!.rootProjectChildren)).toBe("a b(c) d")
  const text = JSON.stringify(others)
  // The ids and names of rows in the list may be known to a follower. The tokens, the invited
  // address and the names of o and p, which lie outside s, may not.
  for (const secret of [link, "InviteToken1", "eve@example.org", '"o"', '"p"']) expect(text).not.toContain(secret)
  expect((await ann.load()).main.rootProjectChildren[0]!.ch![0]!.shared).toMatchObject({
    share_id: share,
    email_shared_info: { emails: [{ email: "eve@example.org", permission_level: 1 }] },
  })
})

/**
 * Writes an operation as the table below has it. A paste of x with y below it at place 1 becomes
 * "new x(y) at 1", and a move whose parent is null becomes "move away", because the place it went
 * to is none of the follower's business.
 */
const brief = ({ type, data }: Operation) =>
  type === "bulk_create"
    ? `new ${show(JSON.parse(data.project_trees))} at ${data.starting_priority}`
    : `${type}${data.parentid === null ? " away" : ""}`

// Each row has Ann's changes, what Bob's poll brings, and the list as it is afterwards. Of three
// renames two arrive, as x lies outside s. A row that comes in from outside is unknown to Bob's
// page, so it arrives as a new tree, and one that leaves has no parent any more. "copy" stands for
// cases where the page is told to load the list again.
test.each<[string, Change[], string[] | "copy", string]>([
  ["edits inside, not outside", [rename("a"), rename("x"), rename("s")], ["edit", "edit"], "a b(c) d"],
  ["moves within", [move("a", "b")], ["move"], "b(a c) d"],
  ["moves out", [move("b", "o")], ["move away"], "a d"],
  ["moves in with all below", [move("x", "s", 1)], ["new x(y) at 1"], "a x(y) b(c) d"],
  ["moves several out", [bulkMove("a b x", "None")], ["bulk_move away"], "d"],
  ["moves several in", [bulkMove("x z", "b")], ["new x(y) z at 0"], "a b(x(y) z c) d"],
  ["moves some in and some within", [bulkMove("x a", "b")], "copy", "b(x(y) a c) d"],
  [
    "moves a completed item in",
    [["complete", { projectid: id("y") }], move("x", "s")],
    ["new x(y) at 0", "complete"],
    "x(y) a b(c) d",
  ],
  ["deletes and restores inside", [remove("b"), bring("b", "s")], ["delete", "undelete"], "b(c) a d"],
  ["restores elsewhere", [remove("b"), bring("b", "o")], ["delete"], "a d"],
  ["restores what was deleted elsewhere", [remove("x"), bring("x", "s")], ["new x(y) at 0"], "x(y) a b(c) d"],
  [
    "restores, takes out and brings back",
    [remove("a"), bring("a", "s"), move("a", "o"), move("a", "s")],
    "copy",
    "a b(c) d",
  ],
  ["moves the shared item itself", [move("s", "o")], [], "a b(c) d"],
  ["invites somebody", [invite("eve@example.org", 1, "InviteToken2")], [], "a b(c) d"],
])("while the owner %s, followers get just that", async (_name, changes, expected, after) => {
  await ann.push(changes)
  const { result, transactions } = await bob.push([], { share })
  expect(result.need_refreshed_project_tree === true).toBe(expected === "copy")
  if (expected !== "copy") {
    expect(transactions.flatMap(({ ops }) => ops.map(brief))).toEqual(expected)
  }
  // The base moves to Ann's latest transaction even if nothing in it concerned the list, as when s
  // itself is moved. Otherwise the page would ask for the same stretch again.
  expect(result.new_most_recent_operation_transaction_id).toBe(ann.bases.get(""))
  expect(await shared(bob)).toBe(after)
})

test("a follower's changes carry the author, and the shared item's own id for the root", async () => {
  // The pasted row claims user 1 as its creator and 1 as its time, and the operation claims to be
  // run by Ann. What is stored names Bob, and the time is that of the operation, 70.
  const paste = trees("n").replace("}", ',"cb":1,"ct":1}')
  const { own } = await bob.push(
    [["bulk_create", { parentid: "None", starting_priority: 0, project_trees: paste, executed_by: ann.id }, 70]],
    { share },
  )
  expect(own!.ex).toBe(bob.id)
  const { transactions } = await ann.push([])
  expect(transactions).toEqual([own])
  // On the list's page the root is "None". In Ann's outline it has to be the id of s, or the paste
  // would land at the top of her outline.
  expect(own!.ops[0]!.data).toMatchObject({ parentid: id("s") })
  const item = (await ann.load()).main.rootProjectChildren[0]!.ch![0]!.ch![0]!
  expect(item).toEqual({ id: id("n"), nm: "n", ct: 70, cb: bob.id, lm: 70, lmb: bob.id })
})

test("nobody can fill the metadata of a list so that its owner's changes are refused", async () => {
  const note = (item: string, length: number): Change => [
    "edit",
    { projectid: item, metadataPatches: [{ op: "add", path: [`${length}`], value: "x".repeat(length) }] },
  ]
  // The texts are 524288, 262144 and so on down to 1 characters long, 1048575 together. Whatever
  // limit the metadata has, the smaller pieces fill the room that a larger one was refused for, so
  // hardly a character is left.
  const lengths = Array.from({ length: 20 }, (_, bit) => 2 ** (19 - bit))
  await bob.push(
    lengths.map(length => note("None", length)),
    { share },
  )
  // Ann still adds 1000 characters to the same item, so what Bob has filled in doesn't use up the
  // room that the owner's changes need.
  expect((await ann.push([note(id("s"), 1000)])).own!.ops[0]!.server_data).toBeUndefined()
  // Other members keep what they write there, and their pages need no fresh copy.
  const written: Change = ["edit", { ...note("None", 1000)[1], name: "words" }]
  expect((await bob.push([written], { share })).result.need_refreshed_project_tree).toBeUndefined()
  expect((await ann.load()).main.rootProjectChildren[0]!.ch![0]!.nm).toBe("words")

  // Nor by making a row anew.
  const anew = (length: number) => ({
    parentid: "None",
    project_trees: JSON.stringify([{ id: id("a"), nm: "a", metadata: { x: "x".repeat(length) } }]),
  })
  // An item's metadata can also arrive with a restored or pasted row. The first tree is about 2
  // million characters long and the second stays just under 2 ** 20, and Ann's edit of that row
  // must go through after both.
  await bob.push(
    [
      ["delete", { projectid: id("a") }],
      ["undelete", { ...anew(2_000_000), projectid: id("a"), priority: 0 }],
      ["delete", { projectid: id("a") }],
      ["bulk_create", { ...anew(2 ** 20 - 20), starting_priority: 0 }],
    ],
    { share },
  )
  expect((await ann.push([note(id("a"), 1000)])).own!.ops[0]!.server_data).toBeUndefined()
})

test("nobody can fill an outline until the others' pages can't open it, and friends go on writing there", async () => {
  // Replaced on the prototype, so the documents of the running service report this size as well.
  // Under it the text of 2 ** 20 characters is refused and a short one is not, and once the real
  // size counts again the same long text is taken.
  const size = vi.spyOn(Documents.prototype, "size").mockReturnValue(2e8)
  const long: Change = ["edit", { projectid: id("a"), description: "x".repeat(2 ** 20) }]
  expect((await bob.push([long], { share })).result).toMatchObject({ error: "invalid_operations" })
  expect((await bob.push([rename("a", "words")], { share })).own!.ops[0]!.server_data).toBeUndefined()
  size.mockRestore()
  expect((await bob.push([long], { share })).own!.ops[0]!.server_data).toBeUndefined()
})

const shareAgain: Change = ["share", { projectid: id("a") }]
test.each<[string, number, Change, boolean]>([
  ["edits the shared item", 2, rename("None"), true],
  ["edits inside", 2, rename("c"), true],
  ["only views", 1, rename("c"), false],
  ["edits outside", 2, rename("x"), false],
  ["deletes the shared item", 3, remove("s"), false],
  ["moves the shared item", 3, move("s", "a"), false],
  ["moves something out", 3, move("a", "o"), false],
  ["takes something in", 3, move("x", "s"), false],
  ["moves several inside", 2, bulkMove("a d", "b"), true],
  ["moves a private item together with one of the list", 2, bulkMove("a x", "b"), false],
  ["moves to nowhere", 3, ["move", { projectid: id("a"), parentid: null }], false],
  ["shares without the right to", 2, shareAgain, false],
  ["shares with the right to", 3, shareAgain, true],
  [
    "makes a placeholder",
    3,
    ["make_shared_subtree_placeholder", { projectid: id("a"), added_shared_project_share_id: "s" }],
    false,
  ],
  ["sets the owner's read marks", 3, ["set_read_state", { read_state_changes: { x: 1 } }], false],
  ["sends an unknown type", 3, ["their_plugin", {}], false],
])("a follower %s at level %i", async (_name, level, change, allowed) => {
  await ann.push([setLink(level)])
  // Bob loads after the level was set, so the new level is not itself among the things his next
  // push brings.
  await bob.load()
  const { own, result, reply } = await bob.push([change], { share })
  expect(own!.ops[0]!.server_data).toEqual(allowed ? undefined : { was_noop: true })
  // A refused change asks the page for a fresh copy, as the page and the service no longer agree.
  // An allowed one must not.
  expect(result.need_refreshed_project_tree === true).toBe(!allowed)
  // A message appears if the level is what stood in the way: an edit at level 1, or sharing at
  // level 2. Other refusals, such as an edit outside the list, come without one.
  expect(reply.dropdown_message !== undefined).toBe(!allowed && (level === 1 || change === shareAgain))
})

test("the words and the type of a comment are its writer's, and its place and its marks everybody's", async () => {
  const comment = (name: string, text: string, ch = "[]"): Change => [
    "bulk_create",
    {
      parentid: id("s"),
      starting_priority: 0,
      project_trees: `[{"id":"${id(name)}","nm":"${text}","metadata":{"layoutMode":"cmnt"},"ch":${ch}}]`,
    },
  ]
  const patch = (name: string, ...path: string[]): Change => [
    "edit",
    { projectid: id(name), metadataPatches: [{ op: "add", path, value: "todo" }] },
  ]
  await ann.push([comment("ca", "by Ann", trees("ta"))])
  await bob.push([comment("cb", "by Bob", trees("tb"))], { share })
  // For another person's comment the first five are refused: its name, its note, its layout, a
  // mirror's original and the name of a row below it. The last two, its marks under "changes" and
  // its place, are open to everybody who may edit.
  const edits = (name: string): Change[] => [
    rename(`c${name}`),
    ["edit", { projectid: id(`c${name}`), description: "note" }],
    patch(`c${name}`, "layoutMode"),
    patch(`c${name}`, "mirror", "originalId"),
    rename(`t${name}`),
    patch(`c${name}`, "changes"),
    move(`c${name}`, "b"),
  ]
  const refused = async (person: Person, changes: Change[], share = "") =>
    (await person.push(changes, { share })).own!.ops.map(({ server_data }) => server_data !== undefined)
  // Nobody takes a row from the others by making it a comment. A reply becomes one.
  const mark = (name: string): Change => [
    "edit",
    { projectid: id(name), metadataPatches: [{ op: "add", path: ["layoutMode"], value: "cmnt" }] },
  ]
  const reply: Change = ["bulk_create", { parentid: id("ca"), starting_priority: 0, project_trees: trees("r") }]
  // Bob can't turn Ann's row a into a comment. His own reply below her comment is taken, and he
  // may mark that row as a comment since he wrote it.
  expect(await refused(bob, [mark("a"), reply, mark("r")], share)).toEqual([true, false, false])

  expect(await refused(ann, edits("b"))).toEqual([true, true, true, true, true, false, false])
  expect(await refused(bob, edits("a"), share)).toEqual([true, true, true, true, true, false, false])
  // Ann's own comment takes all seven edits from her, and she may also delete Bob's, though she
  // can't rewrite it.
  expect(await refused(ann, [remove("cb"), ...edits("a")])).toEqual(Array(8).fill(false))
})

test("a new level reaches the page as operations that it knows", async () => {
  const heard = async () => (await bob.push([], { share })).transactions.flatMap(({ ops }) => ops)
  const level = (permission_level: number) => ({
    type: "add_shared_url",
    data: { projectid: "None", permission_level },
  })
  await ann.push([setLink(1), rename("a")])
  // The rename was pushed after the level, yet it is heard first. The level comes at the end of
  // what the page gets.
  expect(await heard()).toMatchObject([{ type: "edit" }, level(1)])
  await ann.push([setLink(3)])
  const root = { projectid: id("s") }
  // Level 3 may see how the list is shared, so after the level come the operations that give the
  // page the link and its token. The token is the old one because setLink names none.
  expect(await heard()).toMatchObject([
    level(3),
    { type: "share", data: { ...root, share_id: share } },
    { type: "add_shared_url", data: { ...root, permission_level: 3, access_token: `${link}${invitations}` } },
  ])
  await ann.push([invite("eve@example.org", 1, "InviteToken3")])
  expect(await heard()).toMatchObject([{ type: "add_shared_email", data: { shared_email: "eve@example.org" } }])
  await ann.push([setLink(2)])
  // Going down from 3 takes the settings away first, by an unshare of the root, and then tells the
  // new level. Bob's access itself goes on.
  expect(await heard()).toMatchObject([{ type: "unshare", data: root }, level(2)])
})

test("who may share only since a while gets a copy if people have come and gone since", async () => {
  await ann.push([setLink(3)])
  await ann.push([invite("eve@example.org", 1, `Invite${invitations}Token4`)])
  await ann.push([["remove_shared_email", { projectid: id("s"), shared_email: "eve@example.org" }]])
  // Bob hasn't polled since he had level 2. In between eve was invited and removed, and he gets a
  // copy where the simpler change above came as operations.
  expect((await bob.push([], { share })).result.need_refreshed_project_tree).toBe(true)
})

test.each<[string, Change[], Change[]]>([
  ["turns the link off", [["remove_shared_url", { projectid: id("s") }]], [setLink(2)]],
  ["unshares", [["unshare", { projectid: id("s") }]], [["share", { projectid: id("s") }], setLink(2)]],
  ["deletes the shared item", [remove("s")], [bring("s", "p")]],
  ["deletes what it lies in", [remove("p")], [bring("p", "None")]],
])("when the owner %s, followers lose the list, and an undo gives it back", async (_name, change, undo) => {
  const heard = bob.listen([{ type: "DOCUMENT_UNSHARED" }, { type: "OWNER_DOCUMENT_UPDATE" }])
  await ann.push(change)
  // The comparison is exact: one signal that the list is gone, and none yet that Bob's own outline
  // has changed.
  expect(heard).toEqual([{ type: "signal.entity.updated", shared_id: share, channel: { type: "DOCUMENT_UNSHARED" } }])
  const error = "shared_project_does_not_exist"
  expect((await bob.push([rename("a")], { share })).result).toEqual({ share_id: share, error })
  // This page is opened while the list is gone, so it doesn't know it. After the undo its poll has
  // to name the share as newly added, which the first page's loads could not show.
  const elsewhere = await bob.secondPage()
  expect(await shared(bob)).toBeUndefined()

  await ann.push(undo)
  expect(heard).toHaveLength(2)
  expect((await elsewhere.push([])).reply.newly_added_shared_project_share_ids).toEqual([share])
  expect(await shared(bob)).toBe("a b(c) d")
})

test("an invitation belongs to the first account that uses it, also after it was removed by mistake", async () => {
  const token = `InviteToken${invitations}`
  const address = `eve${invitations}@example.org`
  await ann.push([["remove_shared_url", { projectid: id("s") }], invite(address, 2, token)])
  // The mailed address carries the token, a hyphen and 16 more characters, so it isn't the same as
  // the token that Ann's page holds.
  expect(world.mails().at(-1)).toMatch(new RegExp(`^To: ${address}[\\s\\S]*/s/s/${token}-\\w{16}\n$`))
  const eve = await world.person(`eve${invitations}`)
  expect(await join(eve, token)).toMatchObject({ success: true })
  expect(await join(bob, token)).toEqual({ error: "no_shared_project" })
  const { transactions } = await ann.push([])
  // Eve's joining writes into Ann's outline which account has used the invitation. From then on it
  // is hers, so Bob gets nothing by the same token.
  expect(transactions[0]!.ops[0]).toMatchObject({ type: "register_shared_email_user", data: { user_id: eve.id } })
  expect((await eve.load()).others[0]!.shareType).toBe("email")

  const register = (user_id: number): Change => [
    "register_shared_email_user",
    { projectid: id("s"), access_token: token, user_id },
  ]
  await ann.push([["remove_shared_email", { projectid: id("s"), shared_email: address }]])
  expect(await shared(eve)).toBeUndefined()
  const mails = world.mails().length
  const again = invite(address, 2, token)
  ;(again[1] as any).send_email_if_new = false
  const { own } = await ann.push([again, register(bob.id), register(eve.id)])
  // After the invitation is back, a page may register the account that had it, eve, but not give
  // it to Bob, whose registration does nothing.
  expect(own!.ops.map(operation => operation.server_data?.was_noop)).toEqual([undefined, true, undefined])
  expect(await shared(eve)).toBe("a b(c) d")
  expect(world.mails()).toHaveLength(mails)
})

test("a new level that a page gives before it hears of a removal doesn't invite anybody again", async () => {
  const token = `Removed${invitations}Token`
  await ann.push([["remove_shared_url", { projectid: id("s") }], invite(bob.email, 3, token)])
  await join(bob, token)
  await ann.push([["remove_shared_email", { projectid: id("s"), shared_email: bob.email }]])
  const mails = world.mails().length
  // The token is the same as before, but unlike the undo in the test above this change doesn't
  // carry send_email_if_new as false. It counts as a late change of level, and neither mails Bob
  // nor lets him back in.
  const { own } = await ann.push([invite(bob.email, 2, token)])
  expect(own!.ops[0]!.server_data).toEqual({ was_noop: true })
  expect(world.mails()).toHaveLength(mails)
  expect(await join(bob, token)).toEqual({ error: "no_shared_project" })
})

type Act = "opens" | "adds" | "has" | "had"
// The last three columns say whether the first account gets in by the mailed link, whether the
// second does after it, and whether the first has the list in the end. An address with an account,
// whatever its case, shuts the first one out. If the first merely opens the list, the second takes
// the invitation over. If it has added the list, the second comes too late.
test.each<[whose: string, to: string, does: Act, opened: boolean, opens: boolean, keeps: boolean]>([
  ["somebody's with an account", "EVE%@example.org", "opens", false, true, false],
  ["somebody's who signs up later", "new%@example.org", "opens", true, true, false],
  ["somebody's who uses another address", "work%@example.org", "opens", true, true, false],
  ["its own, by another address", "work%@example.org", "adds", true, false, true],
  ["somebody's, in a list that it has by link", "work%@example.org", "has", true, true, true],
  ["somebody's who signs up later, after it was removed", "new%@example.org", "had", true, true, false],
])("an account uses an invitation before another one does: %s", async (_whose, to, does, opened, opens, keeps) => {
  const token = `InviteToken${invitations}`
  const first = does === "has" ? bob : await world.person(`first${invitations}`)
  const eve = await world.person(`eve${invitations}`)
  await ann.push([invite(to.replace("%", String(invitations)), 2, token)])
  const mailed = mailedToken()
  // Here the first account had an invitation of its own, used it and was removed, before it opens
  // the one meant for somebody else.
  if (does === "had") {
    await ann.push([invite(first.email, 3, `Own${token}`)])
    await join(first, `Own${token}`)
    await ann.push([["remove_shared_email", { projectid: id("s"), shared_email: first.email }]])
  }
  // Asks just for the share id and doesn't add the list. Row "adds" does that with `join`, and
  // this difference decides who keeps the invitation.
  const open = async (person: Person) =>
    "share_id" in (await (await person.post("/get-share-id/", { access_token: mailed })).json())
  expect(await open(first)).toBe(opened)
  if (does === "adds") await join(first, mailed)
  // The account with the invited address is made only now, after another one has already used the
  // link.
  const second = to.startsWith("new") ? await world.person(`new${invitations}`) : eve
  expect(await open(second)).toBe(opens)
  expect((await first.post("/get-auxiliary-tree-info/", { share_id: share })).ok).toBe(keeps)
})

test("who was removed doesn't come back by the open invitation of another one, whose mailed link works", async () => {
  const [token, address] = [`ForCat${invitations}Token`, `cat${invitations}@example.org`]
  await ann.push([["remove_shared_url", { projectid: id("s") }], invite(bob.email, 3, `ForBob${invitations}Token`)])
  await join(bob, `ForBob${invitations}Token`)
  await ann.push([invite(address, 2, token)])
  const mailed = mailedToken()
  const page = JSON.stringify(await bob.load())
  // At level 3 Bob's page shows the token of the invitation but not the longer one in the mail.
  // That is what lets the service tell somebody who got the mail from somebody who read the
  // settings.
  expect.soft([token, mailed].map(text => page.includes(text))).toEqual([true, false])
  await ann.push([["remove_shared_email", { projectid: id("s"), shared_email: bob.email }]])

  const another = await world.person(`another${invitations}`)
  // After Bob is removed, the token by itself opens the list neither for him nor for an account
  // that was never invited. The mailed one still works for the latter.
  for (const person of [bob, another]) expect.soft(await join(person, token)).toEqual({ error: "no_shared_project" })
  expect(await shared(bob)).toBeUndefined()
  expect(await join(another, mailed)).toMatchObject({ success: true })
})

test("a new item with the id of a deleted one replaces neither what lay outside the list nor its privacy", async () => {
  const paste = (text: string): Change => [
    "bulk_create",
    { parentid: "None", starting_priority: 0, project_trees: trees(text) },
  ]
  // Row b leaves the list before it is deleted, while a is deleted inside it. Bob may use the id
  // of a again but not that of b, which would overwrite something that is no longer his to see.
  await ann.push([move("b", "o"), remove("b"), remove("a")])
  const { own } = await bob.push([paste("b"), paste("a")], { share })
  expect(own!.ops.map(operation => operation.server_data?.was_noop)).toEqual([true, undefined])
  await ann.push([bring("b", "None")])
  // Ann's restored b still has c below it, so Bob's refused paste has left it as it was.
  expect(await ann.outline()).toBe("b(c) p(s(a d)) o(x(y) z)")

  await ann.push([remove("s"), paste("s(own)")])
  // The new row has the id of the shared one but not its share. Otherwise followers would get a
  // private row just because it reuses an id.
  expect(await shared(bob)).toBeUndefined()
  expect((await ann.load()).main.rootProjectChildren[0]).not.toHaveProperty("shared")
})

// The flag tells whether the service takes the change. An original to mirror, a references root or
// a comment layout is refused on the list's root, while a board layout and a note of mirrors
// elsewhere are taken.
test.each<[metadata: object, isTaken: boolean]>([
  [{ mirror: { originalId: id("o") } }, false],
  [{ isReferencesRoot: true }, false],
  [{ layoutMode: "cmnt-c" }, false],
  [{ layoutMode: "board" }, true],
  [{ mirror: { mirrorRootIds: { [id("a")]: true } } }, true],
])("a follower can't make the list itself something that hides from its owner: %o", async (metadata, isTaken) => {
  // Each key of the metadata becomes a patch of its own, as a page would send it.
  const metadataPatches = Object.entries(metadata).map(([key, value]) => ({ op: "add", path: [key], value }))
  const { own } = await bob.push([["edit", { projectid: id("s"), metadataPatches }]], { share })
  expect(!own!.ops[0]!.server_data?.was_noop).toBe(isTaken)
})

test.each<[change: object, isMaker: boolean]>([
  [{ name: "new" }, false],
  [{ name: "a #use-template:0123456789ab" }, true],
  [{ metadataPatches: [{ op: "add", path: ["mirror", "mirrorRootIds"], value: { [id("b")]: true } }] }, false],
  [{ metadataPatches: [{ op: "add", path: ["mirror"], value: { originalId: id("o") } }] }, true],
])("who names a template or an original in an item counts as its creator: %o", async (change, isMaker) => {
  await bob.push([["edit", { projectid: id("a"), ...change }]], { share })
  const list = (await ann.load()).main.rootProjectChildren[0]!.ch![0]!
  // Ann planted the item, so she is its creator. An edit that puts in a template's tag or a
  // mirrored original makes Bob the creator instead, and a plain name or a list of mirrors
  // doesn't.
  expect(list.ch!.find(item => item.id === id("a"))!.cb).toBe(isMaker ? bob.id : ann.id)
})

test("an owner who mends a template's id in an item without a noted creator makes the button", async () => {
  const create: Change = ["create", { projectid: id("new"), parentid: "None", priority: 0 }]
  // The bare id is written first and the tag is completed around it in a second edit. The id was
  // there before, but the item becomes a template button with the second edit, and then it must
  // not be left with -1 as creator.
  await ann.push([create, rename("new", "0123456789ab"), rename("new", "#use-template:0123456789ab")])
  expect((await ann.load()).main.rootProjectChildren[0]).not.toHaveProperty("cb", -1)
})

test("a follower's new item can't have the short id of another one, be it a deleted one, and so take its address", async () => {
  // Differs from the existing id in its first character alone, so the two are different ids that
  // agree in all the rest.
  const likeOf = (name: string) => id(name).replace(/^./, "f")
  const create = (projectid: string): Change => ["create", { projectid, parentid: "None", priority: 0 }]
  const paste = (projectid: string): Change => [
    "bulk_create",
    {
      parentid: "None",
      starting_priority: 0,
      project_trees: JSON.stringify([{ id: id("new"), ch: [{ id: projectid }] }]),
    },
  ]
  await ann.push([remove("x")])
  // The first id imitates the live row o and the second the deleted row x, placed one level down
  // in the pasted tree, so the check has to look below the top row too. The third is free and goes
  // in.
  const { own } = await bob.push([create(likeOf("o")), paste(likeOf("x")), paste(id("free"))], { share })
  expect(own!.ops.map(operation => operation.server_data?.was_noop)).toEqual([true, true, undefined])
})

test("nobody else gets a link that was replaced, and its owner can bring it back", async () => {
  const [former, invited] = [`${link}${invitations}`, `Former${invitations}Invitation`]
  const setToken = (name: string, access_token: string): Change => [
    "add_shared_url",
    { projectid: id(name), permission_level: 2, access_token },
  ]
  const uninvite: Change = ["remove_shared_email", { projectid: id("s"), shared_email: "eve@example.org" }]
  // Both tokens are out of use after this: the link has a new one, and the invitation was removed
  // and then made again with another. Neither may be picked up for somebody else's list.
  await ann.push([setToken("s", `Next${former}`), invite("eve@example.org", 1, invited), uninvite])
  await ann.push([invite("eve@example.org", 1, `Next${invited}`)])
  const isRefused = async (person: Person, token: string, name: string) => {
    const { own } = await person.push([["share", { projectid: id(name) }], setToken(name, token)])
    return own!.ops[1]!.server_data?.was_noop ?? false
  }
  await bob.push([["create", { projectid: id("trap"), parentid: "None", priority: 0 }]])
  // Bob tries each of them on a row of his own outline. Were one accepted, people who still have
  // the old address would land in his list instead of Ann's.
  for (const token of [former, invited]) expect(await isRefused(bob, token, "trap"), token).toBe(true)
  expect(await isRefused(ann, former, "s")).toBe(false)
  // Bob joined by the former token, so with the link set back to it he has the list again without
  // joining anew.
  expect(await shared(bob)).toBe("a b(c) d")
})

test("answers for lists that can't be added", async () => {
  const token = `${link}${invitations}`
  expect(await join(ann, token)).toEqual({ error: "own_shared_project", own_project_id: id("s") })
  expect(await join(bob, "NoSuchToken")).toEqual({ error: "no_shared_project" })
  // Joining twice writes no second place. The answer names the placeholder that Bob already has at
  // the top of his outline.
  const { error, placeholder_projectid } = await join(bob, token)
  expect(error).toBe("already_added_shared_project")
  expect((await bob.load()).main.rootProjectChildren[0]!.id).toBe(placeholder_projectid)
  const add = async (person: Person) => (await person.post("/add_shared_subtree", { share_id: share })).json()
  expect(await add(ann)).toEqual({ error: "adding_own_shared_project" })
  const stranger = await world.person(`stranger${invitations}`)
  expect(await add(stranger)).toEqual({ error: "no_shared_project" })
  // Knowing the share id is not enough to read the tree. With the token beside it the same request
  // joins the stranger and answers with the tree.
  expect((await stranger.post("/get-auxiliary-tree-info/", { share_id: share })).status).toBe(404)
  const fields = { share_id: share, access_token: token }
  const info = await (await stranger.post("/get-auxiliary-tree-info/", fields)).json()
  expect(show(info.rootProjectChildren)).toBe("a b(c) d")
})

test("the trash doesn't bring back a second place of a list that was added anew", async () => {
  const eve = await world.person(`eve${invitations}`)
  const token = `${link}${invitations}`
  const { placeholder_projectid: former } = await join(eve, token)
  const restore = async () => (await eve.post(`/trash/restore/${former}`)).json()
  const places = async () => (await eve.load()).main.rootProjectChildren.filter(item => item.as).map(item => item.id)
  await eve.push([["delete", { projectid: former }]])
  expect(await restore()).toEqual({ succeeded: true })
  expect(await places()).toEqual([former])

  await eve.push([["delete", { projectid: former }]])
  const { placeholder_projectid: present } = await join(eve, token)
  // The answer is a success in both cases, but the second time the list already has a new place,
  // so the former one doesn't come back beside it.
  expect(await restore()).toEqual({ succeeded: true })
  expect(await places()).toEqual([present])
})

test.each(["the trash", "an undo"])("%s brings a list back right behind what was shared since", async way => {
  const eve = await world.person(`eve${invitations}`)
  await eve.plant("x(y) z")
  const { placeholder_projectid: projectid } = await join(eve, `${link}${invitations}`)
  const place = { projectid, parentid: id("y"), priority: 0 }
  // The placeholder lies below y when it is deleted, and x, which holds y, is shared afterwards.
  // Bringing it back to its old place would put a foreign list inside a shared one, so it goes to
  // the nearest place outside, right behind x.
  await eve.push([
    ["move", place],
    ["delete", { projectid }],
    ["share", { projectid: id("x") }],
  ])
  if (way === "the trash") await eve.post(`/trash/restore/${projectid}`)
  else await eve.push([["undelete", place]])
  const { main } = await eve.load()
  expect(main.rootProjectChildren.map(item => item.id)).toEqual([id("x"), projectid, id("z")])
})

test("a list added on one page appears on the other, and a new follower sees it as the owner has it open", async () => {
  const eve = await world.person(`eve${invitations}`)
  const other = await eve.secondPage()
  // Rows are named here by the first eight characters of their ids. Two are reported as open, and
  // just the one of b, which lies in the list, reaches eve.
  await ann.exchange([{ ...ann.tree([]), project_expansions_delta: { [id("b").slice(0, 8)]: true, "0000006f": true } }])
  await join(eve, `${link}${invitations}`)
  expect((await other.push([])).reply.newly_added_shared_project_share_ids).toEqual([share])
  // The news of an added list is given once. The page's next poll doesn't repeat it.
  expect((await other.push([])).reply.newly_added_shared_project_share_ids).toBeUndefined()
  expect((await other.load()).others[0]!.serverExpandedProjectsList).toEqual([id("b").slice(0, 8)])
})

test("only those who may share make a team space, and its members are told", async () => {
  const ask = (person: Person, what: string, owner = ann) =>
    person.post(`/api/team-spaces/${what}/`, { project_id: id("s"), owner_id: String(owner.id) })
  expect((await ask(bob, "enable")).status).toBe(403)
  // Ann names Bob as the owner, but s is not a share in his outline, so her full rights in her own
  // don't help.
  expect((await ask(ann, "enable", bob)).status).toBe(403)
  expect((await ask(ann, "enable")).status).toBe(200)
  const { transactions } = await bob.push([], { share })
  expect(transactions[0]!.ops.map(({ type }) => type)).toEqual(["enable_team_space", "add_user_to_team_space"])
  const space = async (person: Person, tree: "main" | "others") => {
    const data = await person.load()
    return (tree === "main" ? data.main : data.others[0]!).sharedData![id("s")]!.team_space
  }
  expect(await space(ann, "main")).toEqual({ is_team_space: true, is_member: true })
  // Bob follows by link, and members are the owner and those who have used an invitation. He sees
  // that it is a team space without being in it.
  expect(await space(bob, "others")).toEqual({ is_team_space: true, is_member: false })
  await ask(ann, "disable")
  expect(await space(ann, "main")).toEqual({ is_team_space: false, is_member: false })
})

test("signals of a list go only to those who may see it, and to the author's other tree", async () => {
  // Bob gets a second list that lies inside the first one, so the same row c belongs to both.
  const inner = await (async () => {
    await ann.push([
      ["share", { projectid: id("b") }],
      ["add_shared_url", { projectid: id("b"), permission_level: 2, access_token: `Inner${invitations}xxxx` }],
    ])
    return (await (await bob.post("/get-share-id/", { access_token: `Inner${invitations}xxxx` })).json()).share_id
  })()
  await bob.post("/add_shared_subtree", { share_id: inner })
  await bob.load()
  const stranger = await world.person(`stranger${invitations}`)
  const channel = (shared_id: string) => ({ type: "EMBED_DOCUMENT_UPDATE", shared_id })
  const nothing = stranger.listen([channel(share)])
  const bobs = bob.listen([channel(share), channel(inner)])
  await ann.push([rename("a")])
  // Row a lies in s but not in b, so the inner list stays silent. The stranger may open a socket
  // for the channel and hears nothing on it.
  expect(bobs.map(({ channel }) => channel)).toEqual([channel(share)])
  // One request changes c through both trees. Each of them has to be signalled, since what Bob
  // does in one is news for the other.
  await bob.exchange([bob.tree([rename("c", "1")], share), bob.tree([rename("c", "2")], inner)])
  expect(new Set(bobs.slice(1).map(({ channel }) => channel.shared_id))).toEqual(new Set([share, inner]))
  expect(nothing).toEqual([])
})

test("a new link shuts out those who had the old one, and the old one lets them in again", async () => {
  const linkOff: Change = ["remove_shared_url", { projectid: id("s") }]
  const linkOn = (access_token: string): Change => [
    "add_shared_url",
    { projectid: id("s"), permission_level: 2, access_token },
  ]
  await ann.push([linkOff, linkOn("SecondLink123456")])
  expect((await bob.push([rename("a")], { share })).result.error).toBe("shared_project_does_not_exist")
  // The restart shows that the exclusion is kept in the database and not just in memory.
  await world.restart()
  expect(await shared(bob)).toBeUndefined()
  await ann.push([linkOff, linkOn(`${link}${invitations}`)])
  // Bob's joining belongs to the token he used. It comes into force again when the link has that
  // token, without any request of his.
  expect(await shared(bob)).toBe("a b(c) d")
})

test.each(["link", "invitation"])("who joins by %s reads nothing of the time before", async way => {
  const base = ann.bases.get("")!
  await ann.push([
    rename("a", "secret"),
    rename("a", "harmless"),
    invite("eve@example.org", 1, `LateComer${invitations}`),
  ])
  const eve = await world.person(`eve${invitations}`)
  await join(eve, way === "link" ? `${link}${invitations}` : mailedToken())
  // Eve's page claims a base from before she joined. The service must not hand out the operations
  // since then, which hold a name that the list no longer shows, so it asks her to load a copy
  // instead.
  eve.bases.set(share, base)
  const { reply, result } = await eve.push([], { share })
  expect(JSON.stringify(reply)).not.toContain("secret")
  expect(result.need_refreshed_project_tree).toBe(true)
  await ann.push([rename("a", "later")])
  // From the moment of joining on she gets operations like everybody else.
  expect((await eve.push([], { share })).transactions).toMatchObject([{ ops: [{ data: { name: "later" } }] }])
})

test("a visitor reads and restores what has gone since he came, and nothing from before", async () => {
  const before = ann.bases.get("")!
  await ann.push([rename("a", "secret"), rename("a", "harmless"), remove("c")])
  const fields = { share_id: share }
  const visitor = new Person(world, "")
  visitor.linkToken = `${link}${invitations}`
  visitor.client = (await visitor.get(`/get_initialization_data?share_id=${share}`)).headers.get("plclientid")!
  // The visitor's beginning, with c already deleted and the word "secret" already replaced.
  const came = ann.bases.get("")!
  const readFrom = async (base: string) => {
    visitor.bases.set(share, base)
    const { reply, result } = await visitor.push([], { share, fields })
    expect(JSON.stringify(reply)).not.toContain("secret")
    return result.need_refreshed_project_tree === true
  }
  await world.restart()
  await ann.push([remove("d")])
  // Asking from before his start brings a fresh copy, and asking from his start brings operations.
  // This holds after a restart too, so the moment he came is not kept in memory alone.
  expect([await readFrom(before), await readFrom(came)]).toEqual([true, false])
  await visitor.push([bring("c", "b"), bring("d", "b")], { share, fields })
  // Both rows were asked for, but c was deleted before he came and stays away. Row d was deleted
  // afterwards and comes back.
  expect(await shared(bob)).toBe("a b(d)")

  // The client id has a number in it, which is replaced here by an earlier transaction. An altered
  // id is not believed, and after it even the true base gives nothing but a fresh copy.
  visitor.client = visitor.client.replace(/\d+/, before)
  expect([await readFrom(before), await readFrom(came)]).toEqual([true, true])
})

test.each<[change: string, run: (visitor: Person) => unknown]>([
  ["the service's key was lost", () => rmSync(joinPath(world.folder, "key"))],
  [
    "its link was replaced by another",
    async visitor => {
      visitor.linkToken = `Next${link}${invitations}`
      await ann.push([["add_shared_url", { ...setLink(2)[1], access_token: visitor.linkToken }]])
    },
  ],
])("after %s, a visitor's page goes on as if it had just begun", async (_change, run) => {
  const fields = { share_id: share }
  const visitor = new Person(world, "")
  visitor.linkToken = `${link}${invitations}`
  const start = await visitor.get(`/get_initialization_data?share_id=${share}`)
  visitor.client = start.headers.get("plclientid")!
  visitor.bases.set(share, ann.bases.get("")!)
  await ann.push([rename("a", "secret"), rename("a", "harmless"), remove("c")])
  // Comes after the deletion of c, so the new beginning lies behind it. The visitor can then
  // neither read the names in between nor bring c back.
  await run(visitor)
  const { reply, result } = await visitor.push([bring("c", "b")], { share, fields })
  expect(JSON.stringify(reply)).not.toContain("secret")
  expect(result.need_refreshed_project_tree).toBe(true)

  await visitor.push([remove("a")], { share, fields })
  await visitor.push([bring("a", "s")], { share, fields })
  // Row a is back, as the visitor deleted it after his new beginning, and c is still missing. The
  // page is thus fully usable again from there.
  expect(await ann.outline()).toBe("p(s(a b d)) o(x(y) z)")
  await ann.push([rename("a")])
  expect((await visitor.push([], { share, fields })).transactions).toHaveLength(1)
})

test("a visitor restores nothing from before, also when an older copy of the database has lost the moment he came", async () => {
  await ann.push([remove("c")])
  await ann.push([rename("a")])
  const visitor = new Person(world, "")
  visitor.linkToken = `${link}${invitations}`
  visitor.client = (await visitor.get(`/get_initialization_data?share_id=${share}`)).headers.get("plclientid")!
  const db = new Database(`${world.folder}/plorin.db`)
  // Takes away the very transaction that the visitor's page began at. With that moment unknown the
  // service must not fall back to an earlier one, and so c stays deleted.
  db.prepare("DELETE FROM transactions WHERE document = ? AND id = ?").run(ann.id, ann.bases.get(""))
  db.close()
  await visitor.push([bring("c", "b")], { share, fields: { share_id: share } })
  expect(await shared(bob)).toBe("a b d")
})

test("who joins neither restores nor replaces what was deleted before, but may begin comments anew", async () => {
  const project_trees = `[{"id":"${id("head")}","metadata":{"layoutMode":"cmnt-c"}}]`
  const comment: Change = ["bulk_create", { parentid: id("b"), starting_priority: 0, project_trees }]
  // Both a and the head of the comments are deleted before eve joins, and d after she has loaded.
  // The three rows are treated differently below.
  await ann.push([remove("a"), comment, remove("head")])
  const eve = await world.person(`eve${invitations}`)
  await join(eve, `${link}${invitations}`)
  await eve.load()
  await ann.push([remove("d")])
  await eve.push([comment, ["create", { projectid: id("a"), parentid: id("s"), priority: 0 }]], { share })
  await eve.push([bring("a", "s"), bring("d", "s")], { share })
  // The comment's head could be made anew although one with its id was deleted before. Row a came
  // back neither by a create nor by an undelete, and d did because eve was there when it went.
  expect(await shared(bob)).toBe("d b(head c)")
  // Bob was there.
  await bob.push([bring("a", "s")], { share })
  expect(await shared(bob)).toBe("a d b(head c)")
})

test("what comes into a list doesn't tell from which places it was moved", async () => {
  // An item's metadata may note the place it was last moved from, which is the id of a row that
  // need not be in the list.
  const from = (place: string) => [{ op: "add", path: ["changes", "mv"], value: { by: 1, ts: 1, from: id(place) } }]
  const stamp = (name: string, place: string): Change => ["edit", { projectid: id(name), metadataPatches: from(place) }]
  await ann.push([stamp("y", "z"), stamp("a", "b"), move("x", "s")])
  const live = JSON.stringify((await bob.push([], { share })).transactions)
  const loaded = JSON.stringify((await bob.load()).others)
  // Row y comes into the list together with x, and its note names z, which lies outside. Neither
  // the operations nor a loaded page may contain that id, while y itself must be there.
  for (const text of [live, loaded]) expect([text.includes(id("y")), text.includes(id("z"))]).toEqual([true, false])
  // The note on a stays whole because b, the place it names, is in the list as well.
  expect(loaded).toContain(JSON.stringify(from("b")[0]!.value))

  await ann.push([stamp("z", "p")])
  const inO = await open("o", 2, `OtherToken123456${invitations}`)
  await join(bob, `OtherToken123456${invitations}`)
  const list = (await bob.load()).others.find(({ shareId }) => shareId === inO)
  // The same for a list that is opened afterwards: o holds z, whose note names p from outside it.
  expect([show(list!.rootProjectChildren), JSON.stringify(list).includes(id("p"))]).toEqual(["z", false])
})

test.each([2, 3])("a shared item comes into the list without a fresh copy, at level %s", async level => {
  await ann.push([setLink(level)])
  await bob.load()
  const inner = await open("x", 2, `InnerToken123456${invitations}`)
  await ann.push([move("x", "s")])
  const { result } = await bob.push([], { share })
  expect(result.need_refreshed_project_tree).toBeUndefined()
  // Only who may share sees its settings.
  expect(JSON.stringify(result).includes(inner)).toBe(level === 3)
})

test("a page that has missed more than the outline holds gets a fresh copy", async () => {
  const other = await ann.secondPage()
  const poll = async () => [(await other.push([])).result, (await bob.push([], { share })).result]
  await ann.push([rename("a", "x".repeat(400_000))])
  await poll()
  // After this the outline holds about 700,000 characters and each page has missed 300,000, so
  // sending the operation is still worthwhile.
  await ann.push([rename("b", "x".repeat(300_000))])
  for (const result of await poll()) expect(result.concurrent_remote_operation_transactions).toHaveLength(1)
  // Now the pages miss more than 400,000 characters, while the outline is down to about 300,000
  // because the long name of a is gone again. A copy is smaller than the way to it.
  await ann.push([rename("a", "y".repeat(400_000)), rename("a", "short")])
  for (const result of await poll()) {
    expect(result).toMatchObject({ need_refreshed_project_tree: true, concurrent_remote_operation_transactions: [] })
  }
})

// Each list keeps a copy of what was done in it, up to a limit.
test.each([
  { change: "long texts", levels: 4, edits: 12, length: 1_000_000 },
  { change: "many edits", levels: 60, edits: 1700, length: 1 },
])("followers of lists in lists hear of a change that is too large to be copied: $change", async change => {
  // The first case writes 12 texts of a million characters into 4 lists, which would be 48 million
  // if each kept a copy. The second would copy 1700 edits 60 times, which is 102,000.
  const levels = Array.from({ length: change.levels }, (_, level) => `l${level}`)
  await ann.plant(`${levels.join("(")}(x${")".repeat(levels.length)}`)
  const followed: string[] = []
  for (const name of levels) {
    const token = `${name}of${link}${invitations}`
    const shareId = await open(name, 1, token)
    // Bob follows the outer four at most. In the deep case the other 56 lists are there just to
    // multiply what would have to be copied.
    if (followed.length < 4) {
      followed.push(shareId)
      await join(bob, token)
    }
  }
  await bob.load()
  const heard = bob.listen(followed.map(shared_id => ({ type: "EMBED_DOCUMENT_UPDATE", shared_id })))
  const edits = Array.from({ length: change.edits }, () => rename("x", "x".repeat(change.length)))
  await ann.push([...edits, rename("x", "last")])

  // Each list signals once for the whole push, also if its operations were not copied.
  expect(heard.map(({ channel }) => channel.shared_id).sort()).toEqual(followed.sort())
  for (const share of followed) {
    const { result, transactions } = await bob.push([], { share })
    const last = transactions.at(-1)?.ops.at(-1)?.data
    // Two outcomes are right: the page is told to load a copy and gets no operations, or the last
    // operation it gets is the final rename. Stopping halfway through without a word would fail.
    expect(result.need_refreshed_project_tree ?? last).toEqual(last ? { projectid: id("x"), name: "last" } : true)
  }
})

describe("words that somebody replaces without having seen them", () => {
  const write = (seen: string, name: string, more = {}): Change => [
    "edit",
    { projectid: id("a"), name, seen: { name: describeSeen(seen, name) }, ...more },
  ]
  const unseen = { unseen: { name: true } }
  const trashOf = async (person: Person) => {
    const { deleted_nodes } = await (await person.get(`/trash/contents/${world.now + 1}/0/`)).json()
    // Rows without a name are dropped, as flatMap leaves nothing of an empty array.
    return deleted_nodes.flatMap(({ name }: { name: string }) => name || [])
  }
  const lossesIn = ({ own }: { own: OperationTransaction | undefined }) =>
    own!.ops.map(({ server_data }) => server_data?.lost_words_of)
  let late: Person
  beforeEach(async () => {
    await ann.push([rename("a", "buy steak")])
    // Opened before the others write, so this page of Ann's keeps a base at which the name is
    // still "buy steak".
    late = await ann.secondPage()
    await bob.load()
  })

  test("go to their writer's trash as he left them, whoever has changed the text since", async () => {
    const eve = await world.person(`eve${invitations}`)
    await join(eve, `${link}${invitations}`)
    await eve.load()
    await bob.push([write("buy steak", "buy tea")], { share })
    await eve.push([write("buy tea", "buy tea for Bob"), ["complete", { projectid: id("a") }]], { share })
    const edits = [write("buy steak", "please buy steak"), write("please buy steak", "please buy bread")]
    // The first edit just puts a word in front and loses nothing. The second replaces "steak",
    // where Bob's "tea" stands by now, so the loss is noted under his id.
    expect(lossesIn(await late.push(edits))).toEqual([undefined, bob.id])
    // Both sides are merged: Ann's "please" and "bread" and eve's "for Bob". Only the word that
    // Ann replaced is gone.
    expect((await ann.load()).main.rootProjectChildren[0]!.ch![0]!.ch![0]!.nm).toBe("please buy bread for Bob")
    // Bob gets "buy tea", the text as he wrote it, although eve had made it longer before Ann's
    // edit arrived.
    expect(await Promise.all([ann, bob, eve].map(trashOf))).toEqual([[], ["buy tea"], []])
    const [{ projectid }] = (await (await bob.get(`/trash/contents/${world.now + 1}/0/`)).json()).deleted_nodes
    expect(await (await bob.post(`/trash/restore/${projectid}/`)).json()).toEqual({ succeeded: true })
    expect((await bob.load()).main.rootProjectChildren.at(-1)!.nm).toBe("buy tea")
  })

  test("aren't lost when their writer has taken them away himself", async () => {
    await bob.push([write("buy steak", "buy tea"), write("buy tea", "buy")], { share })
    // Says that the name wasn't seen, but Bob himself had already taken "tea" out again. There is
    // nothing of his left to save.
    await late.push([write("buy tea", "buy bread", unseen)])
    expect(await Promise.all([ann, bob].map(trashOf))).toEqual([[], []])
  })

  test("fill nobody's trash, whatever somebody says that he hasn't seen", async () => {
    await ann.push([write("buy steak", "buy tea")])
    for (let round = 0; round < 3; round++) {
      // Each round replaces Ann's words and puts them back twice, always with the claim not to
      // have seen them. After three rounds her trash holds them a single time.
      const forged = [write("buy tea", `${round}`, unseen), write(`${round}`, "buy tea", unseen)]
      await bob.push([...forged, ...forged], { share })
    }
    expect(await trashOf(ann)).toEqual(["buy tea"])
  })

  test("go to the list's owner when a visitor wrote them", async () => {
    const visitor = new Person(world, "")
    visitor.linkToken = `${link}${invitations}`
    visitor.bases.set(share, bob.bases.get(share)!)
    await visitor.push([write("buy steak", "buy tea")], { share, fields: { share_id: share } })
    // The writer has no account, so -1 stands for him. His words need a trash somewhere, and the
    // next lines find them in that of Ann, who owns the list.
    expect(lossesIn(await bob.push([write("buy steak", "buy bread")], { share }))).toEqual([-1])
    expect(await Promise.all([ann, bob].map(trashOf))).toEqual([["buy tea"], []])
  })

  test("are found by what a page knew, where it can't tell what its user saw", async () => {
    const name = "x".repeat(200)
    // An empty `seen` says nothing of what was on the screen. For Bob's later edit the service
    // goes by his page's base, which lies before this name, and so keeps the name for Ann.
    await late.push([["edit", { projectid: id("a"), name, seen: {} }]])
    await ann.push([["edit", { projectid: id("a"), description: "y", seen: {} }]])
    await bob.push([["edit", { projectid: id("a"), name: "z", seen: {} }]], { share })
    expect(await Promise.all([ann, bob].map(trashOf))).toEqual([[name], []])
  })
})

test("after 35 days the log forgets its text, but not which pushes have run", async () => {
  const behind = await ann.secondPage()
  // Kept in a variable because exactly the same push is sent again at the end, as a page does that
  // never got its answer.
  const lostReply = [behind.tree([rename("a", "overwritten")])]
  await behind.exchange(lostReply, { push_poll_id: "lost" })
  await ann.push([rename("a", "present")])
  const upToDate = await ann.secondPage()
  // The 36 days are in milliseconds and lie just beyond the 35. The rename of b after the jump is
  // recent, so it has to outlive the daily jobs.
  world.now += 36 * 86_400_000
  await ann.push([rename("b")])
  await world.service.runDailyJobs()

  const db = new Database(`${world.folder}/plorin.db`, { readonly: true })
  // Reads both tables that hold operations, the log of the outlines and that of the lists, since a
  // text forgotten in one could survive in the other.
  const logs = db.prepare("SELECT text FROM transactions UNION ALL SELECT operations FROM share_log").pluck().all()
  db.close()
  expect(logs.join()).not.toContain("overwritten")
  // This page misses just the recent rename, so it still gets operations. Bob's base lies in the
  // stretch that was forgotten, and he has to load a copy.
  expect((await upToDate.push([])).transactions).toHaveLength(1)
  expect((await bob.push([], { share })).result.need_refreshed_project_tree).toBe(true)
  // The text of the push is gone from the log, but its id is still known, so it doesn't run a
  // second time. Otherwise "overwritten" would replace the newer "present".
  const [redone] = (await behind.exchange(lostReply, { push_poll_id: "lost", is_redo: "true" })).results
  expect(redone!.need_refreshed_project_tree).toBe(true)
  expect(JSON.stringify((await ann.load()).main)).toContain("present")
})

test("after a copy was put in the database's place, followers hear of lists that it has open", async () => {
  expect((await bob.push([])).reply).not.toHaveProperty("newly_added_shared_project_share_ids")
  // The service lets go of the database before the test opens and marks the file itself.
  await world.service.close()
  const db = new Database(`${world.folder}/plorin.db`)
  db.pragma(`application_id = ${copyMark}`)
  db.close()
  await world.restart()
  // Bob's page may have open lists that the copy knew differently, so after the restart they are
  // all named as new. The next poll is silent again.
  expect((await bob.push([])).reply.newly_added_shared_project_share_ids).toEqual([share])
  expect((await bob.push([])).reply).not.toHaveProperty("newly_added_shared_project_share_ids")
})

test("only the owner's page, by a transaction that the log has lost, makes followers ask for the lists again", async () => {
  const told = async () => (await bob.push([])).reply.newly_added_shared_project_share_ids
  await world.restart()
  await ann.push([rename("a")])
  // Takes away what Bob's page might still be told because of the restart, so the loop starts from
  // nothing.
  await told()
  // One less than the latest id, used as the base of a page that knows a transaction which the log
  // doesn't have.
  const lost = String(Number(ann.bases.get("")) - 1)
  // The order of the rows counts. Bob's claim from the list comes first and sets nothing off,
  // Ann's from her own outline makes his page ask for the list again, and her second one with the
  // same id does not.
  for (const [person, tree, lists] of [
    [bob, share, undefined],
    [ann, "", [share]],
    [ann, "", undefined],
  ] as const) {
    person.bases.set(tree, lost)
    // Each of the three gets a fresh copy. What differs is whether others hear of it.
    expect((await person.push([], { share: tree })).result.need_refreshed_project_tree).toBe(true)
    expect(await told()).toEqual(lists)
  }
})
