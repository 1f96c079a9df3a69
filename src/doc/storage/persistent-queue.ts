import { decompressFromUTF16 } from "lz-string"
import { reportLog } from "../../org/errors/report"
import { pageGlobals } from "../../org/platform/page-globals"
import { localStore } from "../../org/storage/local-store"
import { InitializationError } from "./initialization-error"
import { readUserstorage, removeUserstorage, writeUserstorage } from "./userstorage"

/** Tests set them smaller, to reach them soon. */
export const storageLimits = {
  entriesOfChunk: 10,
  /** Replaying a longer history would slow every start: the outline is stored anew. */
  replayedTransactions: 1_000,
}
/** In characters. A pasted outline is one entry: those after it must not write it again and again. */
const largestChunk = 20_000
/** From so many entries on that are written at once, a chunk takes as many as its size allows: each costs a write. */
const leastOfMany = 100

/** What one stored chunk holds: the entries from `start` up to `end`. A full one takes no more. */
interface Chunk {
  start: number
  end: number
  isFull: boolean
}

/**
 * A list that outlives the page. With full offline it is stored in small chunks, so an append rewrites only the last
 * one.
 */
export class PersistentQueue<T> {
  readonly fullyQualifiedQueueName: string
  /** Replaced by every change that drops entries, never emptied: another queue may have taken the list over. */
  private list: T[] = []
  /** The chunks in storage. */
  private chunks: Chunk[] = []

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
    this.appendList([entry])
  }

  appendList(entries: readonly T[]): void {
    const { list } = this
    let from = list.length
    for (const entry of entries) {
      let next = entry
      // What two have become may in its turn join the one before.
      for (let last = list.at(-1); last !== undefined; last = list.at(-1)) {
        const merged = this.collapseItemIntoPreviousItemIfApplicable(last, next)
        if (merged === null) break
        list.pop()
        next = merged
      }
      from = Math.min(from, list.length)
      list.push(next)
    }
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
    if (!pageGlobals.FULL_OFFLINE_ENABLED) return
    this.list = []
    this.chunks = []
    for (const { entries, size } of readChunks<T>(this.fullyQualifiedQueueName)) {
      const start = this.list.length
      for (const entry of entries) this.list.push(entry)
      this.chunks.push({ start, end: this.list.length, isFull: isFull(entries.length, size) })
    }
  }

  /** Writes the entries from the given one on. All keys of a change reach the disk together. */
  syncToStorage(from = 0): void {
    if (!pageGlobals.FULL_OFFLINE_ENABLED) return
    localStore.runInTransaction(() => {
      const { list, chunks } = this
      let start = from
      for (let last = chunks.at(-1); last && (last.end > from || !last.isFull); last = chunks.at(-1)) {
        start = last.start
        chunks.pop()
      }
      const most = list.length - start < leastOfMany ? storageLimits.entriesOfChunk : Number.POSITIVE_INFINITY
      while (start < list.length) {
        const texts: string[] = []
        let size = 0
        while (start + texts.length < list.length && texts.length < most && size < largestChunk) {
          const text = JSON.stringify(list[start + texts.length])
          texts.push(text)
          size += text.length
        }
        this.writeKey(`chunk.${chunks.length}`, `[${texts.join()}]`)
        const end = start + texts.length
        chunks.push({ start, end, isFull: isFull(texts.length, size) })
        start = end
      }
      const storedChunks = Number(this.readKey("num_chunks") ?? 0)
      for (let chunk = chunks.length; chunk < storedChunks; chunk++) {
        removeUserstorage(`${this.fullyQualifiedQueueName}.chunk.${chunk}`)
      }
      this.writeKey("num_chunks", String(chunks.length))
      this.writeKey("length", String(list.length))
    })
  }

  private readKey(key: string): string | null {
    return readUserstorage(`${this.fullyQualifiedQueueName}.${key}`)
  }

  private writeKey(key: string, text: string): void {
    writeUserstorage(`${this.fullyQualifiedQueueName}.${key}`, text)
  }
}

const isFull = (entries: number, size: number) => entries >= storageLimits.entriesOfChunk || size >= largestChunk

/** Reads a queue as it is stored, by its full name. */
export function readStoredQueue<T>(name: string): T[] {
  return readChunks<T>(name).flatMap(({ entries }) => entries)
}

function readChunks<T>(name: string): { entries: T[]; size: number }[] {
  const text = readUserstorage(`${name}.num_chunks`)
  if (text === null) throw unreadable("Error in readList: numChunksStr === null")
  const chunks = Number.parseInt(text, 10)
  if (!(chunks >= 0)) throw unreadable("Error in readList: isNaN(numChunks) || numChunks < 0")

  return Array.from({ length: chunks }, (_, chunk) => {
    const stored = readUserstorage(`${name}.chunk.${chunk}`)
    const entries = unpack(stored)
    if (!entries) throw unreadable("Error in readlist: chunkList === null")
    return { entries, size: stored!.length }
  })
}

/** Older pages packed their chunks. That took longer than all else that an edit does. */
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
