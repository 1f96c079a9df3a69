/*
 * Opens data folders under conditions that a test can't easily bring about: a disk with little
 * room, a file that can't be written, a folder of another user. Each is feigned by overriding one
 * function of node:fs, while SQLite works on real temporary folders.
 */
import { accessSync, chmodSync, mkdtempSync, readdirSync, rmSync, type StatsFs, statfsSync, statSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import Database from "better-sqlite3"
import { expect, test, vi } from "vitest"
import { openDataFolder } from "./data-folder"
import { schemaSteps } from "./schema"

vi.mock("node:fs", { spy: true })

test("an update without enough room on the disk changes nothing, and comes when there is room", async () => {
  const folder = mkdtempSync(join(tmpdir(), "plorin-room-"))
  const db = new Database(join(folder, "plorin.db"))
  // Only the first schema step is there, so opening has to update, and checks the room before it
  // does.
  db.exec(`${schemaSteps[0]}; PRAGMA user_version = 1`)
  const pages = db.pragma("page_count", { simple: true }) as number
  db.close()
  // checkRoom asks for 4.5 times the database's size. With pages of 4096 bytes, 4 is too little
  // and 5 is enough.
  const free = (size: number) =>
    vi.mocked(statfsSync).mockReturnValue({ bavail: size * pages, bsize: 4096 } as unknown as StatsFs)
  free(4)
  await expect(openDataFolder(folder)).rejects.toThrow("Nothing has changed yet")
  // Neither a copy nor a state file was made, as the check comes before both.
  expect(readdirSync(folder)).toEqual(["lock", "plorin.db"])
  free(5)
  const { db: updated, close } = await openDataFolder(folder)
  expect(updated.pragma("user_version", { simple: true })).toBe(schemaSteps.length)
  close()
  expect(readdirSync(join(folder, "copies"))).toHaveLength(1)
  rmSync(folder, { recursive: true })
})

test("a database that can't be written is refused at once, and opens when it can", async () => {
  const folder = mkdtempSync(join(tmpdir(), "plorin-read-only-"))
  // Root, as whom tests may run, can write to every file.
  vi.mocked(accessSync).mockImplementationOnce(() => {
    throw new Error("EROFS")
  })
  await expect(openDataFolder(folder)).rejects.toThrow("EROFS")
  // This also shows that the refused attempt gave back its lock. Otherwise the folder would count
  // as in use.
  const { close } = await openDataFolder(folder)
  await close()
  rmSync(folder, { recursive: true })
})

test.skipIf(process.platform === "win32")("in another user's folder, nobody else can read the files", async () => {
  const folder = mkdtempSync(join(tmpdir(), "plorin-volume-"))
  // When chmod fails, openDataFolder narrows the umask of the whole process, which would outlast
  // this test.
  const umask = process.umask()
  vi.mocked(chmodSync).mockImplementationOnce(() => {
    throw new Error("EPERM")
  })
  const { close } = await openDataFolder(folder)
  process.umask(umask)
  // Read before closing, so that SQLite's log is among the files.
  const modes = readdirSync(folder).map(name => statSync(join(folder, name)).mode & 0o777)
  expect(new Set(modes)).toEqual(new Set([0o600]))
  await close()
  rmSync(folder, { recursive: true })
})
