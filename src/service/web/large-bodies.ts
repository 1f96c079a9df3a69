import type { IncomingMessage } from "node:http"
import type { Context } from "hono"
import { LONGEST_REQUEST_MS } from "../../org/util/file-limits"
import { usualBody } from "./read-body"
import { Turns } from "./turns"

/** In milliseconds. */
const betweenLooks = 1500
const looksAtPace = 10
/** Five minutes, which are long enough for a train in a tunnel. */
const looksAtEnd = 200
/** In bytes a second. */
const slowLine = 50_000
/** What doesn't get on will hold its room for longest. */
const weightOfStuck = 10
/** In bytes. Thousands of these may wait. */
const smallBody = 2 ** 16
/** In bytes, for all that isn't answered yet. */
const room = 256 * 2 ** 20
/** In bytes, on top of that: bodies that have come whole may fill the room, and others would find none. */
const roomOfOthers = 64 * 2 ** 20

interface HeldBody {
  account: unknown
  bytes: number
  incoming: IncomingMessage | undefined
  /** It has brought less lately than a slow line would. */
  isStuck: boolean
}

/**
 * Takes in only few at a time from each account until they are answered: a flood of them would fill the memory while it
 * waits for its turn. Where many accounts fill it together, the one that has sent most gives way. Its page sends again.
 */
export class LargeBodies {
  /** More than anybody's devices send at once. */
  readonly #usual = new Turns(16)
  /** More than one, so that a device with a slow line doesn't hold up the others. */
  readonly #larger = new Turns(3)
  readonly #held = new Set<HeldBody>()
  /** In bytes, since there was room enough: those that fill it again and again weigh more. */
  readonly #sent = new Map<unknown, number>()
  #bytes = 0

  /** `largest` is what the account may send here, in bytes. `answer` tells `hold` how many bytes it is about to keep. */
  async take<T>(
    account: unknown,
    largest: number,
    c: Context,
    answer: (hold: (bytes: number) => void) => Promise<T>,
  ): Promise<T> {
    const size = Math.min(largest, Number(c.req.header("content-length") ?? largest))
    if (size <= smallBody) return answer(() => {})
    const turns = size <= usualBody ? this.#usual : this.#larger
    return turns.take(account, async () => {
      const { incoming } = (c.env ?? {}) as { incoming?: IncomingMessage }
      const body: HeldBody = { account, bytes: 0, incoming, isStuck: false }
      this.#held.add(body)
      const watch = incoming && endWhenStuck(body, incoming, size, () => turns.waiting(account) > turns.capacity)
      try {
        return await answer(bytes => this.#hold(body, bytes))
      } finally {
        clearInterval(watch)
        this.#release(body)
      }
    })
  }

  #hold(body: HeldBody, bytes: number) {
    body.bytes += bytes
    this.#bytes += bytes
    this.#count(body.account, bytes)
    while (this.#bytes > room) {
      const next = this.#nextToGo()
      if (!next) return
      const hasSentLittle = this.#weight(next) < Math.max(...this.#sent.values()) / 2
      if (hasSentLittle && this.#bytes <= room + roomOfOthers) return
      next.incoming!.destroy()
      this.#release(next)
    }
  }

  #release(body: HeldBody) {
    this.#held.delete(body)
    this.#bytes -= body.bytes
    body.bytes = 0
    if (this.#bytes >= room / 2) return
    this.#sent.clear()
    for (const { account, bytes } of this.#held) this.#count(account, bytes)
  }

  #count(account: unknown, bytes: number) {
    this.#sent.set(account, (this.#sent.get(account) ?? 0) + bytes)
  }

  #weight({ account, isStuck }: HeldBody): number {
    return (this.#sent.get(account) ?? 0) * (isStuck ? weightOfStuck : 1)
  }

  /** What has come whole is answered in a moment, and ending it would free nothing. */
  #nextToGo(): HeldBody | undefined {
    let next: HeldBody | undefined
    for (const body of this.#held) {
      if (!body.incoming || body.incoming.complete) continue
      const more = next ? this.#weight(body) - this.#weight(next) : 1
      if (more > 0 || (more === 0 && body.bytes > next!.bytes)) next = body
    }
    return next
  }
}

/**
 * A body that no longer moves gives way to the next: its sender has often lost the connection and sends it again. One that
 * is too slow to arrive in its time needn't be waited for.
 */
function endWhenStuck(body: HeldBody, incoming: IncomingMessage, size: number, isAnotherWaiting: () => boolean) {
  const { socket } = incoming
  const first = socket.bytesRead
  let received = first
  let atPace = first
  let atEnd = first
  let rests = 0
  let looks = 0
  return setInterval(() => {
    if (incoming.complete) return
    const { bytesRead } = socket
    // Once isn't enough: this thread may have been too busy to read.
    rests = bytesRead === received ? rests + 1 : 0
    received = bytesRead
    if (rests > 1 && isAnotherWaiting()) incoming.destroy()
    looks += 1
    if (looks % looksAtPace === 0) {
      body.isStuck = bytesRead - atPace < (slowLine * looksAtPace * betweenLooks) / 1000
      atPace = bytesRead
    }
    if (looks % looksAtEnd === 0) {
      const left = size - (bytesRead - first)
      if (((bytesRead - atEnd) * LONGEST_REQUEST_MS) / (looksAtEnd * betweenLooks) < left) incoming.destroy()
      atEnd = bytesRead
    }
  }, betweenLooks)
}
