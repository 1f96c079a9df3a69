/*
 * Checks the storage layers from the bottom up, with a fake IndexedDB in place of the browser's.
 * The first group runs the same tests against the database store and the memory store, so that one
 * can stand in for the other. The second covers pages that expect different database versions, and
 * the third the synchronous adapter, mostly over a memory store whose transactions are spied on.
 * There, awaiting settled() makes the adapter write without waiting for an idle moment.
 */
import { fakeLocalStorage } from "../../testing/fake-local-storage"
import "fake-indexeddb/auto"
import { IDBFactory } from "fake-indexeddb"
import { openDB } from "idb"
import { beforeEach, describe, expect, test, vi } from "vitest"
import { openDatabaseStores } from "./database-store"
import type { KeyValueStore } from "./key-value-store"
import { keepLastChanges, takeBackLastChanges } from "./last-changes"
import { LocalStorageAdapter } from "./local-storage-adapter"
import { MemoryStore } from "./memory-store"

describe.each<{ name: string; open: () => Promise<KeyValueStore> }>([
  { name: "in the browser's database", open: async () => (await openDatabaseStores()).localStorage },
  { name: "in memory", open: async () => new MemoryStore() },
])("a store $name", ({ open }) => {
  let store: KeyValueStore
  beforeEach(async () => {
    // A new factory has no databases, so nothing leaks from one test into the next. It must be in
    // place before the store opens.
    globalThis.indexedDB = new IDBFactory()
    store = await open()
  })

  test("keeps copies of values, also under an existing key, and reads null for a missing one", async () => {
    const record = { list: [1, 2] }
    await store.setItem("a", { old: true })
    await store.setItem("a", record)
    // Changing the record after the write shows that the store holds a copy: the 3 must not turn
    // up in it.
    record.list.push(3)
    expect(await store.getItem("a")).toEqual({ list: [1, 2] })
    expect(await store.getItem("b")).toBeNull()
    await store.removeItem("a")
    expect(await store.keys()).toEqual([])
  })

  test("applies a transaction in its order, or nothing of it", async () => {
    await store.runInTransaction([
      ["set", "a", 1],
      ["remove", "a"],
      ["set", "b", 1],
      ["set", "b", 2],
    ])
    // A function can't be cloned. The memory store fails while copying, before it changes
    // anything; the database store aborts the transaction in which b was already put. Either way b
    // stays 2.
    await expect(
      store.runInTransaction([
        ["set", "b", 3],
        ["set", "c", () => {}],
      ]),
    ).rejects.toThrow()
    const entries: unknown[] = []
    await store.iterate((value, key, count) => {
      entries.push([key, value, count])
    })
    expect(entries).toEqual([["b", 2, 1]])
  })

  test("stops visiting at the first answer, and is empty after clear", async () => {
    await store.setItem("a", 1)
    await store.setItem("b", 2)
    // Whatever is not undefined ends the walk, so b is never visited.
    const visit = vi.fn(() => "enough")
    await store.iterate(visit)
    expect(visit).toHaveBeenCalledTimes(1)
    await store.clear()
    expect(await store.keys()).toEqual([])
  })
})

describe("the browser's database", () => {
  beforeEach(() => {
    globalThis.indexedDB = new IDBFactory()
  })

  test("gives a newer page room for its store, and both go on with what is there", async () => {
    const onNewerPage = vi.fn()
    const older = await openDatabaseStores(onNewerPage)
    await older.localStorage.setItem("unsent", 1)
    // Asking for version 5 makes the older page close its connection, without which this upgrade
    // would wait.
    const newer = await openDB("plorin", 5, { upgrade: database => void database.createObjectStore("new") })
    expect(onNewerPage).toHaveBeenCalledOnce()
    newer.close()
    // The older page connects again at this use. It names no version, so it gets version 5 as it
    // is, with its own stores still there.
    await older.localStorage.setItem("later", 2)
    const { localStorage } = await openDatabaseStores()
    expect([await localStorage.getItem("unsent"), await localStorage.getItem("later")]).toEqual([1, 2])
  })

  test("gets the stores that it lacks, and keeps the others as they are", async () => {
    // Version 1 holds one of the three stores. Opening finds the others missing, closes, and opens
    // again as version 2, which creates just those two.
    const former = await openDB("plorin", 1, { upgrade: database => void database.createObjectStore("localStorage") })
    await former.put("localStorage", 1, "unsent")
    // Left open, this connection would hold up the upgrade to version 2.
    former.close()
    const { localStorage, otherData } = await openDatabaseStores()
    await otherData.setItem("a", 2)
    expect([await localStorage.getItem("unsent"), await otherData.getItem("a")]).toEqual([1, 2])
  })
})

