import { getHeapStatistics } from "node:v8"
import type { ItemRecord, UserId } from "../../doc/model/item-record"
import type { Operation } from "../../doc/operations/types"
import { idsOfRecords } from "../../doc/rules/refusal"
import { plainText } from "../../org/text/plain-text"
import { timeZoneOf, type User } from "../account/users"
import { rootId, type StoredOutline } from "../outline/stored-outline"
import type { ServiceContext } from "../service-context"
import { statements } from "../storage/statements"

const kinds = ["addition", "edit", "move", "completion", "uncompletion", "deletion"] as const
type Kind = (typeof kinds)[number]

/** By kind, the items that one person changed. An item that was edited ten times is one edit. */
type Changes = Record<Kind, Set<string>>

/** The user's own outline, or a list of somebody else that stands in it. */
interface List {
  title: string
  outline: StoredOutline
  top: string
  /** What was changed between two times, the oldest first. While it is read, the database takes no change. */
  log(from: number, until: number): Iterable<{ user: UserId; text: string }>
}

const shownAdditions = 200
const longestLine = 400
/** In characters: of a longer log only the beginning is counted, or the ids of its items could fill the memory. */
const longestLog = getHeapStatistics().heap_size_limit / 4
const quarter = 900_000
const day = 96 * quarter

/**
 * Mails everybody who asked for it what changed on the previous day, by the clock of their own time zone. Days on which
 * the service didn't run are made up for in the same mail.
 */
export async function mailSummaries(context: ServiceContext): Promise<void> {
  const { users, mailer } = context
  const sql = statementsOf(context.folder.db)
  const subscribers = users.idsWithFlag("unsubscribe_from_summary_emails", false)
  sql.forgetOthers.run(JSON.stringify(subscribers))
  for (const id of subscribers) {
    const user = users.byId(id)
    if (!user) continue
    const { format: dayOf } = new Intl.DateTimeFormat("en-CA", { timeZone: timeZoneOf(user) })
    const now = context.now()
    // Midnight. All time zones differ by quarters of an hour.
    let until = now - (now % quarter)
    while (dayOf(until - 1) === dayOf(now)) until -= quarter
    const covered = Number(sql.covered.get(id))
    // A later time is from a clock that ran ahead. Mails would stop until then.
    const from = covered <= now ? covered : until - day
    if (from >= until) continue

    const parts = listsOf(context, user).flatMap(list => {
      const changes = changesIn(list, from, until)
      return describe(context, user, list, changes) ?? []
    })
    const [first, last] = [dayOf(from), dayOf(until - 1)]
    const when = first === last ? `on ${last}` : `from ${first} to ${last}`
    const text = [...parts, "You can turn these summaries off in Plorin's settings."].join("\n\n")
    if (parts.length) mailer.send({ kind: "summary", to: user.email, subject: `Changes in your Plorin ${when}`, text })
    sql.cover.run(id, String(until))
    // Requests are answered in between.
    await new Promise(setImmediate)
  }
}

function listsOf({ documents }: ServiceContext, user: User): List[] {
  const sql = statementsOf(documents.db)
  const own = documents.outline(user.id)
  const logOf = (document: UserId, share?: string) => (from: number, until: number) =>
    (share ? sql.shareLog : sql.log).iterate({ document, share, from, until }) as ReturnType<List["log"]>
  const followed = own.shownShares().flatMap(shareId => {
    const access = documents.access(user.id, shareId)
    if (!access) return []
    const outline = documents.outline(access.document)
    const top = access.share.item
    const title = `Shared list “${line(outline.record(top)?.nm) || "Untitled"}”`
    return { title, outline, top, log: logOf(access.document, shareId) }
  })
  return [{ title: "Your outline", outline: own, top: rootId, log: logOf(user.id) }, ...followed]
}

function changesIn({ log }: List, from: number, until: number): Map<UserId, Changes> {
  const byPerson = new Map<UserId, Changes>()
  let length = 0
  for (const { user, text } of log(from, until)) {
    length += text.length
    if (length > longestLog) break
    const changes = byPerson.get(user) ?? (Object.fromEntries(kinds.map(kind => [kind, new Set()])) as Changes)
    byPerson.set(user, changes)
    const parsed = JSON.parse(text) as Operation[] | { ops: Operation[] }
    for (const operation of Array.isArray(parsed) ? parsed : parsed.ops) count(operation, changes)
  }
  return byPerson
}

