import { reportLog } from "../errors/report"
import { generateRandomId } from "../util/random-id"
import type { LocalStorageAdapter } from "./local-storage-adapter"

const KEY = "lastChanges"
/** In the store itself: the id of the last changes that were brought back into it. */
const TAKEN_KEY = "lastChangesTaken"

interface LastChanges {
  id: string
  changes: [key: string, value: string | null][]
}

/**
 * Keeps what the closing page's database may not write any more. The browser's own storage takes it at once, and the next
 * start brings it back.
 */
export function keepLastChanges(adapter: LocalStorageAdapter): void {
  const id = generateRandomId(8)
  const keep = () => {
    const changes = adapter.pendingChanges()
    if (!changes.length) return
    try {
      localStorage.setItem(KEY, JSON.stringify({ id, changes } satisfies LastChanges))
    } catch (error) {
      reportLog(error)
    }
  }
  keep()
  // A closing page still runs for a moment. What it writes then may reach the disk, and older changes brought back over
  // it would leave half of each.
  adapter.beforeSave = keep
  // Mostly there is still time to write to the disk, which other tabs read.
  void adapter.settled()
}

export async function takeBackLastChanges(adapter: LocalStorageAdapter): Promise<void> {
  try {
    const text = globalThis.localStorage?.getItem(KEY)
    if (!text) return
    const { id, changes }: LastChanges = JSON.parse(text)
    // Brought back twice, they would write over newer ones.
    if (adapter.getItem(TAKEN_KEY) !== id) {
      adapter.runInTransaction(() => {
        for (const [key, value] of changes) {
          if (value === null) adapter.removeItem(key)
          else adapter.setItem(key, value)
        }
        adapter.setItem(TAKEN_KEY, id)
      })
      await adapter.settled()
    }
    if (!adapter.pendingChanges().length) forgetLastChanges()
  } catch (error) {
    reportLog(error)
  }
}

export function forgetLastChanges(): void {
  try {
    localStorage.removeItem(KEY)
  } catch {
    // Without access to the storage, nothing was kept there either.
  }
}
