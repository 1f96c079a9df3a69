const NAME = "plorin"
/** A page that was just closed or reloaded may hold the lock for another moment. A busy machine needs longer for that. */
const PATIENCE = 5_000

/**
 * Takes the browser's lock on the page's storage and keeps it for the life of the page.
 *
 * Two pages over one storage would each write its queues of unsent edits over the other's. The page that doesn't get
 * the lock must run without full offline: it keeps nothing and sends at once. Only a living page says that it holds the
 * lock, so the next one neither waits for it nor gives up on one that is going away.
 */
export function takeStorageLock(): Promise<boolean> {
  const locks = globalThis.navigator?.locks
  if (!locks) return Promise.resolve(true)
  return new Promise(resolve => {
    const channel = new BroadcastChannel(NAME)
    const waiting = new AbortController()
    const patience = setTimeout(() => waiting.abort(), PATIENCE)
    const hold = () => {
      clearTimeout(patience)
      channel.onmessage = ({ data }) => data === "who?" && channel.postMessage("I")
      // Another page may have asked before this one could answer.
      channel.postMessage("I")
      addEventListener("pagehide", () => channel.close())
      resolve(true)
      return new Promise(() => {})
    }
    channel.onmessage = ({ data }) => data === "I" && waiting.abort()
    locks.request(NAME, { signal: waiting.signal }, hold).catch(() => {
      clearTimeout(patience)
      channel.close()
      resolve(false)
    })
    channel.postMessage("who?")
  })
}

/** Whether a page keeps its edits in the storage now. */
export async function isStorageLocked(): Promise<boolean> {
  const { held = [] } = await navigator.locks.query()
  return held.some(({ name }) => name === NAME)
}
