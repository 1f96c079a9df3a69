import type { StoreOperation } from "../org/storage/key-value-store"
import type { SeededRandom } from "./random"
import type { VirtualClock } from "./virtual-clock"

/** What a device keeps when its page ends. Values are texts, since they pass between two JavaScript realms. */
export class DeviceDisk {
  readonly stores = new Map<string, Map<string, string>>()
  /** How long a write of an operation takes at most. */
  latency = 20
  isFull = false

  constructor(
    private readonly clock: VirtualClock,
    private readonly random: SeededRandom,
  ) {}

  /** The disk as one run of the page sees it: what it hasn't written when it ends is lost. */
  connect(isAlive: () => boolean) {
    const lastAt = new Map<string, number>()
    const inOrder = <T>(store: string, access: (values: Map<string, string>) => T): Promise<T> =>
      new Promise((resolve, reject) => {
        // The whole outline takes longer than an operation.
        const latency = store === "initializationData" ? 10 * this.latency : this.latency
        const at = Math.max(lastAt.get(store) ?? 0, this.clock.now + this.random.next() * latency)
        lastAt.set(store, at)
        this.clock.after(at - this.clock.now, () => {
          if (!isAlive()) return
          try {
            resolve(access(this.store(store)))
          } catch (error) {
            reject(error)
          }
        })
      })
    return {
      read: (store: string) => inOrder(store, values => [...values].flat()),
      write: (store: string, operations: string) =>
        inOrder(store, values => {
          if (this.isFull) throw new Error("The disk is full")
          for (const [kind, key, value] of JSON.parse(operations) as StoreOperation[]) {
            if (kind === "set") values.set(key, JSON.stringify(value))
            else values.delete(key)
          }
        }),
    }
  }

  private store(name: string): Map<string, string> {
    let store = this.stores.get(name)
    if (!store) this.stores.set(name, (store = new Map()))
    return store
  }
}
