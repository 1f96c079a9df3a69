/** Counts events by subject, and tells when `most` of them have happened within the last `span` milliseconds. */
export class RateLimit {
  readonly #times = new Map<string, number[]>()
  #mostKept = 10_000

  constructor(
    readonly now: () => number,
    readonly most: number,
    readonly span: number,
  ) {}

  isReached(subject: string): boolean {
    return this.#recent(subject).length >= this.most
  }

  count(subject: string): void {
    this.#times.set(subject.toLowerCase(), [...this.#recent(subject), this.now()])
    if (this.#times.size > this.#mostKept) this.#forgetOld()
  }

  clear(subject: string): void {
    this.#times.delete(subject.toLowerCase())
  }

  /** Leaves out later times: they are from a clock that ran ahead, and would count until it gets there again. */
  #recent(subject: string) {
    return (this.#times.get(subject.toLowerCase()) ?? []).filter(time => Math.abs(this.now() - time) < this.span)
  }

  #forgetOld() {
    for (const subject of this.#times.keys()) if (!this.#recent(subject).length) this.#times.delete(subject)
    // With many recent ones, looking at all of them each time would take longer and longer.
    this.#mostKept = Math.max(10_000, 2 * this.#times.size)
  }
}
