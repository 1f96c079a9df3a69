import { createHash } from "node:crypto"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { z } from "zod"
import type { ItemRecord, UserId } from "../../doc/model/item-record"
import { IdReplacer, idPattern } from "../../doc/rules/id-replacer"
import { PORTION, portionsOf, type Siblings } from "../../doc/rules/portions-of-items"
import { idsOfRecords } from "../../doc/rules/refusal"
import { getOrMake } from "../../org/util/get-or-make"
import { toJson } from "../../org/util/to-json"
import type { Documents } from "../outline/documents"
import { OutlineTransaction } from "../outline/outline-transaction"
import { rootId } from "../outline/stored-outline"
import { statements } from "../storage/statements"

/** The file is gone, or isn't a backup any more. */
export class UnreadableBackupError extends Error {}

interface Restore {
  /** The id of the new item. */
  top: string
  user: UserId
  backup: string
  title: string
}

const mostTries = 5

const unfinishedName = ({ title }: Restore) => `${title} (not complete yet)`

export const unfinishedRestores = ({ db }: Documents) => statementsOf(db).unfinished.all() as Restore[]

/** Goes on with a restore that was cut off, unless that has been done by now. */
export async function restoreRest(
  documents: Documents,
  top: string,
  folder: string,
  pause: () => Promise<void>,
): Promise<void> {
  const restore = statementsOf(documents.db).tryAgain.get(top) as (Restore & { tries: number }) | undefined
  if (!restore) return
  try {
    // One that brings the service down must not do so for ever.
    if (restore.tries > mostTries) throw new UnreadableBackupError(restore.backup)
    if (isWanted(documents, restore)) await restoreItems(documents, restore, folder, pause)
  } catch (error) {
    if (!(error instanceof UnreadableBackupError)) throw error
    finish(documents, restore, `${restore.title} (not complete: please delete this and restore it again)`)
  }
}

/** The user may have deleted the new item. If he undoes that in the next hours, the rest still comes. */
const isWanted = (documents: Documents, { user, top }: Restore) => documents.outline(user).isLive(top)

/**
 * Adds copies of a backup's items below a new item at the top of the outline. Its name tells while some are missing.
 * What is there from an earlier try stays as it is.
 */
export async function restoreItems(
  documents: Documents,
  restore: Restore,
  folder: string,
  pause: () => Promise<void>,
): Promise<void> {
  const { top, user } = restore
  const path = join(folder, restore.backup)
  const items = await readItems(path, pause)
  const ids = idsOfRecords(items)
  if (new Set(ids).size < ids.length) throw new UnreadableBackupError(path)
  const withNewIds = await idReplacer(ids, top, pause)

  const add = (transaction: OutlineTransaction, { parentid, place, items }: Siblings) => {
    // The user may have deleted the first items before the last ones come.
    if (!transaction.outline.isLive(parentid)) return
    const project_trees = withNewIds(toJson(items))
    if (transaction.outline.node(withNewIds(items[0]!.id))) return
    transaction.run({ type: "bulk_create", data: { parentid, starting_priority: place, project_trees } })
  }

  change(documents, user, transaction => {
    const isNew = statementsOf(documents.db).begin.run(restore).changes > 0
    if (isNew) add(transaction, { parentid: rootId, place: 0, items: [{ id: top, nm: unfinishedName(restore) }] })
  })
  for (const portion of portionsOf(items, top)) {
    await pause()
    if (!isWanted(documents, restore)) return
    change(documents, user, transaction => {
      for (const siblings of portion) add(transaction, { ...siblings, parentid: withNewIds(siblings.parentid) })
    })
  }
  // New items were completed when they were made. Done anew at its own time, each keeps its date on every device.
  const completed = completedItems(items)
  const times = [...completed.keys()]
  for (let place = 0; place < times.length; place += PORTION) {
    await pause()
    change(
      documents,
      user,
      transaction => {
        for (const id of completed.get(transaction.stamp.time)!) {
          const projectid = withNewIds(id)
          const { outline } = transaction
          // The user may have taken that back.
          if (!outline.isLive(projectid) || outline.record(projectid)!.cp === undefined) continue
          transaction.run({ type: "complete", data: { projectid } })
        }
      },
      times.slice(place, place + PORTION),
    )
  }
  await pause()
  if (isWanted(documents, restore)) finish(documents, restore, restore.title)
}

/** Gives the new item its last name, unless the user has named it otherwise. */
function finish(documents: Documents, restore: Restore, name: string) {
  const { top, user } = restore
  change(documents, user, transaction => {
    statementsOf(documents.db).end.run(top)
    const { outline } = transaction
    if (!outline.isLive(top) || outline.record(top)?.nm !== unfinishedName(restore)) return
    transaction.run({ type: "edit", data: { projectid: top, name } })
  })
}

/** Changes the user's outline in one transaction of the database, and one of its log for each time. */
function change(
  documents: Documents,
  user: UserId,
  action: (transaction: OutlineTransaction) => void,
  times: (number | undefined)[] = [undefined],
) {
  documents.change(undefined, effects => {
    for (const time of times) {
      const transaction = new OutlineTransaction(documents, effects, user, { user, isService: true }, time)
      action(transaction)
      transaction.finish()
    }
  })
}

/** The ids of the items that were completed at each time. */
function completedItems(items: ItemRecord[]): Map<number, string[]> {
  const found = new Map<number, string[]>()
  const waiting = [...items]
  for (let item = waiting.pop(); item; item = waiting.pop()) {
    if (item.cp !== undefined) getOrMake(found, item.cp, () => []).push(item.id)
    if (item.ch) for (const child of item.ch) waiting.push(child)
  }
  return found
}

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
async function readItems(path: string, pause: () => Promise<void>): Promise<ItemRecord[]> {
  let checkedItems = 0
  const checked = async (records: unknown[]) => {
    const items: ItemRecord[] = []
    for (const record of records) {
      if (++checkedItems % PORTION === 0) await pause()
      const item = itemRecord.parse(record) as ItemRecord
      if (!item.as) items.push(item)
    }
    return items
  }
  // Apart, so that the text doesn't stay in memory while its items are restored.
  const read = async () => {
    const text = await readFile(path, "utf8")
    await pause()
    return backupFile.parse(JSON.parse(text)).items
  }
  try {
    const items = await checked(await read())
    const waiting = [...items]
    for (let item = waiting.pop(); item; item = waiting.pop()) {
      if (!item.ch) continue
      item.ch = await checked(item.ch)
      for (const child of item.ch) waiting.push(child)
    }
    return items
  } catch {
    throw new UnreadableBackupError(path)
  }
}

/** The new ids follow from the old ones and `top`: a restore that goes on must know what is there already. */
async function idReplacer(ids: string[], top: string, pause: () => Promise<void>): Promise<(text: string) => string> {
  const replacer = new IdReplacer()
  for (const [place, id] of ids.entries()) {
    if (place % PORTION === 0) await pause()
    const digits = createHash("sha256")
      .update(top + id)
      .digest("hex")
    replacer.add(id, digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*/, "$1-$2-$3-$4-$5"))
  }
  return text => replacer.replaceIn(text)
}

const statementsOf = statements(db => ({
  begin: db.prepare("INSERT OR IGNORE INTO restores (top, user, backup, title) VALUES (@top, @user, @backup, @title)"),
  unfinished: db.prepare("SELECT top, user, backup, title FROM restores ORDER BY tries"),
  tryAgain: db.prepare("UPDATE restores SET tries = tries + 1 WHERE top = ? RETURNING top, user, backup, title, tries"),
  end: db.prepare("DELETE FROM restores WHERE top = ?"),
}))
