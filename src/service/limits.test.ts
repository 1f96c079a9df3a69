/*
 * Pushes the service to its limits in size, depth, count and time, and checks that it refuses or
 * postpones the excess while it goes on answering. Before each test a TestService starts with one
 * person, ann, whose outline holds a single item "a"; changes go in through ann.push, and the
 * tests read replies, outline, mails or status codes. Where a limit must be reached quickly,
 * world.restart starts the service again with another setting, such as longestRun or passwordCost.
 * In a push's reply, an operation without server_data has run.
 */
import { readdirSync, rmSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as delay, setImmediate as letOthersRun } from "node:timers/promises"
import { afterEach, beforeEach, expect, test } from "vitest"
import { id, Person, TestService } from "../testing/service"
import { textAsHtml } from "./outline/text-as-html"
import { keepFile } from "./storage/bounded-folder"

let world: TestService
let ann: Person
beforeEach(async () => {
  world = await TestService.start()
  ann = await world.person("ann")
  await ann.plant("a")
})
afterEach(() => world.close())

type Change = [string, object]
const projectid = id("a")
/**
 * Built as text and then parsed, so that no recursion is needed here: nested(2) is {"k":{"k":1}}.
 */
const nested = (levels: number) => JSON.parse(`${'{"k":'.repeat(levels)}1${"}".repeat(levels)}`)
/**
 * The depth that results is the length of the path plus the levels of the value: patch(25,
 * nested(25)) comes to 50 and runs, patch(25, nested(26)) comes to 51 and doesn't.
 */
const patch = (keys: number, value: unknown): Change => [
  "edit",
  { projectid, metadataPatches: [{ op: "add", path: Array(keys).fill("k"), value }] },
]
/**
 * The record's fields go into the pasted item beside its id, so a case can put its deep value into
 * metadata or into a field that isn't kept.
 */
const paste = (record: object): Change => [
  "bulk_create",
  { parentid: "None", starting_priority: 1, project_trees: JSON.stringify([{ id: id("b"), ...record }]) },
]

test.each([
  { name: "50 levels", change: patch(25, nested(25)), runs: true },
  { name: "a long path", change: patch(1500, 1), runs: false },
  { name: "a deep value", change: patch(1, nested(1500)), runs: false },
  { name: "path and value together", change: patch(25, nested(26)), runs: false },
  { name: "a new item", change: paste({ metadata: nested(1500) }), runs: false },
  { name: "what isn't kept", change: paste({ gid: nested(3000) }), runs: true },
])("metadata has a limit in depth: $name", async ({ change, runs }) => {
  // The second edit shows that an operation which is turned down doesn't take the rest of its push
  // with it.
  const { own } = await ann.push([change, ["edit", { projectid, name: "the rest runs" }]])
  expect(own!.ops.map(({ server_data }) => !server_data)).toEqual([runs, true])
  // Another request must still be answered after the deep value was pushed.
  expect((await ann.get("/user_stats/week/")).status).toBe(200)
})

// Work that grows with the square of these sizes takes many minutes, in which nobody else would be served.
test("a huge name and a huge list of patches are handled like any other", async () => {
  // Each "<" becomes the four characters of "&lt;", hence four times the length.
  expect(textAsHtml("<".repeat(2 ** 20))).toHaveLength(4 * 2 ** 20)
  // The patches all go into the same object under different keys, so copying that object for each
  // patch would cost the square of their number.
  const metadataPatches = Array.from({ length: 22_000 }, (_, at) => ({ op: "add", path: ["k", `k${at}`], value: 1 }))
  expect((await ann.push([["edit", { projectid, metadataPatches }]])).own!.ops[0]).not.toHaveProperty("server_data")
})

