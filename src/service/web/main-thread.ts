import { setImmediate as letOthersRun } from "node:timers/promises"

interface Account {
  /** The account has used the thread so much that, until this time, it waits while others are waiting. */
  until: number
  waiting: (() => void)[]
}

/** For each millisecond that an account has used the thread, others come first for so many. */
const othersShare = 4
/** In milliseconds: reading a request and writing its answer aren't measured. */
const leastCost = 1
/** In milliseconds. Less than this is owed after any ordinary request, and the next one isn't kept waiting. */
const alwaysFree = 100
/** In milliseconds, so that nobody waits for ever where others never stop asking. */
const longestWait = 5000
const mostAccounts = 1000

/**
 * Shares the only thread among the accounts, so that what one asks for costs nobody else time.
 *
 * Whoever has asked for little is answered at once. Whoever has asked for much gets one answer at a time, and each of
 * them waits until nobody else is waiting.
 */
export class MainThread {
  readonly #accounts = new Map<unknown, Account>()
  readonly #waiting = new Set<Account>()
  #arrivals = 0
  #isServing = false

  /** Somebody has connected and is about to ask. The system lets in one of them each time that the thread is free. */
  noteArrival(): void {
    this.#arrivals++
  }

  /** Runs `action` as soon as it is the account's turn. That ends where `action` first waits for something else. */
  run<T>(who: unknown, action: () => T): T | Promise<Awaited<T>> {
    const account = this.#account(who)
    if (!account.waiting.length && account.until - performance.now() < alwaysFree) {
      this.#arrivals++
      return this.#charged(account, action)
    }
    return this.#enqueue(account, action)
  }

  /** Call this between the parts of a long work: the next one waits for the account's turn. */
  async pause(who: unknown): Promise<void> {
    await this.#enqueue(this.#account(who), () => {})
  }

  #enqueue<T>(account: Account, action: () => T): Promise<Awaited<T>> {
    return new Promise((resolve, reject) => {
      account.waiting.push(() => {
        try {
          resolve(this.#charged(account, action) as Awaited<T>)
        } catch (error) {
          reject(error)
        }
      })
      this.#waiting.add(account)
      if (!this.#isServing) void this.#serve()
    })
  }

  #charged<T>(account: Account, action: () => T): T {
    const start = performance.now()
    const charge = () => {
      const now = performance.now()
      const cost = Math.max(now - start, leastCost)
      account.until = Math.min(Math.max(account.until, now) + othersShare * cost, now + longestWait)
    }
    // An action that awaits something ready goes on in a microtask, and that time counts as well. A tick that is asked for
    // in a microtask comes after all of them; one asked for in an event's handler would come before.
    queueMicrotask(() => process.nextTick(charge))
    return action()
  }

  async #serve() {
    this.#isServing = true
    // The first turn of the event loop only finishes the reading of requests that are here. New ones come in after it.
    await letOthersRun()
    while (this.#waiting.size) {
      const arrivals = this.#arrivals
      await letOthersRun()
      const [next] = [...this.#waiting].sort((a, b) => a.until - b.until)
      if (this.#arrivals > arrivals && next!.until > performance.now()) continue
      const start = next!.waiting.shift()!
      if (!next!.waiting.length) this.#waiting.delete(next!)
      start()
    }
    this.#isServing = false
  }

  #account(who: unknown): Account {
    let account = this.#accounts.get(who)
    if (!account) {
      if (this.#accounts.size >= mostAccounts) this.#forgetIdle()
      this.#accounts.set(who, (account = { until: 0, waiting: [] }))
    }
    return account
  }

  #forgetIdle() {
    const now = performance.now()
    for (const [who, { until, waiting }] of this.#accounts) {
      if (until < now && !waiting.length) this.#accounts.delete(who)
    }
  }
}
