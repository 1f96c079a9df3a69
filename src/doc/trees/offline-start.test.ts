/*
 * Starts the outline from storage alone, again and again, to check what survives a reload. A
 * stored base stands at transaction 5; transactions that the service has run, unsent operations
 * and expanded states lie beside it and are replayed over it. Each test changes a tree or its
 * queues, calls `start` again and looks at the new tree. The two memory stores live through a
 * whole test, which is what makes a second start a reload.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { search } from "../../org/ports/search"
import { localStore } from "../../org/storage/local-store"
import { MemoryStore } from "../../org/storage/memory-store"
import { initPersistentStores } from "../../org/storage/persistent-stores"
import { toJson } from "../../org/util/to-json"
import { readRecords, show } from "../../testing/outline"
import { getMainProjectTree, getProjectTrees, PROJECT_TREES } from "../lookups/open-trees"
import type { InitializationData } from "../model/initialization-data"
import type { ProjectTreeInfo } from "../model/item-record"
import { beginPushAndPoll } from "../sync/exchange/tree-exchange"
import { initializeProjectTrees } from "./build-trees"
import type { ProjectTree } from "./project-tree"

/**
 * Takes what the trees keep while the page runs, such as their queues; the outline itself is in
 * `base`.
 */
let disk: MemoryStore
let base: MemoryStore

beforeEach(async () => {
  // Without this flag `postInit` skips the replay of the queues.
  vi.stubGlobal("FULL_OFFLINE_ENABLED", true)
  disk = new MemoryStore()
  base = new MemoryStore()
  await store({
    rootProjectMetadata: { css: "x" },
    projectTreeData: {
      clientId: "c",
      mainProjectTreeInfo: info("a(b) c", { serverExpandedProjectsList: ["a", "b"] }),
      auxiliaryProjectTreeInfos: [
        info("x", { rootProject: { id: "s", nm: "list" }, shareId: "S", shareType: "email" }),
      ],
    },
  })
})

const store = (data: object) => base.setItem("initializationData", toJson(data))
const stored = async (): Promise<InitializationData> => JSON.parse(await base.getItem("initializationData"))

function info(outline: string, more: Partial<ProjectTreeInfo>): ProjectTreeInfo {
  return {
    rootProject: null,
    rootProjectChildren: readRecords(outline),
    initialMostRecentOperationTransactionId: "5",
    initialPollingIntervalInMs: 1000,
    serverExpandedProjectsList: [],
    isReadOnly: false,
    ownerId: 1,
    dateJoinedTimestampInSeconds: 1_700_000_000,
    shareType: null,
    ...more,
  }
}

/** A start without the service, from what is on disk. */
async function start(): Promise<ProjectTree> {
  // What the former tree wrote has to be on the disk before it is read again.
  await localStore.settled()
  await initPersistentStores(async () => ({ initializationData: base, localStorage: disk, otherData: disk }))
  await localStore.init()
  PROJECT_TREES.clear()
  const data = await stored()
  const { mainProjectTreeInfo, auxiliaryProjectTreeInfos } = data.projectTreeData
  initializeProjectTrees(1, mainProjectTreeInfo, auxiliaryProjectTreeInfos, data)
  return getMainProjectTree()
}

/**
 * One creation per transaction, named by its id: from 6, two of them make new6 and new7. The high
 * priority puts each at the end of the root's list.
 */
const transactions = (from: number, count: number, name: string) =>
  Array.from({ length: count }, (_, place) => ({
    id: from + place,
    client_timestamp: 100,
    ops: [
      {
        type: "create" as const,
        data: { projectid: `${name}${from + place}`, parentid: "None", priority: 9999 },
        client_timestamp: 1,
      },
    ],
  }))

test("the outline comes back as the user left it, unsent changes on top", async () => {
  let tree = await start()
  tree.serverRunOperationTransactionQueue.appendList(transactions(6, 1, "new"))
  tree.mostRecentOperationTransactionId = "6"
  tree.applyLocalEdit(tree.getItemById("c")!, "sending", null, [], [])
  // Splits the two changes: the edit made before is in flight, the move made after it stays
  // pending. That gives the one and one expected below.
  beginPushAndPoll(tree)
  tree.applyLocalMove(tree.getItemById("c")!, tree.getItemById("a")!, 0)

  tree = await start()
  expect([show(tree), tree.getItemById("c")!.name]).toEqual(["a(c b) new6", "sending"])
  expect([tree.getInFlightOperationList().length, tree.getPendingOperationList().length]).toEqual([1, 1])
  expect([tree.mostRecentOperationTransactionId, tree.rootProject.metadata.toJSON().css]).toEqual(["6", "x"])
})

test("a newer base drops what it holds already", async () => {
  const tree = await start()
  tree.serverRunOperationTransactionQueue.appendList(transactions(6, 2, "new"))
  tree.mostRecentOperationTransactionId = "7"
  const data = await stored()
  // This base holds transaction 6 already, so only 7 may run. Running 6 as well would create new6
  // a second time.
  data.projectTreeData.mainProjectTreeInfo = info("a new6", { initialMostRecentOperationTransactionId: "6" })
  await store(data)
  expect(show(await start())).toBe("a new6 new7")
})

test("transactions that the stored outline can't be continued by aren't replayed over it", async () => {
  let tree = await start()
  tree.applyLocalEdit(tree.getItemById("c")!, "mine", null, [], [])
  // The page went on from a fresh copy, which didn't get onto the disk.
  tree.serverRunQueueStart = "9"
  // The queue now leads on from 9 while the base stands at 5, and 6 to 9 are nowhere. Replaying 10
  // would build on a state that isn't there, so the queue is dropped, but the user's own edit
  // stays.
  tree.serverRunOperationTransactionQueue.appendList(transactions(10, 1, "new"))
  tree.mostRecentOperationTransactionId = "10"

  tree = await start()
  expect([show(tree), tree.getItemById("c")!.name, tree.mostRecentOperationTransactionId]).toEqual([
    "a(b) c",
    "mine",
    "5",
  ])
  expect(tree.needsFreshCopy).toBe(true)
})

