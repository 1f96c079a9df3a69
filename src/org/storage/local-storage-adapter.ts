import { whenIdle } from "../util/when-idle"
import type { KeyValueStore, StoreOperation } from "./key-value-store"

const retryDelayMs = 10_000
const longestWaitMs = 100

/**
 * A synchronous store over an asynchronous one: reads come from memory, writes follow in the background.
 *
 * All changes of one turn reach the disk together or not at all. What was written in one turn belongs together (a queue's
 * chunks and their number, the steps of an exchange), and half of it would not start again.
 */
export class LocalStorageAdapter {
  private readonly values = new Map<string, string>()
  /** What the disk doesn't hold yet; null for removed keys. */
  private unsaved = new Map<string, string | null>()
  /** What is on its way there. */
  private inWriting = new Map<string, string | null>()
  /** Called when changes are about to go to the disk. */
  beforeSave: (() => void) | undefined
  private cachedKeys: string[] = []
  private isInTransaction = false
  private isScheduled = false
  private saving: Promise<void> | undefined
  private retry: ReturnType<typeof setTimeout> | undefined

  private constructor(
    private readonly store: KeyValueStore,
    private readonly onFailedWrite: (error: unknown) => void,
  ) {}

  static async load(store: KeyValueStore, onFailedWrite: (error: unknown) => void): Promise<LocalStorageAdapter> {
    const adapter = new LocalStorageAdapter(store, onFailedWrite)
    await store.iterate((value, key) => {
      adapter.values.set(key, value)
    })
    return adapter
  }

  get length(): number {
    return this.values.size
  }

  getItem(key: string): string | null {
    return this.values.get(key) ?? null
  }

  setItem(key: string, value: string): void {
    const text = String(value)
    if (this.values.get(key) === text) return
    this.values.set(key, text)
    this.changed(key, text)
  }

  removeItem(key: string): void {
    if (this.values.delete(key)) this.changed(key, null)
  }

  bulkRemove(keys: string[], done?: () => void): void {
    this.runInTransaction(() => {
      for (const key of keys) this.removeItem(key)
    })
    if (done) this.settled().then(done)
  }

  clear(): void {
    this.bulkRemove([...this.values.keys()])
  }

  /** Walks the keys as they were when index 0 was asked for. */
  key(index: number): string | null {
    if (index === 0) this.cachedKeys = [...this.values.keys()]
    return this.cachedKeys[index] ?? null
  }

  /** Hands over the action's changes as one when it ends, also when it throws; a call inside it joins in. */
  runInTransaction<T>(action: () => T): T {
    if (this.isInTransaction) return action()
    this.isInTransaction = true
    try {
      return action()
    } finally {
      this.isInTransaction = false
      this.saveSoon()
    }
  }

  /** Resolves when all changes so far are on disk, or could not be written now. */
  async settled(): Promise<void> {
    this.save()
    while (this.saving) await this.saving
  }

  /** All that may not be on disk yet, in its order. */
  pendingChanges(): [key: string, value: string | null][] {
    return [...new Map([...this.inWriting, ...this.unsaved])]
  }

  /** For a store that may have lost what was written before, and never answers what was on its way. */
  writeAnew(): void {
    this.unsaved = new Map([...this.inWriting, ...this.values, ...this.unsaved])
    this.saving = undefined
    this.saveSoon()
  }

  private changed(key: string, value: string | null) {
    this.unsaved.set(key, value)
    if (!this.isInTransaction) this.saveSoon()
  }

  /** Waits until the page is idle: what a key changes is drawn first, and quick keys share one transaction. */
  private saveSoon() {
    // A closing page has no idle moment any more.
    if (this.beforeSave) this.save()
    if (!this.unsaved.size || this.isScheduled) return
    this.isScheduled = true
    void whenIdle(longestWaitMs).then(() => {
      this.isScheduled = false
      this.save()
    })
  }

  private save() {
    if (!this.unsaved.size) return
    this.beforeSave?.()
    this.saving ??= this.write()
  }

  private async write(): Promise<void> {
    clearTimeout(this.retry)
    let hasFailed = false
    while (this.unsaved.size) {
      const changes = this.unsaved
      this.inWriting = changes
      this.unsaved = new Map()
      try {
        await this.store.runInTransaction([...changes].map(toOperation))
      } catch (error) {
        // Later changes may build on these, so the next attempt writes them all.
        this.unsaved = new Map([...changes, ...this.unsaved])
        // Safari breaks off what a page was writing when it was left, and says so once the page is back.
        if (!hasFailed) {
          hasFailed = true
          continue
        }
        this.retry = setTimeout(() => this.save(), retryDelayMs)
        this.onFailedWrite(error)
        break
      } finally {
        this.inWriting = new Map()
      }
    }
    this.saving = undefined
  }
}

function toOperation([key, value]: [string, string | null]): StoreOperation {
  return value === null ? ["remove", key] : ["set", key, value]
}
