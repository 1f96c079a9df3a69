import { accessSync, chmodSync, constants, mkdirSync, statfsSync } from "node:fs"
import { join } from "node:path"
import Database from "better-sqlite3"
import { closeDatabase, closeReplaced, noteOpening, reasonToWait, watchPlace } from "./cloud-drive"
import { copyDatabase, hasCopies } from "./database-copies"
import { schemaSteps } from "./schema"
import { howToRestore, storageProblem } from "./storage-problem"

export type Db = Database.Database

export interface DataFolder {
  path: string
  db: Db
  /** Another database lies in the place of the open one, whose file is gone when the service ends. */
  isReplaced(): boolean
  close(): Promise<void>
}

/** The service can't start as things are. The message is all that the user needs to read. */
export class StartError extends Error {}
/** Another service works on the folder. */
export class FolderInUseError extends StartError {}

/** Opens the one folder that holds all data, makes what isn't there yet, and keeps other services out of it. */
export async function openDataFolder(
  path: string,
  now: () => number = Date.now,
  log: (message: string) => void = () => {},
): Promise<DataFolder> {
  mkdirSync(path, { recursive: true, mode: 0o700 })
  try {
    chmodSync(path, 0o700)
  } catch {
    // It belongs to another user, as most containers' volumes do. Then each new file is closed to others by itself.
    process.umask(0o077)
  }
  const lock = await takeLock(path)
  try {
    const reason = reasonToWait(path)
    if (reason) throw new StartError(reason)
    const file = join(path, "plorin.db")
    const db = new Database(file, { timeout: 5000 })
    try {
      // SQLite opens a read-only file, too, and would refuse each change, also when the file can be written again.
      accessSync(file, constants.W_OK)
      db.pragma("journal_mode = WAL")
      db.pragma("synchronous = FULL")
      // For macOS, whose disks otherwise report as written what is only in their cache. Elsewhere it changes nothing.
      db.pragma("fullfsync = ON")
      db.pragma("foreign_keys = ON")
      // What people delete must not stay readable in the file.
      db.pragma("secure_delete = ON")
      db.pragma("cache_size = -64000")
      db.pragma("mmap_size = 67108864")
      checkIntegrity(db, path)
      const version = await checkVersion(db, path, now, log)
      noteOpening(db, path)
      if (version < schemaSteps.length) updateSchema(db, version)
    } catch (error) {
      db.close()
      throw error
    }
    const isReplaced = watchPlace(db, file)
    return {
      path,
      db,
      isReplaced,
      async close() {
        if (isReplaced()) await closeReplaced(db, path, now(), log)
        else await closeDatabase(db, path)
        lock.close()
      },
    }
  } catch (error) {
    lock.close()
    throw error
  }
}

/** How long a service may take to end whose command was killed: it finishes its requests first. */
const patienceInMs = 5_000

/** A locked file of its own: the system frees it when the process ends, however it ends. */
async function takeLock(path: string): Promise<Db> {
  const lock = new Database(join(path, "lock"), { timeout: 0 })
  const deadline = performance.now() + patienceInMs
  for (;;) {
    try {
      lock.exec("BEGIN EXCLUSIVE")
      return lock
    } catch (error) {
      const isBusy = (error as { code?: string }).code === "SQLITE_BUSY"
      if (isBusy && performance.now() < deadline) {
        await new Promise(resolve => setTimeout(resolve, 100))
        continue
      }
      lock.close()
      if (!isBusy) throw error
      throw new FolderInUseError(`Another Plorin service is already using the folder ${path}.`)
    }
  }
}

function checkIntegrity(db: Db, path: string) {
  const result = db.pragma("quick_check(1)", { simple: true })
  if (result !== "ok") throw new StartError(`The database in ${path} is damaged (${result}). ${howToRestore}`)
}

/** Gives the version after a copy was made of a database that needs an update. */
async function checkVersion(db: Db, path: string, now: () => number, log: (message: string) => void) {
  const version = db.pragma("user_version", { simple: true }) as number
  if (version > schemaSteps.length) {
    throw new StartError(`The data in ${path} was written by a newer version of Plorin. Please update this one.`)
  }
  if (version === schemaSteps.length) return version
  if (version > 0) {
    checkRoom(db, path)
    log("Plorin brings its database up to date. With gigabytes of data this takes some minutes.")
    await copyDatabase(db, path, now())
  } else if (hasCopies(path)) {
    // To begin anew without a word would look as if everything were lost.
    throw new StartError(
      `The database in ${path} is gone. ${howToRestore} To begin anew, move the folder "copies" away.`,
    )
  }
  return version
}

function updateSchema(db: Db, version: number) {
  db.transaction(() => {
    for (const step of schemaSteps.slice(version)) db.exec(step)
    db.pragma(`user_version = ${schemaSteps.length}`)
  }).immediate()
  if (version > 0) dropFreePages(db)
}

/**
 * An update that runs out of room leaves a full disk, and each further try would push one more daily copy out. It takes up
 * to 4.1 times the database's size: for the copy, the tables that are written anew, and SQLite's log and journal of both.
 */
function checkRoom(db: Db, path: string) {
  const pages = db.pragma("page_count", { simple: true }) as number
  const needed = 4.5 * pages * (db.pragma("page_size", { simple: true }) as number)
  const { bavail, bsize } = statfsSync(path)
  if (bavail * bsize >= needed) return
  const megabytes = (bytes: number) => `${Math.ceil(bytes / 1e6).toLocaleString("en-US")} MB`
  throw new StartError(
    `To bring its database up to date, Plorin needs ${megabytes(needed)} of free disk for a while, and there are ${megabytes(bavail * bsize)}. Nothing has changed yet. Make room on the disk of ${path}, for example by moving older files out of its folder "copies", and start Plorin again.`,
  )
}

/** Earlier versions left deleted texts in them. */
function dropFreePages(db: Db) {
  try {
    // The log of the update still takes the room that this needs.
    db.pragma("wal_checkpoint(TRUNCATE)")
    db.exec("VACUUM")
  } catch (error) {
    // It takes as much room again as the database has. Without that room the service works all the same.
    if (!storageProblem(error)) throw error
  }
}
