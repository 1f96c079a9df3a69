import type { UserId } from "../../doc/model/item-record"
import type { Operation } from "../../doc/operations/types"
import { compareTexts, type Replacement } from "../../doc/rules/compare-texts"
import type { TextField } from "../../doc/rules/seen-texts"
import { guidOfCopy } from "../../org/util/guid"
import { statements } from "../storage/statements"
import type { OutlineTransaction } from "./outline-transaction"
import { VISITOR } from "./share-table"
import { rootId } from "./stored-outline"

/** An edit has replaced words that its writer hasn't seen. */
interface Loss {
  item: string
  field: TextField
  former: string
  text: string
  /** Where it isn't sure, he has seen all up to this transaction. */
  base: number | undefined
}

interface Version {
  transaction: number
  user: UserId
  text: string
}

/** A text may have as many parts and versions as somebody likes. */
const mostParts = 20
/** In characters. */
const mostCompared = 200_000
/** In bytes of the log. */
const mostRead = 10_000_000

/**
 * Puts words that an edit has replaced into the trash of the one who wrote them, and answers who that is. A visitor has
 * none: the list's owner finds them.
 *
 * Anybody may say that he hasn't seen a text. So whoever wrote it gets each of his versions back only once, and as he
 * left it: he may no longer see the list.
 */
export function keepLostWords(transaction: OutlineTransaction, loss: Loss): UserId | undefined {
  const { document, documents } = transaction
  const { item, field, former, text, base } = loss
  const gone = compareTexts(former, text).filter(({ start, end }) => former.slice(start, end).trim())
  // Without lists that others may write in, there is nobody to look for.
  const isOwners = base === undefined && !statementsOf(documents.db).isShared.get(document)
  const version = gone.length && !isOwners ? versionThatBrought(transaction, loss, gone.slice(0, mostParts)) : undefined
  if (!gone.length || (base !== undefined && !version)) return undefined

  const writer = version?.user ?? document
  const user = statementsOf(documents.db).hasTrash.get(writer) ? writer : document
  const outline = documents.outline(user)
  const id = guidOfCopy(item, `${document} ${field} ${version?.transaction ?? former}`)
  if (outline.node(id)) return undefined
  const stamp = { ex: null, time: documents.timeIn(user), now: documents.now() }
  const words = version?.text ?? former
  const record = { id, ...(field === "name" ? { nm: words } : { nm: "", no: words }), ct: stamp.time, cb: user }
  // Not as operations: no page needs to know what only the trash shows.
  outline.insert([record], rootId, outline.childrenOf(rootId).length, stamp)
  outline.delete(id, [], stamp)
  return writer === VISITOR ? VISITOR : user
}

/** The first of the latest versions that all have these parts of the text. Nothing when the log no longer knows it. */
function versionThatBrought(transaction: OutlineTransaction, loss: Loss, parts: Replacement[]): Version | undefined {
  const { item, field, former, base } = loss
  const lacksPart = (version: string) =>
    compareTexts(version, former).some(({ textStart, textEnd }) => {
      const isNew = ({ start, end }: Replacement) =>
        former.slice(Math.max(start, textStart), Math.min(end, textEnd)).trim() !== ""
      return textStart < textEnd && parts.some(isNew)
    })
  let found: Version | undefined
  let left = mostCompared
  for (const { id, user, operations } of latestTransactions(transaction, item, base)) {
    for (const { type, data, server_data } of operations.toReversed()) {
      const text = type === "edit" && data.projectid === item && !server_data?.was_noop ? data[field] : undefined
      if (text === undefined) continue
      if (text !== former && lacksPart(text)) return found
      found = { transaction: id, user, text }
      left -= Math.max(text.length, former.length)
      if (left < 0) return found
    }
  }
  return found
}

/** Those that may have changed the item, the last one first. After a base, those of the same push don't count. */
function* latestTransactions(running: OutlineTransaction, item: string, base: number | undefined) {
  const { author, document, documents } = running
  const isUnseenForSure = base === undefined
  if (isUnseenForSure) yield { id: running.id, user: author.user, operations: running.operations }
  const rows = statementsOf(documents.db).log.iterate({ document, item, base: base ?? 0 }) as Iterable<Row>
  let left = mostRead
  for (const { id, user, text, size, push } of rows) {
    left -= size
    if (left < 0) return
    const isSamePush = push !== null && push === author.push && user === author.user
    if (!text || (isSamePush && !isUnseenForSure)) continue
    yield { id, user: user ?? document, operations: JSON.parse(text).ops as Operation[] }
  }
}

interface Row {
  id: number
  /** Null when it doesn't name the item. */
  text: string | null
  size: number
  user: UserId | null
  push: string | null
}

const statementsOf = statements(db => ({
  isShared: db.prepare("SELECT 1 FROM shares WHERE document = ? LIMIT 1"),
  hasTrash: db.prepare("SELECT 1 FROM documents WHERE owner = ?"),
  log: db.prepare(`
    SELECT id, iif(instr(text, @item), text, NULL) AS text, octet_length(text) AS size, user, push FROM transactions
    WHERE document = @document AND id > @base ORDER BY id DESC LIMIT 10000`),
}))
