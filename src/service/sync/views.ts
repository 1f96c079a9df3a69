import type { ItemRecord, UserId } from "../../doc/model/item-record"
import type { Operation } from "../../doc/operations/types"
import { idsOfRecords } from "../../doc/rules/refusal"
import type { Access, Documents } from "../outline/documents"
import { transactionText } from "../outline/outline-transaction"
import type { Share } from "../outline/share-table"
import { statements } from "../storage/statements"

/** What happened in a tree since the transaction that a page knows. */
export interface View {
  transactions: { id: number; text: string; undeletes: boolean }[]
  /** The page can't be led from its state to this one by operations. */
  needsCopy: boolean
}

export function ownView(documents: Documents, document: UserId, base: number): View {
  if (base === documents.newest(document)) return { transactions: [], needsCopy: false }
  const rows = statementsOf(documents.db).own.all(document, base) as { id: number; text: string; undeletes: number }[]
  return { transactions: rows.map(row => ({ ...row, undeletes: row.undeletes === 1 })), needsCopy: false }
}

interface Entry {
  id: number
  operations: string
  adminOperations: string | null
  clientTimestamp: number
  ex: UserId | null
  refresh: number
  undeletes: number
}

export function followerView(documents: Documents, access: Access, user: UserId, base: number): View {
  const { share, document } = access
  if (base < share.logFrom) return { transactions: [], needsCopy: true }
  const sql = statementsOf(documents.db)
  const entries = sql.followed.all(share.id, base) as Entry[]
  const levels = sql.levels.all(share.id, user, base) as { id: number; old: number; level: number }[]
  // A page that slept through a time without access knows neither what was changed then nor its present rights.
  const wasClosed = levels.some(({ old, level }) => !old || !level)
  if (wasClosed || entries.some(entry => entry.refresh)) return { transactions: [], needsCopy: true }

  const outline = documents.outline(document)
  const sharesMore = outline.shares.all.some(
    inner => inner !== share && inner.isOpen && outline.isLive(inner.item) && outline.isInside(inner.item, share.item),
  )
  // The settings of shares within the list come and go with the right to share: operations don't carry them.
  if (sharesMore && levels.some(({ old, level }) => old === 3 || level === 3))
    return { transactions: [], needsCopy: true }

  const transactions: View["transactions"] = []
  let level = levels[0]?.old ?? access.level
  const changes = new Map(levels.map(change => [change.id, change]))
  const ids = [...new Set([...entries.map(({ id }) => id), ...changes.keys()])].sort((a, b) => a - b)
  const byId = new Map(entries.map(entry => [entry.id, entry]))
  for (const id of ids) {
    const entry = byId.get(id)
    const change = changes.get(id)
    let operations = entry ? (level === 3 && !change && entry.adminOperations) || entry.operations : "[]"
    if (change) {
      const time = entry?.clientTimestamp ?? documents.timeIn(document)
      const more = levelOperations(share, change.old, change.level, time)
      operations = JSON.stringify([...JSON.parse(operations), ...more])
      level = change.level
    }
    if (operations === "[]") continue
    const text = transactionText(
      id,
      entry?.clientTimestamp ?? documents.timeIn(document),
      entry?.ex ?? null,
      operations,
    )
    transactions.push({ id, text, undeletes: entry?.undeletes === 1 })
  }
  return { transactions, needsCopy: undeletesWhatComesLater(transactions) }
}

/** Tells a page its new rights by operations that it knows. "None" is the root of its tree. */
function levelOperations(share: Share, old: number, level: number, client_timestamp: number): Operation[] {
  const operations: [string, object][] = []
  const root = share.item
  if (old === 3) operations.push(["unshare", { projectid: root }])
  operations.push(["add_shared_url", { projectid: "None", permission_level: level }])
  if (level === 3) {
    operations.push(["share", { projectid: root, share_id: share.id }])
    if (share.linkOn) {
      const data = { projectid: root, permission_level: share.linkLevel, access_token: share.linkToken }
      operations.push(["add_shared_url", data])
    }
    for (const { email, token, level: permission_level, user, isOn } of share.invitations) {
      if (!isOn) continue
      const entry = { projectid: root, access_token: token }
      operations.push(["add_shared_email", { ...entry, shared_email: email, permission_level }])
      if (user !== null) operations.push(["register_shared_email_user", { ...entry, user_id: user }])
    }
  }
  return operations.map(([type, data]) => ({ type, data, client_timestamp }))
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
  followed: db.prepare(`
    SELECT id, operations, admin_operations AS adminOperations, client_timestamp AS clientTimestamp, ex, refresh,
      undeletes
    FROM share_log WHERE share = ? AND id > ? ORDER BY id`),
  levels: db.prepare(`
    SELECT id, old_level AS old, new_level AS level FROM level_log WHERE share = ? AND user = ? AND id > ? ORDER BY id`),
}))
