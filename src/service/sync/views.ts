import type { ItemRecord, UserId } from "../../doc/model/item-record"
import type { Operation } from "../../doc/operations/types"
import { idsOfRecords } from "../../doc/rules/refusal"
import type { Access, Documents } from "../outline/documents"
import { transactionText } from "../outline/outline-transaction"
import { isInvited, type Share, settingOperations } from "../outline/share-table"
import { liveInside } from "../outline/stored-outline"
import { statements } from "../storage/statements"
import type { ExchangeRequest } from "./exchange"

/** What happened in a tree since the transaction that a page knows. */
export interface View {
  transactions: { id: number; text: string; undeletes: boolean }[]
  /** The page can't be led from its state to this one by operations. */
  needsCopy: boolean
}

export function ownView(documents: Documents, document: UserId, base: number): View {
  if (base === documents.newest(document)) return { transactions: [], needsCopy: false }
  const sql = statementsOf(documents.db)
  if (!documents.knows(document, base)) return freshCopy()
  if (isCopySmaller(sql.ownSize.get(document, base), () => sql.outlineSize.get(document))) return freshCopy()
  const rows = sql.own.all(document, base) as { id: number; text: string; undeletes: number }[]
  return { transactions: rows.map(row => ({ ...row, undeletes: row.undeletes === 1 })), needsCopy: false }
}

const freshCopy = (): View => ({ transactions: [], needsCopy: true })

/** In bytes. Below this nothing is gained by a copy, and measuring the outline would slow down every poll. */
const alwaysSent = 2 ** 18

const isCopySmaller = (missed: unknown, sizeOfTree: () => unknown) =>
  Number(missed) > alwaysSent && Number(missed) > Number(sizeOfTree())

interface Entry {
  id: number
  operations: string
  adminOperations: string | null
  clientTimestamp: number
  ex: UserId | null
  refresh: number
  undeletes: number
}

type Follower = Pick<ExchangeRequest, "user" | "visitStart">

/** In milliseconds: since when a follower has the list, as far back as the log goes. */
export function timeOfComing(
  documents: Documents,
  { document, share }: Access,
  { user, visitStart }: Follower,
): number {
  return (statementsOf(documents.db).timeOfComing.get({ document, share: share.id, user, visitStart }) as number) ?? 0
}

export function followerView(documents: Documents, access: Access, { user, visitStart }: Follower, base: number): View {
  const { share, document } = access
  if (base < visitStart || base < share.logFrom || !documents.knows(document, base)) return freshCopy()
  const sql = statementsOf(documents.db)
  const sizeOfList = () => sql.listSize.get({ document, top: share.item })
  if (isCopySmaller(sql.followedSize.get(share.id, base), sizeOfList)) return freshCopy()
  const entries = sql.followed.all(share.id, base) as Entry[]
  const levels = sql.levels.all(share.id, user, base) as { id: number; old: number; level: number }[]
  // A page that slept through a time without access knows neither what was changed then nor its present rights.
  const wasClosed = levels.some(({ old, level }) => !old || !level)
  if (wasClosed || entries.some(entry => entry.refresh)) return freshCopy()

  const outline = documents.outline(document)
  // The settings of shares within the list come and go with the right to share: operations don't carry them.
  const mayShareChanged = levels.some(({ old, level }) => old === 3 || level === 3)
  if (mayShareChanged && outline.sharesIn([share.item]).length > 1) return freshCopy()

  // A reader who has got the right to share gets the present settings. Later changes of them would come twice.
  const promotion = levels.find(change => change.level === 3)
  if (promotion && entries.some(entry => entry.id > promotion.id && entry.adminOperations)) return freshCopy()

  const transactions: View["transactions"] = []
  let level = levels[0]?.old ?? access.level
  const changes = new Map(levels.map(change => [change.id, change]))
  const ids = [...new Set([...entries.map(({ id }) => id), ...changes.keys()])].sort((a, b) => a - b)
  const byId = new Map(entries.map(entry => [entry.id, entry]))
  for (const id of ids) {
    const entry = byId.get(id)
    const change = changes.get(id)
    const time = entry?.clientTimestamp ?? documents.timeIn(document)
    let operations = entry ? (level === 3 && !change && entry.adminOperations) || entry.operations : "[]"
    if (change) {
      const more = levelOperations(share, user, change.old, change.level, time)
      operations = JSON.stringify([...JSON.parse(operations), ...more])
      level = change.level
    }
    if (operations === "[]") continue
    const text = transactionText(id, time, entry?.ex ?? null, operations)
    transactions.push({ id, text, undeletes: entry?.undeletes === 1 })
  }
  return { transactions, needsCopy: undeletesWhatComesLater(transactions) }
}

