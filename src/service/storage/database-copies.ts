import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from "node:fs"
import { join } from "node:path"
import Database from "better-sqlite3"
import type { Db } from "./data-folder"

/** Marks a database as a copy, for the service that will once work on it. */
export const copyMark = 0x504c4e43

export const keptCopies = 14

/**
 * Copies the database as it stands at one moment, while the service goes on. Only the newest copies stay. A service that
 * ends doesn't wait for it: the next one may be starting already.
 */
export async function copyDatabase(db: Db, dataFolder: string, now: number, ending?: AbortSignal): Promise<void> {
  const folder = join(dataFolder, "copies")
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  // A crash while copying must not leave half a database under a name that looks whole.
  const unfinished = join(folder, "unfinished")
  try {
    rmSync(unfinished, { force: true })
    await db.backup(unfinished, {
      progress() {
        ending?.throwIfAborted()
        // Pages to copy before anything else is done.
        return 100
      },
    })
    finish(unfinished)
    renameSync(unfinished, join(folder, nextName(folder, now)))
  } catch (error) {
    // Half a copy would fill a full disk further.
    rmSync(unfinished, { force: true })
    throw error
  }
  for (const old of copiesIn(folder).slice(0, -keptCopies)) rmSync(join(folder, old))
}

function finish(path: string) {
  const copy = new Database(path)
  try {
    const result = copy.pragma("quick_check(1)", { simple: true })
    // Copies of a damaged database would push the whole ones out.
    if (result !== "ok") throw new Error(`The database is damaged (${result}). Its older copies stay.`)
    copy.pragma("journal_mode = DELETE")
    copy.pragma(`application_id = ${copyMark}`)
  } finally {
    copy.close()
  }
}

/**
 * Names sort by the order in which the copies were made, whatever the clock said. Those of older versions have no number
 * and come first.
 */
function nextName(folder: string, now: number): string {
  const last = Number(/^plorin-copy-(\d+)/.exec(copiesIn(folder).at(-1) ?? "")?.[1] ?? 0)
  const time = new Date(now).toISOString().slice(0, 19).replaceAll(":", "-")
  return `plorin-copy-${String(last + 1).padStart(6, "0")}-${time}.db`
}

export const hasCopies = (dataFolder: string) => copiesIn(join(dataFolder, "copies")).length > 0

const copiesIn = (folder: string) =>
  (existsSync(folder) ? readdirSync(folder) : []).filter(name => /^plorin-.*\.db$/.test(name)).sort()
