import { NetworkError } from "../../org/envoy"
import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import type { StoreOperation } from "../../org/storage/key-value-store"
import { initializationDataStore } from "../../org/storage/persistent-stores"
import { toJson } from "../../org/util/to-json"
import type { InitializationData } from "../model/initialization-data"
import { mayLackLater } from "../operations/transactions"
import { fetchInitializationData } from "./fetch-initialization-data"

export const SNAPSHOT_KEY = "initializationData"
export const SNAPSHOT_TIME_KEY = "initializationData__writeTimestamp"
/** Kept apart when the account changed after the snapshot was written. */
const userDataKeys = ["user", "features", "globals"] as const
/** 30 days. An older snapshot is fetched again when the service can be reached. */
const LONGEST_AGE = 2_592_000_000
/** A start with a usable snapshot waits no longer for a network that doesn't answer. */
const LONGEST_WAIT = 15_000

export interface StoredSnapshot {
  data: InitializationData
  writtenAt: number
}

/** The data that the last start kept, for a start without the service. */
export async function readSnapshot(): Promise<StoredSnapshot | undefined> {
  const stored = await initializationDataStore.getItem(SNAPSHOT_KEY)
  if (!stored) return undefined
  const data: InitializationData = typeof stored === "string" ? JSON.parse(stored) : stored
  for (const key of userDataKeys) {
    const newer = await initializationDataStore.getItem(key)
    if (newer) data[key] = newer
  }
  return { data, writtenAt: (await initializationDataStore.getItem<number>(SNAPSHOT_TIME_KEY)) ?? 0 }
}

/** Keeps fresh data, and replaces a snapshot that has grown old. Answers the data to start with. */
export async function applySnapshotRule(data: InitializationData, writtenAt?: number): Promise<InitializationData> {
  if (writtenAt === undefined) {
    reportLog("Initialization data came from the service and is being stored.")
    void writeSnapshot(data)
    return data
  }
  const now = Date.now()
  const staleFrom = writtenAt + LONGEST_AGE
  reportLog(`Initialization data came from the store, written at ${writtenAt}. Now: ${now}. Stale from: ${staleFrom}.`)
  if (now <= staleFrom) return data

  reportLog("The stored initialization data is stale and is fetched again.")
  try {
    const fresh = await withinTime(fetchInitializationData())
    // The first exchange compares the two outlines, and saves the words that the service has lost. A stored one that was
    // marked as old may be damaged.
    if (writtenAt >= 0 && isFromBeforeRestoration(data, fresh)) {
      // That needn't be asked again at every start.
      void initializationDataStore.setItem(SNAPSHOT_TIME_KEY, now).catch(reportLog)
      return data
    }
    reportLog("Initialization data re-fetch succeeded. Storing it.")
    void writeSnapshot(fresh)
    return fresh
  } catch (error) {
    reportLog(error)
    reportLog("Initialization data re-fetch failed.")
    return data
  }
}

function isFromBeforeRestoration(stored: InitializationData, fresh: InitializationData): boolean {
  const former = stored.projectTreeData?.mainProjectTreeInfo
  const info = fresh.projectTreeData.mainProjectTreeInfo
  // Somebody else may have logged in.
  return former?.ownerId === info.ownerId && mayLackLater(former.initialMostRecentOperationTransactionId, info)
}

async function withinTime<T>(request: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const tooLong = new Promise<never>((_, reject) => {
    const error = new NetworkError(undefined, "The request took too long")
    timer = setTimeout(() => reject(error), LONGEST_WAIT)
  })
  try {
    return await Promise.race([request, tooLong])
  } finally {
    clearTimeout(timer)
  }
}

/** Makes the next start fetch the data again. */
export async function invalidateInitializationData(): Promise<void> {
  if (pageGlobals.FULL_OFFLINE_ENABLED) await initializationDataStore.setItem(SNAPSHOT_TIME_KEY, -LONGEST_AGE)
}

/**
 * Keeps the data as text: it is complete when this returns, so the start may go on and make items out of the records
 * while the disk is still busy. A write that fails, on a full disk say, costs the next offline start and not this one.
 */
export async function writeSnapshot(data: InitializationData): Promise<void> {
  try {
    await initializationDataStore.runInTransaction([
      ["set", SNAPSHOT_KEY, toJson(data)],
      ["set", SNAPSHOT_TIME_KEY, Date.now()],
      ...userDataKeys.map((key): StoreOperation => ["remove", key]),
    ])
  } catch (error) {
    reportLog(error)
  }
}
