const quarter = 900_000
const mostFailures = 5

/** Slows down guessing: after five failures in a quarter of an hour, an account's door stays shut for a while. */
export class FailureLimit {
  readonly #failures = new Map<string, number[]>()
  #mostKept = 10_000

  constructor(readonly now: () => number) {}

  isReached(subject: string): boolean {
    return this.#recent(subject).length >= mostFailures
  }

  count(subject: string): void {
    this.#failures.set(subject.toLowerCase(), [...this.#recent(subject), this.now()])
    if (this.#failures.size > this.#mostKept) this.#forgetOld()
  }

  clear(subject: string): void {
    this.#failures.delete(subject.toLowerCase())
  }

  #recent(subject: string) {
    return (this.#failures.get(subject.toLowerCase()) ?? []).filter(time => time > this.now() - quarter)
  }

  #forgetOld() {
    for (const subject of this.#failures.keys()) if (!this.#recent(subject).length) this.#failures.delete(subject)
    // With many recent ones, looking at all of them each time would take longer and longer.
    this.#mostKept = Math.max(10_000, 2 * this.#failures.size)
  }
}