function count(operation: Operation, changes: Changes) {
  if (operation.server_data?.was_noop) return
  switch (operation.type) {
    case "create":
    case "undelete":
      return changes.addition.add(operation.data.projectid)
    case "bulk_create":
      for (const id of idsOfRecords(JSON.parse(operation.data.project_trees) as ItemRecord[])) changes.addition.add(id)
      return
    case "make_shared_subtree_placeholder":
      return changes.addition.delete(operation.data.projectid)
    case "edit": {
      // Typing into a new item is part of adding it, and what features keep in metadata is nobody's edit.
      const { projectid, name, description } = operation.data
      if ((name ?? description) !== undefined && !changes.addition.has(projectid)) changes.edit.add(projectid)
      return
    }
    case "move":
      return changes.move.add(operation.data.projectid)
    case "bulk_move":
      for (const id of JSON.parse(operation.data.projectids_json) as string[]) changes.move.add(id)
      return
    case "complete":
      return changes.completion.add(operation.data.projectid)
    case "uncomplete":
      return changes.uncompletion.add(operation.data.projectid)
    case "delete":
      return changes.deletion.add(operation.data.projectid)
  }
}

function describe({ users }: ServiceContext, reader: User, list: List, byPerson: Map<UserId, Changes>) {
  const lines = [...byPerson].flatMap(([person, changes]) => {
    const counts = kinds.flatMap(kind => (changes[kind].size ? counted(changes[kind].size, kind) : []))
    if (!counts.length) return []
    const who = person === reader.id ? "You" : nameOf(users.byId(person))
    return [`${who}: ${counts.join(", ")}`, ...addedLines(list, changes.addition)]
  })
  return lines.length ? [list.title, "=".repeat(Math.min(list.title.length, 72)), ...lines].join("\n") : undefined
}

/** The items as they stand now. One that has left a shared list since is none of its followers' business. */
function addedLines({ outline, top }: List, added: Set<string>): string[] {
  const present = [...added].filter(id => outline.isLive(id) && (top === rootId || outline.isInside(id, top)))
  const lines = present.slice(0, shownAdditions).flatMap(id => {
    const { nm, no } = outline.record(id)!
    return [...(line(nm) ? [`  - ${line(nm)}`] : []), ...(line(no) ? [`    ${line(no)}`] : [])]
  })
  return present.length > shownAdditions ? [...lines, `  … and ${present.length - shownAdditions} more`] : lines
}

function line(markup = ""): string {
  const text = plainText(markup).replace(/\s+/g, " ").trim()
  return text.length > longestLine ? `${text.slice(0, longestLine)}…` : text
}

/** As the page names people in shared lists. */
const nameOf = (user: User | undefined) =>
  user ? `${user.firstName} ${user.lastName}`.trim() || user.email.split("@")[0]! : "Anonymous"

const counted = (count: number, kind: Kind) => `${count} ${kind}${count === 1 ? "" : "s"}`

// An empty text is older than the part of the log that is kept.
const lastBefore = `ifnull((
  SELECT id FROM transactions WHERE document = @document AND (made < @from OR text = '') ORDER BY id DESC LIMIT 1), 0)`

const statementsOf = statements(db => ({
  log: db.prepare(`
    SELECT user, text FROM transactions WHERE document = @document AND id > ${lastBefore} AND made < @until ORDER BY id`),
  shareLog: db.prepare(`
    SELECT user, operations AS text FROM share_log CROSS JOIN transactions
    ON transactions.document = @document AND transactions.id = share_log.id
    WHERE share = @share AND share_log.id > ${lastBefore} AND made < @until ORDER BY share_log.id`),
  covered: db.prepare("SELECT day FROM summaries WHERE user = ?").pluck(),
  cover: db.prepare("INSERT INTO summaries (user, day) VALUES (?, ?) ON CONFLICT DO UPDATE SET day = excluded.day"),
  forgetOthers: db.prepare("DELETE FROM summaries WHERE user NOT IN (SELECT value FROM json_each(?))"),
}))
