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
    const held = locks.request("plorin", { ifAvailable: true }, lock => {
      resolve(lock !== null)
      return lock ? new Promise(() => {}) : undefined
    })
    held.catch(() => resolve(false))
  })
}
