import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs"
import { join, resolve } from "node:path"
import { z } from "zod"
import type { ItemRecord } from "../../doc/model/item-record"
import { idsOfRecords } from "../../doc/rules/refusal"
import { generateGuid } from "../../org/util/guid"
import type { User } from "../account/users"
import type { Documents } from "../outline/documents"
import { itemsBelow } from "../outline/outline-text"
import { nestedText, OutlineTransaction } from "../outline/outline-transaction"
import { rootId } from "../outline/stored-outline"

export interface Backup {
  name: string
  /** Milliseconds since 1970. */
  made: number
  bytes: number
}

/** The file is gone, or isn't a backup any more. */
export class UnreadableBackupError extends Error {}

export const keptBackups = 30
const namePattern = /^plorin-(\d{4}-\d\d-\d\d)T(\d\d)-(\d\d)-(\d\d)\.json$/

/** Exports of the users' outlines, one JSON file each, in a folder that another program may carry elsewhere. */
export class Backups {
  readonly folder: string

  constructor(
    folder: string,
    readonly documents: Documents,
  ) {
    this.folder = resolve(folder)
  }

  /** The folder outlives the database, and a new database gives the same ids to other people. */
  folderOf({ id, joined }: User): string {
    return join(this.folder, `account-${id}-${joined}`)
  }

  make(user: User): void {
    const { documents } = this
    const outline = documents.outline(user.id)
    const made = new Date(documents.now()).toISOString()
    const head = JSON.stringify({ format: 1, made, metadata: outline.rootMetadata })
    // Without the share settings: their tokens would let whoever reads the file in.
    const text = `${head.slice(0, -1)},"items":${itemsBelow(documents.db, outline, rootId, false)}}\n`

    const folder = this.folderOf(user)
    const unfinished = join(folder, "unfinished")
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    try {
      writeFileSync(unfinished, text, { mode: 0o600, flush: true })
      renameSync(unfinished, join(folder, `plorin-${made.slice(0, 19).replaceAll(":", "-")}.json`))
    } finally {
      rmSync(unfinished, { force: true })
    }
    for (const { name } of this.list(user).slice(keptBackups)) rmSync(join(folder, name))
  }

  /** The newest first. */
  list(user: User): Backup[] {
    const folder = this.folderOf(user)
    const names = existsSync(folder) ? readdirSync(folder).filter(name => namePattern.test(name)) : []
    return names
      .map(name => ({
        name,
        made: Date.parse(name.replace(namePattern, "$1T$2:$3:$4Z")),
        bytes: statSync(join(folder, name)).size,
      }))
      .filter(({ made }) => !Number.isNaN(made))
      .sort((a, b) => b.made - a.made)
  }

  /** Adds copies of the backup's items below one new item at the top of the outline. Nothing else changes. */
  restore(user: User, { name }: Backup, title: string): void {
    const { documents } = this
    const top = { id: generateGuid(), nm: title, ch: readItems(join(this.folderOf(user), name)) }
    const project_trees = withNewIds(nestedText([top]), idsOfRecords(top.ch))
    documents.change(undefined, effects => {
      const transaction = new OutlineTransaction(documents, effects, user.id, { user: user.id, isService: true })
      const data = { parentid: rootId, starting_priority: 0, project_trees }
      if (!transaction.run({ type: "bulk_create", data })) throw new UnreadableBackupError(name)
      transaction.finish()
    })
  }

  removeAll(user: User): void {
    rmSync(this.folderOf(user), { recursive: true, force: true })
  }
}

const idPattern = "[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}"
const backupFile = z.object({ format: z.literal(1), items: z.array(z.unknown()) })
const itemRecord = z.object({
  id: z.string().regex(new RegExp(`^${idPattern}$`)),
  nm: z.string().default(""),
  no: z.string().optional(),
  cp: z.number().optional(),
  metadata: z.record(z.string(), z.unknown()).optional(),
  as: z.string().optional(),
  ch: z.array(z.unknown()).optional(),
})

/** Others' lists are left out: a backup holds only the place where they stood. A loop, since outlines may be deep. */
function readItems(path: string): ItemRecord[] {
  const checked = (records: unknown[]) =>
    records.map(record => itemRecord.parse(record) as ItemRecord).filter(record => !record.as)
  try {
    const items = checked(backupFile.parse(JSON.parse(readFileSync(path, "utf8"))).items)
    const waiting = [...items]
    for (let item = waiting.pop(); item; item = waiting.pop()) {
      if (!item.ch) continue
      item.ch = checked(item.ch)
      for (const child of item.ch) waiting.push(child)
    }
    return items
  } catch {
    throw new UnreadableBackupError(path)
  }
}

/**
 * Replaces the ids wherever they stand, so that mirrors, backlinks and links among the restored items lead to each other
 * and not to the items of today. A link names its item by the id's last twelve digits.
 */
function withNewIds(text: string, ids: string[]): string {
  const replacements = new Map<string, string>()
  for (const id of ids) {
    const fresh = generateGuid()
    replacements.set(id, fresh).set(`#/${id.slice(-12)}`, `#/${fresh.slice(-12)}`)
  }
  return text.replace(new RegExp(`${idPattern}|#/[0-9a-f]{12}\\b`, "g"), found => replacements.get(found) ?? found)
}
