import type { IncomingMessage } from "node:http"
import type { Context } from "hono"
import { Turns } from "./turns"

/** In milliseconds. */
const betweenLooks = 1500
/** In bytes. Thousands of these may wait. */
const smallBody = 2 ** 16
/** More than anybody's devices send at once. */
const usualPlaces = 16

/**
 * Takes in only few at a time from each account, and of those beyond the usual size one, until they are answered: a flood
 * of them would fill the memory while it waits for its turn.
 */
export class LargeBodies {
  readonly #turns = new Turns()
  readonly #senders = new Map<unknown, number>()

  async take<T>(account: unknown, isUsual: boolean, c: Context, answer: () => Promise<T>): Promise<T> {
    if (Number(c.req.header("content-length")) <= smallBody) return answer()
    const who = isUsual ? this.#place(account) : account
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

  #place(account: unknown): string {
    const places = Array.from({ length: usualPlaces }, (_, at) => `${account}, place ${at}`)
    const sendersAt = (place: string) => this.#senders.get(place) ?? 0
    return places.reduce((least, place) => (sendersAt(place) < sendersAt(least) ? place : least))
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