test.each([
  { who: "a stranger", entry: "1", bytes: 400_000, answer: /"shared_project_does_not_exist"/ },
  { who: "a user", entry: "[]", bytes: 4_000_000, answer: /"too_large"/ },
  { who: "a user", entry: '{"type":"x"}', bytes: 900_000, answer: /"bad_request"/ },
  { who: "a user", entry: `"${"x".repeat(1_000_000)}"`, bytes: 17_000_000, answer: /"too_large"/ },
])(
  "a push of countless entries by $who is refused before they are looked at",
  async ({ who, entry, bytes, answer }) => {
    // Repeats the entry with its comma up to about the wanted size; repeat drops the fraction.
    // With "1" and 400,000 bytes that is 200,000 repeats and a last entry without a comma, which
    // keeps the JSON valid.
    const push_poll_data = `[${`${entry},`.repeat(bytes / (entry.length + 1))}${entry}]`
    const form = { client_id: "x", push_poll_id: "x", push_poll_data }
    if (who === "a user") expect(await (await ann.post("/push_and_poll", form)).text()).toMatch(answer)
    else {
      // Has no account and a made-up link. The answer must be about the link, though the entries
      // are no operations either: the link is checked first.
      const stranger = new Person(world, "")
      stranger.linkToken = "anything"
      expect(await (await stranger.post("/push_and_poll", { ...form, share_id: "anything" })).text()).toMatch(answer)
    }
  },
)

test("thousands of operations thousands of levels down take a moment", async () => {
  // The level becomes the first eight hex digits, so level 10 gives "0000000a-1111-…" and each
  // level has an id of its own.
  const idAt = (level: number) => `${level.toString(16).padStart(8, "0")}-1111-0000-0000-000000000000`
  const levels = Array.from({ length: 5000 }, (_, level) => `[{"id":"${idAt(level)}","ch":`)
  // The text opens 5000 lists with one item each, puts an empty list into the deepest, and closes
  // them in turn.
  const project_trees = `${levels.join("")}[]${"}]".repeat(levels.length)}`
  await ann.push([["bulk_create", { parentid: "None", starting_priority: 0, project_trees }]])
  // These ids start at 10,000, beyond the 5000 levels, so that none meets an id of the chain.
  const leaves = Array.from({ length: 1500 }, (_, at) => ({ projectid: idAt(10_000 + at) }))
  const place = { parentid: idAt(levels.length - 1), priority: 0 }
  await ann.push(leaves.map((leaf): Change => ["create", { ...leaf, ...place }]))
  // Makes 3000 operations, a move and a delete for each leaf, all below the deepest item. Walking
  // up the whole chain for each would take 15 million steps.
  const { own } = await ann.push(
    leaves.flatMap((leaf): Change[] => [
      ["move", { ...leaf, ...place }],
      ["delete", leaf],
    ]),
  )
  expect(own!.ops.filter(({ server_data }) => server_data)).toEqual([])

  const trash = await (await ann.get(`/trash/contents/${Number.MAX_SAFE_INTEGER}/0/`)).json()
  // A deleted leaf had 5000 items above it; the trash names no more than 20 of them.
  expect(trash.deleted_nodes[0].ancestors).toHaveLength(20)
}, 15_000)

test("a push that takes too long comes back whole, and runs in parts", async () => {
  // With no time at all, a push of two operations is too long, while one operation alone still
  // runs.
  await world.restart({ longestRun: 0 })
  const changes = ["b", "c"].map((name): Change => ["create", { projectid: id(name), parentid: id("a"), priority: 0 }])
  expect((await ann.push(changes)).result).toEqual({ error: "invalid_operations" })
  // Neither item may be there: a push that is refused for its time leaves no part of itself
  // behind.
  expect(await ann.outline()).toBe("a")
  for (const change of changes) await ann.push([change])
  // Both go to priority 0, so "c", which came later, stands before "b".
  expect(await ann.outline()).toBe("a(c b)")
})

