/*
 * Runs the persistent queues and values against an in-memory disk, mostly by writing, restarting
 * and constructing the same names again. What a second instance finds can then only have come from
 * storage. Some tests look at the stored keys or spy on writes instead, because the chunk layout
 * and the number of writes matter as much as the content. Each test starts with an empty disk and
 * full offline switched on.
 */
import { compressToUTF16 } from "lz-string"
import { beforeEach, expect, test, vi } from "vitest"
import { localStore } from "../../org/storage/local-store"
import { MemoryStore } from "../../org/storage/memory-store"
import { initPersistentStores } from "../../org/storage/persistent-stores"
import { OperationQueue, OperationTransactionQueue } from "../operations/operation-queues"
import type { Operation } from "../operations/types"
import { InitializationError } from "./initialization-error"
import { PersistentQueue } from "./persistent-queue"
import { PersistentDict, PersistentValue } from "./persistent-value"

let disk: MemoryStore

/** Opens the page anew over what is on disk. */
async function restart() {
  // Pending writes must be on the disk before the stores are set up again, or the new start would
  // miss them.
  await localStore.settled()
  // One disk serves as all three stores, and the same object is passed again at each restart: that
  // is what makes the data survive.
  await initPersistentStores(async () => ({ initializationData: disk, localStorage: disk, otherData: disk }))
  await localStore.init()
}

beforeEach(async () => {
  vi.stubGlobal("FULL_OFFLINE_ENABLED", true)
  disk = new MemoryStore()
  await restart()
})

/**
 * The upper end is left out: numbers(20, 23) gives 20, 21 and 22.
 */
const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, place) => from + place)

/**
 * Collects the stored keys of one queue with the common prefix cut off. The name is type and queue
 * name, such as "t.q", since the namespace is already in the prefix.
 */
function stored(name: string) {
  const prefix = `userstorage.tree.main.${name}.`
  return Object.fromEntries(
    localStore
      .keys()
      .filter(key => key.startsWith(prefix))
      .map(key => [key.slice(prefix.length), localStore.read(key)]),
  )
}

test("a queue is stored in chunks of ten, and an append rewrites only the last one", async () => {
  const queue = new PersistentQueue<number>("tree.main", "q", "t")
  queue.appendList(numbers(0, 23))
  expect(stored("t.q")).toEqual({
    length: "23",
    num_chunks: "3",
    "chunk.0": JSON.stringify(numbers(0, 10)),
    "chunk.1": JSON.stringify(numbers(10, 20)),
    "chunk.2": JSON.stringify(numbers(20, 23)),
  })

  const write = vi.spyOn(localStore, "write")
  queue.appendList(numbers(23, 31))
  // The last chunk held 20 to 22 and wasn't full, so it is rewritten with 20 to 29, and 30 opens
  // chunk.3. The two full chunks before it are not touched.
  expect(write.mock.calls.map(([key]) => key.split(".t.q.")[1])).toEqual(["chunk.2", "chunk.3", "num_chunks", "length"])
  write.mockRestore()

  await restart()
  expect(new PersistentQueue("tree.main", "q", "t").getList()).toEqual(numbers(0, 31))
  queue.clear()
  // An empty list has no chunks, so the four that were stored are removed, going by the old
  // num_chunks.
  expect(stored("t.q")).toEqual({ length: "0", num_chunks: "0" })
})

test("thousands of entries that come together take few writes, and one after them takes its own", async () => {
  const queue = new PersistentQueue<number>("tree.main", "q", "t")
  const write = vi.spyOn(localStore, "write")
  queue.appendList(numbers(0, 5000))
  // From 100 entries on, only the size limits a chunk. The numbers 0 to 4999 have 18,890 digits,
  // less than 20,000, so one chunk takes them all; num_chunks and length are the other two writes.
  expect(write.mock.calls.length).toBeLessThan(10)
  write.mockClear()
  queue.append(5000)
  // That chunk counts as full, so the new entry goes into a chunk of its own, "[5000]".
  expect(Math.max(...write.mock.calls.map(([, text]) => text.length))).toBeLessThan(100)
  write.mockRestore()
  await restart()
  expect(new PersistentQueue("tree.main", "q", "t").getList()).toEqual(numbers(0, 5001))
})

test("a large entry is written once, whatever follows it", async () => {
  const queue = new PersistentQueue<string>("tree.main", "q", "t")
  const large = "x".repeat(100_000)
  // The size is checked before an entry is added, so "a" and the large entry share chunk.0, which
  // is then full by size although it has only two entries.
  queue.appendList(["a", large])
  const write = vi.spyOn(localStore, "write")
  for (const entry of ["b", "c"]) queue.append(entry)
  expect(write.mock.calls.filter(([, text]) => text.length > 1000)).toEqual([])
  write.mockRestore()

  await restart()
  const next = new PersistentQueue<string>("tree.main", "q", "t")
  // After a restart the fullness is worked out from the length of the stored text. If that were
  // lost, this append would write the large entry again.
  next.append("d")
  await restart()
  expect(new PersistentQueue("tree.main", "q", "t").getList()).toEqual(["a", large, "b", "c", "d"])
})

