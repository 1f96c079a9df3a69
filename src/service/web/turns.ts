import { setImmediate as letOthersRun } from "node:timers/promises"

/** One after the other for each user: a hundred large requests at once then keep everybody else waiting for one of them. */
export class Turns {
  readonly #last = new Map<unknown, Promise<unknown>>()

  async take<T>(who: unknown, action: () => T | Promise<T>): Promise<T> {
    const former = this.#last.get(who)
    const turn = former ? former.then(() => letOthersRun()).then(action) : (async () => action())()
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