test("a paste or a move of too many items comes back whole, and runs in parts", async () => {
  // One item more than 50,000. The two parts below have 25,001 and 25,000 items, and each goes
  // through.
  const items = Array.from({ length: 50_001 }, (_, at) => ({
    id: `${String(at).padStart(8, "0")}-0000-0000-0000-000000000001`,
  }))
  const pasteOf = (part: object[]): Change => [
    "bulk_create",
    { parentid: projectid, starting_priority: 0, project_trees: JSON.stringify(part) },
  ]
  expect((await ann.push([pasteOf(items), ["complete", { projectid }]])).result).toEqual({
    error: "invalid_operations",
  })
  expect((await ann.load()).main.rootProjectChildren).toMatchObject([{ nm: "a" }])
  // The second part goes first because each lands at priority 0: the first part then comes to
  // stand before it, and the items keep their order.
  for (const part of [items.slice(25_000), items.slice(0, 25_000)]) await ann.push([pasteOf(part)])
  expect((await ann.load()).main.rootProjectChildren[0]!.ch).toHaveLength(items.length)

  const moveOf = (part: { id: string }[]): Change => [
    "bulk_move",
    { parentid: "None", priority: 1, projectids_json: JSON.stringify(part.map(item => item.id)) },
  ]
  expect((await ann.push([moveOf(items)])).result).toEqual({ error: "invalid_operations" })
  for (const part of [items.slice(25_000), items.slice(0, 25_000)]) await ann.push([moveOf(part)])
  // The one more is "a", which was at the top before the items moved there.
  expect((await ann.load()).main.rootProjectChildren).toHaveLength(items.length + 1)
})

test.each(["true", "false"])("a slow push that has run is answered when it is repeated, redo: %s", async is_redo => {
  // Kept in a variable because the repetition must send the very same operations under the same
  // push_poll_id.
  const slow = [ann.tree([["edit", { projectid, name: "slow" }], patch(1, 1)])]
  await ann.exchange(slow, { push_poll_id: "slow" })
  await ann.push([["edit", { projectid, name: "later" }]])
  // From here on two operations would be refused if they ran, so an answer without an error shows
  // that the push was recognized from before the restart.
  await world.restart({ longestRun: 0 })
  const { results } = await ann.exchange(slow, { push_poll_id: "slow", is_redo })
  expect(results[0]!.error).toBeUndefined()
  // Had the repeated push run again, the name would be "slow".
  expect((await ann.load()).main.rootProjectChildren[0]!.nm).toBe("later")
})

test.each([
  { who: "waits for a busy machine", isWorking: false, error: undefined },
  { who: "works", isWorking: true, error: "invalid_operations" },
])("a push has only so much time in which the service itself $who", async ({ isWorking, error }) => {
  // Atomics.wait on this memory blocks the thread for the given time without using the processor,
  // as if the machine were busy elsewhere.
  const pause = new Int32Array(new SharedArrayBuffer(4))
  const work = () => {
    const start = process.cpuUsage()
    // cpuUsage counts in microseconds, so this burns 30 ms of processor time, however long that
    // takes by the clock.
    while (process.cpuUsage(start).user < 30_000);
  }
  // Each of the operations asks for the time.
  const now = () => {
    if (isWorking) work()
    else Atomics.wait(pause, 0, 0, 30)
    // The service's clock stands still in both cases; what differs is the processor time that was
    // used.
    return world.now
  }
  // Ten operations at 30 ms each take at least 300 ms, more than the 200 allowed. Waiting takes as
  // long by the clock but must not count.
  await world.restart({ longestRun: 200, now })
  const edits = Array.from({ length: 10 }, (_, time) => ["edit", { projectid, name: "b" }, time] as const)
  expect((await ann.push(edits.map(edit => [...edit]))).result.error).toBe(error)
})

test("starred places have a limit in size, and what is there can still be taken away", async () => {
  const star = (projectid: string) => ({ zoomedProject: { projectid } })
  const change = async (places: object) =>
    (await ann.post("/change_settings", { saved_views_json_delta: JSON.stringify(places) })).status
  const first = star("x".repeat(900_000))
  expect(await change({ added: [first] })).toBe(200)
  // Together with the first place this would be 1.8 million characters. The request alone is no
  // larger than the one before, so what is stored must count too.
  expect(await change({ added: [star("y".repeat(900_000))] })).toBe(413)
  expect(await change({ removed: [first], added: [star("z")] })).toBe(200)
  // Nothing of the refused place may have been stored.
  expect((await (await ann.get("/get_settings")).json()).saved_views_json).toBe(JSON.stringify([star("z")]))
})

