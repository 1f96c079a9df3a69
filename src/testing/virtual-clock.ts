interface Event {
  at: number
  order: number
  run: () => unknown
}

/**
 * Time that passes only when a test lets it, from one event to the next. Everything that happens in a test world is such
 * an event, so the same test always runs in the same order.
 */
export class VirtualClock {
  now = Date.UTC(2026, 0, 5, 9)
  private readonly events = new Map<number, Event>()
  private orders = 0

  /** Runs the action after the given milliseconds. The answer names it for `cancel`. */
  after(delay: number, run: () => unknown): number {
    this.orders += 1
    this.events.set(this.orders, { at: this.now + Math.max(0, Math.ceil(delay || 0)), order: this.orders, run })
    return this.orders
  }

  cancel(order: number | undefined): void {
    if (order !== undefined) this.events.delete(order)
  }

  /** Lets the time pass. */
  async advance(milliseconds: number): Promise<void> {
    const end = this.now + milliseconds
    await this.settle()
    for (let event = this.first(); event && event.at <= end; event = this.first()) {
      this.events.delete(event.order)
      this.now = Math.max(this.now, event.at)
      await event.run()
      await this.settle()
    }
    this.now = end
  }

  /** Lets the time pass until the condition holds. */
  async until(isTrue: () => boolean, limit = 600_000): Promise<void> {
    const end = this.now + limit
    await this.settle()
    while (!isTrue()) {
      const event = this.first()
      if (!event || event.at > end) throw new Error(`Not within ${limit} ms of the test's time: ${isTrue}`)
      await this.advance(event.at - this.now)
    }
  }

  /** Lets everything run that waits for no time. */
  private settle(): Promise<void> {
    return new Promise(resolve => setImmediate(resolve))
  }

  private first(): Event | undefined {
    let first: Event | undefined
    for (const event of this.events.values()) {
      if (!first || event.at < first.at || (event.at === first.at && event.order < first.order)) first = event
    }
    return first
  }
}
