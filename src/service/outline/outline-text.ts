import type { UserId } from "../../doc/model/item-record"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"
import { sharedRecord } from "./share-table"
import { liveInside, rootId, type StoredOutline } from "./stored-outline"

/** All children of one item as text, and the parent of that item. */
type Family = [parent: string, items: string, grandparent: string | null]

/** JSON escapes line breaks within texts, so these only stand between items. */
const separator = ",\n"

/**
 * The records of all items below `top`, nested, as the text of a JSON list. It comes in pieces: to join them takes as long
 * as to read them from the database.
 *
 * Whole families come as one text each, and only those that hold further families are taken apart: making an object or
 * even a text of every item takes most of the time with 100,000 items. Loops, because outlines may be thousands of
 * levels deep.
 */
export function itemsBelow(db: Db, outline: StoredOutline, top: string, withShares: boolean): string[] {
  const { whole, part } = statementsOf(db)
  const { document, shares } = outline
  const rows = (top === rootId ? whole.all({ document }) : part.all({ document, top })) as Family[]

  const families = new Map<string, string>()
  const mixed = new Set<string>()
  for (const [parent, items, grandparent] of rows) {
    families.set(parent, items)
    if (grandparent !== null) mixed.add(grandparent)
  }
  const settings = new Map<string, string>()
  if (withShares && shares.anyOpen) {
    for (const share of shares.all) {
      if (!share.isOpen || !outline.isLive(share.item)) continue
      settings.set(share.item, JSON.stringify(sharedRecord(share)))
      mixed.add(outline.parentOf(share.item)!)
    }
  }

  const parts = ["["]
  const open: { items: string[]; at: number }[] = []
  const enter = (parent: string) => {
    const items = families.get(parent) ?? ""
    open.push({ items: mixed.has(parent) ? items.split(separator) : [items], at: 0 })
    return mixed.has(parent)
  }
  if (!enter(top)) return ["[", families.get(top) ?? "", "]"]
  while (open.length) {
    const family = open.at(-1)!
    const item = family.items[family.at++]
    if (item === undefined) {
      open.pop()
      parts.push(open.length ? "]}" : "]")
      continue
    }
    if (family.at > 1) parts.push(separator)
    const id = item.slice(idStart, idEnd)
    const shared = settings.get(id)
    const text = shared ? `${item.slice(0, -1)},"shared":${shared}}` : item
    const children = families.get(id)
    if (children === undefined) parts.push(text)
    else if (mixed.has(id)) {
      parts.push(text.slice(0, -1), ',"ch":[')
      enter(id)
    } else parts.push(text.slice(0, -1), ',"ch":[', children, "]}")
  }
  return parts
}

/** The same for a whole outline, without its share settings, piece by piece: it may be larger than the memory. */
export function* wholeOutline(db: Db, document: UserId): Generator<string> {
  let piece = "["
  let last = -1
  for (const row of statementsOf(db).inOrder.iterate({ document })) {
    const [depth, record] = row as [number, string]
    if (depth <= last) piece += `}${"]}".repeat(last - depth)}${separator}`
    else if (depth) piece += ',"ch":['
    piece += record.slice(0, -1)
    last = depth
    if (piece.length < pieceLength) continue
    yield piece
    piece = ""
  }
  yield `${piece}${last < 0 ? "" : `}${"]}".repeat(last)}`}]`
}

const pieceLength = 2 ** 20

// Every record begins with its id.
const idStart = '{"id":"'.length
const idEnd = idStart + 36

const fullRecord = `
  substr(record, 1, ${idEnd + 1}) || ',"lm":' || lm || ifnull(',"lmb":' || lmb, '') || substr(record, ${idEnd + 2})`

const familiesOf = (where: string) => `
  SELECT family.parent, family.items, (
    SELECT above.parent FROM items above WHERE above.document = @document AND above.id = family.parent
  )
  FROM (
    SELECT parent, group_concat(
      ${fullRecord}, ',' || char(10) ORDER BY place
    ) AS items
    FROM items INDEXED BY live_children
    WHERE document = @document AND deleted_root IS NULL ${where}
    GROUP BY parent
  ) family`

const statementsOf = statements(db => ({
  whole: db.prepare(familiesOf("")).raw(),
  part: db
    .prepare(
      `${liveInside}
       ${familiesOf("AND parent IN inside")}`,
    )
    .raw(),
  // Each item comes before its children, and those before its next sibling.
  inOrder: db
    .prepare(`
      WITH RECURSIVE tree (item, id, depth, place) AS (
        VALUES (NULL, '${rootId}', -1, 0)
        UNION ALL
        SELECT child.rowid, child.id, depth + 1, child.place FROM tree CROSS JOIN items child INDEXED BY live_children
        ON child.document = @document AND child.parent = tree.id AND child.deleted_root IS NULL
        ORDER BY 3 DESC, 4
      )
      SELECT depth, ${fullRecord} FROM tree CROSS JOIN items ON items.rowid = tree.item`)
    .raw(),
}))