test("a line for signals keeps nothing but the names of its channels, and a user has a hundred at most", async () => {
  const other = await ann.secondPage()
  const heard = other.listen([{ type: "OWNER_DOCUMENT_UPDATE", shared_id: "x".repeat(1_000_000) }])
  await ann.push([["edit", { projectid, name: "b" }]])
  expect(heard).toHaveLength(1)
  // The second page has one line already, so these 99 make a hundred for the user, and the next is
  // refused.
  for (let lines = 1; lines < 100; lines++) ann.listen([])
  expect(() => ann.listen([])).toThrow("429")
})

test("a message that waited until its line was closed does nothing", async () => {
  const { own } = await ann.push([["share", { projectid }]])
  const { share_id } = own!.ops[0]!.data as { share_id: string }
  const request = { url: `/ws/signal/${ann.client}/`, cookie: ann.cookie, protocol: undefined }
  // A refusal comes back as a number, a status code, instead of a line.
  const line = world.service.openSignals(request, { send() {}, close() {} })
  if (typeof line === "number") throw new Error(`Refused with ${line}`)
  await world.restart()
  // There is nothing to compare: the test passes if sending on the old line after the restart
  // doesn't throw.
  line.send(
    JSON.stringify({ type: "do.subscribe", channels: [{ type: "EMBED_DOCUMENT_UPDATE", shared_id: share_id }] }),
  )
})

test("invitations have a budget, their sender is told, and the others are mailed later", async () => {
  const invitations = Array.from(
    { length: 1001 },
    (_, at): Change => [
      "add_shared_email",
      { projectid, shared_email: `p${at}@example.org`, permission_level: 1, access_token: `Invitation${at}` },
    ],
  )
  // Of 1001 invitations the first 50 use up the user's budget for an hour, the last is refused as
  // was_noop, and the 950 between them wait.
  const { reply, own } = await ann.push([["share", { projectid }], ...invitations])
  expect(world.mails()).toHaveLength(50)
  expect(reply.dropdown_message).toContain("950 invitations were not mailed")
  expect(own!.ops.at(-1)).toHaveProperty("server_data.was_noop")

  // Takes back the first that waits, which must then never be mailed. The daily jobs right after
  // it find the budget still used up.
  await ann.push([["remove_shared_email", { projectid, shared_email: "p50@example.org" }]])
  await world.service.runDailyJobs()
  expect(world.mails()).toHaveLength(50)
  await world.restart()
  world.now += 3_600_000
  // There is budget again, but an invitation to a deleted list has to wait until the list is back.
  await ann.push([["delete", { projectid }]])
  await world.service.runDailyJobs()
  expect(world.mails()).toHaveLength(50)
  await ann.push([["undelete", { projectid, parentid: "None", priority: 0 }]])
  await world.service.runDailyJobs()
  const invited = world.mails().map(mail => /^To: (.*)/.exec(mail)![1])
  // The second round mails p51 to p100. With p0 to p49 that makes 100 mails, the numbers 0 to 100
  // without 50.
  expect(invited).toEqual(Array.from({ length: 101 }, (_, at) => `p${at}@example.org`).toSpliced(50, 1))
})

test("an invitation that finds no room on the disk is mailed later", async () => {
  const outbox = join(world.folder, "outbox")
  rmSync(outbox, { recursive: true, force: true })
  // A file of that name keeps the folder from being made, so writing the mail fails as it would on
  // a full disk.
  writeFileSync(outbox, "Stands in the folder's place.")
  const invitation = { projectid, shared_email: "bob@example.org", permission_level: 1, access_token: "InviteToken" }
  const { reply } = await ann.push([
    ["share", { projectid }],
    ["add_shared_email", invitation],
  ])
  expect(reply.dropdown_message).toContain("One invitation was not mailed yet")
  rmSync(outbox)
  await world.service.runDailyJobs()
  expect(world.mails()).toEqual([expect.stringContaining("To: bob@example.org")])
})

