import { chmodSync, mkdirSync } from "node:fs"
import { join } from "node:path"
import Database from "better-sqlite3"
import { copyDatabase } from "./database-copies"
import { schemaSteps } from "./schema"

export type Db = Database.Database

export interface DataFolder {
  path: string
  db: Db
  close(): void
}

/** Another service works on the folder. Its message is all that the user needs to read. */
export class FolderInUseError extends Error {}

/** Opens the one folder that holds all data, makes what isn't there yet, and keeps other services out of it. */
export async function openDataFolder(path: string, now: () => number = Date.now): Promise<DataFolder> {
  mkdirSync(path, { recursive: true, mode: 0o700 })
  chmodSync(path, 0o700)
  const lock = takeLock(path)
  try {
    const db = new Database(join(path, "plorin.db"), { timeout: 5000 })
    try {
      db.pragma("journal_mode = WAL")
      db.pragma("synchronous = FULL")
      db.pragma("foreign_keys = ON")
      db.pragma("cache_size = -64000")
      db.pragma("mmap_size = 1073741824")
      checkIntegrity(db, path)
      await updateSchema(db, path, now)
    } catch (error) {
      db.close()
      throw error
    }
    return {
      path,
      db,
      close() {
        db.close()
        lock.close()
      },
    }
  } catch (error) {
    lock.close()
    throw error
  }
}

/** A locked file of its own: the system frees it when the process ends, however it ends. */
function takeLock(path: string): Db {
  const lock = new Database(join(path, "lock"), { timeout: 0 })
  try {
    lock.exec("BEGIN EXCLUSIVE")
    return lock
  } catch (error) {
    lock.close()
    if ((error as { code?: string }).code !== "SQLITE_BUSY") throw error
    throw new FolderInUseError(`Another Plorin service is already using the folder ${path}.`)
  }
}

function checkIntegrity(db: Db, path: string) {
  const result = db.pragma("quick_check(1)", { simple: true })
  if (result !== "ok") {
    throw new Error(
      `The database in ${path} is damaged (${result}). Put the newest file of its folder "copies" in its place.`,
    )
  }
}

async function updateSchema(db: Db, path: string, now: () => number) {
  const version = db.pragma("user_version", { simple: true }) as number
  if (version > schemaSteps.length) {
    throw new Error(`The data in ${path} was written by a newer version of Plorin. Please update this one.`)
  }
  if (version === schemaSteps.length) return
  if (version > 0) await copyDatabase(db, path, now())
  db.transaction(() => {
    for (const step of schemaSteps.slice(version)) db.exec(step)
    db.pragma(`user_version = ${schemaSteps.length}`)
  }).immediate()
}