test("chunks that an older page packed are read and continued", async () => {
  const write = (key: string, text: string) => localStore.write(`userstorage.tree.main.t.q.${key}`, text)
  // The leading star marks a packed chunk. With ten entries chunk.0 is full and stays packed;
  // chunk.1 has one, so the append rewrites it as plain "[10,11]".
  write("chunk.0", `*${compressToUTF16(JSON.stringify(numbers(0, 10)))}`)
  write("chunk.1", `*${compressToUTF16("[10]")}`)
  write("num_chunks", "2")
  write("length", "11")
  new PersistentQueue<number>("tree.main", "q", "t").append(11)
  await restart()
  expect(new PersistentQueue("tree.main", "q", "t").getList()).toEqual(numbers(0, 12))
})

test("a list that was handed over outlives the clearing of its first queue", async () => {
  const pending = new PersistentQueue<number>("tree.main", "pending", "t")
  const inFlight = new PersistentQueue<number>("tree.main", "in-flight", "t")
  pending.appendList([1, 2])
  // Both queues now hold the same array. Clearing the first must therefore give it a new one;
  // emptying the array would lose 1 and 2 from the second queue as well.
  pending.copyTo(inFlight)
  pending.clear()
  pending.append(3)
  expect(inFlight.getList()).toEqual([1, 2])
  inFlight.prependTo(pending)
  await restart()
  expect(new PersistentQueue("tree.main", "pending", "t").getList()).toEqual([1, 2, 3])
})

test.each([
  { name: "a missing number of chunks", key: "num_chunks", text: null },
  { name: "an unreadable number of chunks", key: "num_chunks", text: "x" },
  { name: "a missing chunk", key: "chunk.1", text: null },
  { name: "an unreadable chunk", key: "chunk.0", text: "*?" },
])("$name can't be started from", ({ key, text }) => {
  // Twelve entries make two chunks, so each key in the table exists before it is damaged.
  new PersistentQueue<number>("tree.main", "q", "t").appendList(numbers(0, 12))
  const full = `userstorage.tree.main.t.q.${key}`
  if (text === null) localStore.remove(full)
  else localStore.write(full, text)
  // The length key is still there, so the constructor takes the queue for stored and reads it.
  // Without that key it would begin an empty list.
  expect(() => new PersistentQueue("tree.main", "q", "t")).toThrow(InitializationError)
})

test("typing on in one item stays one operation, also where that one has filled its stored chunk", async () => {
  const edit = (projectid: string, name: string, previous_name = ""): Operation => ({
    type: "edit",
    data: { projectid, name },
    client_timestamp: 1,
    undo_data: { previous_name },
  })
  const queue = new OperationQueue("tree.main", "pending")
  // Nine edits of other items, so that the first edit of "a" is the tenth entry and fills the
  // chunk.
  const others = numbers(1, 10).map(place => edit(`i${place}`, "x"))
  queue.appendList(others)
  queue.append(edit("a", "m"))
  queue.append(edit("a", "mi", "m"))
  await restart()
  // The merged edit keeps the empty previous_name of the first one, so an undo goes back to before
  // the burst.
  expect(new OperationQueue("tree.main", "pending").getList()).toEqual([...others, edit("a", "mi")])
})

test("transactions are dropped up to an id", () => {
  const queue = new OperationTransactionQueue("tree.main", "server-run")
  queue.appendList([5, 6, 7].map(id => ({ id, ops: [], client_timestamp: 0 })))
  // No id is as low as 4, so nothing is dropped. With 6 the last match is at index 1, which makes
  // two.
  expect(queue.garbageCollectPastOperationTransactions(4)).toBe(0)
  expect(queue.garbageCollectPastOperationTransactions(6)).toBe(2)
  expect(queue.getMostRecentOperationTransactionId()).toBe(7)
})

test("values and dictionaries are read back, and an unreadable one can't be started from", async () => {
  new PersistentValue<string | null>("pushpoll", "currentId", null).setValue("abc")
  new PersistentDict<boolean>("tree.main", "delta").setMulti({ a: true })
  await restart()
  expect(new PersistentValue("pushpoll", "currentId", null).getValue()).toBe("abc")
  expect(new PersistentDict("tree.main", "delta").getDict()).toEqual({ a: true })
  // Cut off JSON: the key is present, so the constructor tries to parse it and must not fall back
  // to the initial value.
  localStore.write("userstorage.pushpoll.currentId", "{")
  expect(() => new PersistentValue("pushpoll", "currentId", null)).toThrow(InitializationError)
})

test("without full offline nothing touches the storage", () => {
  vi.stubGlobal("FULL_OFFLINE_ENABLED", false)
  const queue = new PersistentQueue<number>("tree.main", "q", "t")
  queue.append(1)
  new PersistentValue("tree.main", "v", 1).setValue(2)
  // The queue still works in memory; only the storage stays empty.
  expect([queue.getList(), localStore.keys()]).toEqual([[1], []])
})
