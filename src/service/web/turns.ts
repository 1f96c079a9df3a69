interface Account {
  /** Of its actions, those that have their turn and those that wait for it. */
  actions: number
  next: (() => void)[]
}

/**
 * Lets each account do only so much at once, until that has ended: for what takes memory, or time of other threads. The
 * time of this thread is shared by `MainThread`.
 */
export class Turns {
  readonly #accounts = new Map<unknown, Account>()

  constructor(readonly capacity = 1) {}

  /** How many accounts have a turn. */
  get accounts(): number {
    return this.#accounts.size
  }

  /** How many of the account's actions run or wait for their turn. */
  waiting(who: unknown): number {
    return this.#accounts.get(who)?.actions ?? 0
  }

  async take<T>(who: unknown, action: () => T | Promise<T>): Promise<T> {
    const account = this.#accounts.get(who) ?? { actions: 0, next: [] }
    this.#accounts.set(who, account)
    account.actions++
    if (account.actions > this.capacity) await new Promise<void>(resolve => account.next.push(resolve))
    try {
      return await action()
    } finally {
      account.actions--
      account.next.shift()?.()
      if (!account.actions) this.#accounts.delete(who)
    }
  }
}
