/*
 * Runs the start's requests, the merging of their replies and the rule for the stored snapshot
 * against a faked network, clock and disk. Before each test the stubbed `fetch` gets its replies
 * from `answers` and notes each address in `asked`, while `disk` stands behind all three
 * persistent stores. A test sets replies or stored values first, then calls the real functions and
 * checks the outcome, the requests made or what is left on the disk. Retries and waiting limits
 * pass by moving the fake clock.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { HTTPError, NetworkError } from "../../org/envoy"
import { pageGlobals } from "../../org/platform/page-globals"
import { localStore } from "../../org/storage/local-store"
import { MemoryStore } from "../../org/storage/memory-store"
import { initPersistentStores } from "../../org/storage/persistent-stores"
import { fetchUserData } from "../../org/user/fetch-user-data"
import { fetchInitializationData } from "./fetch-initialization-data"
import {
  applySnapshotRule,
  invalidateInitializationData,
  readSnapshot,
  SNAPSHOT_KEY,
  SNAPSHOT_TIME_KEY,
} from "./offline-snapshot"

const DAY = 86_400_000

/**
 * An object or null becomes the JSON body of a successful reply, a number the status of a refusal,
 * and an Error is thrown as if the connection had failed.
 */
type Answer = object | null | number | Error
let answers: Record<string, Answer[]>
let asked: string[]
let disk: MemoryStore

