import { localStore } from "../../org/storage/local-store"

const prefix = "userstorage."

/** The keys that tell how many operations a tree hasn't sent or had confirmed; the group is the queue's full name. */
export const unsentQueueKey = /^userstorage\.(tree\..+\.operation_queue\.(?:in-flight|pending))\.length$/

/** The keys of the files that are on their way to the service. */
export const uploadPrefix = "upload."

export function readUserstorage(name: string): string | null {
  return localStore.read(prefix + name)
}

export function writeUserstorage(name: string, text: string): void {
  localStore.write(prefix + name, text)
}

export function removeUserstorage(name: string): void {
  localStore.remove(prefix + name)
}

export function readUserstorageJson<T = any>(name: string): T | null {
  const text = readUserstorage(name)
  if (text === null) return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

export function writeUserstorageJson(name: string, value: unknown): void {
  writeUserstorage(name, JSON.stringify(value))
}

export function isUserstorageKey(key: string): boolean {
  return key.startsWith(prefix)
}

export function stripUserstoragePrefix(key: string): string {
  return key.slice(prefix.length)
}

/** Removes all that is stored for the user; `done` runs once it is off the disk. */
export function removeUserstorageKeys(done?: () => void): void {
  localStore.bulkRemove(localStore.keys().filter(isUserstorageKey), done)
}
