/*
 * Drives pushes and polls through a running TestService and compares what each page is told with
 * what a later load shows. `ann` and `other` are two pages on one outline, so what one pushes must
 * reach the other at its next push, even an empty one. The service lives for the whole run: its
 * log, its rejected folder and the push ids it knows carry over from test to test. Only the
 * outline and the pages are set up anew, so tests look only at what was added since they began, or
 * use push ids of their own.
 */
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import Database from "better-sqlite3"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { id, type Person, TestService } from "../../testing/service"

let world: TestService
let ann: Person
let other: Person
beforeAll(async () => {
  world = await TestService.start()
  ann = await world.person("ann")
})
// The outline is planted before either page takes it up, so both start from the same place in the
// log, with a at index 0 and b at index 1.
beforeEach(async () => {
  await ann.plant("a b")
  await ann.load()
  other = await ann.secondPage()
})
afterAll(() => world.close())

/**
 * The id comes from the planted name and stays with the item, so "a" can be renamed again after
 * its name has changed. Operations that run with different times end up in different log
 * transactions.
 */
const rename = (name: string, to: string, time?: number): [string, object, number?] => [
  "edit",
  { projectid: id(name), name: to },
  time,
]
/**
 * Takes transactions as JSON text and keeps the order of both the transactions and their
 * operations, so a comparison also checks the order.
 */
const namesIn = (texts: string[]) =>
  texts.flatMap(text => JSON.parse(text).ops.map((operation: any) => operation.data.name))
const nameOf = async (index: number) => (await ann.load()).main.rootProjectChildren[index]!.nm

test("each page gets what the others did, in one order, and its own as run", async () => {
  const first = await other.push([rename("a", "theirs")])
  const second = await ann.push([rename("a", "mine")])
  // The first page's rename comes back with the answer to this push, since this page hadn't seen
  // it. The own transaction is kept apart from that list.
  expect(second.transactions.map(({ id }) => id)).toEqual([first.own!.id])
  expect(second.own).toMatchObject({ id: first.own!.id + 1, ops: [{ type: "edit", data: { name: "mine" } }] })
  expect(second.own!.ops[0]).not.toHaveProperty("undo_data")
  expect(second.result.new_most_recent_operation_transaction_id).toBe(String(second.own!.id))
  // A push without operations is a plain poll: nothing runs, so there is no own transaction to
  // answer with.
  const poll = await other.push([])
  expect(poll.own).toBeUndefined()
  expect(poll.transactions).toEqual([second.own])
  expect(await nameOf(0)).toBe("mine")
})

test("operations of different times become different transactions, and the page gets them as one", async () => {
  // The two operations at 100 share a transaction, and the one at 90,000 opens a second. The
  // answer joins both under the id and time of the last, hence 90,000 with three operations.
  const { own } = await ann.push([rename("a", "1", 100), rename("a", "2", 100), rename("a", "3", 90_000)])
  expect(own).toMatchObject({ client_timestamp: 90_000, ops: [{}, {}, {}] })
  const { transactions } = await other.push([])
  expect(transactions.map(({ client_timestamp, ops }) => [client_timestamp, ops.length])).toEqual([
    [100, 2],
    [90_000, 1],
  ])
})

// The page sends a push again when it doesn't know what became of it.
test.each([
  {
    name: "a redo of what ran runs nothing",
    isRedo: true,
    between: false,
    after: ["mine"],
    own: false,
    refresh: undefined,
  },
  {
    name: "a redo keeps the service's order",
    isRedo: true,
    between: true,
    after: ["mine", "theirs"],
    own: false,
    refresh: undefined,
  },
  {
    name: "a request sent twice is answered as before",
    isRedo: false,
    between: false,
    after: [],
    own: true,
    refresh: undefined,
  },
  {
    name: "a request sent twice, with changes since",
    isRedo: false,
    between: true,
    after: [],
    own: true,
    refresh: true,
  },
])("$name", async ({ isRedo, between, after, own, refresh }) => {
  // The tree is built once and sent twice, so the second request still names the base from before
  // the first, like a page that never got its answer.
  const tree = ann.tree([rename("a", "mine")])
  // An earlier run is looked up by push id, tree and user. Each case needs its own id, such as
  // "truefalse", or it would find the run of another case.
  const fields = { push_poll_id: `${isRedo}${between}` }
  await ann.exchange([tree], fields)
  if (between) await other.push([rename("a", "theirs")])
  const { results } = await ann.exchange([tree], { ...fields, ...(isRedo && { is_redo: "true" }) })
  // A redo gets its own earlier run back among the log's transactions. A plain repeat gets it as
  // its own answer instead, and if something came after it, the list is empty and a fresh copy is
  // asked for.
  expect(namesIn(results[0]!.concurrent_remote_operation_transactions)).toEqual(after)
  expect(results[0]!.server_run_operation_transaction_json !== undefined).toBe(own)
  expect(results[0]!.need_refreshed_project_tree).toBe(refresh)
  // Had the repeat run again, "mine" would have overwritten "theirs".
  expect(await nameOf(0)).toBe(between ? "theirs" : "mine")
})

