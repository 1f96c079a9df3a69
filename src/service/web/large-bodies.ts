import type { IncomingMessage } from "node:http"
import type { Context } from "hono"
import { usualBody } from "./read-body"
import { Turns } from "./turns"

/** In milliseconds. */
const betweenLooks = 1500
/** In bytes. Thousands of these may wait. */
const smallBody = 2 ** 16

/**
 * Takes in only few at a time from each account until they are answered: a flood of them would fill the memory while it
 * waits for its turn.
 */
export class LargeBodies {
  /** More than anybody's devices send at once. */
  readonly #usual = new Turns(16)
  /** More than one, so that a device with a slow line doesn't hold up the others. */
  readonly #larger = new Turns(3)

  /** `largest` is what the account may send here, in bytes. */
  async take<T>(account: unknown, largest: number, c: Context, answer: () => Promise<T>): Promise<T> {
    const size = Math.min(largest, Number(c.req.header("content-length") ?? largest))
    if (size <= smallBody) return answer()
    const turns = size <= usualBody ? this.#usual : this.#larger
    return turns.take(account, async () => {
      const watch = endWhenStuck(c, () => turns.waiting(account) > turns.capacity)
      try {
        return await answer()
      } finally {
        clearInterval(watch)
      }
    })
  }
}

/** A body that no longer moves gives way to the next: its sender has often lost the connection and sends it again. */
function endWhenStuck({ env }: Context, isAnotherWaiting: () => boolean) {
  const { incoming } = (env ?? {}) as { incoming?: IncomingMessage }
  let received = incoming?.socket.bytesRead
  let rests = 0
  return setInterval(() => {
    if (!incoming || incoming.complete) return
    const { bytesRead } = incoming.socket
    // Once isn't enough: this thread may have been too busy to read.
    rests = bytesRead === received ? rests + 1 : 0
    received = bytesRead
    if (rests > 1 && isAnotherWaiting()) incoming.destroy()
  }, betweenLooks)
}
