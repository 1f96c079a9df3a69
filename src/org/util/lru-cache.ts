/** A small map that forgets the entry set longest ago once it grows past its size. Reading keeps the order. */
export class LruCache<V> {
  private readonly entries = new Map<string, V>()

  constructor(private readonly maxSize: number) {
    if (maxSize <= 0) throw new Error("maxSize should be > 0")
  }

  set(key: string, value: V): void {
    this.entries.delete(key)
    this.entries.set(key, value)
    // A Map keeps the order in which keys were set, so the first one is the oldest.
    for (const oldest of this.entries.keys()) {
      if (this.entries.size <= this.maxSize) break
      this.entries.delete(oldest)
    }
  }

  get(key: string): V | null {
    return this.entries.has(key) ? this.entries.get(key)! : null
  }
}
