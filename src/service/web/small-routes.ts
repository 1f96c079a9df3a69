/*
 * Adds several small routes that share the service context: some read or mark rows in the
 * database, others append to a log or hand a report to the mailer. Those registered with `user`
 * need a log-in, while the ones registered with `open` answer anybody.
 */
import { createHash } from "node:crypto"
import { appendFileSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { z } from "zod"
import { statements } from "../storage/statements"
import { Refusal, type Routes } from "./routes"

/**
 * In seconds.
 */
const week = 7 * 86_400
const line = z.string().max(1000)
const report = z.object({
  request: z.object({
    requester: z.object({ name: line.nullish(), email: line.nullish() }).optional(),
    subject: line.nullish(),
    comment: z.object({ body: z.string() }),
  }),
})

/** Announcements, usage events, the weekly numbers and problem reports. */
export function addSmallRoutes(routes: Routes): void {
  const { context } = routes
  const { folder, users, documents, mailer } = context
  const sql = statementsOf(folder.db)

  for (const path of ["/ping", "/mark_cache_manifest_dirty"]) routes.open("get", path, () => ({}))

  /** The operator writes announcements as a JSON list of HTML texts. Each user gets each of them once. */
  routes.user("get", "/messages/next", ({ user }) => {
    // With two announcements, the first call gives the first, the second call the other, and the
    // third an empty object.
    for (const message of announcements(folder.path)) {
      const digest = createHash("sha256").update(message).digest("hex")
      // The insert changes a row only if this user hasn't had this text, so finding a message and
      // marking it are one step. The digest stands for the text: an edited announcement counts as
      // new.
      if (sql.markRead.run(user.id, digest).changes) return { message }
    }
    return {}
  })

  routes.open("post", "/event-bus/track-event", ({ form }) => {
    if (context.keepEvents && form.events) {
      // Line breaks become blanks, so that each request adds exactly one line. The mode takes
      // effect only when the file is created.
      appendFileSync(join(folder.path, "events.log"), `${form.events.replace(/[\r\n]+/g, " ")}\n`, { mode: 0o600 })
    }
    return {}
  })

  routes.user("get", "/user_stats/week", ({ user }) => {
    const numbers = sql.week.get({ document: user.id, since: documents.timeIn(user.id) - week }) as object
    const outline = documents.outline(user.id)
    // A share counts only while it is open and its item is still live in the outline.
    const shared = outline.shares.all.filter(share => share.isOpen && outline.isLive(share.item)).length
    // Keeps the day alone, in UTC, such as "2024-05-01".
    users.update(user.id, { lastReport: new Date(context.now()).toISOString().slice(0, 10) })
    return { ...numbers, shared }
  })

  routes.open("post", "/api/v2/requests.json", ({ json }) => {
    // A report of the wrong shape throws here, before the mailer is asked for its allowance.
    const { requester, subject, comment } = report.parse(json).request
    if (!mailer.allows("stranger", "report", "")) throw new Refusal(429)
    const from = [requester?.name, requester?.email].filter(Boolean).join(", ")
    const text = `From: ${from}\n\n${comment.body}`
    // Only a missing or null subject gets the default; an empty one stays empty.
    mailer.keep({ kind: "report", to: "the operator", subject: oneLine(subject ?? "A problem"), text })
    return {}
  })
}

const oneLine = (text: string) => text.replace(/\s+/g, " ")

/**
 * Read anew on each call, so edits show without a restart. Only a file that can't be read counts
 * as no announcements; broken JSON or another shape throws.
 */
function announcements(dataFolder: string): string[] {
  let text: string
  try {
    text = readFileSync(join(dataFolder, "announcements.json"), "utf8")
  } catch {
    return []
  }
  return z.array(z.string()).parse(JSON.parse(text))
}

/**
 * In the weekly numbers, a comparison with a missing value is null, so an item without `$.cp`
 * isn't counted as completed. `count(shows)` likewise skips rows where it is null.
 */
const statementsOf = statements(db => ({
  markRead: db.prepare("INSERT OR IGNORE INTO read_messages (user, message) VALUES (?, ?)"),
  week: db.prepare(`
    SELECT count(*) AS total,
      count(*) FILTER (WHERE record ->> '$.ct' >= @since) AS created,
      count(*) FILTER (WHERE lm >= @since) AS changed,
      count(*) FILTER (WHERE record ->> '$.cp' >= @since) AS completed,
      count(shows) AS embedded
    FROM items WHERE document = @document AND deleted_root IS NULL`),
}))
