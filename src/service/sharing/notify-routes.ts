import { z } from "zod"
import type { UserId } from "../../doc/model/item-record"
import { readersOf } from "../outline/share-table"
import { statements } from "../storage/statements"
import { Refusal, type Routes } from "../web/routes"

const notification = z.object({
  send_to: z.array(z.string().max(1000)).max(10_000),
  title: z.string().max(1000).nullish(),
  body: z.string().nullish(),
})

/** "Notify people". There is no push service, so the message goes by mail. */
export function addNotifyRoutes(routes: Routes): void {
  const { folder, users, documents, mailer } = routes.context
  const sql = statementsOf(folder.db)

  routes.user("post", "/push/send", ({ json, user }) => {
    const { send_to, title, body } = notification.parse(json)
    // Ids can be guessed: without this check anybody could write to everybody.
    const known = new Set<UserId>()
    for (const shareId of sql.sharesOf.all({ user: user.id }) as string[]) {
      const access = documents.pageAccess({ user: user.id }, shareId)
      if (access) for (const id of [access.document, ...readersOf(access.share)]) known.add(id)
    }
    const recipients = [...new Set(send_to.filter(id => /^\d{1,15}$/.test(id)).map(Number))]
      .filter(id => known.has(id))
      .flatMap(id => users.byId(id) ?? [])
    // An answer of success would have the page say that people were notified.
    if (!recipients.length) throw new Refusal(403)
    // People who take part in a thread are mentioned in it, too, and know what was just sent.
    const others = recipients.filter(({ id }) => id !== user.id)

    const subject = (title ?? "").replace(/\s+/g, " ").slice(0, 200)
    const text = (body ?? "").slice(0, 20_000)
    for (const { email } of others.length ? others : recipients) {
      if (!mailer.allows(user.id, "push", email)) throw new Refusal(429)
      mailer.send({ kind: "push", to: email, subject, text })
    }
    return {}
  })

  routes.user("post", "/push/devices", () => ({}))
}

const statementsOf = statements(db => ({
  /** Those that the user owns or once joined, open or not. */
  sharesOf: db
    .prepare(`
      SELECT id FROM shares WHERE document = @user
      UNION SELECT share FROM invitations WHERE user = @user
      UNION SELECT share FROM link_followers WHERE user = @user`)
    .pluck(),
}))
