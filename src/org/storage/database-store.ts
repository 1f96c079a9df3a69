import { type IDBPDatabase, openDB } from "idb"
import { KeyValueStore, type StoreOperation } from "./key-value-store"

const storeNames = ["initializationData", "localStorage", "otherData"] as const
export type StoreName = (typeof storeNames)[number]

/**
 * Opens the database that holds the outline.
 *
 * @param onNewerPage a page in another tab wants to add a store, for which this one has made room.
 */
export async function openDatabaseStores(onNewerPage = () => {}): Promise<Record<StoreName, KeyValueStore>> {
  const connect = connector("plorin", storeNames, onNewerPage, () => {
    for (const store of Object.values(stores)) store.onClosed?.()
  })
  const stores: Record<StoreName, KeyValueStore> = Object.fromEntries(
    storeNames.map(name => [name, new DatabaseStore(connect, name)]),
  ) as any
  await connect()
  return stores
}

/** A store in a database of its own, opened at its first use: whatever happens to it, the outline's goes on. */
export const storeApart = (name: string): KeyValueStore => new DatabaseStore(connector(`plorin-${name}`, [name]), name)

/**
 * Opens a database when it is needed, in whichever version it is, and creates the stores that are missing. So an older
 * page goes on with what a newer one has made of it, and the other way round.
 */
function connector(databaseName: string, storeNames: readonly string[], onNewerPage = () => {}, onClosed = () => {}) {
  let database: Promise<IDBPDatabase> | undefined
  const createMissingStores = (created: IDBPDatabase) => {
    for (const name of storeNames) if (!created.objectStoreNames.contains(name)) created.createObjectStore(name)
  }
  const open = async (version?: number): Promise<IDBPDatabase> => {
    const opened = await openDB(databaseName, version, {
      upgrade: createMissingStores,
      // The browser may close the connection on its own, after which every use of it fails: then open it anew.
      terminated() {
        database = undefined
        onClosed()
      },
      blocking(_current, _blocked, event) {
        database = undefined
        // What has begun is still written.
        ;(event.target as IDBDatabase).close()
        onNewerPage()
      },
    })
    if (storeNames.every(name => opened.objectStoreNames.contains(name))) return opened
    opened.close()
    return open(opened.version + 1)
  }
  return () => {
    // The next use tries again.
    database ??= open().catch(error => {
      database = undefined
      throw error
    })
    return database
  }
}

class DatabaseStore extends KeyValueStore {
  constructor(
    private readonly connect: () => Promise<IDBPDatabase>,
    private readonly name: string,
  ) {
    super()
  }

  async getItem(key: string): Promise<any> {
    return (await (await this.connect()).get(this.name, key)) ?? null
  }

  async clear(): Promise<void> {
    await (await this.connect()).clear(this.name)
  }

  async keys(): Promise<string[]> {
    return (await (await this.connect()).getAllKeys(this.name)) as string[]
  }

  async iterate(visit: (value: any, key: string, count: number) => unknown): Promise<void> {
    const { store } = (await this.connect()).transaction(this.name)
    const [keys, values] = await Promise.all([store.getAllKeys(), store.getAll()])
    for (const [place, key] of keys.entries()) {
      if (visit(values[place], key as string, place + 1) !== undefined) return
    }
  }

  async runInTransaction(operations: StoreOperation[]): Promise<void> {
    // Strict: a power failure must not take back edits that the page holds as saved.
    const transaction = (await this.connect()).transaction(this.name, "readwrite", { durability: "strict" })
    const { store, done } = transaction
    const requests: Promise<unknown>[] = []
    try {
      for (const [kind, key, value] of operations) {
        requests.push(kind === "set" ? store.put(value, key) : store.delete(key))
      }
    } catch (error) {
      // A value that can't be copied fails at once, and the requests before it would still be carried out.
      transaction.abort()
      await Promise.allSettled([...requests, done])
      throw error
    }
    // Said outright, so that it happens also when the page closes before the answers arrive.
    transaction.commit()
    await Promise.all([...requests, done])
  }
}
