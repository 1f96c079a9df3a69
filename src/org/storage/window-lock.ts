import { deleteDB, openDB } from "idb"

const NAME = "plorin"
const DATABASE = "plorin-lock"
/** A page that was just closed or reloaded may hold the lock for another moment. A busy machine needs longer for that. */
const PATIENCE = 5_000

/** Leaves the storage to the next page. This one must write nothing there any more. */
export let releaseStorageLock = (): void => {}

/**
 * Takes the browser's lock on the page's storage and keeps it for the life of the page.
 *
 * Two pages over one storage would each write its queues of unsent edits over the other's. The page that doesn't get
 * the lock must run without full offline: it keeps nothing and sends at once. Only a living page says that it holds the
 * lock, so the next one neither waits for it nor gives up on one that is going away.
 */
export function takeStorageLock(): Promise<boolean> {
  return new Promise(resolve => {
    const channel = new BroadcastChannel(NAME)
    const waiting = new AbortController()
    let isSettled = false
    const settle = (hasLock: boolean) => {
      if (isSettled) return false
      isSettled = true
      clearTimeout(patience)
      resolve(hasLock)
      return true
    }
    const giveUp = () => {
      if (!settle(false)) return
      channel.close()
      waiting.abort()
    }
    // Without a holder the lock is on its way to this page, which was too busy to hear of it.
    const patience = setTimeout(() => isStorageLocked().then(isLocked => isLocked && giveUp()), PATIENCE)
    const hold = () => {
      // The browser may grant the lock after all: giving up reaches it too late at times, and it needn't say so.
      if (!settle(true)) return undefined
      channel.onmessage = ({ data }) => data === "who?" && channel.postMessage("I")
      // Another page may have asked before this one could answer.
      channel.postMessage("I")
      // A page that is only put aside comes back with the lock, unless another one has asked for it.
      addEventListener("pagehide", ({ persisted }) => persisted || channel.close())
      return new Promise<void>(resolve => {
        releaseStorageLock = () => {
          channel.close()
          resolve()
        }
      })
    }
    channel.onmessage = ({ data }) => data === "I" && giveUp()
    const { locks } = navigator
    const request = locks ? locks.request(NAME, { signal: waiting.signal }, hold) : lockDatabase(hold)
    request.catch(giveUp)
    channel.postMessage("who?")
  })
}

/** Whether a page keeps its edits in the storage now. */
export async function isStorageLocked(): Promise<boolean> {
  if (navigator.locks) {
    const { held = [] } = await navigator.locks.query()
    return held.some(({ name }) => name === NAME)
  }
  turn ??= lockDatabase(async () => {}).finally(() => (turn = undefined))
  return Promise.race([turn.then(() => false), new Promise<true>(resolve => setTimeout(resolve, 1_000, true))])
}

/** Comes when no page has the lock. It can't be called off, so all who ask meanwhile share it. */
let turn: Promise<void> | undefined

/**
 * Browsers give locks only to pages with HTTPS. The others lock a database: it can't be deleted while any page has it
 * open, even one that sleeps, and whoever makes it anew holds it.
 */
async function lockDatabase(hold: () => Promise<void> | undefined): Promise<void> {
  let isMine = false
  const [, database] = await Promise.all([
    deleteDB(DATABASE),
    openDB(DATABASE, 1, { upgrade: () => void (isMine = true) }),
  ])
  if (isMine) await hold()
  database.close()
  if (!isMine) await lockDatabase(hold)
}
