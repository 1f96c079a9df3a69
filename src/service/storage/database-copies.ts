import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from "node:fs"
import { join } from "node:path"
import Database from "better-sqlite3"
import type { Db } from "./data-folder"

/** Marks a database as a copy, for the service that will once work on it. */
export const copyMark = 14

const kept = 14
const hour = 3_600_000

/** Copies the database as it stands at one moment, while the service goes on. Only the newest copies stay. */
export async function copyDatabase(db: Db, dataFolder: string, now: number): Promise<void> {
  const folder = join(dataFolder, "copies")
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  // A crash while copying must not leave half a database under a name that looks whole.
  const unfinished = join(folder, "unfinished")
  try {
    rmSync(unfinished, { force: true })
    await db.backup(unfinished)
    const copy = new Database(unfinished)
    copy.pragma("journal_mode = DELETE")
    copy.pragma(`application_id = ${copyMark}`)
    copy.close()
    renameSync(unfinished, join(folder, nameAt(now)))
  } catch (error) {
    // Half a copy would fill a full disk further.
    rmSync(unfinished, { force: true })
    throw error
  }
  for (const old of copiesIn(folder).slice(0, -kept)) rmSync(join(folder, old))
}

/** Makes a copy on every day on which the service runs. Returns what ends that. */
export function copyDaily(db: Db, dataFolder: string, now: () => number, report: (error: unknown) => void) {
  let copying: Promise<void> | undefined
  const check = () => {
    const folder = join(dataFolder, "copies")
    const today = nameAt(now()).slice(0, "plorin-0000-00-00".length)
    if (copying || (existsSync(folder) && copiesIn(folder).some(name => name.startsWith(today)))) return
    copying = copyDatabase(db, dataFolder, now())
      .catch(report)
      .finally(() => {
        copying = undefined
      })
  }
  const first = setTimeout(check, 10_000).unref()
  const later = setInterval(check, hour).unref()
  return async () => {
    clearTimeout(first)
    clearInterval(later)
    await copying
  }
}

const nameAt = (now: number) => `plorin-${new Date(now).toISOString().slice(0, 19).replaceAll(":", "-")}.db`

const copiesIn = (folder: string) =>
  readdirSync(folder)
    .filter(name => /^plorin-.*\.db$/.test(name))
    .sort()