beforeEach(async () => {
  for (const method of ["debug", "log"] as const) vi.spyOn(console, method).mockImplementation(() => {})
  // Day 100 leaves room to subtract an age: a snapshot of 30 days gets the time of day 70.
  vi.useFakeTimers({ now: 100 * DAY })
  disk = new MemoryStore()
  await initPersistentStores(async () => ({ initializationData: disk, localStorage: disk, otherData: disk }))
  await localStore.init()
  asked = []
  answers = { "/get_user_data/": [{}], "/get_initialization_data": [frame()] }
  vi.stubGlobal("fetch", async (address: string) => {
    asked.push(address)
    // The query is cut off, so one entry serves a path whatever its parameters. A path without an
    // entry makes the request reject.
    const queue = answers[address.split("?")[0]!]!
    // The last answer stays in the queue and is repeated: [500] refuses each request, while [a, b]
    // gives a once and b from then on.
    const answer = queue.length > 1 ? queue.shift()! : queue[0]!
    if (answer instanceof Error) throw answer
    // The text mentions 404 whatever the status is, so a check that searched the text would take a
    // 500 for missing account data.
    if (typeof answer === "number") return new Response(`{"error":"404 in a text"}`, { status: answer })
    return new Response(JSON.stringify(answer), { headers: { plclientid: "client1" } })
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * Builds new objects at each call, so a test that changes its outline leaves the others alone.
 */
const frame = (children: object[] = []) => ({
  projectTreeData: {
    mainProjectTreeInfo: { rootProjectChildren: children },
    auxiliaryProjectTreeInfos: [{ shareId: "s1", rootProjectChildren: [] }],
  },
  user: { id: 1 },
  settings: { theme: "default" },
})

test("the account's record replaces the same members of the outline's reply", async () => {
  answers["/get_user_data/"] = [{ settings: { theme: "dark" }, globals: [["COHORT", "x"]] }]
  const data = await fetchInitializationData()
  // The user comes from the outline's reply, since the account's record has none here; the theme
  // is in both, and the account's "dark" wins.
  expect(data).toMatchObject({
    user: { id: 1 },
    settings: { theme: "dark" },
    globals: [["COHORT", "x"]],
    fetchedWithClientVersion: 21,
    projectTreeData: { clientId: "client1" },
  })
  expect(asked).toEqual(["/get_user_data/", "/get_initialization_data?client_version=newest&client_version_v2=28"])
})

test("a page of a shared list names it in every request", async () => {
  pageGlobals.PROJECT_TREE_DATA_URL_PARAMS = { share_id: "a b" }
  await fetchInitializationData()
  // Put back before the assertion, because `afterEach` doesn't reset it and a failing check would
  // leave it set for later tests.
  pageGlobals.PROJECT_TREE_DATA_URL_PARAMS = undefined
  expect(asked).toEqual([
    "/get_user_data/?share_id=a+b",
    "/get_initialization_data?share_id=a+b&client_version=newest&client_version_v2=28",
  ])
})

test.each([
  { name: "no account data", answer: 404, result: null },
  { name: "a refusal whose text only mentions 404", answer: 500, result: HTTPError },
  { name: "no connection", answer: new TypeError("offline"), result: NetworkError },
  { name: "an empty reply", answer: null, result: Error },
])("without insisting, $name ends the request at once", async ({ answer, result }) => {
  answers["/get_user_data/"] = [answer]
  // A rejection becomes a plain value here, so errors and null go through the same checks.
  const outcome = await fetchUserData().catch(error => error)
  if (result) expect(outcome).toBeInstanceOf(result)
  else expect(outcome).toBeNull()
  expect(asked).toHaveLength(1)
})

test("with insisting, failures are waited out: 5, 10 and 20 seconds", async () => {
  answers["/get_user_data/"] = [new TypeError("offline"), 500, null, { user: { id: 5 } }]
  const data = fetchUserData(true)
  const counts: number[] = []
  // The clock stands at 4,999, 5,000, 15,000, 34,999 and 35,000 ms after these steps. The requests
  // fall at 0, 5,000, 15,000 and 35,000, which gives the counts 1, 2, 3, 3 and 4. The null reply
  // is waited out like a failure.
  for (const wait of [4_999, 1, 10_000, 19_999, 1]) {
    await vi.advanceTimersByTimeAsync(wait)
    counts.push(asked.length)
  }
  expect(counts).toEqual([1, 2, 3, 3, 4])
  expect(await data).toEqual({ user: { id: 5 } })
})

test("trees that come apart are nested by parent and place; when that fails the whole is asked for", async () => {
  // This feature makes the trees come by requests of their own. The single answer below serves the
  // main tree and the shared list alike.
  answers["/get_user_data/"] = [{ settings: { features: { cache_tree_requests: true } } }]
  answers["/get_tree_data/"] = [
    {
      items: [
        { id: "child", nm: "b", prnt: "late", pr: 1 },
        { id: "late", nm: "a", pr: 3, no: "", cp: 7 },
        { id: "first", nm: "c", pr: 2 },
      ],
      most_recent_operation_transaction_id: "12",
      shared_projects: { first: { share_id: "x" } },
    },
  ]
  const { mainProjectTreeInfo, auxiliaryProjectTreeInfos } = (await fetchInitializationData()).projectTreeData
  expect(mainProjectTreeInfo).toMatchObject({ initialMostRecentOperationTransactionId: "12" })
  // "first" (2) precedes "late" (3) although it arrived after it, and "child" finds its parent
  // although it came earlier. The parent, the place and the empty `no` are gone from the result.
  expect(mainProjectTreeInfo.rootProjectChildren).toEqual([
    { id: "first", nm: "c", ch: [], shared: { share_id: "x" } },
    { id: "late", nm: "a", cp: 7, ch: [{ id: "child", nm: "b", ch: [] }] },
  ])
  // The first item of a shared list is its root.
  expect(auxiliaryProjectTreeInfos[0]!.rootProjectChildren).toEqual([])

  answers["/get_tree_data/"] = [500]
  // Two different replies tell the requests apart: the item "whole" can come only from a second
  // one, made after the trees have failed.
  answers["/get_initialization_data"] = [frame(), frame([{ id: "whole" }])]
  const whole = await fetchInitializationData()
  expect(whole.projectTreeData.mainProjectTreeInfo.rootProjectChildren).toEqual([{ id: "whole" }])
})

test("fresh data is kept as it came, however the page changes it next", async () => {
  disk.values.set("user", { id: 1, fullName: "Old" })
  const data = await fetchInitializationData()
  await applySnapshotRule(data)
  // These changes come after the snapshot was written, and must not reach it through shared
  // objects.
  data.projectTreeData.mainProjectTreeInfo.rootProjectChildren.push({ id: "made into an item" })
  data.user = undefined
  expect(await readSnapshot()).toMatchObject({
    writtenAt: 100 * DAY,
    data: { user: { id: 1 }, projectTreeData: { mainProjectTreeInfo: { rootProjectChildren: [] } } },
  })
  // `toMatchObject` would let a leftover `fullName` pass; this exact comparison shows that the old
  // user was replaced, not merged.
  expect((await readSnapshot())!.data.user).toEqual({ id: 1 })
})

// Exactly 30 days still counts as young, one millisecond more as old. Offline, the time stays at
// day 69 rather than being renewed, as nothing fresh has arrived.
test.each([
  { name: "a young snapshot is used", age: 30 * DAY, online: true, requests: 0, fresh: false, time: 70 * DAY },
  { name: "an old one is replaced", age: 30 * DAY + 1, online: true, requests: 2, fresh: true, time: 100 * DAY },
  { name: "offline, an old one is used", age: 31 * DAY, online: false, requests: 1, fresh: false, time: 69 * DAY },
])("$name", async ({ age, online, requests, fresh, time }) => {
  if (!online) answers["/get_user_data/"] = [new TypeError("offline")]
  const stored = { ...frame([{ id: "stored" }]) } as any
  disk.values.set(SNAPSHOT_KEY, stored).set(SNAPSHOT_TIME_KEY, 100 * DAY - age)
  const { data, writtenAt } = (await readSnapshot())!
  const used = await applySnapshotRule(data, writtenAt)
  expect(used.projectTreeData.mainProjectTreeInfo.rootProjectChildren).toEqual(fresh ? [] : [{ id: "stored" }])
  expect(asked).toHaveLength(requests)
  expect(disk.values.get(SNAPSHOT_TIME_KEY)).toBe(time)
})

test.each([
  { isKnown: true, left: [] },
  { isKnown: false, left: [{ id: "stored" }] },
])(
  "an old snapshot gives way to another account's data if its own is known to the service: $isKnown",
  async ({ isKnown, left }) => {
    // The id is the same in both records, so the joining date alone marks them as different
    // accounts.
    const stored = { ...frame([{ id: "stored" }]), user: { id: 1, dateJoined: "2020" } }
    disk.values.set(SNAPSHOT_KEY, stored).set(SNAPSHOT_TIME_KEY, -1)
    answers["/get_user_data/"] = [{ user: { id: 1, dateJoined: "2021" } }]
    answers["/api/auth/known"] = [{ isKnown }]
    const { data, writtenAt } = (await readSnapshot())!
    const used = await applySnapshotRule(data, writtenAt)
    expect(used.projectTreeData.mainProjectTreeInfo.rootProjectChildren).toEqual(left)
  },
)

test("an old snapshot doesn't wait long for a network that never answers, and a changed account makes it old", async () => {
  disk.values.set(SNAPSHOT_KEY, JSON.stringify(frame([{ id: "stored" }]))).set(SNAPSHOT_TIME_KEY, 100 * DAY)
  // The snapshot was written just now, so without this call it would be young and used without a
  // request.
  await invalidateInitializationData()
  vi.stubGlobal("fetch", () => new Promise(() => {}))
  const { data, writtenAt } = (await readSnapshot())!
  const start = applySnapshotRule(data, writtenAt)
  // The clock must move before `start` is awaited: the request never settles, so only a timer can
  // end the wait.
  await vi.advanceTimersByTimeAsync(15_000)
  expect((await start).projectTreeData.mainProjectTreeInfo.rootProjectChildren).toEqual([{ id: "stored" }])
})

test.each([
  { name: "a changed account keeps the outline", marks: [false], left: [{ id: "stored" }] },
  { name: "a start that failed, and was tried again, gives it up", marks: [true, false], left: [] },
])("when the service has gone back to an older copy, $name", async ({ marks, left }) => {
  disk.values.set(SNAPSHOT_KEY, frame([{ id: "stored" }])).set(SNAPSHOT_TIME_KEY, 100 * DAY)
  // The page has noted transaction 1, while the outline from `frame()` carries no transaction
  // number.
  localStore.write("userstorage.tree.main.mostRecentOperationTransactionId", '"1"')
  // In the second case the plain mark comes last, and must not cancel the damage noted before it.
  for (const isDamaged of marks) await invalidateInitializationData(isDamaged)
  const { data, writtenAt } = (await readSnapshot())!
  const used = await applySnapshotRule(data, writtenAt)
  expect(used.projectTreeData.mainProjectTreeInfo.rootProjectChildren).toEqual(left)
})
