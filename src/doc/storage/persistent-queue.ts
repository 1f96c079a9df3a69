import { compressToUTF16, decompressFromUTF16 } from "lz-string"
import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { localStore } from "../../org/storage/local-store"
import { InitializationError } from "./initialization-error"
import { readUserstorage, removeUserstorage, writeUserstorage } from "./user-keys"

const chunkSize = 10

/**
 * A list that outlives the page. With full offline it is stored in packed chunks of ten entries, chunk n holding the
 * entries from 10n on, so an append rewrites only the last chunk.
 */
export class PersistentQueue<T> {
  readonly fullyQualifiedQueueName: string
  /** Replaced by every change that drops entries, never emptied: another queue may have taken the list over. */
  private list: T[] = []

  constructor(
    readonly namespace: string,
    readonly queueName: string,
    readonly type: string,
  ) {
    this.fullyQualifiedQueueName = `${namespace}.${type}.${queueName}`
    if (this.isInStorage()) this.syncFromStorage()
    else this.clear()
  }

  getList(): T[] {
    return this.list
  }

  getLength(): number {
    return this.list.length
  }

  setList(list: T[]): void {
    this.list = list
    this.syncToStorage()
  }

  clear(): void {
    this.setList([])
  }

  append(entry: T): void {
    const last = this.list.at(-1)
    const merged = last === undefined ? null : this.collapseItemIntoPreviousItemIfApplicable(last, entry)
    if (merged === null) {
      this.appendList([entry])
    } else {
      this.list[this.list.length - 1] = merged
      this.syncToStorage(this.list.length - 1)
    }
  }

  appendList(entries: readonly T[]): void {
    const from = this.list.length
    for (const entry of entries) this.list.push(entry)
    this.syncToStorage(from)
  }

  /** Hands this queue's list over to the other one. */
  copyTo(other: PersistentQueue<T>): void {
    other.setList(this.list)
  }

  prependTo(other: PersistentQueue<T>): void {
    other.setList([...this.list, ...other.list])
  }

  /** The entry that stands for both, when an appended one can join the last one. */
  protected collapseItemIntoPreviousItemIfApplicable(_previous: T, _entry: T): T | null {
    return null
  }

  isInStorage(): boolean {
    return pageGlobals.FULL_OFFLINE_ENABLED && this.readKey("length") !== null
  }

  syncFromStorage(): void {
    if (pageGlobals.FULL_OFFLINE_ENABLED) this.list = readStoredQueue<T>(this.fullyQualifiedQueueName)
  }

  /** Writes the entries from the given one on. All keys of a change reach the disk together. */
  syncToStorage(from = 0): void {
    if (!pageGlobals.FULL_OFFLINE_ENABLED) return
    localStore.runInTransaction(() => {
      const chunks = Math.ceil(this.list.length / chunkSize)
      for (let chunk = Math.floor(from / chunkSize); chunk < chunks; chunk++) {
        const entries = this.list.slice(chunk * chunkSize, (chunk + 1) * chunkSize)
        this.writeKey(`chunk.${chunk}`, `*${compressToUTF16(JSON.stringify(entries))}`)
      }
      const storedChunks = Number(this.readKey("num_chunks") ?? 0)
      for (let chunk = chunks; chunk < storedChunks; chunk++) {
        removeUserstorage(`${this.fullyQualifiedQueueName}.chunk.${chunk}`)
      }
      this.writeKey("num_chunks", String(chunks))
      this.writeKey("length", String(this.list.length))
    })
  }

  private readKey(key: string): string | null {
    return readUserstorage(`${this.fullyQualifiedQueueName}.${key}`)
  }

  private writeKey(key: string, text: string): void {
    writeUserstorage(`${this.fullyQualifiedQueueName}.${key}`, text)
  }
}

/** Reads a queue as it is stored, by its full name. */
export function readStoredQueue<T>(name: string): T[] {
  const text = readUserstorage(`${name}.num_chunks`)
  if (text === null) throw unreadable("Error in readList: numChunksStr === null")
  const chunks = Number.parseInt(text, 10)
  if (!(chunks >= 0)) throw unreadable("Error in readList: isNaN(numChunks) || numChunks < 0")

  const list: T[] = []
  for (let chunk = 0; chunk < chunks; chunk++) {
    const entries = unpack(readUserstorage(`${name}.chunk.${chunk}`))
    if (!entries) throw unreadable("Error in readlist: chunkList === null")
    for (const entry of entries) list.push(entry)
  }
  return list
}

function unpack(text: string | null): any[] | null {
  if (!text) return null
  try {
    const entries = JSON.parse(text.startsWith("*") ? decompressFromUTF16(text.slice(1)) : text)
    return Array.isArray(entries) ? entries : null
  } catch {
    return null
  }
}

function unreadable(message: string): InitializationError {
  reportLog(message)
  return new InitializationError(message)
}
