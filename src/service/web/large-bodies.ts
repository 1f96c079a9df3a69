import type { IncomingMessage } from "node:http"
import type { Context } from "hono"
import { Turns } from "./turns"

/** In milliseconds. */
const betweenLooks = 1500

/** One at a time for each account, until it is answered: together they would fill the memory. */
export class LargeBodies {
  readonly #turns = new Turns()
  readonly #senders = new Map<unknown, number>()

  async take<T>(who: unknown, c: Context, answer: () => Promise<T>): Promise<T> {
    this.#senders.set(who, (this.#senders.get(who) ?? 0) + 1)
    try {
      return await this.#turns.take(who, async () => {
        const watch = this.#watch(who, c)
        try {
          return await answer()
        } finally {
          clearInterval(watch)
        }
      })
    } finally {
      const left = this.#senders.get(who)! - 1
      if (left) this.#senders.set(who, left)
      else this.#senders.delete(who)
    }
  }

  /** A body that no longer moves gives way to the next: its sender has often lost the connection and sends it again. */
  #watch(who: unknown, { env }: Context) {
    const { incoming } = (env ?? {}) as { incoming?: IncomingMessage }
    let received = incoming?.socket.bytesRead
    let rests = 0
    return setInterval(() => {
      if (!incoming || incoming.complete) return
      const { bytesRead } = incoming.socket
      // Once isn't enough: this thread may have been too busy to read.
      rests = bytesRead === received ? rests + 1 : 0
      received = bytesRead
      if (rests > 1 && this.#senders.get(who)! > 1) incoming.destroy()
    }, betweenLooks)
  }
}