/** Tells a page its new rights by operations that it knows. "None" is the root of its tree. */
function levelOperations(
  share: Share,
  reader: UserId,
  old: number,
  level: number,
  client_timestamp: number,
): Operation[] {
  const operations: [string, object][] = []
  const root = share.item
  if (old === 3) {
    operations.push(["unshare", { projectid: root }])
    // On the page, "unshare" has ended the team space as well, so it is turned on again.
    if (share.isTeamSpace) operations.push(["enable_team_space", { projectid: root }])
    if (share.isTeamSpace && isInvited(share, reader)) {
      operations.push(["add_user_to_team_space", { projectid: root, user_id: reader }])
    }
  }
  operations.push(["add_shared_url", { projectid: "None", permission_level: level }])
  const changes = operations.map(([type, data]) => ({ type, data, client_timestamp }) as Operation)
  return level === 3 ? [...changes, ...settingOperations(share, client_timestamp)] : changes
}

/**
 * An item that was deleted before a page came may be undeleted, leave, and come back as a new item. The page would take
 * the new item for proof that it can undelete.
 */
function undeletesWhatComesLater(transactions: View["transactions"]): boolean {
  if (!transactions.some(({ undeletes }) => undeletes)) return false
  const undeleted = new Set<string>()
  for (const { text } of transactions) {
    for (const { type, data } of JSON.parse(text).ops as Operation[]) {
      if (type === "undelete") undeleted.add(data.projectid)
      if (type !== "bulk_create" || !undeleted.size) continue
      if (idsOfRecords(JSON.parse(data.project_trees) as ItemRecord[]).some(id => undeleted.has(id))) return true
    }
  }
  return false
}

const statementsOf = statements(db => ({
  own: db.prepare("SELECT id, text, undeletes FROM transactions WHERE document = ? AND id > ? ORDER BY id"),
  ownSize: db.prepare("SELECT total(octet_length(text)) FROM transactions WHERE document = ? AND id > ?").pluck(),
  outlineSize: db
    .prepare("SELECT total(octet_length(record)) FROM items WHERE document = ? AND deleted_root IS NULL")
    .pluck(),
  followedSize: db.prepare("SELECT total(octet_length(operations)) FROM share_log WHERE share = ? AND id > ?").pluck(),
  listSize: db
    .prepare(`${liveInside} SELECT total(octet_length(record)) FROM items WHERE document = @document AND id IN inside`)
    .pluck(),
  timeOfComing: db
    .prepare(`
      SELECT made FROM transactions WHERE document = @document AND id <= max(
        @visitStart,
        ifnull((SELECT max(id) FROM level_log WHERE share = @share AND user = @user AND old_level = 0), 0),
        (SELECT log_from FROM documents WHERE owner = @document)
      )
      ORDER BY id DESC LIMIT 1`)
    .pluck(),
  followed: db.prepare(`
    SELECT id, operations, admin_operations AS adminOperations, client_timestamp AS clientTimestamp, ex, refresh,
      undeletes
    FROM share_log WHERE share = ? AND id > ? ORDER BY id`),
  levels: db.prepare(`
    SELECT id, old_level AS old, new_level AS level FROM level_log WHERE share = ? AND user = ? AND id > ? ORDER BY id`),
}))
