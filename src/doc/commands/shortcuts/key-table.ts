import { canFire, type KeyEvent, shortcutFromEvent } from "./key-string"

/** A handler and the keys that run it. `false` stands where a key doesn't apply on this platform. */
export type KeyBinding<E = any> = [handler: (event: E) => unknown, keys: (string | false)[]]
export type KeyTable<E = any> = Map<string, (event: E) => unknown>

export function buildKeyBindings<E>(bindings: KeyBinding<E>[]): KeyTable<E> {
  const table: KeyTable<E> = new Map()
  for (const [handler, keys] of bindings) addToTable(table, handler, keys)
  return table
}

/** Runs the handler of the pressed key. The handler decides whether the key goes further. */
export function dispatchKeyBindings<E extends KeyEvent>(event: E, table: KeyTable<E>): boolean {
  const key = shortcutFromEvent(event)
  const handler = key === null ? undefined : table.get(key)
  handler?.(event)
  return handler !== undefined
}

/** The keys of the whole page. The built-in ones and those of the features stand side by side. */
export const globalKeyBindings: KeyTable<KeyboardEvent> = new Map()

export function addGlobalKeyboardShortcut(handler: (event: KeyboardEvent) => unknown, keys: (string | false)[]): void {
  addToTable(globalKeyBindings, handler, keys)
}

function addToTable<E>(table: KeyTable<E>, handler: (event: E) => unknown, keys: (string | false)[]) {
  for (const key of keys) {
    if (!key) continue
    if (!canFire(key)) throw new Error(`Key can never fire: ${key}. Write it like "alt+ctrl+meta+shift+return".`)
    if (table.has(key)) throw new Error(`Key bound twice: ${key}`)
    table.set(key, handler)
  }
}
