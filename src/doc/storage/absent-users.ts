import { localStore } from "../../org/storage/local-store"
import { isUserstorageKey, unsentQueueKey } from "./user-keys"

const prefixFor = (userId: string) => `absent.${userId}.`

/** Keeps a user's storage while somebody else is logged in, if it holds edits that never reached the service. */
export function keepForReturn(userId: string): void {
  const keys = localStore.keys().filter(isUserstorageKey)
  if (!keys.some(key => unsentQueueKey.test(key) && localStore.read(key) !== "0")) return
  for (const key of keys) localStore.write(prefixFor(userId) + key, localStore.read(key)!)
}

/** Puts back what was kept for a user. */
export function takeBack(userId: string): void {
  const prefix = prefixFor(userId)
  const keys = localStore.keys().filter(key => key.startsWith(prefix))
  for (const key of keys) localStore.write(key.slice(prefix.length), localStore.read(key)!)
  localStore.bulkRemove(keys)
}
