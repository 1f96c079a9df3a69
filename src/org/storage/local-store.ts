import { decompressFromUTF16 } from "lz-string"
import { reportLog } from "../errors/report"
import { pageGlobals } from "../platform/page-globals"
import { isLocalStorageAvailable } from "./browser-storage-probe"
import { forgetLastChanges, keepLastChanges, takeBackLastChanges } from "./last-changes"
import { LocalStorageAdapter } from "./local-storage-adapter"
import { MemoryStore } from "./memory-store"
import { localStorageStore } from "./persistent-stores"
import { handleStorageProblem } from "./storage-problems"
import { releaseStorageLock } from "./window-lock"

type Backend = Pick<Storage, "getItem" | "setItem" | "removeItem" | "key" | "length">

const windowId = `${Date.now()}-${Math.random()}`
const MOST_RECENTLY_OPENED_WINDOW_ID_KEY = "mostRecentlyOpenedWindowId"

let isSupported: boolean | undefined
let backend: Backend | undefined
const windowFocusListeners: (() => void)[] = []
const otherWindowListeners: ((key: string) => void)[] = []

/**
 * The page's synchronous store of texts: the browser's own, or with full offline a copy in memory of the persistent
 * store "localStorage". Reads after `init` never fail and writes never throw; storage problems are told to the user.
 */
export const localStore = {
  windowId,
  MOST_RECENTLY_OPENED_WINDOW_ID_KEY,
  LocalStorageAdapter,

  /** Called once by the start, after the persistent stores are open. */
  async init(): Promise<void> {
    if (pageGlobals.FULL_OFFLINE_ENABLED) {
      const adapter = await LocalStorageAdapter.load(localStorageStore, error => handleStorageProblem(error, true))
      backend = adapter
      isSupported = true
      // Later changes alone would make no sense to the next start. By then the storage may be another page's.
      localStorageStore.onClosed = () => backend === adapter && adapter.writeAnew()
      void takeBackLastChanges(adapter)
      // The page may come back from the browser's memory, and then writes on as before.
      globalThis.addEventListener?.("pageshow", ({ persisted }: PageTransitionEvent) => {
        if (!persisted) return
        adapter.beforeSave = undefined
        forgetLastChanges()
      })
      globalThis.addEventListener?.("pagehide", () => keepLastChanges(adapter))
      return
    }
    isSupported = isLocalStorageAvailable()
    if (!isSupported) {
      await localStore.keepInMemory()
      return
    }
    backend = globalThis.localStorage
    globalThis.addEventListener?.("storage", ({ key }: StorageEvent) => {
      if (key === MOST_RECENTLY_OPENED_WINDOW_ID_KEY) localStore.checkIfMostRecentlyOpenedWindowIdChanged()
      else if (key !== null) for (const listener of otherWindowListeners) listener(key)
    })
  },

  /** From now on the store is an empty one, and what is written lasts as long as the page. */
  async keepInMemory(): Promise<void> {
    backend = await LocalStorageAdapter.load(new MemoryStore(), reportLog)
  },

  /** Leaves the device's storage to other pages. This one must write nothing there any more. */
  async giveBack(): Promise<void> {
    await localStore.settled()
    await localStore.keepInMemory()
    pageGlobals.FULL_OFFLINE_ENABLED = false
    releaseStorageLock()
  },

  /** Undefined before `init`. */
  localStorageSupported(): boolean | undefined {
    return isSupported
  },

  read(key: string): string | null {
    return guarded(storage => storage.getItem(key)) ?? null
  },

  write(key: string, value: string): void {
    guarded(storage => storage.setItem(key, value), true)
  },

  remove(key: string): void {
    guarded(storage => storage.removeItem(key))
  },

  bulkRemove(keys: string[], done?: () => void): void {
    if (backend instanceof LocalStorageAdapter) {
      backend.bulkRemove(keys, done)
      return
    }
    for (const key of keys) localStore.remove(key)
    done?.()
  },

  keys(): string[] {
    return guarded(storage => Array.from({ length: storage.length }, (_, place) => storage.key(place)!)) ?? []
  },

  dumpAll(): Record<string, string | null> {
    return Object.fromEntries(localStore.keys().map(key => [key, localStore.read(key)]))
  },

  /** For reports: everything stored, the packed parts of queues in readable form. */
  hackyDumpAllWithDecompressedChunks(): Record<string, string | null> {
    const isChunk = /\.chunk\.\d+$/
    return Object.fromEntries(
      Object.entries(localStore.dumpAll()).map(([key, value]) => [
        key,
        isChunk.test(key) && value?.startsWith("*") ? decompressFromUTF16(value.slice(1)) : value,
      ]),
    )
  },

  /** Groups the action's writes: they reach the disk together or not at all. Nothing in it may wait. */
  runInTransaction<T>(action: () => T): T {
    return backend instanceof LocalStorageAdapter ? backend.runInTransaction(action) : action()
  },

  /** Resolves when everything written so far is on disk, or could not be written now. */
  async settled(): Promise<void> {
    if (backend instanceof LocalStorageAdapter) await backend.settled()
  },

  /** Another window may have changed what is stored: whoever keeps a copy reads it again. */
  notifyWindowFocus(): void {
    for (const listener of windowFocusListeners) listener()
  },

  onWindowFocus(listener: () => void): void {
    windowFocusListeners.push(listener)
  },

  /** Hears of each key that another window has written. */
  onOtherWindowChange(listener: (key: string) => void): void {
    otherWindowListeners.push(listener)
  },

  /** Leaves the page when a newer window has taken over its application cache. */
  checkIfMostRecentlyOpenedWindowIdChanged(): void {
    if (!isSupported || !pageGlobals.FULL_OFFLINE_ENABLED || !pageGlobals.APPCACHE_ENABLED) return
    if (localStore.read(MOST_RECENTLY_OPENED_WINDOW_ID_KEY) === windowId) return
    globalThis.onbeforeunload = null
    globalThis.location.href = "/window_preempted"
  },
}

declare module "../../metal/keys" {
  interface Services {
    storage: typeof localStore
  }
}

function guarded<T>(action: (storage: Backend) => T, isWrite = false): T | undefined {
  if (!backend) throw new Error("No local storage backend")
  try {
    return action(backend)
  } catch (error) {
    handleStorageProblem(error, isWrite)
    return undefined
  }
}