test("a redo of what never arrived runs it", async () => {
  // The redo flag alone skips nothing. Only an earlier run found under the push id does, and here
  // there is none.
  const { own } = await ann.push([rename("a", "late")], { fields: { is_redo: "true" } })
  expect(own!.ops).toHaveLength(1)
  expect(await nameOf(0)).toBe("late")
})

test("tells of undeletes, and asks for a fresh copy where the log can't lead", async () => {
  await other.push([["delete", { projectid: id("b") }]])
  await other.push([["undelete", { projectid: id("b"), parentid: id("a"), priority: 0 }]])
  expect((await ann.push([])).result.remote_operations_contain_undelete).toBe(true)

  // The empty key stands for the main tree. This base lies beyond what the log holds, so the
  // service can't list what is missing and sends no transactions at all.
  ann.bases.set("", "999999")
  const { result } = await ann.push([])
  expect(result).toMatchObject({ need_refreshed_project_tree: true, concurrent_remote_operation_transactions: [] })
})

const edit = { type: "edit", client_timestamp: 5, data: { projectid: id("a"), name: "x" } }
// Each value follows a valid edit in the same push. The object given as a name has a toString that
// is no function, so turning it into text would throw.
test.each<[string, unknown]>([
  ["no operation", "text"],
  ["an operation without data", { type: "edit", client_timestamp: 5 }],
  ["an id that no page makes", { ...edit, data: { projectid: "a' OR 1", name: "x" } }],
  ["a name that is no text", { ...edit, data: { projectid: id("a"), name: { toString: 1 } } }],
  [
    "a paste that is no JSON",
    { ...edit, type: "bulk_create", data: { parentid: "None", starting_priority: 0, project_trees: "[{" } },
  ],
])("keeps a push with %s aside, runs none of it, and serves the other trees", async (_name, operation) => {
  const before = world.log.length
  // Only the base is taken from the helper. The tree is put together by hand because these
  // operations needn't have the shape that the helper takes.
  const { most_recent_operation_transaction_id } = ann.tree([]) as any
  const tree = { most_recent_operation_transaction_id, operations: [edit, operation] }
  const { results } = await ann.exchange([tree, { ...ann.tree([]), share_id: "unknown" }])
  expect(results).toEqual([
    { error: "invalid_operations" },
    { share_id: "unknown", error: "shared_project_does_not_exist" },
  ])
  // All operations of a tree are read before the first one runs, so the valid edit ahead of the
  // bad one leaves no trace either.
  expect(await nameOf(0)).toBe("a")
  // Earlier tests leave files here too. Taking the last after sorting counts on file names that
  // rise with time.
  const kept = readdirSync(join(world.folder, "rejected")).sort().at(-1)!
  expect(JSON.parse(readFileSync(join(world.folder, "rejected", kept), "utf8"))[0].operations).toEqual([
    edit,
    operation,
  ])
  // The log names the kept file but doesn't repeat what the page sent.
  expect(world.log.slice(before).join()).toContain(kept)
  expect(world.log.slice(before).join()).not.toContain("OR 1")
})

const accents = "\u0301".repeat(1000)
const paste = (record: object): [string, object] => [
  "bulk_create",
  { parentid: "None", starting_priority: 0, project_trees: JSON.stringify([{ id: id("new"), nm: "new", ...record }]) },
]

// The first text has 1,048,577 characters. The others are far shorter but pile a thousand marks on
// one spot. The tags between them hold a ">" inside quotes, so a tag can't be taken to end at the
// first one.
test.each([
  { what: "a long text", operation: rename("a", "x".repeat(2 ** 20 + 1)) },
  { what: "a thousand accents on a letter", operation: rename("a", `x${accents}`) },
  {
    what: "tags that show nothing between them",
    operation: rename("a", `x${accents.replaceAll("\u0301", '\u0301<b class=">"></b>')}`),
  },
  { what: "them in a new note", operation: paste({ no: accents }) },
  { what: "them in a file's name", operation: paste({ metadata: { s3File: { fileName: accents } } }) },
])("refuses only what is too large, and keeps it aside: $what", async ({ operation }) => {
  const { own, reply, result } = await ann.push([operation, rename("b", "fine")])
  // The refused operation still appears in the answer, marked as without effect, and the rename
  // after it runs.
  expect(own!.ops.map(operation => operation.server_data)).toEqual([{ was_noop: true }, undefined])
  expect(result.need_refreshed_project_tree).toBe(true)
  expect(reply.dropdown_message).toContain("too large")
  expect(await nameOf(0)).toBe("a")
  expect(await nameOf(1)).toBe("fine")
})

