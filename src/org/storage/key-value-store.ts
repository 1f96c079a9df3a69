export type StoreOperation = ["set", key: string, value: unknown] | ["remove", key: string]

/** An asynchronous store of values by key. A missing key reads as null. */
export abstract class KeyValueStore {
  /** Called when the browser has closed the store: the user may have cleared it. */
  onClosed?: () => void

  abstract getItem<T = any>(key: string): Promise<T | null>
  abstract clear(): Promise<void>
  abstract keys(): Promise<string[]>
  /** Visits every entry, counted from 1, and stops at the first visit that returns something. */
  abstract iterate(visit: (value: any, key: string, count: number) => unknown): Promise<void>
  /** Applies the operations in their order, all or none of them. */
  abstract runInTransaction(operations: StoreOperation[]): Promise<void>

  async setItem<T>(key: string, value: T): Promise<T> {
    await this.runInTransaction([["set", key, value]])
    return value
  }

  removeItem(key: string): Promise<void> {
    return this.runInTransaction([["remove", key]])
  }
}
