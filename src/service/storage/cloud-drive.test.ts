/*
 * Plays a cloud drive between two computers in one process. Two temporary folders stand for the
 * same data folder on each, a mocked host name tells which computer is at work, and carry brings
 * over single files in whatever order a test wants. The tests check when a folder may be opened,
 * and that no words are lost when a database is replaced or the disk fails.
 */
import {
  copyFileSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
  writeFileSync,
} from "node:fs"
import { hostname, tmpdir } from "node:os"
import { join } from "node:path"
import Database from "better-sqlite3"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { openDataFolder } from "./data-folder"

// With spy the real functions still run, until a test overrides a single call.
vi.mock("node:fs", { spy: true })
vi.mock("node:os", { spy: true })

let desktop: string
let laptop: string
beforeEach(async () => {
  ;[desktop, laptop] = ["desktop", "laptop"].map(name => mkdtempSync(join(tmpdir(), `plorin-${name}-`))) as [
    string,
    string,
  ]
  await write("desktop", desktop, "first")
  // Both folders now hold the same closed database, with a state file that repeats its mark.
  carry(readdirSync(desktop))
})
afterEach(() => {
  for (const folder of [desktop, laptop]) rmSync(folder, { recursive: true })
})

const open = (computer: string, folder: string) => {
  // The name stays until the next call, so each opening has to say whose it is.
  vi.mocked(hostname).mockReturnValue(computer)
  return openDataFolder(folder)
}

async function write(computer: string, folder: string, word: string) {
  const { db, close } = await open(computer, folder)
  db.exec(`CREATE TABLE IF NOT EXISTS words (word); INSERT INTO words VALUES ('${word}')`)
  await close()
}

const wordsIn = (db: Database.Database) => db.prepare("SELECT word FROM words").pluck().all().join(" ")

/** As a cloud drive does it, which gives each file a new number. */
function carry(names: string[], from = desktop, to = laptop) {
  for (const name of names) {
    // Renaming puts another file in the target's place. Copying straight onto it would keep its
    // inode, and watchPlace would notice nothing.
    copyFileSync(join(from, name), join(to, "part"))
    renameSync(join(to, "part"), join(to, name))
  }
}

test("another computer opens the folder once it is closed and all has come, this one also after a crash", async () => {
  const { db, close } = await open("desktop", desktop)
  db.exec("INSERT INTO words VALUES ('second')")
  // The laptop's state file still says "closed", and a log with content beside a closed database
  // counts as another one's.
  carry(["plorin.db-wal"])
  await expect(open("laptop", laptop)).rejects.toThrow("isn't complete yet")
  carry(["plorin.db-state"])
  await expect(open("laptop", laptop)).rejects.toThrow('open on the computer "desktop"')
  // Taken while the folder is open, to put back below what a crash would leave.
  const crashed = readFileSync(join(desktop, "plorin.db-state"))
  await close()

  const log = join(laptop, "plorin.db-wal")
  rmSync(log)
  // The new mark comes before the database, whose header still has the old one.
  carry(["plorin.db-state"])
  await expect(open("laptop", laptop)).rejects.toThrow("isn't complete yet")
  carry(["plorin.db"])
  writeFileSync(log, "of the evening before")
  await expect(open("laptop", laptop)).rejects.toThrow("isn't complete yet")
  rmSync(log)
  const other = await open("laptop", laptop)
  expect(wordsIn(other.db)).toBe("first second")
  await other.close()
  rmSync(join(laptop, "plorin.db"))
  // A missing database must be waited for: otherwise an empty one would be made in its place.
  await expect(open("laptop", laptop)).rejects.toThrow("isn't complete yet")

  writeFileSync(join(desktop, "plorin.db-state"), crashed)
  // The host name differs, but the desktop's lock file is still the same, and one matching trait
  // is enough.
  await (await open("desktop-in-another-network", desktop)).close()
})

// Windows lets nobody replace an open file.
test.skipIf(process.platform === "win32")(
  "a database that was replaced while it was open is kept as a copy, and the new one stays whole",
  async () => {
    await write("laptop", laptop, "laptop")
    const { db, isReplaced, close } = await open("desktop", desktop)
    expect(isReplaced()).toBe(false)
    carry(["plorin.db"], laptop, desktop)
    // The open database still writes to its old file, which has no name any more, so this word
    // doesn't reach the laptop's.
    db.exec("INSERT INTO words VALUES ('desktop')")
    expect(isReplaced()).toBe(true)
    await close()

    const copies = join(desktop, "copies")
    const copy = new Database(join(copies, readdirSync(copies)[0]!))
    expect(wordsIn(copy)).toBe("first desktop")
    copy.close()
    // The state file still says "open" and names this computer, so nothing holds up the next
    // start.
    const next = await open("desktop", desktop)
    expect(wordsIn(next.db)).toBe("first laptop")
    await next.close()
  },
)

test("a full disk keeps nobody out, and a file system that numbers its files anew costs no words", async () => {
  // The first write is that of the state file in noteOpening, which goes on without it.
  vi.mocked(writeFileSync).mockImplementationOnce(() => {
    throw new Error("ENOSPC")
  })
  const { db, isReplaced, close } = await open("desktop", desktop)
  db.exec("INSERT INTO words VALUES ('second')")
  // The inode seems changed, so watchPlace writes a new mark through the open database and finds
  // it in the file: it is still the same one. From then on it compares no more, and closing makes
  // no copy.
  vi.mocked(statSync).mockReturnValueOnce({ ino: 1 } as Stats)
  expect(isReplaced()).toBe(false)
  await close()
  const next = await open("desktop", desktop)
  expect(wordsIn(next.db)).toBe("first second")
  await next.close()
})
