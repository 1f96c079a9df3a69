/**
 * One after the other for each account, until each has ended: for what takes memory, or time of other threads. The time
 * of this thread is shared by `MainThread`.
 */
export class Turns {
  readonly #last = new Map<unknown, Promise<unknown>>()

  async take<T>(who: unknown, action: () => T | Promise<T>): Promise<T> {
    const former = this.#last.get(who)
    const turn = former ? former.then(action) : (async () => action())()
    const ended = turn.then(
      () => {},
      () => {},
    )
    this.#last.set(who, ended)
    try {
      return await turn
    } finally {
      if (this.#last.get(who) === ended) this.#last.delete(who)
    }
  }
}
