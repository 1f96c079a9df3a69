/*
 * Checks which large bodies are ended when too much is held at once, and which are ended for
 * coming too slowly. The requests are imitated: a test says how many bytes have come, and
 * destroying a request just sets a flag that the test reads. Timers are faked, so that minutes of
 * waiting pass at once.
 */
import type { Context } from "hono"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { LargeBodies } from "./large-bodies"

const megabyte = 2 ** 20

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Begins to send a body that is answered when it has come whole, or was ended. */
function begin(bodies: LargeBodies, account: string, megabytes: number) {
  let end = () => {}
  const isOver = new Promise<void>(resolve => {
    end = resolve
  })
  const socket = { bytesRead: 0 }
  const incoming = { socket, complete: false, destroyed: false, destroy: () => void (incoming.destroyed = true) }
  // Whatever header is asked for, the answer is the declared length.
  const c = { env: { incoming }, req: { header: () => String(megabytes * megabyte) } } as unknown as Context
  let hold = (_bytes: number) => {}
  // The callback has to run within take(), since the tests send right after begin(). Until it has
  // run, "hold" does nothing and the bytes would go uncounted. The 96 MB lie above every body
  // here, of which the largest has 95.
  const answered = bodies.take(account, 96 * megabyte, c, tell => {
    hold = tell
    return isOver
  })
  return {
    incoming,
    // Raises the socket's count and reports the same bytes as held, since the two are kept apart.
    send(bytes: number) {
      socket.bytesRead += bytes
      hold(bytes)
    },
    async end() {
      end()
      await answered
    },
  }
}

test("where bodies fill the memory, the largest of the account that has sent most gives way", async () => {
  const bodies = new LargeBodies()
  const ann = begin(bodies, "ann", 90)
  const eve = [60, 70, 30].map(size => begin(bodies, "eve", size))
  ann.send(80 * megabyte)
  for (const [place, size] of [60, 70, 30].entries()) eve[place]!.send(size * megabyte)
  const isEnded = () => [ann, ...eve].map(({ incoming }) => incoming.destroyed)
  expect(isEnded()).toEqual([false, false, false, false])
  const bob = begin(bodies, "bob", 20)
  // Ann's 80 and eve's 60, 70 and 30 make 240 MB, which still fit. Bob's 20 make 260. Eve has sent
  // most, so her 70 go, not bob's, who came last.
  bob.send(20 * megabyte)
  expect(isEnded()).toEqual([false, false, true, false])
  expect(bob.incoming.destroyed).toBe(false)

  // What is answered no longer counts.
  await eve[0]!.end()
  ann.send(10 * megabyte)
  // Now ann has 90, eve 30 and 90, and bob 20: 230 MB. If the answered 60 still counted, it would
  // be 290, and one more would have to go.
  begin(bodies, "eve", 90).send(90 * megabyte)
  expect(isEnded()).toEqual([false, false, true, false])
})

test("what somebody holds counts for as long as he holds it", async () => {
  const bodies = new LargeBodies()
  const send = (account: string, megabytes: number) => {
    const body = begin(bodies, account, megabytes)
    body.send(megabytes * megabyte)
    return body
  }
  const eve = send("eve", 95)
  await send("bob", 2).end()
  // Bob's 2 MB are gone again. With eve's 95, the 90 and 85 make 270, and eve's older body is the
  // largest.
  const others = [send("ann", 90), send("carl", 85)]
  expect([eve, ...others].map(({ incoming }) => incoming.destroyed)).toEqual([true, false, false])
})

test("bodies that have come whole, and wait for their answer, leave room to who sends little", () => {
  const bodies = new LargeBodies()
  for (let count = 0; count < 3; count++) {
    const eve = begin(bodies, "eve", 85)
    eve.send(85 * megabyte)
    eve.incoming.complete = true
  }
  const [ann, bob] = [begin(bodies, "ann", 32), begin(bodies, "bob", 90)]
  ann.send(32 * megabyte)
  expect(ann.incoming.destroyed).toBe(false)
  // Eve's 255 MB are complete and stay, though she has sent most. Of the two bodies still on their
  // way, bob's is the larger.
  bob.send(90 * megabyte)
  expect([ann, bob].map(({ incoming }) => incoming.destroyed)).toEqual([false, true])
})

test.each([
  { what: "rests", megabytes: 2, pace: 0, arrives: false },
  { what: "would take hours", megabytes: 90, pace: 10_000, arrives: false },
  { what: "comes on a slow line", megabytes: 32, pace: 100_000, arrives: true },
])("a body that $what is waited for: $arrives", async ({ megabytes, pace, arrives }) => {
  const body = begin(new LargeBodies(), "ann", megabytes)
  body.send(megabyte)
  const { incoming } = body
  // At 100,000 bytes a second, the 31 MB left take 326 seconds, well within the loop. At 10,000,
  // the 89 MB left would take over two and a half hours.
  for (let second = 0; second < 1000 && !incoming.complete; second++) {
    await vi.advanceTimersByTimeAsync(1000)
    body.send(pace)
    incoming.complete = incoming.socket.bytesRead >= megabytes * megabyte
  }
  expect([incoming.complete, incoming.destroyed]).toEqual([arrives, !arrives])
  await body.end()
})
