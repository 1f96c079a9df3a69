/*
 * Builds one tree as a single JSON text: the user's whole outline, or a list shared with them. One
 * query reads the rows below the top item, and each stored record is extended as text without
 * being parsed. Shares and the newest transaction id follow as a second piece of JSON, joined to
 * the first by cutting a brace.
 */
import type { User } from "../account/users"
import type { Documents } from "../outline/documents"
import { sharedRecord } from "../outline/share-table"
import { liveInside, rootId } from "../outline/stored-outline"
import { statements } from "../storage/statements"
import { Refusal } from "../web/routes"

type Row = [id: string, parent: string, place: number, record: string, lm: number, lmb: number | null]

/** A tree as a flat list, each item with its place and its parent. For a share the first item is the shared one. */
export function flatTree(documents: Documents, user: User, shareId: string | undefined): string {
  const access = shareId ? documents.access(user.id, shareId) : undefined
  if (shareId && !access) throw new Refusal(404)
  const document = access?.document ?? user.id
  const outline = documents.outline(document)
  const top = access?.share.item ?? rootId

  const rows = statementsOf(documents.db).items.all({ document, top }) as Row[]
  const items = rows.map(([, parent, place, record, lm, lmb]) => {
    const above = parent === rootId ? "" : `,"prnt":${JSON.stringify(parent)}`
    // Cuts the record's closing brace and writes more fields behind it: `{"id":"x"}` with lm 5 and
    // place 2, directly below the root, becomes `{"id":"x","lm":5,"pr":2}`. An empty record would
    // leave a stray comma.
    return `${record.slice(0, -1)},"lm":${lm}${lmb === null ? "" : `,"lmb":${lmb}`},"pr":${place}${above}}`
  })
  // The query selects rows by their parent, so the shared item is added by hand.
  if (access) items.unshift(JSON.stringify({ ...outline.record(top), pr: 0 }))

  const shared: Record<string, object> = {}
  if (!access || access.level === 3) {
    for (const [id] of rows) {
      const share = outline.shares.at(id)
      if (share?.isOpen) shared[id] = sharedRecord(share)
    }
    if (access) shared[top] = sharedRecord(access.share)
  }
  const newest = documents.newest(document)
  const rest = JSON.stringify({
    most_recent_operation_transaction_id: newest ? String(newest) : "None",
    shared_projects: shared,
  })
  return `{"items":[${items.join(",")}],${rest.slice(1)}`
}

const statementsOf = statements(db => ({
  items: db
    .prepare(
      `${liveInside}
       SELECT id, parent, place, record, lm, lmb FROM items
       WHERE document = @document AND parent IN inside AND deleted_root IS NULL`,
    )
    .raw(),
}))
