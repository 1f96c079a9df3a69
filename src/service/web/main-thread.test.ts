/*
 * Checks how MainThread divides one thread among accounts while the clock stands still, so that
 * only the charges for each request and the turns of the event loop decide the order. Most tests
 * first let one account run into debt, then watch what it and others get.
 */
import { setImmediate as letOthersRun } from "node:timers/promises"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { MainThread } from "./main-thread"

// A slow machine changes nothing: no time passes.
beforeEach(() => void vi.useFakeTimers({ toFake: ["performance"] }))
afterEach(() => void vi.useRealTimers())

const requests = 1000

/** Eve asks for very much, and each request comes by itself. */
async function flood(thread: MainThread) {
  // Each request costs at least 1 ms and is charged fourfold, so 25 of them bring the debt to 100
  // ms and the 26th is the first to queue.
  const answered: string[] = []
  const all: unknown[] = []
  for (let request = 0; request < requests; request++) {
    all.push(thread.run("eve", () => answered.push("eve")))
    // The charge is made in a tick, and this lets it land before the next request. The loop itself
    // doesn't turn, so nothing queued is served meanwhile.
    await new Promise(process.nextTick)
  }
  return { answered, all }
}

test("whoever asks for much waits for himself, and others are answered at once", async () => {
  const thread = new MainThread()
  const { answered, all } = await flood(thread)
  expect(answered.length).toBeLessThan(requests / 2)
  expect(thread.run("ann", () => "hers")).toBe("hers")

  // The first turn only brings the serving loop past its initial wait. After that, each turn
  // starts at most one queued request.
  await letOthersRun()
  await letOthersRun()
  const before = answered.length
  await letOthersRun()
  expect(answered.length - before).toBeLessThanOrEqual(1)
  await Promise.all(all)
  expect(answered).toHaveLength(requests)
})

test("while others still come in, who has had much waits, and then goes on", async () => {
  const thread = new MainThread()
  const { answered, all } = await flood(thread)
  const before = answered.length
  // An arrival before each turn makes the loop pass over Eve, whose debt can't run out on a
  // stopped clock. Once arrivals end, her queue empties all the same.
  for (let visitor = 0; visitor < 50; visitor++) {
    thread.noteArrival()
    await letOthersRun()
  }
  expect(answered).toHaveLength(before)
  await Promise.all(all)
})

test("the parts of a long work take turns with those of others, and a failure holds up nobody", async () => {
  const thread = new MainThread()
  const order: string[] = []
  const work = async (who: string) => {
    for (let part = 1; part <= 3; part++) {
      await thread.pause(who)
      order.push(`${who}${part}`)
    }
  }
  const failing = thread.run("ann", async () => {
    await thread.pause("ann")
    throw new Error("no")
  })
  await Promise.all([expect(failing).rejects.toThrow("no"), work("ann"), work("bob"), work("ann")])
  // Three works of three parts make nine, and the failed run adds none. Ann's charges add up over
  // all her work, so Bob's parts overtake hers.
  expect(order).toHaveLength(9)
  expect(order.indexOf("bob3")).toBeLessThan(order.lastIndexOf("ann3"))
})

test("work behind a promise that is ready counts, also when a request's event has called for it", async () => {
  const thread = new MainThread()
  const work = async () => {
    // Time moves on only in a later microtask. A charge taken when `run` returns would miss that
    // second, and Eve's next request wouldn't have to wait.
    await null
    await null
    vi.advanceTimersByTime(1000)
  }
  await new Promise<void>(resolve => setImmediate(() => resolve(thread.run("eve", work))))
  await letOthersRun()
  expect(thread.run("ann", () => "at once")).toBe("at once")
  expect(thread.run("eve", () => "at once")).toBeInstanceOf(Promise)
})
