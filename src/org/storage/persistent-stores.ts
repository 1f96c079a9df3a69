import { reportLog } from "../errors/report"
import { pageGlobals } from "../platform/page-globals"
import { openDatabaseStores } from "./database-store"
import type { KeyValueStore } from "./key-value-store"
import { MemoryStore } from "./memory-store"
import { tellBlockedStorage } from "./storage-problems"

/** The last initialization data and the user data, for a start without the service. */
export let initializationDataStore: KeyValueStore
/** What the local store keeps with full offline. */
export let localStorageStore: KeyValueStore
/** Small flags that outlive a log-out. */
export let otherDataStore: KeyValueStore

/**
 * Opens the three stores; the start awaits it before anything reads them.
 *
 * A browser may refuse to keep anything, or have damaged what it kept. The page then goes on like a second tab: it loads
 * from the service, sends at once, and asks before it closes with unsent edits.
 */
export async function initPersistentStores(open = () => openDatabaseStores(reloadUnseen)): Promise<void> {
  const stores = await open().catch(error => {
    pageGlobals.FULL_OFFLINE_ENABLED = false
    tellBlockedStorage(error)
    return { initializationData: new MemoryStore(), localStorage: new MemoryStore(), otherData: new MemoryStore() }
  })
  initializationDataStore = stores.initializationData
  localStorageStore = stores.localStorage
  otherDataStore = stores.otherData
}

let isAsked = false

/**
 * A browser that is short of disk drops what pages have stored, unless it has agreed to keep it. Some ask the user: this
 * is for the moment when edits can't be sent, and once is enough.
 */
export function askToKeepStores(): void {
  if (isAsked) return
  isAsked = true
  globalThis.navigator?.storage?.persist?.().catch(reportLog)
}

/** Takes over the newer page as soon as nobody looks at this one, unless the service is away and couldn't give it. */
function reloadUnseen(): void {
  const reload = async () => {
    const isThere =
      document.hidden &&
      (await fetch("/", { method: "HEAD" }).then(
        ({ ok }) => ok,
        () => false,
      ))
    if (isThere && document.hidden) location.reload()
  }
  document.addEventListener("visibilitychange", reload)
  void reload()
}
