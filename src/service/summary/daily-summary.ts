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
  /** The newest first. */
  log: Iterable<{ made: number; user: UserId; text: string }>
}

const shownAdditions = 200
const longestLine = 400
const day = 86_400_000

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
    const last = addDays(dayOf(context.now()), -1)
    const covered = sql.covered.get(id) as string | undefined
    // A later day than any time zone has is from a clock that ran ahead. Mails would stop until then.
    const first = covered && covered <= addDays(last, 2) ? addDays(covered, 1) : last
    if (first > last) continue

    const parts = listsOf(context, user).flatMap(list => {
      const changes = changesIn(list, made => (dayOf(made) < first ? -1 : dayOf(made) > last ? 1 : 0))
      return describe(context, user, list, changes) ?? []
    })
    const when = first === last ? `on ${last}` : `from ${first} to ${last}`
    const text = [...parts, "You can turn these summaries off in Plorin's settings."].join("\n\n")
    if (parts.length) mailer.send({ kind: "summary", to: user.email, subject: `Changes in your Plorin ${when}`, text })
    sql.cover.run(id, last)
    // Requests are answered in between.
    await new Promise(setImmediate)
  }
}

function listsOf({ documents }: ServiceContext, user: User): List[] {
  const sql = statementsOf(documents.db)
  const own = documents.outline(user.id)
  // Opened only when it is read: while one is open, the database takes no change.
  const lazily = (open: () => Iterator<unknown>) => ({ [Symbol.iterator]: open }) as List["log"]
  const followed = own.shownShares().flatMap(shareId => {
    const access = documents.access(user.id, shareId)
    if (!access) return []
    const outline = documents.outline(access.document)
    const top = access.share.item
    const title = `Shared list “${line(outline.record(top)?.nm) || "Untitled"}”`
    return { title, outline, top, log: lazily(() => sql.shareLog.iterate(access.document, shareId)) }
  })
  return [
    { title: "Your outline", outline: own, top: rootId, log: lazily(() => sql.log.iterate(user.id)) },
    ...followed,
  ]
}

/** `compare` says whether a time lies before (-1), in (0) or after (1) the days of the summary. */
function changesIn({ log }: List, compare: (made: number) => number): Map<UserId, Changes> {
  const transactions: { user: UserId; text: string }[] = []
  for (const transaction of log) {
    const place = compare(transaction.made)
    // An empty text is older than the part of the log that is kept.
    if (place < 0 || !transaction.text) break
    if (place === 0) transactions.push(transaction)
  }

  const byPerson = new Map<UserId, Changes>()
  for (const { user, text } of transactions.reverse()) {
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

const addDays = (date: string, days: number) => new Date(Date.parse(date) + days * day).toISOString().slice(0, 10)

const statementsOf = statements(db => ({
  log: db.prepare("SELECT made, user, text FROM transactions WHERE document = ? ORDER BY id DESC"),
  shareLog: db.prepare(`
    SELECT made, user, operations AS text FROM share_log CROSS JOIN transactions
    ON transactions.document = ? AND transactions.id = share_log.id
    WHERE share = ? ORDER BY share_log.id DESC`),
  covered: db.prepare("SELECT day FROM summaries WHERE user = ?").pluck(),
  cover: db.prepare("INSERT INTO summaries (user, day) VALUES (?, ?) ON CONFLICT DO UPDATE SET day = excluded.day"),
  forgetOthers: db.prepare("DELETE FROM summaries WHERE user NOT IN (SELECT value FROM json_each(?))"),
}))
