import { KeyValueStore, type StoreOperation } from "./key-value-store"

/** A store that keeps its values only as long as somebody holds it: for browsers that refuse to, and for tests. */
export class MemoryStore extends KeyValueStore {
  readonly values = new Map<string, unknown>()

  async getItem(key: string): Promise<any> {
    return structuredClone(this.values.get(key) ?? null)
  }

  async clear(): Promise<void> {
    this.values.clear()
  }

  async keys(): Promise<string[]> {
    return [...this.values.keys()].sort()
  }

  async iterate(visit: (value: any, key: string, count: number) => unknown): Promise<void> {
    for (const [place, key] of (await this.keys()).entries()) {
      if (visit(structuredClone(this.values.get(key)), key, place + 1) !== undefined) return
    }
  }

  async runInTransaction(operations: StoreOperation[]): Promise<void> {
    const copies = operations.map(([kind, key, value]) => [kind, key, structuredClone(value)] as const)
    for (const [kind, key, value] of copies) {
      if (kind === "set") this.values.set(key, value)
      else this.values.delete(key)
    }
  }
}
