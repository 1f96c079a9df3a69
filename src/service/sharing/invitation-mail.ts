import { plainText } from "../../org/text/plain-text"
import { isValidEmail } from "../../org/util/is-valid-email"
import { slugify } from "../../org/util/slugify"
import type { Effects } from "../outline/effects"
import type { ServiceContext } from "../service-context"

/** Invites people once the share that they are invited to is stored. */
export function mailInvitations(context: ServiceContext, effects: Effects): void {
  const { documents, users, mailer, address } = context
  for (const { document, item, from, email, token } of effects.invitations) {
    if (!isValidEmail(email) || !mailer.allows(from, "invitation", email)) {
      effects.unmailedInvitations++
      continue
    }
    const inviter = users.byId(from)
    const markup = documents.outline(document).record(item)?.nm ?? ""
    const name = plainText(markup).replace(/\s+/g, " ").trim().slice(0, 200) || "a list"
    const slug = slugify(name).slice(0, 20) || item.slice(-12)
    const sender = inviter
      ? [inviter.firstName, inviter.lastName].filter(Boolean).join(" ") || inviter.email
      : "Somebody"
    mailer.send({
      kind: "invitation",
      to: email,
      subject: `${sender} shared “${name.slice(0, 80)}” with you`,
      text: `${sender} invites you to “${name}” in Plorin:\n\n${address}/s/${encodeURIComponent(slug)}/${token}`,
    })
  }
}