// Nothing named "gone" was planted, so those renames are refused. In the second case the
// transaction takes over time 2 while nothing has run in it, then runs "x". Time 3 opens another
// that holds only a refusal, which is why the log shows an empty list.
test.each([
  { part: "all", changes: [rename("gone", "lost", 1), rename("gone", "lost", 2)], logged: [] },
  {
    part: "some",
    changes: [rename("gone", "lost", 1), rename("a", "x", 2), rename("gone", "lost", 3)],
    logged: [["x"], []],
  },
])("of a push of which $part was refused, the log has the rest, and its sender is told twice", async push => {
  const tree = ann.tree(push.changes)
  const answers = []
  // The partly refused push is answered the second time from its stored run. The wholly refused
  // one left nothing in the log, so it is run and refused once more.
  for (const is_redo of ["false", "true"]) {
    const [result] = (await ann.exchange([tree], { push_poll_id: `refused ${push.part}`, is_redo })).results
    expect(result!.need_refreshed_project_tree).toBe(true)
    const { ops } = JSON.parse(result!.server_run_operation_transaction_json!)
    // Sorted because an answer rebuilt from the log puts refused operations at the end, not where
    // they stood in the push.
    answers.push(ops.map(({ data, server_data }: any) => `${data.name} ${server_data?.was_noop}`).sort())
  }
  expect(answers[0]).toHaveLength(push.changes.length)
  expect(answers[1]).toEqual(answers[0])
  const { transactions } = await other.push([])
  expect(transactions.map(({ ops }) => ops.map(({ data }: any) => data.name))).toEqual(push.logged)
})

test("metadata grows to a megabyte, also in small steps", async () => {
  // One value of 600,000 characters fits, but two make 1,200,000. The second is refused only if
  // the size is taken of the whole metadata after the patch, not of the patch alone.
  const patch = (key: string): [string, object] => [
    "edit",
    { projectid: id("a"), metadataPatches: [{ op: "add", path: [key], value: "x".repeat(600_000) }] },
  ]
  const { own } = await ann.push([patch("one"), patch("two")])
  expect(own!.ops.map(operation => operation.server_data?.was_noop)).toEqual([undefined, true])
  expect(Object.keys((await ann.load()).main.rootProjectChildren[0]!.metadata!)).toEqual(["one"])
})

test("more operations than one push may hold come back, to be sent in parts", async () => {
  const { reply } = await ann.push(Array.from({ length: 20_001 }, () => rename("a", "x")))
  expect(reply.results).toEqual([{ error: "invalid_operations" }])
  expect(await nameOf(0)).toBe("a")
})

test("a tree whose operations can't be read costs no other tree its own", async () => {
  const { own } = await ann.push([["share", { projectid: id("b") }]])
  await ann.push([["add_shared_url", { projectid: id("b"), permission_level: 2, access_token: "tokenOfB" }]])
  const bob = await world.person("bob")
  await bob.plant("x")
  const { share_id: share } = await (await bob.post("/get-share-id/", { access_token: "tokenOfB" })).json()
  // The page sent only the item's id. The share's id was added by the service and reached the page
  // through the answer.
  expect(share).toBe((own!.ops[0] as any).data.share_id)
  const { results } = await bob.exchange([bob.tree([["edit", {}]], share), bob.tree([rename("x", "y")])])
  expect(results).toMatchObject([
    { share_id: share, error: "invalid_operations" },
    { server_run_operation_transaction_json: expect.stringContaining('"name":"y"') },
  ])
})

test("a tree that is named twice costs nobody anything", async () => {
  // Built before the other page's change, so its base is older than that of the tree sent along
  // with it below.
  const behind = ann.tree([rename("b", "second")])
  await other.push([rename("a", "theirs")])
  await ann.push([])
  const { results } = await ann.exchange([ann.tree([rename("b", "first")]), behind])
  expect(results).toHaveLength(1)
  // Both entries are answered as one tree. Their operations run in the order sent, and the older
  // base counts, or "theirs" would be missing.
  expect(namesIn([results[0]!.server_run_operation_transaction_json!])).toEqual(["first", "second"])
  expect(namesIn(results[0]!.concurrent_remote_operation_transactions!)).toEqual(["theirs"])
})

test("operations that only the service makes, and types it doesn't know", async () => {
  const { own } = await ann.push([
    ["share", { projectid: id("a") }],
    ["enable_team_space", { projectid: id("a") }],
    ["their_plugin", { anything: 1 }],
  ])
  expect(own!.ops.map(operation => operation.server_data?.was_noop)).toEqual([undefined, true, undefined])
})

