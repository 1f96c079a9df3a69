import { NetworkError } from "../../org/envoy"
import { reportLog } from "../../org/errors/report"
import type { StoreOperation } from "../../org/storage/key-value-store"
import { initializationDataStore } from "../../org/storage/persistent-stores"
import { isAccountLost, isSameAccount } from "../../org/user/is-account-lost"
import { generateRandomId } from "../../org/util/random-id"
import { toJson } from "../../org/util/to-json"
import type { InitializationData } from "../model/initialization-data"
import type { ProjectTreeInfo } from "../model/item-record"
import { isLost } from "../operations/transactions"
import { readUserstorageJson } from "../storage/userstorage"
import { storageNameOf } from "../trees/project-tree"
import { fetchInitializationData } from "./fetch-initialization-data"

export const SNAPSHOT_KEY = "initializationData"
export const SNAPSHOT_TIME_KEY = "initializationData__writeTimestamp"
/** Kept apart when the account changed after the snapshot was written. */
const userDataKeys = ["user", "features", "globals"] as const
/** 30 days. An older snapshot is fetched again when the service can be reached. */
const LONGEST_AGE = 2_592_000_000
/** Stands for the time when a snapshot was written that a start has failed with. */
const DAMAGED = -2 * LONGEST_AGE
/** A start with a usable snapshot waits no longer for a network that doesn't answer. */
const LONGEST_WAIT = 15_000

export interface StoredSnapshot {
  data: InitializationData
  writtenAt: number
}

/** The last write, which may wait for others. */
let written = Promise.resolve()

/** The data that the last start kept, for a start without the service. */
export async function readSnapshot(): Promise<StoredSnapshot | undefined> {
  await written
  const stored = await initializationDataStore.getItem(SNAPSHOT_KEY)
  if (!stored) return undefined
  const data: InitializationData = typeof stored === "string" ? JSON.parse(stored) : stored
  for (const key of userDataKeys) {
    const newer = await initializationDataStore.getItem(key)
    if (newer) data[key] = newer
  }
  // A copy of the browser's profile holds the same snapshot, and no page is signalled what comes from its own id. Other
  // parts may be missing from a damaged one.
  if (data.projectTreeData) data.projectTreeData.clientId = `${data.user?.id}x${generateRandomId(16)}`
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
    // Somebody else has logged in since. What is stored may be the last copy of an outline.
    const isOthers = data.user && fresh.user && !isSameAccount(data.user, fresh.user)
    if (isOthers && (await isAccountLost(data.user!))) return data
    // Words that the service doesn't have would be gone from here, too. The first exchange saves them.
    if (writtenAt !== DAMAGED && lacksWords(fresh, data)) return data
    reportLog("Initialization data re-fetch succeeded. Storing it.")
    void writeSnapshot(fresh)
    return fresh
  } catch (error) {
    reportLog(error)
    reportLog("Initialization data re-fetch failed.")
    return data
  }
}

/** Whether an older copy of the service's data was put back, which lacks something that this device has from it. */
function lacksWords({ projectTreeData: fresh }: InitializationData, { projectTreeData: stored }: InitializationData) {
  const { mainProjectTreeInfo: main, auxiliaryProjectTreeInfos: lists } = fresh
  if (main.ownerId !== stored.mainProjectTreeInfo.ownerId) return false
  const newestKnown = (info: ProjectTreeInfo) =>
    readUserstorageJson<string>(`${storageNameOf(info)}.mostRecentOperationTransactionId`)
  return [main, ...lists].some(info => isLost(newestKnown(info) ?? "None", info))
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

/** Makes the next start fetch the data again. A damaged snapshot stays marked as such until another replaces it. */
export async function invalidateInitializationData(isDamaged = false): Promise<void> {
  if (!(await initializationDataStore.keys()).includes(SNAPSHOT_KEY)) return
  const writtenAt = (await initializationDataStore.getItem<number>(SNAPSHOT_TIME_KEY)) ?? 0
  await initializationDataStore.setItem(SNAPSHOT_TIME_KEY, isDamaged ? DAMAGED : Math.min(writtenAt, -LONGEST_AGE))
}

/**
 * Keeps the data as text: it is complete when this returns, so the start may go on and make items out of the records
 * while the disk is still busy. A write that fails, on a full disk say, costs the next offline start and not this one.
 * `before` is waited for before anything is written.
 */
export function writeSnapshot(data: InitializationData, before?: () => Promise<unknown>): Promise<void> {
  written = write(data, before)
  return written
}

async function write(data: InitializationData, before?: () => Promise<unknown>) {
  try {
    const text = toJson(data)
    await before?.()
    await initializationDataStore.runInTransaction([
      ["set", SNAPSHOT_KEY, text],
      ["set", SNAPSHOT_TIME_KEY, Date.now()],
      ...userDataKeys.map((key): StoreOperation => ["remove", key]),
    ])
  } catch (error) {
    reportLog(error)
  }
}
