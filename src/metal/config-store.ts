import type { Configuration } from "./keys"

/** One record of settings, filled once at the start and read by every feature. */
export class ConfigStore {
  private values: Record<string, any> | undefined

  /** Replaces all values. The start calls this before any provider is constructed. */
  init(values: Record<string, unknown>) {
    this.values = values
  }

  /** Reads a top-level key. Keys may contain dots, so the key is taken as it stands. */
  get<K extends keyof Configuration & string>(key: K): Configuration[K] | undefined
  get<K extends keyof Configuration & string>(key: K, fallback: Configuration[K]): Configuration[K]
  get(key: string, fallback?: unknown): any
  get(key: string, fallback?: unknown) {
    if (!this.values) {
      console.warn(`Config is not initialized yet, but an attempt to read ${key} happened`)
      return fallback
    }
    return Object.hasOwn(this.values, key) ? this.values[key] : fallback
  }

  /** Writes at a dotted path and makes the records on the way. */
  set(path: string, value: unknown) {
    const keys = path.split(".")
    if (keys.some(key => key === "__proto__")) throw new Error(`Config path not allowed: ${path}`)
    const last = keys.pop()!
    this.values ??= {}
    let record = this.values
    for (const key of keys) {
      if (typeof record[key] !== "object" || record[key] === null) record[key] = {}
      record = record[key]
    }
    record[last] = value
  }
}