test("expansion, read marks and settings are there when another page starts", async () => {
  // What is open while a search shows is kept under the searched text.
  const searched = `${"long ".repeat(200)}__cccc`
  await ann.exchange([{ ...ann.tree([]), project_expansions_delta: { aaaa: true, bbbb: true } }])
  // A delta names only what changed: aaaa is closed, and bbbb stays open without being mentioned.
  await ann.exchange([{ ...ann.tree([]), project_expansions_delta: { aaaa: false, [searched]: true } }])
  await ann.push([["set_read_state", { read_state_changes: { [id("a")]: 7, [`${id("a")}.all`]: 9 } }]])
  await ann.push([["set_read_state", { read_state_changes: { [id("a")]: null } }]])
  const star = (projectid: string | null) => ({ zoomedProject: { projectid }, searchQuery: "" })
  const delta = (change: object) => ({ saved_views_json_delta: JSON.stringify(change) })
  await ann.post("/change_settings", {
    theme: "dark",
    show_completed: "no",
    ...delta({ added: [star(null), star("x")] }),
  })
  // Adding the same star again must not double it, and "None" must remove the one saved with null.
  // That leaves just x.
  await ann.post("/change_settings", delta({ added: [star("x")], removed: [star("None")] }))

  const { main, data } = await other.load()
  expect(main.serverExpandedProjectsList.sort()).toEqual(["bbbb", searched])
  expect(data.settings.read_states).toEqual({ [`${id("a")}.all`]: 9 })
  expect(data.settings.theme).toBe("dark")
  expect(JSON.parse(data.settings.saved_views_json)).toEqual([star("x")])
  expect(data.globals).toContainEqual(["SHOW_COMPLETED_DEFAULT", false])
})

test("signals reach the other pages, not the one that made the change", async () => {
  const channels = ["OWNER_DOCUMENT_UPDATE", "ACCOUNT_UPDATE", "READ_STATE_UPDATED"].map(type => ({ type }))
  // Listening has to start before the first push, as both lists fill while the changes are made.
  const mine = ann.listen(channels)
  const theirs = other.listen(channels)
  await ann.push([])
  expect(theirs).toEqual([])
  await ann.push([rename("a", "x")])
  // This change doesn't go through a push, so the request itself names the page that is to hear
  // nothing of it.
  await ann.post("/change_name", { name: "Ann Lee", clientId: ann.client })
  await ann.push([["set_read_state", { read_state_changes: { x: 1 } }]])
  expect(mine).toEqual([])
  const signal = (channel: object) => ({ type: "signal.entity.updated", channel })
  expect(theirs).toEqual([
    signal({ type: "OWNER_DOCUMENT_UPDATE" }),
    signal({ type: "ACCOUNT_UPDATE" }),
    signal({ type: "OWNER_DOCUMENT_UPDATE" }),
    signal({ type: "READ_STATE_UPDATED", data: { x: 1 } }),
  ])
})

test("gives the outline as a flat list too", async () => {
  await ann.plant("a(b c)")
  const { items, most_recent_operation_transaction_id } = await (await ann.get("/get_tree_data/")).json()
  const above = Object.fromEntries(items.map((item: any) => [item.nm, item.prnt]))
  expect(above).toEqual({ a: undefined, b: id("a"), c: id("a") })
  // The list is flat, so the order of siblings has to be read from `pr`.
  const [first, second] = ["b", "c"].map(name => items.find((item: any) => item.nm === name).pr)
  expect(first).toBeLessThan(second)
  expect(most_recent_operation_transaction_id).toBe(ann.bases.get(""))
})

test("what the log forgets leaves its room to what comes later", async () => {
  // A service of its own, because moving the clock by 36 days would disturb the other tests.
  const fresh = await TestService.start()
  const eve = await fresh.person("eve")
  await eve.plant("a")
  // The number in front makes every name a real change. Together the names come to over 120,000
  // characters of log.
  for (let edit = 0; edit < 200; edit++) await eve.push([rename("a", `${edit} ${"x".repeat(600)}`)])
  fresh.now += 36 * 86_400_000
  await eve.push([rename("a", "late")])
  await fresh.service.runDailyJobs()
  const db = new Database(`${fresh.folder}/plorin.db`, { readonly: true })
  // Counts the database pages that hold nothing and can be used again. At SQLite's usual 4,096
  // bytes a page, the names alone fill about 29, so more than 20 free ones show that the old
  // entries are gone.
  expect(db.pragma("freelist_count", { simple: true })).toBeGreaterThan(20)
  db.close()
  await fresh.close()
})
