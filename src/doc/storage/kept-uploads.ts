import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { storeApart } from "../../org/storage/database-store"
import { localStore } from "../../org/storage/local-store"
import {
  isUserstorageKey,
  keepForUser,
  readUserstorageJson,
  removeUserstorage,
  stripUserstoragePrefix,
  uploadPrefix,
  writeUserstorageJson,
} from "./userstorage"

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

/** The files themselves. They may fill the disk, so the outline's database doesn't hold them. */
const files = storeApart("uploads")

/**
 * Remembers an upload, until it is forgotten. That reaches the disk together with the edits of the same turn: so no item
 * waits for a file of which no page knows.
 */
export function keepUpload(upload: UploadRecord): void {
  // Other pages keep nothing, and ask before they close.
  if (pageGlobals.FULL_OFFLINE_ENABLED) writeUserstorageJson(uploadPrefix + upload.id, upload)
}

export function forgetUpload({ id }: UploadRecord): void {
  if (!isKept(id)) return
  removeUserstorage(uploadPrefix + id)
  void removeBytes(id).catch(reportLog)
}

/** Not before the disk holds the edits of this turn: until then the next page would still want the file. */
async function removeBytes(id: string) {
  await Promise.resolve()
  await localStore.settled()
  await files.removeItem(id)
}

const isKept = (id: string) => pageGlobals.FULL_OFFLINE_ENABLED && readUserstorageJson(uploadPrefix + id) !== null

const originals: [id: string, file: File][] = []

/** Copies the file into the browser's storage: the user may delete it, or close the page, before it has left. */
export function keepBytes({ id }: UploadRecord, file: File): void {
  originals.push([id, file])
  // The whole batch stands in the list then.
  if (originals.length === 1) queueMicrotask(() => void copyOriginals().catch(reportLog))
}

/** All are handed over at once: drawing a hundred photos keeps the page busy, but not the browser that copies them. */
async function copyOriginals() {
  // From the end: the first ones leave soon.
  const batch = originals.splice(0).reverse()
  let room = await roomForFiles()
  const copies = batch.map(([id, file]) => {
    if (file.size > room || !isKept(id)) return undefined
    room -= file.size
    return files.setItem(id, file)
  })
  await Promise.all(copies)
}

async function roomForFiles(): Promise<number> {
  const { usage = 0, quota = MOST_USED } = (await navigator.storage?.estimate?.()) ?? {}
  return Math.min(MOST_USED, quota / 2) - usage
}

/** The uploads that the last page couldn't end. */
export function keptUploads(): UploadRecord[] {
  if (!pageGlobals.FULL_OFFLINE_ENABLED) return []
  const names = localStore.keys().filter(isUserstorageKey).map(stripUserstoragePrefix)
  return names
    .filter(name => name.startsWith(uploadPrefix))
    .flatMap(name => readUserstorageJson<UploadRecord>(name) ?? [])
}

/** The files go on to the user's new account, where their items have gone. */
export function handOverUploads(account: { id: number; dateJoined?: string }): void {
  for (const upload of keptUploads()) {
    const place = { ...upload.place, owner_id: String(account.id) }
    keepForUser(account, uploadPrefix + upload.id, JSON.stringify({ ...upload, place }))
  }
}

/** Nothing when the file couldn't be copied in time. */
export const keptBytes = async ({ id }: UploadRecord): Promise<File | null> =>
  (await files.getItem<File>(id).catch(reportLog)) ?? null

/** Removes the copies of uploads that nobody remembers any more. Never fails. */
export async function dropForgottenBytes(): Promise<void> {
  if (!pageGlobals.FULL_OFFLINE_ENABLED) return
  try {
    const ids = await files.keys()
    // Those of a user who may come back are remembered under another key.
    const keys = localStore.keys()
    for (const id of ids) if (!keys.some(key => key.endsWith(uploadPrefix + id))) await files.removeItem(id)
  } catch (error) {
    reportLog(error)
  }
}
