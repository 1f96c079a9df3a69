import { plainText } from "../../org/text/plain-text"
import { isValidEmail } from "../../org/util/is-valid-email"
import { slugify } from "../../org/util/slugify"
import type { Effects } from "../outline/effects"
import type { ServiceContext } from "../service-context"
import { statements } from "../storage/statements"

type Invitation = Effects["invitations"][number]

/** Invites people once the share that they are invited to is stored. Those who are too many for this hour wait. */
export function mailInvitations(context: ServiceContext, effects: Effects): void {
  const { db } = context.folder
  const valid = effects.invitations.filter(({ email }) => isValidEmail(email))
  const waiting = valid.filter(invitation => !mail(context, invitation))
  effects.unmailedInvitations = effects.invitations.length - valid.length
  effects.waitingInvitations = waiting.length
  db.transaction(() => {
    for (const { from, token } of waiting) statementsOf(db).noteUnmailed.run(from, token)
  })()
}

/** Mails as many of the waiting invitations as an hour takes. */
export function mailWaitingInvitations(context: ServiceContext): void {
  const sql = statementsOf(context.folder.db)
  for (const sender of sql.senders.all()) {
    for (const invitation of sql.unmailed.all(sender) as Invitation[]) {
      if (!mail(context, invitation)) break
      sql.noteUnmailed.run(null, invitation.token)
    }
  }
}

/** False when the sender has no mail left for now. */
function mail({ documents, users, mailer, address }: ServiceContext, invitation: Invitation): boolean {
  const { document, item, from, email, token } = invitation
  if (!mailer.allows(from, "invitation", email)) return false
  const inviter = users.byId(from)
  const markup = documents.outline(document).record(item)?.nm ?? ""
  const name = plainText(markup).replace(/\s+/g, " ").trim().slice(0, 200) || "a list"
  const slug = slugify(name).slice(0, 20) || item.slice(-12)
  const sender = inviter ? [inviter.firstName, inviter.lastName].filter(Boolean).join(" ") || inviter.email : "Somebody"
  mailer.send({
    kind: "invitation",
    to: email,
    subject: `${sender} shared “${name.slice(0, 80)}” with you`,
    text: `${sender} invites you to “${name}” in Plorin:\n\n${address}/s/${encodeURIComponent(slug)}/${token}`,
  })
  return true
}

const statementsOf = statements(db => ({
  noteUnmailed: db.prepare("UPDATE invitations SET unmailed_from = ? WHERE token = ?"),
  senders: db.prepare("SELECT DISTINCT unmailed_from FROM invitations WHERE unmailed_from IS NOT NULL").pluck(),
  // Whoever has come by another way needs no mail.
  unmailed: db.prepare(`
    SELECT document, item, unmailed_from AS "from", email, token FROM invitations JOIN shares ON shares.id = share
    WHERE unmailed_from = ? AND is_open AND user IS NULL ORDER BY share, number LIMIT 100`),
}))
