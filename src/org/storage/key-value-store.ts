export type StoreOperation = ["set", key: string, value: unknown] | ["remove", key: string]

/** An asynchronous store of values by key. A missing key reads as null. */
export interface KeyValueStore {
  getItem<T = any>(key: string): Promise<T | null>
  setItem<T>(key: string, value: T): Promise<T>
  removeItem(key: string): Promise<void>
  clear(): Promise<void>
  keys(): Promise<string[]>
  /** Visits every entry, counted from 1, and stops at the first visit that returns something. */
  iterate(visit: (value: any, key: string, count: number) => unknown): Promise<void>
  /** Applies the operations in their order, all or none of them. */
  runInTransaction(operations: StoreOperation[]): Promise<void>
}
