import type { UserId } from "../../doc/model/item-record"
import type { Db } from "../storage/data-folder"
import { statements } from "../storage/statements"
import { sharedRecord } from "./share-table"
import type { StoredOutline } from "./stored-outline"

type Row = [parent: string, id: string, record: string, lm: number, lmb: UserId | null]

/**
 * The records of all items below `top`, nested, as the text of a JSON list. Texts are only put together, never parsed,
 * and in a loop: an outline may hold 100,000 items, or thousands of levels.
 */
export function itemsBelow(db: Db, outline: StoredOutline, top: string, withShares: boolean): string {
  const { whole, part } = statementsOf(db)
  const { document, shares } = outline
  const rows = (top === "None" ? whole.all(document) : part.all({ document, top })) as Row[]

  const startOf = new Map<string, number>()
  for (let at = 0; at < rows.length; at++) if (rows[at]![0] !== rows[at - 1]?.[0]) startOf.set(rows[at]![0], at)

  const showsShares = withShares && shares.anyOpen
  const parts = ["["]
  const waiting: number[] = []
  let at = startOf.get(top) ?? rows.length
  let parent = top
  while (true) {
    const row = rows[at]
    if (row && row[0] === parent) {
      const [, id, record, lm, lmb] = row
      let text = `${record.slice(0, -1)},"lm":${lm}`
      if (lmb !== null) text += `,"lmb":${lmb}`
      const share = showsShares ? shares.at(id) : undefined
      if (share?.isOpen) text += `,"shared":${JSON.stringify(sharedRecord(share))}`
      at++
      const children = startOf.get(id)
      if (children === undefined) {
        parts.push(text, rows[at]?.[0] === parent ? "}," : "}")
      } else {
        parts.push(text, ',"ch":[')
        waiting.push(at)
        at = children
        parent = id
      }
    } else {
      const next = waiting.pop()
      if (next === undefined) break
      at = next
      parent = rows[at - 1]![0]
      parts.push(rows[at]?.[0] === parent ? "]}," : "]}")
    }
  }
  parts.push("]")
  return parts.join("")
}

const statementsOf = statements(db => ({
  whole: db
    .prepare(
      `SELECT parent, id, record, lm, lmb FROM items
       WHERE document = ? AND deleted_root IS NULL ORDER BY parent, place`,
    )
    .raw(),
  part: db
    .prepare(
      `WITH RECURSIVE inside (id) AS (
         VALUES (@top)
         UNION ALL
         SELECT child.id FROM inside CROSS JOIN items child INDEXED BY live_children
         ON child.document = @document AND child.parent = inside.id AND child.deleted_root IS NULL
       )
       SELECT parent, id, record, lm, lmb FROM items
       WHERE document = @document AND parent IN inside AND deleted_root IS NULL ORDER BY parent, place`,
    )
    .raw(),
}))