test("reports of strangers are few and short", async () => {
  const body = JSON.stringify({ request: { comment: { body: "x".repeat(1_000_000) } } })
  const init = { method: "POST", body, headers: { "content-type": "application/json" } }
  let status = 0
  for (let time = 0; time < 30; time++) {
    status = (await world.service.request(new Request("http://localhost/api/v2/requests.json", init))).status
  }
  expect(status).toBe(429)
  // Mailer.keep cuts a mail at 100,000 characters, and strangers have 20 an hour, so about two
  // million is the most that can lie there.
  expect(world.mails().join().length).toBeLessThan(2_100_000)
})

test("a flood of files pushes out only its own oldest", () => {
  const folder = { path: join(world.folder, "kept"), largest: 1000, groupOf: (name: string) => name.split("-")[1] }
  keepFile(folder, "0-ann", "x".repeat(100))
  for (let time = 1; time < 9; time++) keepFile(folder, `${time}-eve`, "x".repeat(400))
  // Two files of 400 and ann's 100 make 900; a third would pass 1000. Eve's oldest goes each time,
  // though ann's file is older than all of hers.
  expect(readdirSync(folder.path)).toEqual(["0-ann", "7-eve", "8-eve"])
  // The clock ran ahead, and is right again.
  for (const time of [5, 6]) keepFile(folder, `${time}-eve`, "x".repeat(400))
  // By name the new files are older than 7 and 8. Still those two go, or a new file would be
  // removed as soon as it is written.
  expect(readdirSync(folder.path)).toEqual(["0-ann", "5-eve", "6-eve"])
})

test("whoever logs in many times at once keeps nobody else out", async () => {
  await world.restart({ passwordCost: 14 })
  const [eve, bob] = [await world.person("eve"), await world.person("bob")]
  let isOn = true
  const flood = Array.from({ length: 12 }, async () => {
    while (isOn) {
      await new Person(world, eve.email).logIn()
      // Gives timers and input a turn. Answers that come through promises alone could otherwise
      // keep the event loop from reaching them.
      await letOthersRun()
    }
  })
  for (let time = 0; time < 5; time++) {
    await delay(50)
    expect(await new Person(world, bob.email).logIn()).toHaveProperty("sid")
  }
  isOn = false
  // No log-in may still be running when the world is closed.
  await Promise.all(flood)
})

test("a flood of log-ins is turned away, which is no wrong guess and keeps no owner out", async () => {
  await world.restart({ passwordCost: 15 })
  const logIn = (email: string) => new Person(world, email).post("/api/auth", { email, password: "guess" })
  const late = "late@example.org"
  const addresses = [...Array.from({ length: 20 }, (_, at) => `p${at}@example.org`), ...Array(6).fill(late)]
  const flood = addresses.map(async email => (await logIn(email)).status)
  expect(await ann.logIn()).toHaveProperty("sid")
  // The first eight get an answer about their password, the other 18 are turned away. All six for
  // the late address are among those 18.
  expect(await Promise.all(flood)).toEqual([...Array(8).fill(200), ...Array(18).fill(429)])
  // Still an ordinary wrong password: the six that were turned away didn't count as guesses
  // against this address.
  expect(await (await logIn(late)).json()).toHaveProperty("errors.password")
})

test("a flood of log-ins keeps no file waiting", async () => {
  await world.restart({ passwordCost: 17 })
  const addresses = Array.from({ length: 5 }, (_, at) => `p${at}@example.org`)
  const flood = addresses.map(email => new Person(world, email).post("/api/auth", { email, password: "guess" }))
  await delay(30)
  // Node reads files on a pool of four threads by default. If the log-ins held all of them, the
  // file would have to wait for one to finish.
  const first = await Promise.race([readFile(import.meta.filename).then(() => "file"), ...flood])
  expect(first).toBe("file")
  await Promise.all(flood)
})
