import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { localStore } from "../../org/storage/local-store"
import { uploadsStore } from "../../org/storage/persistent-stores"
import {
  isUserstorageKey,
  readUserstorageJson,
  removeUserstorage,
  stripUserstoragePrefix,
  writeUserstorageJson,
} from "../storage/user-keys"

/** What the next page must know to go on with an upload. */
export interface UploadRecord {
  /** Also names the file's bytes in the browser's storage. */
  id: string
  fileName: string
  fileType: string
  isPicture: boolean
  /** The ids of the item, and of the copies that were made of it meanwhile. */
  items: string[]
  /** For the service: into whose outline the file goes. */
  place: { parent_item: string; owner_id: string }
  /** The item was made for the file, and goes with it. */
  isOwnItem: boolean
  /** What the item was called before it got the file, and since. */
  names: [before: string, since: string]
}

/** In bytes: so much of the browser's storage may be full before files are no longer kept. Edits need room, too. */
const MOST_USED = 2 ** 31

const PREFIX = "upload."

/**
 * Remembers an upload, until it is forgotten. That reaches the disk together with the edits of the same turn: so no item
 * waits for a file of which no page knows.
 */
export function keepUpload(upload: UploadRecord): void {
  // Other pages keep nothing, and ask before they close.
  if (pageGlobals.FULL_OFFLINE_ENABLED) writeUserstorageJson(PREFIX + upload.id, upload)
}

export function forgetUpload({ id }: UploadRecord): void {
  if (!isKept(id)) return
  removeUserstorage(PREFIX + id)
  uploadsStore.removeItem(id).catch(reportLog)
}

const isKept = (id: string) => pageGlobals.FULL_OFFLINE_ENABLED && readUserstorageJson(PREFIX + id) !== null

/** In bytes: how much is copied at once. The browser stores no edits meanwhile. */
const PORTION = 2 ** 23

const originals: [id: string, file: File][] = []
let isCopying = false

/** Copies the file into the browser's storage: the user may delete it, or close the page, before it has left. */
export function keepBytes({ id }: UploadRecord, file: File): void {
  originals.push([id, file])
  if (isCopying) return
  isCopying = true
  void copyOriginals().finally(() => {
    isCopying = false
  })
}

async function copyOriginals() {
  // The whole batch stands in the list then.
  await Promise.resolve()
  while (originals.length) {
    const portion: [id: string, file: File][] = []
    let size = 0
    while (originals.length && size < PORTION) {
      // From the end: the first ones leave soon.
      const [id, file] = originals.pop()!
      if (!isKept(id)) continue
      portion.push([id, file])
      size += file.size
    }
    try {
      if (!(await hasRoomFor(size))) continue
      await uploadsStore.runInTransaction(portion.map(([id, file]) => ["set", id, file]))
      for (const [id] of portion) if (!isKept(id)) await uploadsStore.removeItem(id)
    } catch (error) {
      // The uploads go on from the files themselves.
      reportLog(error)
    }
  }
}

async function hasRoomFor(size: number): Promise<boolean> {
  const { usage = 0, quota = MOST_USED } = (await navigator.storage?.estimate?.()) ?? {}
  return usage + size < Math.min(MOST_USED, quota / 2)
}

/** The uploads that the last page couldn't end. */
export function keptUploads(): UploadRecord[] {
  if (!pageGlobals.FULL_OFFLINE_ENABLED) return []
  const names = localStore.keys().filter(isUserstorageKey).map(stripUserstoragePrefix)
  return names.filter(name => name.startsWith(PREFIX)).flatMap(name => readUserstorageJson<UploadRecord>(name) ?? [])
}

/** Nothing when the file couldn't be copied in time. */
export async function keptBytes({ id }: UploadRecord): Promise<File | null> {
  try {
    return await uploadsStore.getItem<File>(id)
  } catch (error) {
    reportLog(error)
    return null
  }
}

/** Removes the copies of uploads that nobody remembers any more. */
export async function dropForgottenBytes(): Promise<void> {
  if (!pageGlobals.FULL_OFFLINE_ENABLED) return
  const ids = await uploadsStore.keys()
  // Those of a user who may come back are remembered under another key.
  const keys = localStore.keys()
  for (const id of ids) if (!keys.some(key => key.endsWith(PREFIX + id))) await uploadsStore.removeItem(id)
}