test("an item that came back after the outline was stored costs only itself", async () => {
  let tree = await start()
  // The base was stored without this item, so there is nothing to bring back. The transaction
  // after it still has to run, and a fresh copy is asked for.
  const back = {
    type: "undelete" as const,
    data: { projectid: "gone", parentid: "None", priority: 0 },
    client_timestamp: 1,
  }
  tree.serverRunOperationTransactionQueue.appendList([
    { id: 6, client_timestamp: 1, ops: [back] },
    ...transactions(7, 1, "new"),
  ])
  tree = await start()
  expect([show(tree), tree.needsFreshCopy]).toEqual(["a(b) c new7", true])
})

// The transactions of all trees count together: 600 + 400 = 1000 are still replayed at each start,
// one more has them written into the base.
test.each([
  { main: 600, shared: 400, isResaved: false },
  { main: 600, shared: 401, isResaved: true },
])("$main and $shared transactions: written into the base is $isResaved", async ({ main, shared, isResaved }) => {
  let tree = await start()
  tree.serverRunOperationTransactionQueue.appendList(transactions(6, main, "m"))
  getProjectTrees()[0]!.serverRunOperationTransactionQueue.appendList(transactions(6, shared, "s"))
  tree.applyLocalBulkCreateChildren(tree.getItemById("a")!, 0, [{ id: "unsent" }])
  const before = JSON.stringify(await stored())

  // Set after the first start, so that it only sees writes from the start under test.
  const write = vi.spyOn(base, "setItem")
  tree = await start()
  const outline = show(tree)
  expect(tree.getItemById("unsent")).toBeDefined()
  // What others change while the new base is written isn't in it.
  tree.serverRunOperationTransactionQueue.appendList(transactions(6 + main, 1, "late"))
  tree.mostRecentOperationTransactionId = String(6 + main)
  await Promise.all(write.mock.results.map(({ value }) => value))
  // Gives the code that waits for the write a turn to shorten the queues.
  await Promise.resolve()
  const lengths = getProjectTrees().map(each => each.serverRunOperationTransactionQueue.getLength())
  // The shared tree comes first. After a new base only the late transaction is left; otherwise
  // both queues keep everything.
  expect(lengths).toEqual(isResaved ? [0, 1] : [shared, main + 1])

  const data = await stored()
  expect(JSON.stringify(data) === before).toBe(!isResaved)
  expect(data.rootProjectMetadata).toEqual({ css: "x" })
  // The unsent creation isn't in the base: it will come back as a transaction of the service.
  expect(show(await start())).toBe(`${outline} late${6 + main}`)
})

test("an outline thousands of levels deep is written into the base too", async () => {
  const data = await stored()
  let list = data.projectTreeData.mainProjectTreeInfo.rootProjectChildren
  // `push` answers the new length, so the index is that of the record just added, and the next
  // round goes on inside it.
  for (let depth = 0; depth < 8000; depth++) list = list[list.push({ id: `d${depth}`, ch: [] }) - 1]!.ch!
  await store(data)
  ;(await start()).serverRunOperationTransactionQueue.appendList(transactions(6, 1001, "m"))
  const tree = await start()
  // The queue is emptied only once the new base is written, so this also waits for the write.
  await expect.poll(() => tree.serverRunOperationTransactionQueue.getLength()).toBe(0)
  expect((await start()).getItemById("d7999")).toBeDefined()
})

test("what the user expands here wins over the service's list, and travels to it", async () => {
  vi.useFakeTimers()
  let tree = await start()
  tree.setExpandedForProjectIdInQueue("a", false)
  // This second value for a isn't taken: the delta below still has the first, false.
  tree.setExpandedForProjectIdInQueue("a", true)
  tree.setExpandedForProjectIdInQueue("c", true)
  vi.runAllTimers()
  vi.useRealTimers()
  expect(tree.pendingExpandedProjectsDelta.getDict()).toEqual({ a: false, c: true })

  // During a search the plain change to b leaves no trace, while the one to c is kept under its
  // context, apart from c's own state.
  search.bind({ isSearchActive: () => true })
  tree.setExpandedForProjectIds(["b"], false)
  tree.setExpandedForProjectIds(["c"], false, ["left"])
  search.bind({ isSearchActive: () => false })
  expect(tree.pendingExpandedProjectsDelta.getDict()).toEqual({ a: false, c: true, left__c: false })

  tree = await start()
  // a and c follow the changes made here; b, never recorded, is open by the service's list.
  expect(["a", "b", "c"].map(id => tree.projectIdIsExpanded(id))).toEqual([false, true, true])
})

test("what is open comes back as the user left it, over the service's list", async () => {
  let tree = await start()
  for (const [id, expanded] of [
    ["a", false],
    ["c", true],
    ["a", true],
    ["a", false],
    ["b", true],
    ["b", false],
    ["c", false],
    ["c", true],
  ] as const) {
    tree.setExpandedForProjectIds([id], expanded)
  }
  const open = () => ["a", "b", "c"].filter(id => tree.projectIdIsExpanded(id)).join()
  expect(open()).toBe("c")
  tree = await start()
  expect(open()).toBe("c")
  // The delta holds the last state of each item, not the steps that led to it.
  expect(tree.pendingExpandedProjectsDelta.getDict()).toEqual({ a: false, b: false, c: true })
})
