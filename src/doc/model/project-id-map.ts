import { truncateProjectId } from "./project-ids"

/** Finds a tree's items by their full id or by their short one. */
export class ProjectIdMap<T> {
  private readonly items = new Map<string, T>()
  /** Short id → id. Made when the first address is read: the start of a large outline needn't wait for it. */
  private fullIds: Map<string, string> | undefined

  get size(): number {
    return this.items.size
  }

  get(id: string): T | undefined {
    return this.items.get(id)
  }

  getTruncated(shortId: string): T | undefined {
    this.fullIds ??= new Map(Array.from(this.items.keys(), id => [truncateProjectId(id), id]))
    const id = this.fullIds.get(shortId)
    return id === undefined ? undefined : this.items.get(id)
  }

  set(id: string, item: T): void {
    this.items.set(id, item)
    this.fullIds?.set(truncateProjectId(id), id)
  }

  remove(id: string): void {
    this.items.delete(id)
    this.fullIds?.delete(truncateProjectId(id))
  }

  contains(id: string): boolean {
    return this.items.has(id)
  }

  /** In the order in which they came. Items may come and go meanwhile. */
  values(): Iterable<T> {
    return this.items.values()
  }

  applyToAll(action: (item: T) => void): void {
    for (const item of this.items.values()) action(item)
  }
}
