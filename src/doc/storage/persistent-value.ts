/*
 * Holds a value in memory and, while FULL_OFFLINE_ENABLED is set, mirrors it as JSON in the user's
 * storage under `namespace.name`. On construction a stored text wins over the initial value; if
 * there is none, the initial value is written at once. Reads are served from memory, and a change
 * is stored when it passes through a method that ends in syncToStorage.
 */
import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { InitializationError } from "./initialization-error"
import { readUserstorage, writeUserstorageJson } from "./userstorage"

/** A value that outlives the page: with full offline it is read back and every change is written. */
export class PersistentValue<T> {
  readonly storageKey: string
  value: T

  constructor(
    readonly namespace: string,
    readonly name: string,
    initialValue: T,
  ) {
    this.storageKey = `${namespace}.${name}`
    this.value = initialValue
    if (this.isInStorage()) this.syncFromStorage()
    else this.syncToStorage()
  }

  getValue(): T {
    return this.value
  }

  setValue(value: T): void {
    this.value = value
    this.syncToStorage()
  }

  isInStorage(): boolean {
    // Tests the text, not the parsed value: a stored "null" counts as present and wins over the
    // initial value.
    return pageGlobals.FULL_OFFLINE_ENABLED && readUserstorage(this.storageKey) !== null
  }

  syncFromStorage(): void {
    const text = pageGlobals.FULL_OFFLINE_ENABLED ? readUserstorage(this.storageKey) : null
    if (text === null) return
    try {
      this.value = JSON.parse(text)
    } catch (error) {
      reportLog(error)
      throw new InitializationError("Error occurred trying to parse JSON in syncFromStorage")
    }
  }

  syncToStorage(): void {
    if (pageGlobals.FULL_OFFLINE_ENABLED) writeUserstorageJson(this.storageKey, this.value)
  }
}

/** Gives an object properties that outlive the page. Each is stored under its name. */
export function definePersistentProperties<T extends object>(owner: T, namespace: string, initial: Partial<T>): void {
  for (const [name, initialValue] of Object.entries(initial)) {
    const stored = new PersistentValue(namespace, name, initialValue)
    // Assigning the property writes it. A change inside an object that the getter returned stays
    // in memory until the next assignment.
    Object.defineProperty(owner, name, { get: () => stored.value, set: value => stored.setValue(value) })
  }
}

export class PersistentDict<V> extends PersistentValue<Record<string, V>> {
  constructor(namespace: string, name: string) {
    super(namespace, name, {})
  }

  get(key: string): V | undefined {
    return this.value[key]
  }

  getDict(): Record<string, V> {
    return this.value
  }

  isEmpty(): boolean {
    return Object.keys(this.value).length === 0
  }

  set(key: string, value: V): void {
    this.setMulti({ [key]: value })
  }

  setMulti(values: Record<string, V>): void {
    // Changes the dictionary in place, so whoever holds the result of getDict sees the new
    // entries, whereas clear puts a new object in its place.
    Object.assign(this.value, values)
    this.syncToStorage()
  }

  clear(): void {
    this.setValue({})
  }

  copyTo(other: PersistentDict<V>): void {
    // Needs its own object: setMulti changes in place, and a shared one would carry later entries
    // into both dictionaries.
    other.setValue({ ...this.value })
  }
}
