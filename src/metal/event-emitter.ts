type Listener = (payload?: any) => void

/** Named events of one object. Listeners run in the order in which they subscribed. */
export class EventEmitter {
  private readonly listeners = new Map<string, Listener[]>()

  subscribe(event: string, listener: Listener): void {
    const listeners = this.listeners.get(event)
    if (listeners) listeners.push(listener)
    else this.listeners.set(event, [listener])
  }

  subscribeOnce(event: string, listener: Listener): () => void {
    const once = (payload: unknown) => {
      listener(payload)
      this.unsubscribe(event, once)
    }
    this.subscribe(event, once)
    return () => this.unsubscribe(event, once)
  }

  unsubscribe(event: string, listener: Listener): void {
    const listeners = this.listeners.get(event)
    const index = listeners?.indexOf(listener) ?? -1
    if (!listeners) console.debug("unsubscribe was called for event that hasn't been registered")
    else if (index < 0) console.debug("event listener hasn't been found")
    else listeners.splice(index, 1)
  }

  hasListeners(event: string): boolean {
    return !!this.listeners.get(event)?.length
  }

  publish(event: string, payload?: unknown): void {
    const listeners = this.listeners.get(event)
    if (!listeners?.length) return
    // A copy: listeners come and go while the event is told.
    for (const listener of [...listeners]) listener(payload)
  }
}

/** For objects that everybody may hold: nothing that listens to them would ever be let go. */
export class SilentEventEmitter extends EventEmitter {
  override subscribe(): void {}
  override unsubscribe(): void {}
  override publish(): void {}
}
