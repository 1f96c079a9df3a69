import { openDatabaseStores } from "./database-store"
import type { KeyValueStore } from "./key-value-store"

/** The last initialization data and the user data, for a start without the service. */
export let initializationDataStore: KeyValueStore
/** What the local store keeps with full offline. */
export let localStorageStore: KeyValueStore
/** Small flags that outlive a log-out. */
export let otherDataStore: KeyValueStore

/** Opens the three stores; the start awaits it before anything reads them. */
export async function initPersistentStores(open = openDatabaseStores): Promise<void> {
  const stores = await open()
  initializationDataStore = stores.initializationData
  localStorageStore = stores.localStorage
  otherDataStore = stores.otherData
}