describe("the synchronous store over it", () => {
  const open = async (store = new MemoryStore()) => {
    const transactions = vi.spyOn(store, "runInTransaction")
    const problems: unknown[] = []
    const adapter = await LocalStorageAdapter.load(store, error => problems.push(error))
    return { store, adapter, transactions, problems }
  }

  test("answers from memory at once and writes one turn's changes as one", async () => {
    const { store, adapter, transactions } = await open()
    adapter.setItem("a", "1")
    adapter.setItem("a", "2")
    adapter.setItem("b", "1")
    adapter.removeItem("missing")
    // key(0) takes the list of keys that key(1) and key(2) then read, so the order of these calls
    // matters.
    expect([adapter.getItem("a"), adapter.length, adapter.key(0), adapter.key(1), adapter.key(2)]).toEqual([
      "2",
      2,
      "a",
      "b",
      null,
    ])
    await adapter.settled()
    // Both values of a fall under one pending entry, and removing a missing key adds none.
    expect(transactions).toHaveBeenCalledTimes(1)
    expect((await open(store)).adapter.getItem("a")).toBe("2")
  })

  test("closes a transaction whose action throws, and nested ones join", async () => {
    const { store, adapter, transactions } = await open()
    const failing = () =>
      adapter.runInTransaction(() => {
        adapter.setItem("a", "1")
        adapter.runInTransaction(() => adapter.setItem("b", "1"))
        throw new Error("broken")
      })
    expect(failing).toThrow("broken")
    await adapter.settled()
    // The inner call hands over nothing by itself, and what was set before the error is still
    // written.
    expect(transactions).toHaveBeenCalledExactlyOnceWith([
      ["set", "a", "1"],
      ["set", "b", "1"],
    ])
    adapter.setItem("c", "1")
    await adapter.settled()
    expect(await store.keys()).toEqual(["a", "b", "c"])
  })

  test("tells of a write that fails twice, and the next one brings it along", async () => {
    const { store, adapter, transactions, problems } = await open()
    // The first failure is retried at once and not reported. The second is reported, and the
    // changes stay pending for a later attempt.
    transactions.mockRejectedValueOnce(new Error("broken off")).mockRejectedValueOnce(new Error("full"))
    adapter.setItem("a", "1")
    adapter.setItem("b", "1")
    await adapter.settled()
    expect(problems).toEqual([new Error("full")])
    expect(await store.keys()).toEqual([])

    // The pending a=1, b=1 become a=1, b=2, and both go out in one write.
    adapter.setItem("b", "2")
    await adapter.settled()
    expect([await store.getItem("a"), await store.getItem("b")]).toEqual(["1", "2"])
  })

  test("a write that is broken off is made again at once, without what has changed meanwhile", async () => {
    const { store, adapter, transactions, problems } = await open()
    // These changes arrive while the first write is under way. Merged over the failed ones, they
    // give a=new, b removed and c=old for the second attempt.
    transactions.mockImplementationOnce(async () => {
      adapter.setItem("a", "new")
      adapter.removeItem("b")
      throw new Error("broken off")
    })
    adapter.setItem("a", "old")
    adapter.setItem("b", "old")
    adapter.setItem("c", "old")
    await adapter.settled()
    expect([await store.getItem("a"), await store.getItem("b"), await store.getItem("c")]).toEqual(["new", null, "old"])
    expect(problems).toEqual([])
  })

  test("tells when removed keys are off the disk", async () => {
    const { store, adapter } = await open()
    adapter.setItem("a", "1")
    await adapter.settled()
    await new Promise<void>(done => adapter.bulkRemove(["a", "b"], done))
    expect([await store.keys(), adapter.length]).toEqual([[], 0])
  })

  test("a write that gets no answer because the site's data are being cleared is made again", async () => {
    const { localStorage: store } = await openDatabaseStores()
    const adapter = await LocalStorageAdapter.load(store, vi.fn())
    // Only the first write hangs; later calls reach the real store.
    const write = vi.spyOn(store, "runInTransaction").mockReturnValueOnce(new Promise(() => {}))
    adapter.setItem("a", "1")
    await vi.waitFor(() => expect(write).toHaveBeenCalled())
    // This lets go of the hanging write, for which settled() would otherwise wait forever, and
    // queues everything in memory again.
    adapter.writeAnew()
    adapter.setItem("b", "2")
    await adapter.settled()
    expect([await store.getItem("a"), await store.getItem("b")]).toEqual(["1", "2"])
  })

  test("what a closing page couldn't write any more comes back once", async () => {
    vi.stubGlobal("localStorage", fakeLocalStorage())
    const { store, adapter, transactions } = await open()
    adapter.setItem("a", "old")
    await adapter.settled()
    transactions.mockImplementation(() => new Promise(() => {}))
    adapter.setItem("a", "new")
    await Promise.resolve()
    adapter.removeItem("a")
    adapter.setItem("b", "last")
    // For each key the latest change counts, so a is kept as removed, not as "new", and b as
    // "last".
    keepLastChanges(adapter)

    transactions.mockRestore()
    const kept = localStorage.getItem("lastChanges")!
    const next = await open(store)
    await takeBackLastChanges(next.adapter)
    expect([next.adapter.getItem("a"), await store.getItem("b"), localStorage.getItem("lastChanges")]).toEqual([
      null,
      "last",
      null,
    ])
    next.adapter.setItem("b", "newer")
    // The same record turns up again. Its id is already noted in the store, so its changes are
    // skipped and b stays "newer".
    localStorage.setItem("lastChanges", kept)
    await takeBackLastChanges(next.adapter)
    expect(next.adapter.getItem("b")).toBe("newer")
    vi.unstubAllGlobals()
  })

  test("what a closing page still wrote isn't undone by what it kept before", async () => {
    vi.stubGlobal("localStorage", fakeLocalStorage())
    const { store, adapter } = await open()
    adapter.setItem("waiting", "edit")
    keepLastChanges(adapter)
    // The record first holds waiting=edit. This transaction replaces it with waiting removed and
    // sent=edit before it is written; the old record would bring waiting back beside sent.
    adapter.runInTransaction(() => {
      adapter.removeItem("waiting")
      adapter.setItem("sent", "edit")
    })
    await adapter.settled()

    const next = await open(store)
    await takeBackLastChanges(next.adapter)
    expect([next.adapter.getItem("waiting"), next.adapter.getItem("sent")]).toEqual([null, "edit"])
    vi.unstubAllGlobals()
  })
})
