const NAME = "plorin"
/** A page that was just closed or reloaded may hold the lock for another moment. */
const PATIENCE = 300

/**
 * Takes the browser's lock on the page's storage and keeps it for the life of the page.
 *
 * Two pages over one storage would each write its queues of unsent edits over the other's. The page that doesn't get
 * the lock must run without full offline: it keeps nothing and sends at once.
 */
export function takeStorageLock(): Promise<boolean> {
  const locks = globalThis.navigator?.locks
  if (!locks) return Promise.resolve(true)
  return new Promise(resolve => {
    const hold = () => {
      resolve(true)
      return new Promise(() => {})
    }
    locks.request(NAME, { signal: AbortSignal.timeout(PATIENCE) }, hold).catch(() => resolve(false))
  })
}

/** Whether a page keeps its edits in the storage now. */
export async function isStorageLocked(): Promise<boolean> {
  const { held = [] } = await navigator.locks.query()
  return held.some(({ name }) => name === NAME)
}
