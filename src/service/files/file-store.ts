import { randomBytes } from "node:crypto"
import { createReadStream, existsSync, rmSync, statfsSync } from "node:fs"
import { mkdir, open, readdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import type { UserId } from "../../doc/model/item-record"
import type { DataFolder } from "../storage/data-folder"
import { Refusal } from "../web/refusal"

/** What the uploader said about a file. */
export interface About {
  name: string
  type: string
}

export const newFolderName = () => randomBytes(16).toString("hex")
const isFolderName = (name: unknown): name is string => typeof name === "string" && /^[0-9a-f]{32}$/.test(name)

/** In bytes: what uploads leave free on the disk, since everybody's edits need room too. */
const keptFree = 2 ** 29

/** Of one user's devices, each of which sends four. Others can't use the room of a file that is on its way. */
const mostAtOnce = 16

/** How many files are removed before others have their turn. */
const portion = 200
const removal = { recursive: true, force: true, maxRetries: 3 }

/** Long enough for a redo, for a device that stays offline, and for the oldest backup. */
const unnamedLife = 35 * 86_400_000

/**
 * Uploaded files: one folder each, with a random name, that holds the bytes and their previews. Items name the folder in
 * their metadata. Copies of an item name the same one, so it stays as long as any item does.
 */
export class FileStore {
  readonly #root: string
  /** Where files are written. They move out of it when they are whole. */
  readonly #unfinished: string
  readonly #sql: ReturnType<typeof prepare>
  /** The uploads under way, by folder. A browser may have repeated the request while the first one still counts. */
  readonly #arriving = new Map<string, { user: UserId; size: number; requests: number }>()

  constructor(
    { path, db }: DataFolder,
    /** In bytes, for the files that one user has uploaded. */
    private readonly budget: number,
  ) {
    this.#root = join(path, "files")
    this.#unfinished = join(this.#root, "unfinished")
    this.#sql = prepare(db)
    rmSync(this.#unfinished, { recursive: true, force: true })
  }

  pathOf(folder: string, file = "original"): string {
    return join(this.#root, folder, file)
  }

  has(folder: string): boolean {
    return existsSync(this.pathOf(folder))
  }

  async about(folder: string): Promise<About> {
    return JSON.parse(await readFile(this.pathOf(folder, "about.json"), "utf8"))
  }

  /** Refuses a user's new file when it has no room in what he may store, or on the disk. */
  refuseWhenFull(folder: string, user: UserId, size: number): void {
    if (this.has(folder)) return
    // One repetition is taken. More would fill the disk for the price of one file.
    if ((this.#arriving.get(folder)?.requests ?? 0) > 1) throw new Refusal(429)
    let used = (this.#sql.bytesOf.get(user) as number) + size
    let arriving = size
    let ownUploads = 0
    for (const [other, upload] of this.#arriving) {
      if (upload.user === user && other !== folder) {
        used += upload.size
        ownUploads += 1
      }
      arriving += upload.size * upload.requests
    }
    if (ownUploads >= mostAtOnce) throw new Refusal(429)
    // The page tells why: the file itself may well be small.
    if (used > this.budget) throw new Refusal(413, { error: "no_room" })
    const { blocks, bavail, bsize } = statfsSync(dirname(this.#root))
    // Some network folders don't tell their size.
    if (blocks && bavail * bsize - arriving < keptFree) throw new Refusal(507)
  }

  /**
   * Stores the bytes as they come, so many as the user has room for. When this returns they are safe on the disk; when it
   * throws nothing is left. Several requests may bring one file. False when the folder holds other bytes already.
   */
  async add(
    folder: string,
    { user, size, ...about }: About & { user: UserId; size: number },
    bytes: AsyncIterable<Uint8Array>,
  ): Promise<boolean> {
    if (this.has(folder)) return this.#holds(folder, bytes)
    const arrival = this.#arriving.get(folder) ?? { user, size, requests: 0 }
    arrival.requests += 1
    this.#arriving.set(folder, arrival)
    try {
      const isFirst = await this.#store(folder, about, bytes)
      if (isFirst) this.#sql.count.run({ folder, user, bytes: size })
      return isFirst
    } finally {
      arrival.requests -= 1
      if (!arrival.requests) this.#arriving.delete(folder)
    }
  }

  async #holds(folder: string, bytes: AsyncIterable<Uint8Array>): Promise<boolean> {
    const file = await open(this.pathOf(folder))
    try {
      let isSame = true
      // Read to its end in any case: a browser that is still sending doesn't listen to an answer.
      for await (const chunk of bytes) {
        if (!chunk.length) continue
        const stored = Buffer.alloc(chunk.length)
        await file.read(stored)
        isSame &&= stored.equals(chunk)
      }
      return isSame
    } finally {
      await file.close()
    }
  }

  #store(folder: string, about: About, bytes: AsyncIterable<Uint8Array>): Promise<boolean> {
    return this.writing(async place => {
      await mkdir(place, { mode: 0o700 })
      await writeFile(join(place, "about.json"), JSON.stringify(about))
      await writeFile(join(place, "original"), bytes)
      for (const file of ["about.json", "original"]) await flush(join(place, file), "r+")
      await flushFolder(place)
      for (let tries = 100; ; tries--) {
        try {
          await rename(place, join(this.#root, folder))
          break
        } catch (error) {
          // Another request may have brought the file meanwhile.
          if (this.has(folder)) return this.#holds(folder, createReadStream(join(place, "original")))
          // Windows moves no folder while a virus scanner reads a file in it.
          if (!tries) throw error
          await new Promise(resolve => setTimeout(resolve, 100))
        }
      }
      await flushFolder(this.#root)
      return true
    })
  }

  /** Lends an unused path, and removes whatever `write` leaves there. */
  async writing<T>(write: (place: string) => Promise<T>): Promise<T> {
    await mkdir(this.#unfinished, { recursive: true, mode: 0o700 })
    const place = join(this.#unfinished, newFolderName())
    try {
      return await write(place)
    } finally {
      await rm(place, removal)
    }
  }

  /** The folder that an item names, unless its file was deleted. */
  folderOf(document: UserId, item: string): string | undefined {
    const folder = this.#sql.ofItem.get(document, item)
    return isFolderName(folder) ? folder : undefined
  }

  /** Removes an item's file, unless another item names it too. */
  release(document: UserId, item: string): void {
    const folder = this.folderOf(document, item)
    if (folder && this.#sql.countNaming.get(folder) === 1) this.#remove(folder)
  }

  /**
   * Runs a purge of one deletion, and removes the files that only its items named, some at a time. Those that a sudden
   * end of the service leaves are found by the sweep.
   */
  async purging(document: UserId, deletedRoot: string, purge: () => void, pause: () => Promise<void>): Promise<void> {
    const folders = this.#sql.ofItems.all({ document, deletedRoot }).filter(isFolderName)
    purge()
    for (let at = 0; at < folders.length; at += portion) {
      if (at) await pause()
      const unnamed = folders.slice(at, at + portion).filter(folder => !this.#sql.countNaming.get(folder))
      await Promise.all(unnamed.map(folder => rm(join(this.#root, folder), removal)))
      this.#sql.together(() => {
        for (const folder of unnamed) this.#forget(folder)
      })
    }
  }

  /** Deletes an account by `remove`, and returns the paths of the files that nobody else's items name. */
  pathsGoingWith(user: UserId, remove: () => void): string[] {
    const named = this.#sql.ofItems.all({ document: user, deletedRoot: null }).filter(isFolderName)
    const folders = new Set([...named, ...(this.#sql.uploadedBy.all(user) as string[])])
    remove()
    const going = [...folders].filter(folder => !this.#sql.countNaming.get(folder))
    // Others may have uploaded them into this user's lists.
    for (const folder of going) this.#forget(folder)
    return going.map(folder => join(this.#root, folder))
  }

  /**
   * Removes the files that no item has named for a long time, since their upload was undone or its page was closed, and
   * measures the others.
   */
  async sweep(time: number): Promise<void> {
    const folders = existsSync(this.#root) ? (await readdir(this.#root)).filter(isFolderName) : []
    for (const folder of folders) {
      if (this.#sql.countNaming.get(folder)) this.#sql.forget.run(folder)
      else {
        this.#sql.noteUnnamed.run(folder, time)
        if (time - (this.#sql.unnamedSince.get(folder) as number) >= unnamedLife) {
          this.#remove(folder)
          continue
        }
      }
      this.#sql.measure.run({ folder, bytes: await sizeOf(join(this.#root, folder)) })
    }
    // Their room is free again, whatever took them away.
    for (const folder of this.#sql.counted.all() as string[]) if (!this.has(folder)) this.#forget(folder)
  }

  #remove(folder: string) {
    rmSync(join(this.#root, folder), removal)
    this.#forget(folder)
  }

  #forget(folder: string) {
    this.#sql.forget.run(folder)
    this.#sql.uncount.run(folder)
  }
}

/** A file with its previews. */
async function sizeOf(folder: string): Promise<number> {
  let bytes = 0
  for (const name of await readdir(folder).catch(() => [])) {
    bytes += (await stat(join(folder, name)).catch(() => undefined))?.size ?? 0
  }
  return bytes
}

async function flush(path: string, mode: string) {
  const file = await open(path, mode)
  try {
    await file.sync()
  } finally {
    await file.close()
  }
}

/** Windows can't flush a folder. */
export const flushFolder = (path: string) => (process.platform === "win32" ? undefined : flush(path, "r"))

// Written exactly as in the index `named_files`, or SQLite wouldn't use that.
const named = "record ->> '$.metadata.s3File.objectFolder'"
const hasFile = `instr(record, '"objectFolder"') AND record ->> '$.metadata.s3File.isDeleted' IS NOT 1`

const prepare = (db: DataFolder["db"]) => ({
  ofItem: db.prepare(`SELECT ${named} FROM items WHERE document = ? AND id = ? AND ${hasFile}`).pluck(),
  ofItems: db
    .prepare(`
      SELECT DISTINCT ${named} FROM items INDEXED BY named_files
      WHERE document = @document AND (@deletedRoot IS NULL OR deleted_root = @deletedRoot) AND ${hasFile}`)
    .pluck(),
  countNaming: db
    .prepare(`SELECT count(*) FROM items INDEXED BY named_files WHERE ${named} = ? AND ${hasFile}`)
    .pluck(),
  noteUnnamed: db.prepare("INSERT OR IGNORE INTO unnamed_files (folder, since) VALUES (?, ?)"),
  unnamedSince: db.prepare("SELECT since FROM unnamed_files WHERE folder = ?").pluck(),
  forget: db.prepare("DELETE FROM unnamed_files WHERE folder = ?"),
  bytesOf: db.prepare("SELECT total(bytes) FROM uploads WHERE user = ?").pluck(),
  counted: db.prepare("SELECT folder FROM uploads").pluck(),
  uploadedBy: db.prepare("SELECT folder FROM uploads WHERE user = ?").pluck(),
  count: db.prepare(`
    INSERT OR REPLACE INTO uploads (folder, user, bytes)
    VALUES (@folder, (SELECT id FROM users WHERE id = @user), @bytes)`),
  // Who uploaded the oldest files isn't known: whoever has them pays.
  measure: db.prepare(`
    INSERT INTO uploads (folder, user, bytes)
    VALUES (
      @folder, (SELECT min(document) FROM items INDEXED BY named_files WHERE ${named} = @folder AND ${hasFile}), @bytes
    )
    ON CONFLICT (folder) DO UPDATE SET bytes = @bytes WHERE bytes <> @bytes`),
  together: db.transaction((action: () => void) => action()),
  uncount: db.prepare("DELETE FROM uploads WHERE folder = ?"),
})
