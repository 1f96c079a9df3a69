import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs"
import { join, resolve } from "node:path"
import type { UserId } from "../../doc/model/item-record"
import { generateGuid } from "../../org/util/guid"
import type { User, Users } from "../account/users"
import type { Documents } from "../outline/documents"
import { wholeOutline } from "../outline/outline-text"
import { Turns } from "../web/turns"
import { restoreItems, restoreRest, unfinishedRestores } from "./restore-items"

export interface Backup {
  name: string
  /** Milliseconds since 1970. */
  made: number
  bytes: number
}

export const keptBackups = 30
const namePattern = /^plorin-(\d{4}-\d\d-\d\d)T(\d\d)-(\d\d)-(\d\d)\.json$/

/** Exports of the users' outlines, one JSON file each, in a folder that another program may carry elsewhere. */
export class Backups {
  readonly folder: string
  /** Each holds a whole outline in memory. */
  readonly #restores = new Turns()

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
    const made = new Date(documents.now()).toISOString()
    const head = JSON.stringify({ format: 1, made, metadata: documents.outline(user.id).rootMetadata })

    const folder = this.folderOf(user)
    const unfinished = join(folder, "unfinished")
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    try {
      writeFileSync(unfinished, `${head.slice(0, -1)},"items":`, { mode: 0o600 })
      // Without the share settings: their tokens would let whoever reads the file in.
      for (const piece of wholeOutline(documents.db, user.id)) appendFileSync(unfinished, piece)
      appendFileSync(unfinished, "}\n", { flush: true })
      renameSync(unfinished, join(folder, `plorin-${made.slice(0, 19).replaceAll(":", "-")}.json`))
    } finally {
      rmSync(unfinished, { force: true })
    }
    for (const { name } of this.list(user).slice(keptBackups)) rmSync(join(folder, name))
  }

  /** The newest first. */
  list(user: User): Backup[] {
    const now = this.documents.now()
    const folder = this.folderOf(user)
    const names = existsSync(folder) ? readdirSync(folder).filter(name => namePattern.test(name)) : []
    return (
      names
        .map(name => ({
          name,
          made: Date.parse(name.replace(namePattern, "$1T$2:$3:$4Z")),
          bytes: statSync(join(folder, name)).size,
        }))
        .filter(({ made }) => !Number.isNaN(made))
        // Those of the future are from a clock that ran ahead. As the newest they would push out all that follow.
        .sort((a, b) => Number(a.made > now) - Number(b.made > now) || b.made - a.made)
    )
  }

  /** Adds copies of the backup's items below one new item at the top of the outline. Nothing else changes. */
  restore(user: User, { name }: Backup, title: string, pause: () => Promise<void>): Promise<void> {
    const restore = { top: generateGuid(), user: user.id, backup: name, title }
    return this.#restores.take(user.id, () => restoreItems(this.documents, restore, this.folderOf(user), pause))
  }

  /** Goes on with restores that were cut off. */
  async goOn(users: Users, pause: (user: UserId) => Promise<void>): Promise<void> {
    for (const { top, user: id } of unfinishedRestores(this.documents)) {
      await this.#restores.take(id, async () => {
        const user = users.byId(id)
        if (user) await restoreRest(this.documents, top, this.folderOf(user), () => pause(id))
      })
    }
  }
}
