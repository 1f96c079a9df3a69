import { plainText } from "../../org/text/plain-text"
import { isValidEmail } from "../../org/util/is-valid-email"
import { slugify } from "../../org/util/slugify"
import type { Effects } from "../outline/effects"
import { mailedToken } from "../outline/share-table"
import type { ServiceContext } from "../service-context"
import { statements } from "../storage/statements"

type Invitation = Effects["invitations"][number]

/** Of waiting ones at a time. Others who write mails in the same hour must get some through. */
const mostWaitingMails = 150

const longestName = 60

/** Invites people once the share that they are invited to is stored. Those who are too many for this hour wait. */
export function mailInvitations(context: ServiceContext, effects: Effects): void {
  if (!effects.invitations.length) return
  const valid = effects.invitations.filter(({ email }) => isValidEmail(email))
  effects.unmailedInvitations = effects.invitations.length - valid.length
  effects.waitingInvitations = valid.length - mailEach(context, valid)
}

/** Mails as many of the waiting invitations as an hour takes, the first ones of each sender before the others. */
export function mailWaitingInvitations(context: ServiceContext): void {
  mailEach(context, statementsOf(context.folder.db).waiting.all(mostWaitingMails) as Invitation[])
}

/** Notes which ones wait, and answers how many were mailed. */
function mailEach(context: ServiceContext, invitations: Invitation[]): number {
  const { db } = context.folder
  let mailed = 0
  db.transaction(() => {
    for (const invitation of invitations) {
      const isMailed = mail(context, invitation)
      if (isMailed) mailed++
      statementsOf(db).noteUnmailed.run(isMailed ? null : invitation.from, invitation.token)
    }
  })()
  return mailed
}

/** False when the invitation has to wait: the budget of this hour is used up, or the disk is full. */
function mail({ documents, users, mailer, address, log }: ServiceContext, invitation: Invitation): boolean {
  const { document, item, from, email, token } = invitation
  if (!mailer.allows(from, "invitation", email)) return false
  const inviter = users.byId(from)
  const markup = documents.outline(document).record(item)?.nm ?? ""
  const name = plainText(markup).replace(/\s+/g, " ").trim().slice(0, 200) || "a list"
  const slug = slugify(name) || item.slice(-12)
  const link = `${address}/s/${encodeURIComponent(slug)}/${mailedToken(documents.db, token)}`
  const fullName = inviter && withoutLinks(`${inviter.firstName} ${inviter.lastName}`.trim()).slice(0, longestName)
  const sender = fullName || inviter?.email || "Somebody"
  const title = withoutLinks(name)
  try {
    mailer.send({
      kind: "invitation",
      to: email,
      subject: `${sender} shared “${title.slice(0, 80)}” with you`,
      text: `${sender} invites you to “${title}” in Plorin:\n\n${link}`,
    })
    return true
  } catch (error) {
    log(`An invitation could not be mailed yet: ${(error as Error).message}`)
    return false
  }
}

/** Mail programs make links of whatever looks like an address, and anybody may write anything here. */
const withoutLinks = (text: string) => text.replace(/[.:](?=[\p{L}\p{Cf}/\\])/gu, "$& ")

const statementsOf = statements(db => ({
  noteUnmailed: db.prepare("UPDATE invitations SET unmailed_from = ? WHERE token = ?"),
  // People who have joined in another way need no mail.
  waiting: db.prepare(`
    SELECT shares.document, item, unmailed_from AS "from", email, token
    FROM invitations
      JOIN shares ON shares.id = share
      JOIN items ON items.document = shares.document AND items.id = item
    WHERE unmailed_from IS NOT NULL AND is_on AND is_open AND user IS NULL AND deleted_root IS NULL
    ORDER BY row_number() OVER (PARTITION BY unmailed_from ORDER BY share, number), unmailed_from
    LIMIT ?`),
}))
