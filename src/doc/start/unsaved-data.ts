import { pageGlobals } from "../../org/platform/page-globals"
import { localStore } from "../../org/storage/local-store"
import { forEachProjectTree } from "../lookups/open-trees"
import type { Operation } from "../operations/types"
import { readStoredQueue } from "../storage/persistent-queue"
import { stripUserstoragePrefix, unsentQueueKey } from "../storage/userstorage"

/**
 * The operations of all trees that the service hasn't confirmed, by queue; undefined when there are none.
 *
 * A start may fail before its trees exist. With full offline the queues are therefore read as they are stored: resetting
 * the page on the word of the open trees alone would delete the user's edits.
 */
export function readUnsavedData(): Record<string, unknown> | undefined {
  const queues = pageGlobals.FULL_OFFLINE_ENABLED ? readStoredQueues() : readOpenTrees()
  return Object.keys(queues).length > 0 ? queues : undefined
}

function readOpenTrees(): Record<string, Operation[]> {
  const queues: Record<string, Operation[]> = {}
  forEachProjectTree(tree => {
    const inFlight = tree.getInFlightOperationList()
    const pending = tree.getPendingOperationList()
    if (inFlight.length > 0) queues[`${tree.treeId} in-flight`] = inFlight
    if (pending.length > 0) queues[`${tree.treeId} pending`] = pending
  })
  return queues
}

function readStoredQueues(): Record<string, unknown> {
  const queues: Record<string, unknown> = {}
  // Undefined before the storage is open: nothing can be read then, and nothing can be wiped either.
  if (!localStore.localStorageSupported()) return queues
  for (const key of localStore.keys()) {
    const name = unsentQueueKey.exec(key)?.[1]
    if (!name) continue
    try {
      const operations = readStoredQueue(name)
      if (operations.length > 0) queues[name] = operations
    } catch {
      queues[name] = readPieces(name)
    }
  }
  return queues
}

/** An unreadable queue as far as it goes. Somebody may still find the words in it. */
function readPieces(name: string): Record<string, string | null> {
  const stored = Object.entries(localStore.hackyDumpAllWithDecompressedChunks())
  return Object.fromEntries(stored.filter(([key]) => stripUserstoragePrefix(key).startsWith(`${name}.`)))
}
