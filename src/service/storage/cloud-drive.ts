import { randomInt } from "node:crypto"
import { closeSync, openSync, readFileSync, readSync, rmSync, statSync, writeFileSync } from "node:fs"
import { hostname } from "node:os"
import { join } from "node:path"
import { flushFolder } from "../files/file-store"
import type { Db } from "./data-folder"
import { copyDatabase, copyMark } from "./database-copies"

/**
 * A cloud drive carries the data folder to other computers file by file, in any order. This file beside the database tells
 * them which computer has it open, or repeats the mark in the header of the closed one.
 */
const stateFile = "plorin.db-state"

/** The mark of an open database, which a drive may take along in the middle of a change. */
export const openMark = 0x504c4e4f

/** Why the database can't be opened here yet. Without the file, which former versions don't write, it always can. */
export function reasonToWait(folder: string): string | undefined {
  const [state, ...values] = readState(folder).split("\n")
  const goOn = `keep a copy of the folder ${folder}, delete the file "${stateFile}" in it and start Plorin again.`
  if (state === "open" && !thisComputer(folder).some((trait, index) => trait === values[index])) {
    return `The data folder is open on the computer "${values[0]}". Close Plorin there, let the cloud drive finish, and start it here again. If it was cut off there, start and close it there once more. If there is no such computer any longer, ${goOn}`
  }
  if (state === "closed" && !isWhole(join(folder, "plorin.db"), Number(values[0]))) {
    return `The data folder isn't complete yet. Let the cloud drive finish, and start Plorin again. If none is at work, or you have put back a database yourself, ${goOn}`
  }
  return undefined
}

/** To be called before the first change. */
export function noteOpening(db: Db, folder: string): void {
  try {
    writeState(folder, ["open", ...thisComputer(folder)])
    if (db.pragma("application_id", { simple: true }) !== copyMark) db.pragma(`application_id = ${openMark}`)
  } catch {
    // Plorin opens on a full disk, too.
  }
}

export async function closeDatabase(db: Db, folder: string): Promise<void> {
  const mark = randomInt(1, 2 ** 31)
  try {
    db.pragma(`application_id = ${mark}`)
    db.close()
    // SQLite keeps its log while another program reads the database.
    if (hasLog(join(folder, "plorin.db"))) return
    // Else the log can come back when the power goes.
    await flushFolder(folder)
    writeState(folder, ["closed", mark])
  } catch {
    // The disk is full or the folder gone: what is left opens here as after a crash.
    db.close()
  }
}

/** Tells whether a drive has put another database in the place of the open one, whose file is then gone at the end. */
export function watchPlace(db: Db, file: string): () => boolean {
  let number: number | undefined = statSync(file).ino
  return () => {
    try {
      if (!number || statSync(file).ino === number) return false
      // Some file systems number a file anew. But what the open database writes reaches no other one.
      const mark = randomInt(1, 2 ** 31)
      db.pragma(`application_id = ${mark}`)
      // SQLite would leave a full log when it closes, and mix it into the new database.
      if (db.pragma("wal_checkpoint(TRUNCATE)", { simple: true })) return false
      // Closing it again would take the locks from the open database.
      if (markIn(openSync(file, "r")) !== mark) return true
      number = undefined
    } catch {
      // A network drive can be away for a moment.
    }
    return false
  }
}

/** Closes a database in whose place a drive has put another one. Its file has no name any more, so a copy keeps it. */
export async function closeReplaced(db: Db, folder: string, now: number, log: (message: string) => void) {
  await copyDatabase(db, folder, now)
  db.close()
  log(
    `A cloud drive has replaced the outlines that were open here by another computer's. Those of this one are in the folder "copies" of ${folder}, in the file whose name comes last.`,
  )
}

/**
 * By one of these a computer knows after a crash that the folder was open here. Host names change with networks and
 * containers, a file's number with some file systems, its time with its owner. A drive brings none of them along.
 */
function thisComputer(folder: string): string[] {
  const { ino, ctimeMs } = statSync(join(folder, "lock"))
  return [hostname(), String(ino), String(ctimeMs)]
}

function isWhole(database: string, mark: number): boolean {
  // A log beside a closed database belongs to another one.
  if (hasLog(database) || !statSync(database, { throwIfNoEntry: false })) return false
  const file = openSync(database, "r")
  const found = markIn(file)
  closeSync(file)
  // Former versions leave no mark.
  return [mark, copyMark, 0, undefined].includes(found)
}

/** Nothing for what is no database, which is reported as such. */
function markIn(file: number): number | undefined {
  const header = Buffer.alloc(72)
  readSync(file, header)
  return header.toString("latin1").startsWith("SQLite format 3") ? header.readInt32BE(68) : undefined
}

const hasLog = (database: string) => Boolean(statSync(`${database}-wal`, { throwIfNoEntry: false })?.size)

function readState(folder: string): string {
  try {
    return readFileSync(join(folder, stateFile), "utf8")
  } catch {
    return ""
  }
}

function writeState(folder: string, lines: unknown[]) {
  // An old one that can't be changed would keep everybody out: the disk may be full, or the file root's.
  rmSync(join(folder, stateFile), { force: true })
  writeFileSync(join(folder, stateFile), lines.join("\n"), { mode: 0o600, flush: true })
}
